/*
 * Shows the memory in use on the left and, on the right, buttons that open the keymap and the
 * settings as popups of the store.
 */
#include "ui/sidebar/SidebarFooter.h"

#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "themes/ChromeColors.h"
#include "ui/controls/IconButton.h"

namespace qorv {

using namespace view;

View SidebarFooter::body() {
    // The popup is captured by value, since the click comes long after this helper is gone.
    auto button = [this](const char* symbol, const QString& help, Popup popup) {
        return View(IconButton{.symbol = symbol, .help = help, .size = 12, .action = [this, popup] { store->showPopup(popup); }});
    };
    View memory = HStack({.spacing = 4}, {
        Symbol("bolt.fill", pt(9)),
        Text(QString::number(*store->memoryMB, 'f', 0) + " MB").font(pt(11), Medium, Design::Rounded),
    }).color(chrome().textTertiary).toolTip(say("Memory used by Qorvel right now", "Qorvel 当前占用的内存"));
    // The keymap button depends on its command: if that cannot be built, or has no action at the
    // moment, the button is left out.
    auto keymap = buildCommand("help.keymap", *store);
    return HStack({.spacing = 2}, {
        memory,
        Spacer(),
        keymap && keymap->action
            ? button("keyboard", CommandKeys::titleWithShortcut(*store, say("Keymap", "快捷键"), "help.keymap"), Popup::keymap)
            : nothing,
        button("gearshape", CommandKeys::titleWithShortcut(*store, say("Settings", "设置"), Chord{",", Mod::Command}),
               Popup::settings),
    }).padding({.left = 14, .right = 8}).frame({.height = len(34)});
}

}  // namespace qorv
