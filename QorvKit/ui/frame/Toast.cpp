/*
 * Stacks the card of what still runs above the store's current message, pushed down to the foot by
 * a spacer. The message and its action live in the store, and this component keeps no state of its
 * own. The button only reports back: it takes the action, dismisses the toast, or holds it.
 */
#include "ui/frame/Toast.h"

#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"
#include "ui/frame/ActivityCard.h"

namespace qorv {

using namespace view;

View Toast::body() {
    return VStack({.spacing = 8}, {Spacer(), ActivityCard{}, message()}).padding({.left = 12, .right = 12, .bottom = 28});
}

// Gaining the focus holds the toast and losing it lets go, so both changes must be passed on.
View Toast::button(const QString& title) {
    return PlainButton{.label = Text(title).font(pt(12.5), Semibold).color(chrome().accent).rigid(),
                       .action = [this] { store->takeToastAction(); },
                       .takesDoubleAsOne = true,
                       .isMessage = true,
                       .onFocusChange = [this](bool has) { store->holdToast(has); }}
        .onExit([this] { store->dismissToast(); });
}

View Toast::message() {
    // Without a message the card above may still be shown alone.
    if (!*store->toast) return nothing;
    auto& c = chrome();
    auto action = *store->toastAction;
    View capsule = HStack({.spacing = 12}, {
        Text(**store->toast).font(pt(12.5), Medium).color(c.textPrimary),
        action ? Floating(button(action->title)).transition(Transition::Fade) : nothing,
    }).padding(14, 8).background(c.elevated, Shape::Capsule).border(c.hairline, 1, Shape::Capsule)
        .shadow({.color = QColor(0, 0, 0, 77), .blur = 6, .offset = {0, 4}});
    // Only the button takes clicks: the shadow lies on what somebody may want to click.
    return Floating(capsule).clickThrough().transition(Transition::Rise);
}

}  // namespace qorv
