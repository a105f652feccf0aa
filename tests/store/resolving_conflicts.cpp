#include "changes_fixture.h"
#include "git/conflicts/Conflicts.h"

using namespace qorv;
using namespace qorv::test;

struct ResolvingConflicts : ChangesTest {
    ResolvingConflicts() {
        repository.makeConflict();
        open({}, {});
    }
    QString status() const { return repository.git({"status", "--porcelain"}); }
};

// A commit that is being made must not find half of it in the index, and Git would refuse the lock to one of the two.
TEST_F(ResolvingConflicts, WaitsForWhoeverChangesTheRepository) {
    auto other = RepositoryWork::tryEnter({project->url});
    ASSERT_TRUE(other);
    store->takeSide(ConflictSide::theirs, "file.txt", *project);
    store->answerDialog(true);
    for (int turn = 0; turn < 5; turn++) QCoreApplication::processEvents();
    EXPECT_EQ(backgroundCalls(), 0);
    EXPECT_EQ(status(), "UU file.txt");
    other.reset();
    EXPECT_TRUE(waitFor([&] { return toast() == "Resolved file.txt"; }));
    EXPECT_EQ(status(), "M  file.txt");
}

TEST_F(ResolvingConflicts, AsksBeforeAFileWithMarkersCountsAsResolved) {
    store->markResolved("file.txt", *project);
    ASSERT_TRUE(waitFor([&] { return dialog() == "file.txt still has conflict markers"; }));
    EXPECT_EQ(status(), "UU file.txt");
    store->answerDialog(true);
    EXPECT_TRUE(waitFor([&] { return toast() == "Marked file.txt as resolved"; }));
    EXPECT_EQ(status(), "M  file.txt");
}
