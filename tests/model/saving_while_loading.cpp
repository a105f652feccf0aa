// What is typed for a text that is just being loaded, for the first time or anew.

#include "model/saving.h"
#include "model/Find.h"
#include "model/RepositoryWork.h"
#include "platform/input/clipboard.h"

#include <QInputMethodEvent>
#include <QLineEdit>

#include <thread>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// As it is whenever another program commits.
TEST_F(Saving, KeepsTheTextWhileItsOtherSideIsLoadedAnew) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    show(change("a.txt"));
    viewer->focus();
    type("my ", 0);
    EXPECT_TRUE(save());
    repo.commit("second");
    type("and ", 0);
    const auto editor = viewer->editor;
    viewer->open(change("a.txt"), {}, true);
    type("more ", 1);
    settle();
    EXPECT_EQ(viewer->editor, editor);
    EXPECT_EQ(viewer->document->left->lines, QStringList({"my one", "two"}));
    EXPECT_EQ(text(), "and my one\nmore two");
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "and my one\nmore two\n");
}

TEST_F(Saving, LosesNothingWhileAFileLoads) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    viewer->open(change("a.txt"), {}, true);
    type("typed ", 0);
    settle();
    EXPECT_EQ(text(), "typed one");
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "typed one\n");
}

// It still shows then, and others may write into it before it is saved.
TEST_F(Saving, LeavesWhatShowsAsItIsWhileTheNextFileLoads) {
    repo.write("b.txt", "other\n");
    repo.commit("first", "a.txt", "1\n2\n3\n4\n5\n");
    repo.write("a.txt", "one\n2\n3\n4\nfive\n");
    show(change("a.txt"));
    type("typed ", 2);
    const auto left = viewer->editor;
    const QStringList seen = left->lines();
    viewer->open(change("b.txt"), {}, false);
    const QByteArray theirs = "1\n";
    left->change(0, [&] { return QList{left->adoptDiskText(*EditableText::decode(theirs), theirs, {})}; });
    EXPECT_EQ(viewer->document->right->lines, seen);
    EXPECT_EQ(canvas->hunkRows.size(), viewer->document->hunks.size());
    settle();
}

// Each load misses his last key, saves it and begins anew.
TEST_F(Saving, HoldsNobodyUpAtEveryKeyWhoTypesFasterThanHisTextLoads) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    viewer->open(change("a.txt"), {}, true);
    for (int key = 0; key < 200; ++key) {
        type("x", 0);
        std::this_thread::sleep_for(1ms);
        QCoreApplication::processEvents();
    }
    EXPECT_LT(writes, 5);
    pass(1s);
    EXPECT_EQ(text(), QString(200, 'x') + "one");
    EXPECT_EQ(repo.read("a.txt"), QByteArray(200, 'x') + "one\n");
}

// Git is at work, so the text has to wait, and whatever is read from the disk lacks it.
TEST_F(Saving, LetsHimTypeOnWhereHeIsWhileATextIsLoadedThatLacksHisWords) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    show(change("a.txt"));
    viewer->focus();
    canvas->placeCaret(1, 3);
    for (const char* word : {"x", "y", "z"}) {
        const auto commit = RepositoryWork::of(repo.location())->keepStill();
        press(Qt::Key_Return, "\r");
        press(Qt::Key_A, word);
        viewer->open(change("a.txt"), {}, true);
        settle();
        press(Qt::Key_A, word);
    }
    EXPECT_EQ(text(), "one\ntwo\nxx\nyy\nzz");
}

// It was read before that, but the answer comes after it.
TEST_F(Saving, TakesNothingForDeletedThatWasSavedWhileTheFileLoaded) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    viewer->open(change("a.txt"), {}, true);
    ASSERT_TRUE(test::waitFor([] { return backgroundCalls() > 0; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    type("typed ", 0);
    EXPECT_TRUE(save());
    settle();
    EXPECT_EQ(text(), "typed one");
    canvas->undo();
    EXPECT_EQ(text(), "one");
}

TEST_F(Saving, KeepsKeysForTheFileThatTheyAreMeantFor) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "two\n");
    show(file(repo, "a.txt"));
    viewer->focus();
    press(Qt::Key_X, "x");
    viewer->display(file(repo, "b.txt"));          // the old text still shows
    press(Qt::Key_Y, "y");                         // by somebody who has not opened the next one to edit it
    viewer->focus();
    press(Qt::Key_H, "h");
    press(Qt::Key_Return, "\r");
    QInputMethodEvent chinese;
    chinese.setCommitString("你");
    QCoreApplication::sendEvent(window->focusWidget(), &chinese);
    settle();
    EXPECT_EQ(text(), "h\n你two");
    press(Qt::Key_I, "i");
    EXPECT_EQ(text(), "h\n你itwo");
    EXPECT_EQ(repo.read("a.txt"), "xone\n");

    viewer->display(file(repo, "a.txt"));
    viewer->focus();
    press(Qt::Key_Z, "z");
    press(Qt::Key_Escape, {});                     // back to the list
    settle();
    EXPECT_EQ(text(), "xzone");
    EXPECT_EQ(repo.read("b.txt"), "h\n你itwo\n");
}

// Where Git is slow the text before still shows when he looks for a word or goes to a line.
TEST_F(Saving, KeepsKeysForAFileInWhichSomebodyHasLookedForAPlace) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "1\n2\n3\n");
    QLineEdit field(window.get());
    field.show();
    const std::tuple<const char*, std::function<void()>, const char*> cases[] = {
        {"a search", [&] { viewer->find->show(); field.setFocus(); viewer->find->close(); }, "xy1\n2\n3"},
        {"a line", [&] { field.setFocus(); viewer->goTo({1}); viewer->focus(); }, "xy1\nxy2\n3"},
    };
    for (const auto& [name, looks, expected] : cases) {
        SCOPED_TRACE(name);
        show(file(repo, "a.txt"));
        viewer->display(file(repo, "b.txt"));
        viewer->focus();
        looks();
        press(Qt::Key_X, "x");
        press(Qt::Key_Y, "y");
        settle();
        EXPECT_EQ(text(), expected);
    }
    EXPECT_EQ(repo.read("a.txt"), "one\n");

    viewer->open(file(repo, "b.txt"), {}, true);   // a text that is loaded anew is the one that is meant
    viewer->goTo({2});
    viewer->focus();
    press(Qt::Key_Z, "z");
    EXPECT_EQ(text(), "xy1\nxy2\nz3");
    settle();
    EXPECT_EQ(text(), "xy1\nxy2\nz3");
}

// On a busy machine somebody may have gone on before the first file is there, and come back.
TEST_F(Saving, BringsKeysIntoFilesThatWereLeftBeforeTheyWereThere) {
    fakes().clipboard = std::make_shared<QMimeData>();
    copyText("pasted ");
    const QStringList names{"a.txt", "b.txt", "list.md", "a.txt", "c.txt"};
    for (const auto& name : names) repo.write(name, "");
    repo.write("next.txt", "ext");
    repo.write("image.png", QByteArray("\x89PNG\r\n\x1a\n\0", 9));
    for (const auto& name : names) {
        viewer->display(file(repo, name));
        viewer->focus();
        for (const QChar letter : "- " + name.first(1)) press(letter.toUpper().unicode(), letter);
        press(Qt::Key_Return, "\r");
        EXPECT_TRUE(perform(window->focusWidget(), StandardEdit::Paste));
    }
    viewer->display(file(repo, "next.txt"));       // stepped to
    press(Qt::Key_N, "n");
    press(Qt::Key_Return, "\r");
    press(Qt::Key_T, "t");
    viewer->display(file(repo, "image.png"));
    viewer->focus();
    press(Qt::Key_N, "n");
    viewer->close();
    EXPECT_EQ(viewer->typed->missing().size(), 6);
    ASSERT_TRUE(test::waitFor([&] { return !viewer->awaitsTyped(); }));
    EXPECT_EQ(repo.read("a.txt"), "- a\npasted - a\npasted ");
    EXPECT_EQ(repo.read("b.txt"), "- b\npasted ");
    EXPECT_EQ(repo.read("c.txt"), "- c\npasted ");
    EXPECT_EQ(repo.read("next.txt"), "text");
    EXPECT_EQ(repo.read("list.md"), "- l\n- pasted ") << "as its live view writes it";
    EXPECT_EQ(toasts.size(), 1);
    EXPECT_THAT(lastToast(), HasSubstr("image.png"));
}

// Git would not bring them back over the words of somebody who has long gone on.
TEST_F(Saving, BringsNoKeysOverChangesThatAreStashedForAMoment) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "b\n");
    repo.write("a.txt", "one\nmore\n");
    ASSERT_EQ(std::system(("git -C " + repo.path() + " stash --quiet").toUtf8().constData()), 0);      // now
    viewer->display(file(repo, "a.txt"));
    viewer->focus();
    press(Qt::Key_M, "my ");
    viewer->display(file(repo, "b.txt"));
    settle();
    EXPECT_EQ(repo.status({"stash", "pop"}), 0);
    EXPECT_TRUE(test::waitFor([&] { return clock.advance(1s), repo.read("a.txt") == "my one\nmore\n"; }))
        << repo.read("a.txt").toStdString();
}

}  // namespace
}  // namespace qorv
