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

View Toast::message() {
    if (!*store->toast) return nothing;
    auto& c = chrome();
    auto action = *store->toastAction;
    View capsule = HStack({.spacing = 12}, {
        Text(**store->toast).font(pt(12.5), Medium).color(c.textPrimary),
        action ? View(PlainButton{.label = Text(action->title).font(pt(12.5), Semibold).color(c.accent), .action = [this] { store->takeToastAction(); }}) : nothing,
    }).padding(14, 8).background(c.elevated, Shape::Capsule).border(c.hairline, 1, Shape::Capsule)
        .shadow({.color = QColor(0, 0, 0, 77), .blur = 6, .offset = {0, 4}});
    return Floating(capsule).clickThrough(!action).transition(Transition::Rise);
}

}  // namespace qorv
