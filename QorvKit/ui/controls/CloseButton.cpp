#include "ui/controls/CloseButton.h"

#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View CloseButton::body() {
    return PlainButton{.label = Symbol("xmark", pt(size), Bold).padding(padding), .name = help, .shape = 4, .action = action}.toolTip(help);
}

}  // namespace qorv
