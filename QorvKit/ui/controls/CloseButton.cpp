/*
 * Draws a padded cross as a plain button, with the help text also serving as its name.
 */
#include "ui/controls/CloseButton.h"

#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View CloseButton::body() {
    View cross = Symbol("xmark", pt(size), Bold).padding(padding);
    return PlainButton{.label = cross, .name = help, .shape = 4, .action = action}.toolTip(help);
}

}  // namespace qorv
