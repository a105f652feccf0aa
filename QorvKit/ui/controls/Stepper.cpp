#include "ui/controls/Stepper.h"

#include "themes/ChromeColors.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/SteadyButton.h"
#include "view/access.h"

namespace qorv {

using namespace view;

View Stepper::body() {
    const auto button = [this](const char* symbol, const QString& help, int by) {
        return SteadyButton{.button = IconButton{.symbol = symbol, .help = help, .size = 13, .action = [this, by] { step(by); }}};
    };
    // With the value in its name, a button tells what each step has made of it.
    return partsOf(HStack({
        button("minus", less, -1),
        Text(value).font(pt(12.5), Regular, Design::Rounded).color(chrome().textPrimary).lines(1).frame({.width = len(44)}),
        button("plus", more, 1),
    }), name.isEmpty() ? value : name + ' ' + value);
}

}  // namespace qorv
