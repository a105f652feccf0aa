/*
 * Draws a bold cross whose help text is both its name and its tool tip.
 */
#include "ui/CloseButton.h"

#include "ui/PlainButton.h"

namespace qorv {

using namespace view;

View CloseButton::body() {
    return PlainButton{.label = Symbol("xmark", pt(size), Bold).padding(padding), .name = help, .shape = 4, .action = action}.toolTip(help);
}

}  // namespace qorv
