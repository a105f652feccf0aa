/*
 * Checks when toasts, dialogs and other popups come and go, and where the keyboard goes
 * afterwards. The tests call the store and read the result from its observable fields. Toast times
 * run on a fake clock, so nothing really waits, while the last test needs a shown window, as focus
 * belongs to real widgets.
 */
#include "model/Project.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "store/graph/GitGraphModel.h"
#include "store/store_fixture.h"
#include "view/focus.h"

using namespace qorv;
using namespace qorv::test;
using namespace std::chrono_literals;

using Popups = StoreTest;

TEST_F(Popups, ToastsStayAsLongAsTheirButtonNeeds) {
    FakeClock clock;
    store->showToast("Undone", ToastAction{"Undo", {}});
    clock.advance(5900ms);
    EXPECT_TRUE(store->toast.peek());
    store->showToast("Copied");  // takes text, button and time of the last
    EXPECT_FALSE(store->toastAction.peek());
    // A plain toast is there after 2500 ms and gone after 2700. Nothing of the first toast's time
    // may count here, though that one began 8400 ms ago.
    clock.advance(2500ms);
    EXPECT_EQ(store->toast.peek(), "Copied");
    clock.advance(200ms);
    EXPECT_FALSE(store->toast.peek());

    store->showToast("Deleted", ToastAction{"Undo", {}});
    store->dismissToast();
    EXPECT_FALSE(store->toast.peek());
    store->showToast("Back again");
    clock.advance(2500ms);
    EXPECT_TRUE(store->toast.peek());
}

TEST_F(Popups, DialogsLieAboveTheGraphAndReplaceTheOthers) {
    const DialogRequest dialog{.symbol = "x", .title = "Sure?", .confirmTitle = "Yes"};
    struct Case {
        Popup below;
        std::optional<Popup> after;
    };
    // An answered dialog brings the graph back but not quick open, which is gone for good.
    for (auto [below, after] : QList<Case>{{Popup::gitGraph, Popup::gitGraph}, {Popup::quickOpen, {}}}) {
        store->showPopup(below);
        const FocusToken token = store->gitGraph->graphFocusToken.peek();
        store->presentDialog(dialog);
        store->presentDialog(dialog);  // the second knows as well what lay below the first
        store->answerDialog(false);
        EXPECT_EQ(store->popup.peek(), after);
        EXPECT_EQ(store->gitGraph->graphFocusToken.peek() != token, after.has_value());
        store->closePopup(true);
        EXPECT_FALSE(store->popup.peek());
    }
    store->showPopup(Popup::gitGraph);
    store->presentDialog(dialog);
    // Another popup in the dialog's place also drops the memory of the graph, so closing it must
    // not bring the graph back.
    store->showPopup(Popup::settings);
    EXPECT_FALSE(store->graphUnderDialog.peek());
    store->closePopup(true);
    EXPECT_FALSE(store->popup.peek());
}

TEST_F(Popups, GiveTheKeyboardBack) {
    Window window({});
    auto* content = new QWidget;
    auto* field = new QWidget(content);
    auto* popup = new QWidget(content);
    window.setContent(content);
    window.show();
    store->window = &window;

    giveFocus(field);
    store->showPopup(Popup::findInPath);
    giveFocus(popup);
    store->showPopup(Popup::settings);
    // The focus returns to where it was before the first popup, not to the widget of the popup
    // that was replaced.
    store->closePopup(true);
    EXPECT_EQ(focusedView(&window), field);

    store->viewerVisible.set(false);
    store->showPopup(Popup::settings);
    // The widget that should get the focus back dies while the popup is open.
    delete field;
    add("/some/where");
    store->selectedProjectID.set(store->projects.peek().first()->id);
    const FocusToken token = store->listFocusToken.peek();
    store->closePopup(true);  // the first region that is there takes it
    EXPECT_NE(store->listFocusToken.peek(), token);
    EXPECT_TRUE(store->listFocusToken.peek().isOpen());
}
