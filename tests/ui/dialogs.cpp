/*
 * Tests how questions reach somebody who is busy at the keyboard. The fixture lays the popup layer
 * over a list that counts the keys it gets, so a test can tell whether a key went to the dialog,
 * was swallowed or reached what lies behind. Dialogs are asked for through the store, often under
 * an errand that says which request they belong to; those that come at a bad moment wait among the
 * late dialogs until they are opened. Keys typed ahead are collected for an awaited dialog.
 * begin() has to come before a dialog is asked for, and where reading time matters, tests hold the
 * clock.
 */
#include "store/AddingProjects.h"
#include "store/AwaitedDialog.h"
#include "support.h"

#include "model/Project.h"
#include "platform/drawing/fonts.h"
#include "platform/input/clipboard.h"
#include "platform/windows/focus.h"
#include "store/LateDialogs.h"
#include "store/RemovingProjects.h"
#include "store/graph/GraphPopup.h"
#include "support/repository.h"
#include "ui/popups/PopupLayer.h"
#include "view/access.h"
#include "view/focus.h"

#include <QLineEdit>
#include <QMimeData>

namespace qorv {
namespace {

using namespace view;

struct Dialogs : UiTest {
    // The list is a text with a key catcher, and the popup layer is built over it while the store
    // has a popup. A key that reaches the catcher raises keysBehind, by which tests see what a
    // dialog let through.
    struct Panels : Component {
        AppStore* store;
        int* keysBehind;
        View body() {
            return ZStack({
                Text("behind").onClick([] {}).background(KeyCatcher{
                    .focusToken = *store->listFocusToken, .name = "list",
                    .onKey = [this](auto&) { return ++*keysBehind, false; }}),
                store->popup ? Floating(PopupLayer{.popup = **store->popup}) : nothing,
            });
        }
    };
    // The list must hold the keyboard before a test goes on: present() waits for the focus to
    // leave it, and many tests check that it comes back there.
    void begin(QSizeF size = {800, 600}) {
        host = &show(View(Panels{.store = store.get(), .keysBehind = &keysBehind}).provide(store.get()), size);
        store->window = window.get();
        store->listFocusToken.set(FocusToken::next());
        EXPECT_TRUE(test::waitFor([&] { return focusName(window.get()) == "list"; }));
    }
    // For dialogs that open at once. Button titles and the cancel handler are set here whatever
    // the request says, while its own confirm handler is kept. The focus is read after the dialog
    // is asked for and then has to change, so one that is put off would make the wait fail.
    void present(DialogRequest request) {
        request.confirmTitle = "Do It";
        request.cancelTitle = "Cancel";
        request.onCancel = [this] { told << "cancelled"; };
        if (!request.onConfirm) request.onConfirm = [this] { told << "confirmed"; };
        store->presentDialog(std::move(request));
        QWidget* before = focusedView(window.get());
        EXPECT_TRUE(test::waitFor([&] { return focusedView(window.get()) != before; }));
        host->settle();
    }
    // No value means that the text is accepted; otherwise the value is the reason to show.
    static std::optional<QString> refusesSpaces(const QString& text) {
        return text.contains(' ') ? std::optional<QString>("no spaces") : std::nullopt;
    }
    QString heard() const {                        // of the control with the keyboard
        auto* now = view::focusedElement(*host);
        return now ? view::spokenAs(*now)->name : "lost";
    }
    QList<QLineEdit*> fields() const { return host->findChildren<QLineEdit*>(); }
    // Also empty when the keyboard is not in a line edit at all.
    QString focusedText() const {
        auto* field = qobject_cast<QLineEdit*>(focusedView(window.get()));
        return field ? field->text() : QString();
    }
    Host* host = nullptr;
    QStringList told;
    // Tests with several cases set it back to 0 at the start of each.
    int keysBehind = 0;
};

// As of a hook: why it refuses stands at the end.
TEST_F(Dialogs, ShowTheEndOfALongOutputAtOnce) {
    begin();
    for (const int lines : {40, 100'000}) {
        present({.title = "Commit failed", .output = QString("checked\n").repeated(lines) + "3 errors"});
        // Stays an empty rectangle at 0 if the text is not found, and then the first check below
        // fails.
        QRectF output;
        eachVisible(*host->tree().root, [&](Element& e) {
            if (e.node().text(e).endsWith("3 errors")) output = e.frameInWindow();
            return true;
        });
        // The top lies above the window and the bottom inside it, so the output is scrolled to its
        // end.
        EXPECT_LT(output.top(), 0) << lines;
        EXPECT_GT(output.bottom(), 0) << lines;
        EXPECT_LT(output.bottom(), 600) << lines;
        press("⎋");
    }
}

TEST_F(Dialogs, AreAnsweredByKeysAndGiveTheKeyboardBack) {
    begin();
    for (auto key : {"↩", "⎋"}) {
        present({.symbol = "trash", .title = "Sure?"});
        press(key);
        EXPECT_FALSE(has("Sure?"));
        EXPECT_EQ(focusName(window.get()), "list");
    }
    EXPECT_EQ(told, QStringList({"confirmed", "cancelled"}));
    present({.symbol = "trash", .title = "Sure?"});
    robot::click(window.get(), {10, 10});          // beside it
    // A click beside the dialog answers it too, which makes the third entry.
    EXPECT_EQ(told.size(), 3);
}

TEST_F(Dialogs, KeepTheTabKeyInside) {
    begin();
    present({.symbol = "trash", .title = "Sure?", .option = DialogRequest::Option{.title = "Really"}});
    QStringList seen;
    // There are three stops, the option and two buttons, so six presses go round twice and end at
    // Do It.
    for (int i = 0; i < 6; i++) {
        press("⇥");
        seen << heard();
    }
    EXPECT_EQ(seen, QStringList({"Really", "Cancel", "Do It", "Really", "Cancel", "Do It"}));
    // Back from Do It over Cancel to the option, which Space switches on.
    press("⇧⇥");
    press("⇧⇥");
    press("Space");
    EXPECT_TRUE((*store->dialog)->option->isOn);
}

TEST_F(Dialogs, LeaveNoKeyToTheListsBelowLikeAnyPopup) {
    begin();
    store->showPopup(Popup::settings);
    host->settle();
    // The popup itself has the keyboard first; its controls get it by Tab.
    EXPECT_EQ(focusName(window.get()), "popup");
    press("⇥");
    EXPECT_EQ(heard(), "General");
    press("⎋");
    EXPECT_EQ(focusName(window.get()), "list");
}

TEST_F(Dialogs, GoLikeAnyPopupWhenSomebodyTypesBehindThem) {
    begin();
    store->showPopup(Popup::settings);
    host->settle();
    press("⇥");
    EXPECT_EQ(heard(), "General");
    // A new token for the list claims the keyboard from behind. The popup has to close and must
    // not take the keyboard back.
    store->listFocusToken.set(FocusToken::next());
    EXPECT_TRUE(test::waitFor([&] { return !store->popup.peek(); }));
    EXPECT_EQ(focusName(window.get()), "list");
}

// Two are asked for one after the other, and each takes a moment to come.
TEST_F(Dialogs, TakeWhatWasTypedForThemselves) {
    begin();
    // The collected keys have to be held until the dialog is presented under the same errand, and
    // are let go right after that.
    const auto ask = [this](const char* title, std::shared_ptr<AwaitedDialog::Keys>& typed, const Errand& errand) {
        const ErrandScope whose(errand);
        store->presentDialog(
            {.symbol = "folder", .title = title, .confirmTitle = "OK", .input = DialogRequest::Input{.placeholder = title}});
        typed.reset();
    };
    const Errand first;
    auto forFirst = AwaitedDialog::withField(*store, first);
    robot::type(window.get(), "one");
    const Errand second;
    // From here on what is typed belongs to the second question, although neither dialog is there
    // yet.
    auto forSecond = AwaitedDialog::withField(*store, second);
    robot::type(window.get(), "tw");
    robot::compose({}, "o");                       // an input method
    ask("First", forFirst, first);
    EXPECT_TRUE(test::waitFor([&] { return focusedText() == "one"; }));
    ask("Second", forSecond, second);
    // The second could not open over the first and waits. Once opened it has tw and the composed o
    // in its field.
    store->answerDialog(true);
    store->lateDialogs->openNext();
    EXPECT_TRUE(test::waitFor([&] { return has("Second") && focusedText() == "two"; }));
}

// Somebody knows the question, and has answered it before it comes. What he types next is for the text in which he was.
TEST_F(Dialogs, AreAnsweredBeforeTheyCome) {
    begin();
    const auto proposed = [](const QString& name) { return "~/" + name; };
    // isOpen presents the dialog before the typing instead of after it, and hasSecond adds a field
    // that follows the first. In the last case the tab moves on to that field, where /tmp/w takes
    // the place of the proposed ~/side.
    const struct {
        const char* when;
        bool isOpen, hasSecond;
        QString typed, answer;
    } cases[] = {
        {"long before", false, false, "side", "side, "},
        {"before its field is built", true, false, "side", "side, "},
        {"with a field that follows", false, true, "side", "side, ~/side"},
        {"in both fields", false, true, "side\t/tmp/w", "side, /tmp/w"},
    };
    for (const auto& [when, isOpen, hasSecond, keys, answer] : cases) {
        told.clear();
        keysBehind = 0;
        DialogRequest request{.title = "Name", .confirmTitle = "OK", .input = DialogRequest::Input{.problem = refusesSpaces}};
        // Both texts are joined, so without a second field nothing stands behind the comma.
        request.onConfirm = [this](const DialogRequest::Answer& given) { told << given.text + ", " + given.secondText; };
        if (hasSecond) request.secondInput = DialogRequest::Input{.follows = proposed};
        const ErrandScope asked{Errand()};
        auto typed = AwaitedDialog::withField(*store);
        if (isOpen) {
            store->presentDialog(request);
            typed.reset();
        }
        for (const QChar key : keys) key == '\t' ? press("⇥") : robot::type(window.get(), key);
        // Return completes the answer. The two letters after it belong to the list, hence the 2
        // for keysBehind below.
        press("↩");
        robot::type(window.get(), "on");
        if (!isOpen) store->presentDialog(request);
        typed.reset();
        store->lateDialogs->openNext();
        EXPECT_TRUE(test::waitFor([&] { return !told.isEmpty(); })) << when;
        EXPECT_EQ(told, QStringList(answer)) << when;
        EXPECT_EQ(keysBehind, 2) << when;
        EXPECT_EQ(focusName(window.get()), "list") << when;
    }
}

// What follows Escape is for the text in which he was.
TEST_F(Dialogs, DoNotComeOnceTheyAreCancelled) {
    begin();
    const ErrandScope asked{Errand()};
    const auto typed = AwaitedDialog::withField(*store);
    robot::type(window.get(), "si");
    // Escape ends the collecting: the two letters before it are kept from the list, the two after
    // it reach it.
    press("⎋");
    robot::type(window.get(), "on");
    EXPECT_EQ(keysBehind, 2);
    DialogRequest request{.title = "Name", .confirmTitle = "OK", .input = DialogRequest::Input{}};
    request.onCancel = [this] { told << "cancelled"; };
    store->presentDialog(std::move(request));
    // Nothing opens and nothing waits, but the cancel handler still runs, so whoever asked learns
    // of it.
    EXPECT_FALSE(store->dialog.peek());
    EXPECT_TRUE(store->lateDialogs->waiting.peek().isEmpty());
    EXPECT_EQ(told, QStringList("cancelled"));
}

// As a push that wants a password, while Git still lists the branches for a new one.
TEST_F(Dialogs, TakeNoAnswerToAnotherQuestion) {
    begin();
    // Ties the typed keys to one request. A dialog of another errand must not get them, least of
    // all in a field for a password.
    const Errand branch;
    auto typed = AwaitedDialog::withField(*store, branch);
    robot::type(window.get(), "side");
    press("↩");
    {
        const ErrandScope push{Errand()};
        present({.title = "Log in", .input = DialogRequest::Input{.isHidden = true}});
    }
    EXPECT_EQ(focusedText(), "");
    press("⎋");
    EXPECT_EQ(told, QStringList("cancelled"));
    // Under the first errand again, the answer given earlier fits: the dialog is confirmed with
    // side before presentDialog() returns.
    const ErrandScope asked(branch);
    DialogRequest request{.title = "Name", .confirmTitle = "OK", .input = DialogRequest::Input{}};
    request.onConfirm = [this](const DialogRequest::Answer& answer) { told << answer.text; };
    store->presentDialog(request);
    EXPECT_EQ(told, QStringList({"cancelled", "side"}));
}

// The name stays in the field, and whoever types on keeps the keyboard.
TEST_F(Dialogs, ComeWithAnAnswerThatCannotBeAccepted) {
    begin();
    FakeClock clock;
    // Letters typed before the dialog is asked for keep it from opening, and letters typed
    // afterwards make it step back. Either way both letters go to the list and the dialog waits.
    for (const bool typesOn : {false, true}) {
        keysBehind = 0;
        const ErrandScope asked{Errand()};
        auto typed = AwaitedDialog::withField(*store);
        clock.advance(std::chrono::milliseconds(10));
        robot::type(window.get(), "a b");
        press("↩");
        if (typesOn) robot::type(window.get(), "on");
        const DialogRequest::Input name{.problem = refusesSpaces};
        store->presentDialog({.title = "Name", .confirmTitle = "OK", .cancelTitle = "Cancel", .input = name});
        typed.reset();
        EXPECT_EQ(store->dialog.peek().has_value(), !typesOn);
        if (!typesOn) robot::type(window.get(), "on");
        EXPECT_EQ(keysBehind, 2);
        store->lateDialogs->openNext();
        // The refused answer has survived the waiting and stands in the field, with the reason
        // shown.
        EXPECT_TRUE(test::waitFor([&] { return focusedText() == "a b"; })) << focusedText().toStdString();
        EXPECT_TRUE(has("no spaces"));
        press("⎋");
    }
}

// ---------------------------------------------------------------------------------------------------- Late ones

// Whatever somebody does after asking for something that takes a moment.
TEST_F(Dialogs, WaitForWhoeverHasGoneOn) {
    begin();
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"a letter", [this] { robot::type(window.get(), "a"); }},
        {"a click", [this] { robot::click(window.get(), {10, 10}); }},
        {"a composition", [] { robot::compose("ni", {}); robot::compose({}, "你"); }},
    };
    for (const auto& [what, act] : cases) {
        // Has to be made before the act: what somebody does after the errand began shows that he
        // has gone on.
        const Errand pull;
        act();
        {
            const ErrandScope whose(pull);
            store->presentDialog({.title = "Merge?", .confirmTitle = "Merge", .onConfirm = [&] { told << what; }});
        }
        host->settle();
        EXPECT_FALSE(has("Merge?")) << what;
        // While the dialog waits, Return belongs to the list and must not confirm a question that
        // nobody sees.
        press("↩");
        EXPECT_EQ(focusName(window.get()), "list");
        EXPECT_EQ(told, QStringList()) << what;
        // Opened on purpose, the dialog takes Return right away.
        store->lateDialogs->openNext();
        host->settle();
        press("↩");
        EXPECT_EQ(told, QStringList(what));
        told.clear();
    }
}

// Somebody has asked for it, and wants to confirm it before it is there, or before it can be read.
TEST_F(Dialogs, DropAnswersThatComeTooEarly) {
    begin();
    FakeClock clock;
    // The first three keys could answer a dialog without a field. The letter could not, so it
    // means that somebody has gone on.
    for (const QString key : {"↩", "␣", "⎋", "a"}) {
        keysBehind = 0;
        told.clear();
        const auto answer = [&] { key == "␣" || key == "a" ? robot::type(window.get(), key == "a" ? "a" : " ") : press(key); };
        const ErrandScope asked{Errand()};
        // Catches the answers while the question is still on its way.
        auto pressed = AwaitedDialog::withoutField(*store);
        clock.advance(std::chrono::milliseconds(400));
        answer();
        clock.advance(std::chrono::milliseconds(400));
        const auto push = [this] { told << "pushed"; };
        store->presentDialog({.title = "Push?", .confirmTitle = "Push", .cancelTitle = "Cancel", .onConfirm = push});
        pressed.reset();
        host->settle();
        const bool hasGoneOn = key == "a";
        // The letter reaches the list and puts the dialog off. The other keys reach nobody: the
        // list gets none of them, and the dialog opens unanswered.
        EXPECT_EQ(keysBehind, hasGoneOn ? 1 : 0) << qPrintable(key);
        EXPECT_EQ(has("Push?"), !hasGoneOn) << qPrintable(key);
        if (!hasGoneOn) {
            // The clock has not moved since the dialog opened, so this answer comes before the
            // question can have been read and is dropped as well. After another 400 ms, Return
            // counts.
            answer();
            EXPECT_TRUE(has("Push?")) << qPrintable(key);
            EXPECT_EQ(keysBehind, 0) << qPrintable(key);
            clock.advance(std::chrono::milliseconds(400));
        }
        // Brings up the dialog that the letter put off. The clock stands still for it, yet Return
        // confirms, because it was opened on purpose.
        store->lateDialogs->openNext();
        host->settle();
        press("↩");
        EXPECT_EQ(told, QStringList("pushed")) << qPrintable(key);
    }
}

// It opens while somebody is about to press the next key.
TEST_F(Dialogs, StepBackFromAKeyThatWasMeantForWhatLayBelow) {
    begin();
    // While the clock stands, the dialog stays too new to have been read.
    const FakeClock stopped;
    {
        const ErrandScope whose(Errand::unasked());
        present({.title = "Commit failed"});
    }
    EXPECT_TRUE(has("Commit failed"));
    press("↩");
    EXPECT_FALSE(has("Commit failed"));
    EXPECT_EQ(focusName(window.get()), "list");
    // Neither handler has run: the dialog is not answered but put back among the waiting ones.
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(store->lateDialogs->waiting.peek().size(), 1);
    store->lateDialogs->openNext();
    host->settle();
    // The clock still stands, but now the dialog was opened on purpose, so the same key confirms
    // it.
    press("↩");
    EXPECT_EQ(told, QStringList("confirmed"));
}

// Who writes from a sheet of paper does not look up.
TEST_F(Dialogs, TakeNoLettersThatTheyHaveNoFieldFor) {
    begin();
    {
        const ErrandScope whose(Errand::unasked());
        present({.title = "Merge?"});
    }
    // Rules out the other reason to step back: the dialog has been there long enough to be read,
    // so it is the letters that send it away.
    EXPECT_TRUE(test::waitFor([&] { return store->lateDialogs->canBeRead(); }));
    robot::type(window.get(), "on");
    press("↩");
    EXPECT_FALSE(has("Merge?"));
    // Return came behind the letters and went the same way, so it confirmed nothing.
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(store->lateDialogs->waiting.peek().size(), 1);
}

// As of a server that gives up while somebody types the password: its other half is not for the text behind.
TEST_F(Dialogs, KeepTheKeysWhenTheyTellSomethingElse) {
    begin();
    const FakeClock stopped;
    present({.title = "Password?", .input = DialogRequest::Input{}, .tag = "login"});
    robot::type(window.get(), "ses");
    // The same tag puts it in the place of the dialog in whose field somebody types. It has no
    // field, yet the rest of the word stays with it and does not send it away, as letters do in
    // the test above.
    present({.title = "Nobody waits", .tag = "login"});
    robot::type(window.get(), "ame");
    EXPECT_TRUE(has("Nobody waits"));
    EXPECT_EQ(focusName(window.get()), "dialog");
    EXPECT_TRUE(store->lateDialogs->waiting.peek().isEmpty());
}

// As of a pull in six repositories.
TEST_F(Dialogs, OpenOneAfterTheOther) {
    begin();
    {
        // All three belong to one errand. The first opens and the others wait; an answer brings up
        // the next without openNext().
        const ErrandScope whose{Errand()};
        for (auto title : {"First?", "Second?", "Third?"})
            store->presentDialog({.title = title, .confirmTitle = "OK", .onConfirm = [this, title] { told << title; }});
    }
    for (auto title : {"First?", "Second?", "Third?"}) {
        // Return would be dropped before the dialog can be read, so being visible and having the
        // keyboard is not enough.
        ASSERT_TRUE(test::waitFor([&] {
            return has(title) && focusName(window.get()) == "dialog" && store->lateDialogs->canBeRead();
        })) << title;
        press("↩");
    }
    EXPECT_EQ(told, QStringList({"First?", "Second?", "Third?"}));
}

// As by a double click on a button whose question takes a moment.
TEST_F(Dialogs, AreThereOnceWhenAskedForTwice) {
    begin();
    // Two errands, as two clicks would make, ask the same question. The second is not queued
    // behind the first.
    const Errand first, second;
    for (const Errand& each : {first, second}) {
        const ErrandScope whose(each);
        store->presentDialog({.title = "Push?", .confirmTitle = "Push", .cancelTitle = "Cancel"});
    }
    EXPECT_TRUE(store->lateDialogs->waiting.peek().isEmpty());
}

// "Terminal" works behind an open question, too. Whoever goes there at once has not seen that his pull asks for a password.
TEST_F(Dialogs, AreLeftWithTheKeyboard) {
    begin();
    FakeClock clock;
    // A dialog that there was no time to read is put off unanswered. After 300 ms it counts as
    // read, and leaving it cancels it.
    for (const bool isRead : {false, true}) {
        const QString title = isRead ? "Push?" : "Password?";
        present({.title = title});
        if (isRead) clock.advance(std::chrono::milliseconds(300));
        store->listFocusToken.set(FocusToken::next());
        EXPECT_TRUE(test::waitFor([&] { return !has(title); }));
        EXPECT_EQ(focusName(window.get()), "list");
        EXPECT_EQ(told, isRead ? QStringList("cancelled") : QStringList());
        // In the first round Password? waits. In the second Push? was cancelled and adds nothing,
        // so Password? is still alone.
        EXPECT_EQ(store->lateDialogs->waiting.peek().size(), 1) << isRead;
    }
}

// The next commit has passed: nobody needs to read why the last one was refused.
TEST_F(Dialogs, GoWhenTheyNoLongerMatter) {
    begin();
    // The errand is about a repository and a piece of work. Both have to match before a later
    // errand drops what an earlier one told.
    const auto in = [](const char* repository, const char* work) { return Errand::unasked().about({repository, work}); };
    // Somebody types, so the dialogs below wait instead of opening.
    robot::type(window.get(), "a");
    const auto refuse = [&](const Errand& errand) {
        const ErrandScope whose(errand);
        store->presentDialog({.title = "Commit failed", .confirmTitle = "OK"});
    };
    const Errand first = in("app", "Committing… main");
    refuse(first);
    refuse(in("app", "Pushing… main"));
    refuse(in("lib", "Committing… main"));
    {
        // News under the very errand of the refusal leaves the refusal where it is, so three still
        // wait.
        const ErrandScope same(first);
        store->showToast("And this as well");
    }
    EXPECT_EQ(store->lateDialogs->waiting.peek().size(), 3);
    // A new errand about the same work in the same repository: its toast drops the first refusal.
    // The push in app and the commit in lib have nothing to do with it, so 3 become 2.
    const ErrandScope next(in("app", "Committing… main"));
    store->showToast("Committed 3 files");
    EXPECT_EQ(store->lateDialogs->waiting.peek().size(), 2);
}

// How to settle conflicts, which somebody has settled before he came to read it.
TEST_F(Dialogs, GoWhenWhatTheyTellOfIsOver) {
    begin();
    Observed<bool> isOver = false;
    robot::type(window.get(), "a");
    const ErrandScope whose(Errand::unasked());
    store->presentDialog({.title = "It stopped", .confirmTitle = "OK", .isOver = [&] { return *isOver; }});
    EXPECT_EQ(store->lateDialogs->waiting.peek().size(), 1);
    // The condition reads an observed value, so changing that value is enough to drop the waiting
    // dialog; nobody has to ask again.
    isOver.set(true);
    EXPECT_TRUE(test::waitFor([&] { return store->lateDialogs->waiting.peek().isEmpty(); }));
}

// Who asks once more is told how things are now. What was told before must not come back once that is answered.
TEST_F(Dialogs, TakeThePlaceOfWhatTheyMakeUntrue) {
    begin();
    // Nothing counts as read while the clock stands, so a dialog that has to make room for another
    // matter is put off and not cancelled.
    const FakeClock stopped;
    const auto tell = [&](const char* title, const char* work) {
        const ErrandScope whose(Errand().about({"app", work}));
        present({.title = title});
    };
    tell("Push rejected", "Pushing… main");
    // The same work in the same repository makes the first one untrue: it is cancelled and does
    // not wait.
    tell("Both have moved on", "Pushing… main");
    EXPECT_EQ(told, QStringList("cancelled"));
    EXPECT_TRUE(store->lateDialogs->waiting.peek().isEmpty());
    tell("Merge?", "Merging… main");               // another matter: the question before was not read yet
    EXPECT_EQ(told.size(), 1);
    // Both have moved on is the one that waits. It was not cancelled, so told keeps its single
    // entry.
    EXPECT_EQ(store->lateDialogs->waiting.peek().size(), 1);
}

TEST_F(Dialogs, AreWithdrawnWhereverTheyAre) {
    begin();
    present({.title = "Log in?", .tag = "one"});
    {
        const ErrandScope whose(Errand::unasked());
        store->presentDialog(
            {.title = "And there?", .confirmTitle = "OK", .onCancel = [this] { told << "cancelled"; }, .tag = "two"});
    }
    // One dialog is open and the other waits, and the tag finds either. Neither cancel handler
    // runs, as nobody has answered.
    store->lateDialogs->withdraw("two");
    EXPECT_TRUE(store->lateDialogs->waiting.peek().isEmpty());
    store->lateDialogs->withdraw("one");
    host->settle();
    EXPECT_FALSE(has("Log in?"));
    EXPECT_EQ(told, QStringList());
}

TEST_F(Dialogs, LeaveNoTypedKeyToTheListBelowWhenTheyGoByThemselves) {
    begin();
    const auto project = std::make_shared<Project>(Location::folder("/no/repository"));
    store->projects.set({project});
    store->selectedProjectID.set(project->id);
    const auto giveUp = [&] { store->lateDialogs->withdraw("login"); };      // the server did, while somebody types its password
    const auto remove = [&] { RemovingProjects::remove(*store, *project); };
    // Two ways in which a dialog goes without an answer while somebody is in the middle of a word.
    for (const Action& go : {Action(giveUp), Action(remove)}) {
        keysBehind = 0;
        present({.title = "Log in?", .input = DialogRequest::Input{.isHidden = true}, .tag = "login"});
        robot::type(window.get(), "se");
        go();
        // The dialog is gone but the word is not finished. These letters, Backspace and Return are
        // swallowed even after the list has the keyboard again, where they could set something
        // off.
        robot::type(window.get(), "c");
        ASSERT_TRUE(test::waitFor([&] { return focusName(window.get()) == "list"; }));
        robot::type(window.get(), "ret");
        press("⌫");
        press("↩");
        EXPECT_EQ(keysBehind, 0);
        // The click shows that he has turned to the list, so the swallowing ends and the next key
        // is the first to count.
        click("behind");
        press("↩");
        EXPECT_EQ(keysBehind, 1);
    }
}

// Who goes on elsewhere types there, and the rest is still in the field when the dialog is opened.
TEST_F(Dialogs, LeaveTheKeysToWhoeverHasGoneOn) {
    begin();
    const Errand asked;
    auto typed = AwaitedDialog::withField(*store, asked);
    robot::type(window.get(), "side");
    // The click ends the typing for the dialog: side is kept for its field, and the x goes
    // elsewhere. Because of both, the dialog waits until it is opened.
    robot::click(window.get(), {10, 10});
    robot::type(window.get(), "x");
    {
        const ErrandScope whose(asked);
        store->presentDialog({.title = "Name", .confirmTitle = "OK", .input = DialogRequest::Input{.placeholder = "name"}});
    }
    typed.reset();
    host->settle();
    EXPECT_FALSE(has("Name"));
    store->lateDialogs->openNext();
    EXPECT_TRUE(test::waitFor([&] { return focusedText() == "side"; })) << focusedText().toStdString();
}

TEST_F(Dialogs, GoToTheFieldAtFault) {
    begin();
    auto request = [&] {
        return DialogRequest{
            .symbol = "folder",
            .title = "Names",
            .input = DialogRequest::Input{.placeholder = "first", .text = "one", .problem = refusesSpaces},
            .secondInput = DialogRequest::Input{.placeholder = "second", .problem = refusesSpaces,
                                                .follows = [](const QString& name) { return "~/" + name; }},
            .onConfirm = [this](const DialogRequest::Answer& answer) { told << answer.text + ", " + answer.secondText; },
        };
    };
    auto isAtFirst = [this] { return focusedText() == "one"; };           // the dialog itself has it for a turn
    present(request());
    EXPECT_TRUE(test::waitFor(isAtFirst));
    robot::type(window.get(), "t w");              // in place of what was selected
    EXPECT_TRUE(has("no spaces"));
    EXPECT_EQ(fields()[1]->text(), "~/t w");       // follows
    // Both fields hold a space now. Return leads on to the second, whose text is selected, so own
    // replaces all of it.
    press("↩");
    EXPECT_TRUE(test::waitFor([&] { return focusedText() == "~/t w"; }));
    robot::type(window.get(), "own");
    // Just the first field is still at fault, so Return goes back there instead of confirming.
    press("↩");
    EXPECT_TRUE(test::waitFor([&] { return focusedText() == "t w"; }));
    // Spaces around a text are cut off before it is checked: two is accepted, and the handler gets
    // it without them.
    robot::type(window.get(), " two ");
    EXPECT_EQ(fields()[1]->text(), "own");         // no longer
    EXPECT_FALSE(has("no spaces"));
    press("↩");
    EXPECT_EQ(told, QStringList("two, own"));

    present(request());                            // begins anew
    EXPECT_TRUE(test::waitFor(isAtFirst));
    EXPECT_EQ(fields().last()->text(), "~/one");
}

TEST_F(Dialogs, PutTheNameIntoAChosenFolder) {
    begin();
    // Notes where the panel starts and chooses /tmp/w. The text /src/app is taken apart for that:
    // choosing starts in /src, and the name app goes into the chosen folder.
    qorv::fakes().openPanel = [this](const OpenPanel& panel) { return told << panel.start, QStringList{"/tmp/w"}; };
    present({.symbol = "folder",
             .title = "Where",
             .input = DialogRequest::Input{.placeholder = "", .text = "/src/app", .pickParent = "Choose"}});
    click("Choose…");
    EXPECT_TRUE(test::waitFor([&] { return focusedText() == "/tmp/w/app"; }));
    EXPECT_EQ(told, QStringList("/src"));
}

// Who chooses the folder first still gets the name of what is typed then.
TEST_F(Dialogs, FollowANameIntoAChosenFolder) {
    begin();
    qorv::fakes().openPanel = [](const OpenPanel&) { return QStringList{"/tmp/w"}; };
    // Without a name there is no proposal, or the field would begin with a bare ~/ in it.
    const auto inHome = [](const QString& name) { return name.isEmpty() ? name : "~/" + name; };
    present({.symbol = "folder",
             .title = "Where",
             .input = DialogRequest::Input{.placeholder = "name"},
             .secondInput = DialogRequest::Input{
                 .placeholder = "folder", .problem = refusesSpaces, .follows = inHome, .pickParent = "Choose"}});
    click("Choose…");
    // The slash at the end leaves room for a name that is still to come. The field goes on
    // following, with the chosen folder in place of ~/, so typing side gives /tmp/w/side.
    EXPECT_TRUE(test::waitFor([&] { return fields()[1]->text() == "/tmp/w/"; }));
    giveFocus(fields()[0]);
    robot::type(window.get(), "side");
    EXPECT_EQ(fields()[1]->text(), "/tmp/w/side");
}

TEST_F(Dialogs, OfferChoicesToTheArrowKeys) {
    begin();
    int chosen = -1;
    present({.symbol = "folder", .title = "How", .choices = {{.title = "Merge"}, {.title = "Rebase"}, {.title = "Reset"}},
             .onConfirm = [&](const DialogRequest::Answer& answer) { chosen = answer.choice; }});
    // Starting at choice 0, the keys lead to 1, to 2, again to 2 because the end does not wrap
    // round, and back to 1.
    for (auto key : {"↓", "↓", "↓", "↑"}) press(key);
    press("↩");
    EXPECT_EQ(chosen, 1);
    present({.symbol = "folder", .title = "How", .choices = {{.title = "Merge"}, {.title = "Rebase"}},
             .onConfirm = [&](const DialogRequest::Answer& answer) { chosen = answer.choice; }});
    click("Rebase");
    click("Do It");
    EXPECT_EQ(chosen, 1);
}

// As many as there are remotes, or editors on this computer.
TEST_F(Dialogs, KeepThePickedOfManyChoicesInSight) {
    begin({800, 500});
    QList<DialogRequest::Choice> choices;
    for (int i = 0; i < 20; i++) choices << DialogRequest::Choice{.title = QString("remote %1").arg(i), .detail = "where it is"};
    present({.symbol = "arrow.up", .title = "Push where?", .choices = choices, .choice = 12});
    // Well inside a window 500 high, so a row hidden behind the title or the buttons would not
    // pass.
    const auto isInSight = [&](const char* text) { return at(text).y() > 100 && at(text).y() < 400; };
    EXPECT_TRUE(isInSight("remote 12"));
    // Seven steps from 12 end at 19, the last one.
    for (int i = 12; i < 19; i++) press("↓");
    EXPECT_TRUE(test::waitFor([&] { return isInSight("remote 19"); }));
    EXPECT_LT(at("Do It").y(), 480);
}

TEST_F(Dialogs, LetTheOutputBeCopied) {
    qorv::fakes().clipboard = std::make_shared<QMimeData>();
    begin();
    present({.symbol = "xmark.octagon", .title = "Push failed", .output = "fatal: refused\nhint: pull first"});
    // The click gives the output the keyboard, so that the two shortcuts after it apply to its
    // text.
    click("fatal: refused\nhint: pull first", {}, 2);
    press("⌘A");
    press("⌘C");
    EXPECT_EQ(pastedText(), "fatal: refused\nhint: pull first");
}

TEST_F(Dialogs, ScrollTheirListsByKeysToo) {
    begin();
    QList<DialogRequest::Item> items;
    for (int i = 0; i < 40; i++)
        items << DialogRequest::Item{.title = QString("file %1").arg(i), .actions = {{.symbol = "trash", .help = "Delete"}}};
    present({.symbol = "folder", .title = "Much", .items = items});
    // Within 160 of the middle of a window 600 high.
    auto inSight = [&](const char* text) { return std::abs(at(text).y() - 300) < 160; };
    // The first stop is the list itself, where the End key shows its last row and Home the first.
    press("⇥");
    press("↘");
    EXPECT_TRUE(inSight("file 39"));
    press("↖");
    // The first press reaches the button of file 0, so the twentieth reaches that of file 19, and
    // the list has to scroll along.
    for (int i = 0; i < 20; i++) press("⇥");       // through the buttons of the rows
    EXPECT_TRUE(inSight("file 19"));
    EXPECT_FALSE(inSight("file 0"));
}

// All of it stays in sight, whatever the window's size and that of the interface.
TEST_F(Dialogs, FitIntoTheWindow) {
    setInterfaceSize(16);
    begin({880, 520});
    QList<DialogRequest::Item> items;
    for (int i = 0; i < 40; i++) items << DialogRequest::Item{.title = QString("file %1").arg(i)};
    QStringList output;
    for (int i = 0; i < 100; i++) output << QString("line %1").arg(i);
    present({.symbol = "folder", .title = "Much", .message = "A message that is read first.", .items = items, .hiddenCount = 3,
             .output = output.join('\n')});
    for (auto text : {"Much", "A message that is read first.", "file 0", "Do It"}) {
        // Leaves 24 free at the top and at the bottom, so the texts have to lie between 24 and
        // 496.
        EXPECT_TRUE(QRectF(0, 24, 880, 520 - 48).contains(at(text))) << text;
    }
}

TEST_F(Dialogs, LieAboveTheFieldsOfTheGraph) {
    const test::Repository repository;
    repository.commit("First", "a", "1\n");
    AddingProjects::addFolders(*store, {repository.location()});
    ASSERT_TRUE(test::waitFor([&] { return store->selectedProject(); }));
    begin();
    GraphPopup::show(*store, *store->selectedProject(), {});
    host->settle();
    const auto below = fields();
    // Without a field below, the loop at the end would check nothing.
    ASSERT_FALSE(below.isEmpty());
    present({.symbol = "trash", .title = "Sure?"});
    // The dialog has no field of its own, so these are the graph's. Another widget found at the
    // middle of one means that the dialog's layer lies above it.
    for (QLineEdit* field : fields())
        EXPECT_NE(host->childAt(field->mapTo(host, field->rect().center())), field) << field->placeholderText().toStdString();
}

}  // namespace
}  // namespace qorv
