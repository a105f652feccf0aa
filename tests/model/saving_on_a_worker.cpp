// What happens while a worker saves a long text.

#include "model/saving.h"

#include <future>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// A second after the last key a worker begins to save the text. Whatever happens then, what was typed before it and after it gets
// into the file, in this order.
struct SavingOnAWorker : Saving {
    SavingOnAWorker() {
        repo.commit("first", "a.txt", text);
        repo.commit("second", "b.txt", "b\n");
        show(file(repo, "a.txt"));
    }
    // Its worker has begun, or will.
    void beginToSave(bool hasBegun) {
        type("typed ", 0);
        clock.advance(1s);
        if (hasBegun) test::waitFor([] { return backgroundCalls() > 0; });
    }
    const QByteArray text = QByteArray("a line that takes its time\n").repeated(100'000);
};

TEST_F(SavingOnAWorker, LosesNothingThatIsTypedMeanwhile) {
    const std::pair<const char*, std::function<void()>> events[] = {
        {"saved", [&] { EXPECT_TRUE(save()); }},
        {"the window left", [&] { setAppActive(false); setAppActive(true); }},
        {"another file shown", [&] { viewer->display(file(repo, "b.txt")); }},
        {"closed", [&] { viewer->close(); }},
    };
    QByteArray expected = text;
    for (const bool hasBegun : {false, true}) {
        for (const auto& [name, happens] : events) {
            SCOPED_TRACE(name);
            beginToSave(hasBegun);
            type("and ", 0);
            happens();
            expected = "and typed " + expected;
            settle();                              // no pause is needed for that
            EXPECT_TRUE(repo.read("a.txt") == expected);
            show(file(repo, "a.txt"));
            EXPECT_TRUE(repo.read("a.txt") == expected);
            EXPECT_FALSE(viewer->typed->isDirty);
        }
    }
    for (int looks = 0; looks < 20; ++looks) pass(500ms);      // nobody looks back at the text that was left
    beginToSave(true);
    type("and ", 0);
    settle();
    EXPECT_TRUE(repo.read("a.txt") == "typed " + expected);
    EXPECT_TRUE(viewer->typed->isDirty);
    pass(1s);
    EXPECT_TRUE(repo.read("a.txt") == "and typed " + expected);
    EXPECT_FALSE(viewer->typed->isDirty);
    EXPECT_EQ(toasts, QStringList());
}

// Every worker hangs on a disk that has fallen silent, and only a worker may touch it.
TEST_F(SavingOnAWorker, LetsNobodyWaitForASilentDisk) {
    const auto silence = std::make_shared<std::promise<void>>();
    const auto end = silence->get_future().share();
    for (int i = 0; i < 64; ++i) runOnWorker(Lane::Work, nullptr, [end] { end.wait(); });
    type("typed ", 0);
    viewer->display(file(repo, "b.txt"));
    EXPECT_TRUE(repo.read("a.txt") == text);
    EXPECT_EQ(viewer->typed->missing().size(), 1);
    silence->set_value();
    settle();
    EXPECT_EQ(viewer->shown->path, "b.txt");
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "typed " + text && !viewer->typed->isOnItsWay(); }));
    EXPECT_TRUE(viewer->typed->missing().isEmpty());
    EXPECT_EQ(toasts, QStringList());
}

TEST_F(SavingOnAWorker, LetsAnotherProgramsVersionInAndBringsTheOwnBack) {
    beginToSave(false);
    repo.write("a.txt", "theirs\n");
    type("and ", 0);
    settle();
    EXPECT_EQ(repo.read("a.txt"), "theirs\n");
    EXPECT_EQ(this->ViewerTest::text(), "theirs");
    EXPECT_THAT(lastToast(), HasSubstr("Ctrl+Z"));
    canvas->undo();
    EXPECT_TRUE(save());
    EXPECT_TRUE(repo.read("a.txt") == "and typed " + text);
}

TEST_F(SavingOnAWorker, KeepsTheTextOfAFileThatHasGone) {
    beginToSave(false);
    repo.remove("a.txt");
    settle();
    EXPECT_EQ(toasts.first(), "Not saved: the file is gone");
    EXPECT_TRUE(viewer->typed->isDirty);
    repo.write("a.txt", text);
    type("and ", 0);
    pass(1s);
    EXPECT_TRUE(repo.read("a.txt") == "and typed " + text);
}

// As with its whole folder, on a disk that was away for a moment.
TEST_F(SavingOnAWorker, SavesOnceTheFileIsBack) {
    for (const bool isSeenAway : {true, false}) {
        beginToSave(false);
        const QByteArray before = repo.read("a.txt");
        repo.remove("a.txt");
        settle();
        EXPECT_TRUE(viewer->typed->isDirty);
        if (isSeenAway) viewer->lookAtFile();
        settle();
        repo.write("a.txt", before);
        viewer->lookAtFile();
        settle();
        pass(1s);
        EXPECT_TRUE(repo.read("a.txt") == "typed " + before);
        EXPECT_FALSE(viewer->typed->isDirty);
    }
}

}  // namespace
}  // namespace qorv
