#include "ui/popups/PopupLayer.h"

#include "platform/input/input.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "ui/controls/PopupCard.h"
#include "ui/graph/GraphLayer.h"
#include "ui/popups/DialogView.h"
#include "ui/popups/FindInPathView.h"
#include "ui/popups/GoToLineView.h"
#include "ui/popups/KeymapView.h"
#include "ui/popups/OutlineView.h"
#include "ui/popups/QuickOpenView.h"
#include "ui/settings/SettingsView.h"

namespace qorv {

using namespace view;

namespace {

// Fills the window and takes all clicks.
View scrim(double opacity, Action close) {
    const auto closeOnce = [close = std::move(close)] {
        const auto* click = currentEvent();
        // The second half of a double click was meant for the view that has opened the popup.
        if (!click || click->clicks < 2) close();
    };
    return Fill(faded(Qt::black, opacity)).onClick(closeOnce).label(say("Close", "关闭"));
}

struct Card {
    Popup popup;
    View (*view)();
    double width;                                  // at interface size 13
    std::optional<double> height = {};             // at every size; none: that of its content
    double top = 90;                               // from the upper edge of the window
    double bottom = 24;                            // the least distance to the lower edge
    View (*told)(View) = {};  // how screen readers are told of it; none: its field has the keyboard, and a name
};

// Each change of keys is told by a toast, which must not cover the buttons.
// The keymap is a list: of a dialog readers say all texts.
const Card cards[] = {
    {.popup = Popup::quickOpen, .view = [] { return View(QuickOpenView{}); }, .width = 660},
    {.popup = Popup::findInPath, .view = [] { return View(FindInPathView{}); }, .width = 900, .height = 640, .top = 56},
    {.popup = Popup::goToLine, .view = [] { return View(GoToLineView{}); }, .width = 320},
    {.popup = Popup::outline, .view = [] { return View(OutlineView{}); }, .width = 480},
    {.popup = Popup::keymap, .view = [] { return View(KeymapView{}); }, .width = 720, .bottom = 72,
     .told = [](View card) { return card.list(say("Keymap", "快捷键")); }},
    {.popup = Popup::settings, .view = [] { return View(SettingsView{}); }, .width = 660,
     .told = [](View card) { return card.dialog(say("Settings", "设置")); }},
};

}  // namespace

View PopupLayer::body() {
    if (popup == Popup::dialog) return dialog();
    if (popup == Popup::gitGraph) return GraphLayer{};       // it has a scrim and a place of its own
    const auto card = std::ranges::find(cards, popup, &Card::popup);
    if (card == std::end(cards)) return nothing;
    // Until a field in it asks for the keyboard: what is typed must not reach the lists below.
    KeyCatcher keys{.focus = focus, .name = "popup", .onKey = [](const InputEvent&) { return false; }, .takesTab = false};
    View content = card->view().atMost({len(card->width), card->height}).background(keys).onAppear([this] { focus.take(); });
    moving = {.moveBy = [this](QPointF distance) { moved = moved.peek() + distance; },
              .moveBack = [this] { animate([this] { moved = QPointF(); }); }};
    if (card->told) content = card->told(std::move(content));
    return ZStack(Align::Top, {
        scrim(0.22, [this] { store->closePopup(true); }),
        // Never larger than the window: lists and previews in it give way.
        popupCard(content, 14).padding({.left = 24, .top = card->top, .right = 24, .bottom = card->bottom})
            .provide(&moving).offset(moved->x(), moved->y()).keepsTab(),
    }).onExit([this] { store->closePopup(true); });
}

View PopupLayer::dialog() {
    if (!*store->dialog) return nothing;
    auto& request = **store->dialog;
    const View card = ZStack({
        scrim(0.28, [this] { store->answerDialog(false); }),
        popupCard(DialogView{.request = request}.atMost({.width = len(request.width.value_or(440))}), 14)
            .padding(24).keepsTab()
            .id(store->dialogFocusToken->number()),         // the next dialog starts with texts of its own
    });
    if (!*store->graphUnderDialog) return card.onExit([this] { store->closePopup(true); });
    // Fields are widgets: nothing painted beside them would cover those of the graph.
    return ZStack({GraphLayer{}.clickThrough(), Floating(card)}).onExit([this] { store->closePopup(true); });
}

}  // namespace qorv
