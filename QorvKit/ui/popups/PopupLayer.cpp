#include "ui/popups/PopupLayer.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PopupCard.h"
#include "ui/popups/DialogView.h"
#include "ui/popups/OutlineView.h"
#include "ui/popups/ThemesPage.h"

namespace qorv {

using namespace view;

namespace {

// Fills the window and takes all clicks.
View scrim(double opacity, Action close) {
    return Fill(faded(Qt::black, opacity)).onClick(std::move(close)).label(say("Close", "关闭"));
}

// At interface size 13; a height holds at every size, without one the content has its own.
struct CardSize {
    double width;
    std::optional<double> height = {};
    double top = 90;                               // from the upper edge of the window
};

CardSize sizeOf(Popup popup) {
    switch (popup) {
        case Popup::findInPath: return {.width = 900, .height = 640, .top = 56};
        case Popup::goToLine: return {.width = 320};
        case Popup::outline: return {.width = 480};
        case Popup::keymap: return {.width = 720};
        default: return {.width = 660};
    }
}

// Each popup's own view.
View contentOf(Popup popup, AppStore* store) {
    switch (popup) {
        case Popup::settings: return Scroll(ThemesPage{.store = store}, {.hugsContent = true});
        case Popup::outline: return OutlineView{.store = store};
        default: return nothing;
    }
}

}  // namespace

View PopupLayer::body() {
    if (popup == Popup::dialog) return dialog();
    View content = contentOf(popup, store);
    if (popup == Popup::gitGraph || !content) return content;          // the graph has a scrim and a place of its own
    auto size = sizeOf(popup);
    // Until a field in it asks for the keyboard: what is typed must not reach the lists below.
    KeyCatcher keys{.focus = focus, .name = "popup", .onKey = [](const InputEvent&) { return false; }, .takesTab = false};
    content = content.onAppear([this] { focus.take(); });
    return ZStack(Align::Top, {
        scrim(0.22, [this] { store->closePopup(true); }),
        // Never larger than the window: lists and previews in it give way.
        popupCard(content.atMost({len(size.width), size.height}).background(keys), 14)
            .padding({.left = 24, .top = size.top, .right = 24, .bottom = 24}).keepsTab(),
    }).onExit([this] { store->closePopup(true); });
}

View PopupLayer::dialog() {
    if (!*store->dialog) return nothing;
    auto& request = **store->dialog;
    return ZStack({
        store->graphUnderDialog ? contentOf(Popup::gitGraph, store).clickThrough() : nothing,
        scrim(0.28, [this] { store->answerDialog(false); }),
        popupCard(DialogView{.request = request}.atMost({.width = len(request.width.value_or(440))}), 14)
            .padding(24).keepsTab()
            .id(store->dialogFocusToken->number()),         // the next dialog starts with texts of its own
    }).onExit([this] { store->closePopup(true); });
}

}  // namespace qorv
