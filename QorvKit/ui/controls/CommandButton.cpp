/*
 * Looks a command up by its id whenever it is built, and hands its title, shortcut, symbol and
 * action to an IconButton.
 */
#include "ui/controls/CommandButton.h"

#include "store/CommandKeys.h"
#include "ui/controls/IconButton.h"

namespace qorv {

using namespace view;

View CommandButton::body() {
    const auto found = buildCommand(command, *store);
    if (!found || !found->action) return nothing;
    return IconButton{
        .symbol = symbol.isEmpty() ? found->symbol : symbol,
        .help = CommandKeys::titleWithShortcut(*store, found->title, command),
        .isOn = isOn,
        .size = size,
        .action = found->action,
    };
}

}  // namespace qorv
