/*
 * Tests the one dialog that a store shows at a time: how it is answered, replaced or kept open. A
 * test fills a DialogRequest with callbacks that write into local variables, presents it and then
 * answers as the user would. The store takes the dialog down before it runs a callback, so a
 * callback may present the next one. An answer that an input's check refuses runs no callback and
 * leaves the dialog where it is.
 */
#include "git/Git.h"
#include "store/store_fixture.h"

using namespace qorv;
using namespace qorv::test;

using Dialogs = StoreTest;

// Every way to end a dialog runs exactly one of its actions, when it has gone.
TEST_F(Dialogs, RunOneActionAfterTheyHaveGone) {
    QStringList ran;
    auto note = [&](const QString& what) {
        // Copies the name, as the reference may not outlive this call, and checks when the
        // callback runs that the dialog has already gone.
        return [&, what] {
            EXPECT_FALSE(store->dialog.peek());
            ran.append(what);
        };
    };
    DialogRequest question{.symbol = "trash",
                           .title = "Delete?",
                           .items = {{.title = "a", .actions = {{.symbol = "xmark", .help = "Remove"}}}},
                           .confirmTitle = "Delete",
                           .onConfirm = note("confirm"),
                           .onCancel = note("cancel"),
                           .onAlternate = note("alternate"),
                           .onItemAction = [&](int item, int action) { note(QString("item %1 %2").arg(item).arg(action))(); }};
    struct Case {
        QString ends;
        std::function<void()> end;
    };
    // The last two do not answer the dialog: closing the popup, or showing another in its place,
    // counts as cancelling.
    const QList<Case> cases = {
        {"confirm", [&] { store->answerDialog(true); }},      {"cancel", [&] { store->answerDialog(false); }},
        {"alternate", [&] { store->takeDialogAlternate(); }}, {"item 0 0", [&] { store->dialogItemAction(0, 0); }},
        {"cancel", [&] { store->closePopup(true); }},         {"cancel", [&] { store->showPopup(Popup::findInPath); }},
    };
    for (const auto& [ends, end] : cases) {
        ran.clear();
        store->presentDialog(question);
        store->dialogItemAction(0, 1);  // there are no such buttons
        store->dialogItemAction(-1, 0);
        EXPECT_EQ(ran, QStringList());
        end();
        // Compares the whole list, so an action run twice, or a second one beside it, fails too.
        EXPECT_EQ(ran, QStringList{ends});
    }
}

TEST_F(Dialogs, MayLeadToTheNext) {
    QStringList cancelled;
    auto named = [&](const QString& title) {
        return DialogRequest{.symbol = "x", .title = title, .confirmTitle = "OK", .onCancel = [&, title] { cancelled += title; }};
    };
    auto first = named("first");
    first.onConfirm = [&] { store->presentDialog(named("second")); };
    store->presentDialog(first);
    // The popup is a dialog before and after, so it takes a new token to tell the second from the
    // first.
    const FocusToken token = store->dialogFocusToken.peek();
    store->answerDialog(true);
    EXPECT_EQ(store->dialog.peek()->title, "second");
    EXPECT_EQ(store->popup.peek(), Popup::dialog);
    EXPECT_NE(store->dialogFocusToken.peek(), token);
    EXPECT_EQ(cancelled, QStringList());

    store->presentDialog(named("third"));  // takes its place
    EXPECT_EQ(cancelled, QStringList{"second"});
    EXPECT_EQ(store->dialog.peek()->title, "third");
}

TEST_F(Dialogs, KeepWhatCannotBeAccepted) {
    QString name, both;
    int secondChecks = 0;
    // Refuses a space anywhere, so it has to see the text after its ends are stripped: " main\t"
    // passes as "main", "two words" does not.
    auto refuse = [](const QString& text) { return text.contains(' ') ? std::optional<QString>("no blanks") : std::nullopt; };
    DialogRequest request{.symbol = "x", .title = "Name", .confirmTitle = "OK"};
    request.input = DialogRequest::Input{.placeholder = "name", .text = " main\t", .problem = refuse};
    request.onConfirm = [&](const DialogRequest::Answer& answer) { name = answer.text; };

    store->presentDialog(request);
    store->answerDialog(true, "two words");
    EXPECT_TRUE(store->dialog.peek());
    store->answerDialog(true, "  side\n");  // a line break is no blank
    EXPECT_EQ(name, "side\n");
    store->presentDialog(request);
    // Without a text, the answer is the one the input began with.
    store->answerDialog(true);
    EXPECT_EQ(name, "main");

    request.secondInput = DialogRequest::Input{.placeholder = "folder", .text = "a b", .problem = [&](const QString& text) {
                                                   secondChecks++;
                                                   return refuse(text);
                                               }};
    request.choices = {{.title = "one"}, {.title = "two"}, {.title = "three"}};
    request.option = DialogRequest::Option{.title = "all"};
    request.onConfirm = [&](const DialogRequest::Answer& answer) {
        both = QString("%1|%2|%3|%4").arg(answer.text, answer.secondText).arg(answer.choice).arg(answer.option);
    };
    store->presentDialog(request);
    // The first input is refused, so the second is not even checked.
    store->answerDialog(true, "x y", "fine");
    EXPECT_EQ(secondChecks, 0);
    // The second input falls back to its own "a b", which is refused.
    store->answerDialog(true, "x");
    EXPECT_TRUE(store->dialog.peek());
    // Beyond the three choices the last is taken, index 2.
    store->pickDialogChoice(99);
    store->toggleDialogOption();
    store->answerDialog(true, "x", " /tmp/x ");
    EXPECT_EQ(both, "x|/tmp/x|2|1");
    request.secondInput = DialogRequest::Input{.placeholder = "password", .isHidden = true};
    store->presentDialog(request);
    // Hidden input keeps its blanks, and the dialog presented anew starts again with choice 0 and
    // the option off.
    store->answerDialog(true, "x", " a blank at the end ");
    EXPECT_EQ(both, "x| a blank at the end |0|0");
}

TEST_F(Dialogs, ShowErrorsWithWhatGitSaid) {
    store->showError("Failed", Error{"The disk is full."}, "Nothing was written.");
    EXPECT_EQ(store->dialog.peek()->message, "The disk is full.\n\nNothing was written.");
    EXPECT_FALSE(store->dialog.peek()->output);

    std::optional<Error> failure;
    const Repository repository;
    try {
        Git::run({"switch", "nowhere"}, repository.location());
    } catch (const Error& error) {
        // The copy holds only what Error itself has, so Git's output must not live in a derived
        // class. Had nothing been thrown, value() below would fail the test.
        failure = error;  // as every caller keeps it
    }
    store->showError("Failed", failure.value());
    EXPECT_EQ(store->dialog.peek()->output, "fatal: invalid reference: nowhere");
    EXPECT_EQ(store->dialog.peek()->message, "");
}

TEST(DialogItems, NameFilesAndCountTheRest) {
    const QList<FileChange> changes = {{.path = "main.c"}, {.path = "src/app/main.c"}, {.path = "x"}};
    // Two of the three fit, so one is hidden. The folder goes into the detail, which is empty for
    // a file at the top.
    auto [items, hidden] = DialogRequest::fileItems(changes, 2);
    EXPECT_EQ(hidden, 1);
    ASSERT_EQ(items.size(), 2);
    EXPECT_EQ(items[0].title + '|' + items[0].detail, "main.c|");
    EXPECT_EQ(items[1].title + '|' + items[1].detail, "main.c|src/app");
    EXPECT_EQ(DialogRequest::fileItems(changes, 6).hidden, 0);
}
