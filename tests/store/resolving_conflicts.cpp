#include "changes_fixture.h"
#include "model/Project.h"
#include "store/ResolvingConflicts.h"
#include "store/rewriting/Conflicts.h"

using namespace qorv;
using namespace qorv::test;

struct ResolvingConflictsTest : ChangesTest {
    ResolvingConflictsTest() {
        repository.makeConflict();
        open({}, {});
    }
    QString status() const { return repository.git({"status", "--porcelain"}); }
};

// A commit that is being made must not find half of it in the index, and Git would refuse the lock to one of the two.
TEST_F(ResolvingConflictsTest, WaitsForWhoeverChangesTheRepository) {
    auto other = RepositoryWork::tryEnter({project->url});
    ASSERT_TRUE(other);
    ResolvingConflicts::takeSide(*store, ConflictSide::theirs, "file.txt", *project);
    store->answerDialog(true);
    for (int turn = 0; turn < 5; turn++) QCoreApplication::processEvents();
    EXPECT_EQ(backgroundCalls(), 0);
    EXPECT_EQ(status(), "UU file.txt");
    other.reset();
    EXPECT_TRUE(waitFor([&] { return toast() == "Resolved file.txt"; }));
    EXPECT_EQ(status(), "M  file.txt");
}

TEST_F(ResolvingConflictsTest, AsksBeforeAFileWithMarkersCountsAsResolved) {
    ResolvingConflicts::markResolved(*store, "file.txt", *project);
    ASSERT_TRUE(waitFor([&] { return dialog() == "file.txt still has conflict markers"; }));
    EXPECT_EQ(status(), "UU file.txt");
    store->answerDialog(true);
    EXPECT_TRUE(waitFor([&] { return toast() == "Marked file.txt as resolved"; }));
    EXPECT_EQ(status(), "M  file.txt");
}

// One question for as many as are selected.
TEST_F(ResolvingConflictsTest, SettlesSeveralFilesAtOnce) {
    repository.git({"merge", "--abort"});
    repository.write("other.txt", "base\n");
    repository.commit("Base of another");
    repository.git({"branch", "-f", "side"});
    for (const char* side : {"side", "main"}) {
        repository.git({"switch", "--quiet", side});
        repository.write("file.txt", QByteArray("more of ") + side);
        repository.write("other.txt", QByteArray("other of ") + side);
        repository.commit(side);
    }
    repository.status({"merge", "side"});
    Conflicts::markResolved(*store, {"file.txt", "other.txt"}, *project);
    ASSERT_TRUE(waitFor([&] { return dialog() == "Are 2 files resolved?"; }));
    EXPECT_TRUE(store->dialog.peek()->message.startsWith("2 of them still have conflict markers."));
    store->answerDialog(false);
    Conflicts::takeSide(*store, ConflictSide::theirs, {"file.txt", "other.txt"}, *project);
    EXPECT_EQ(dialog(), "Take the incoming version of 2 files?");
    store->answerDialog(true);
    EXPECT_TRUE(waitFor([&] { return toast() == "Resolved 2 files"; }));
    EXPECT_EQ(status(), "M  file.txt\nM  other.txt");
    EXPECT_EQ(repository.read("other.txt"), "other of side");
}
