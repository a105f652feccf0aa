/*
 * Checks which history the log offers for a file or for some of its lines, and what it then shows.
 * The first test hands diff requests and a list of changes straight to the filter functions, and
 * compares the results as text. The others run a repository on disk through the store: a call of
 * History or Viewing sets the query of the project's log, which fills some time later, so the
 * tests wait for its commits or for a toast. That is why a project is opened before anything is
 * asked of it.
 */
#include "canvas/CodeScrollContainer.h"
#include "git/Git.h"
#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "remote/SSHConnection.h"
#include "store/History.h"
#include "store/HistoryFilters.h"
#include "store/Viewing.h"
#include "store/store_fixture.h"
#include "support/sshd.h"

using namespace qorv;
using namespace qorv::test;

using Kind = FileChange::Kind;

namespace {

// A missing filter becomes "none", so a table can hold plain strings for both outcomes, such as
// "changed:5-7 at HEAD" beside "none".
QString text(const std::optional<HistoryFilter>& filter) { return filter ? filter->title() + " at " + filter->rev : "none"; }

QByteArray numbered(int from, int to) {
    QByteArray lines;
    for (int i = from; i <= to; i++) lines += "line " + QByteArray::number(i) + '\n';
    return lines;
}

}  // namespace

TEST(HistoryFilters, KnowNameLinesAndRevision) {
    application();
    Project project(Location::folder("/no/repository"));
    // The filters look up the state of a path here when the request itself does not tell: the
    // request for "new" says nothing of untracked, and still must get no history. A renamed file
    // is known to HEAD under its old path.
    project.following.show({.changes = {{.path = "new", .kind = Kind::untracked},
                                    {.path = "to", .oldPath = "from", .kind = Kind::renamed},
                                    {.path = "changed"}}});
    // As the left side of a diff this stands for no commit at all. Lines on the left then have no
    // history, while that of the whole file is still asked for at HEAD.
    const QString none = Git::emptyTree("");
    using R = DiffRequest;
    const struct {
        DiffRequest request;
        QString file, left, right;
    } cases[] = {
        // Lines on the right are mapped by the document, which is missing here.
        {{.path = "changed", .source = R::Worktree{"HEAD"}}, "changed at HEAD", "changed:5-7 at HEAD", "none"},
        {{.path = "to", .oldPath = "from", .source = R::Worktree{"HEAD"}}, "from at HEAD", "from:5-7 at HEAD", "none"},
        {{.path = "changed", .source = R::Worktree{":0"}}, "changed at HEAD", "none", "none"},
        {{.path = "changed", .source = R::Worktree{"abc"}}, "changed at HEAD", "changed:5-7 at abc", "none"},
        {{.path = "changed", .source = R::Worktree{none}}, "changed at HEAD", "none", "none"},
        {{.path = "new", .source = R::Worktree{"HEAD"}}, "none", "none", "none"},
        {{.path = "left", .kind = Kind::untracked, .source = R::Worktree{"HEAD"}}, "none", "none", "none"},
        {{.path = "same", .source = R::File{}}, "same at HEAD", "none", "none"},
        {{.path = "to", .oldPath = "from", .source = R::Staged{"HEAD"}}, "from at HEAD", "from:5-7 at HEAD", "none"},
        {{.path = "new", .kind = Kind::added, .source = R::Staged{"HEAD"}}, "none", "none", "none"},
        {{.path = "changed", .source = R::Staged{none}}, "changed at HEAD", "none", "none"},
        {{.path = "b", .oldPath = "a", .source = R::Commit{"abc", "def"}}, "b at abc", "a:5-7 at def", "b:5-7 at abc"},
        {{.path = "b", .source = R::Commit{"abc", {}}}, "b at abc", "none", "b:5-7 at abc"},
        {{.path = "b", .oldPath = "a", .kind = Kind::deleted, .source = R::Commit{"abc", "def"}},
         "a at def", "a:5-7 at def", "b:5-7 at abc"},
    };
    for (const auto& [request, file, left, right] : cases) {
        const auto name = testing::Message() << request.path.toStdString() << " case " << request.source.index();
        EXPECT_EQ(text(historyOfFile(request, project)), file) << name;
        // Rows count from 0 and titles from 1, so rows 4 to 6 come out as 5-7. The left side takes
        // the old path and the left revision: for a at def and b at abc, that is "a:5-7 at def".
        EXPECT_EQ(text(historyOfLines({Side::left, 4, 6}, request, nullptr, project)), left) << name;
        EXPECT_EQ(text(historyOfLines({Side::right, 4, 6}, request, nullptr, project)), right) << name;
    }
}

struct Histories : StoreTest {
    Repository repository;

    // Compares the subjects in the order of the log, newest first, joined by a comma. The log is
    // asked again until it matches, so a list that is still loading does no harm, but a wrong one
    // costs the whole waiting time.
    bool logs(const QString& expected) const {
        return waitFor([&] {
            QStringList subjects;
            for (const auto& commit : store->selectedProject()->log.commits.peek()) subjects += commit.subject;
            return subjects.join(", ") == expected;
        });
    }
    bool says(const QString& text) const {
        return waitFor([&] { return store->toast.peek() == text; });
    }
};

TEST_F(Histories, FollowAFileBeyondItsNames) {
    repository.commit("Begin", "old name.txt", numbered(1, 20));
    repository.git({"mv", "old name.txt", "später.txt"});
    repository.commit("Rename");
    repository.commit("Other", "other", "1\n");
    // This rename stays uncommitted. HEAD knows the file as später.txt, so that name has to go
    // into the query although the caller asks for now.txt. From there the log follows the
    // committed rename back to "Begin", and leaves out "Other", which touched another file.
    repository.git({"mv", "später.txt", "now.txt"});
    repository.write("new", "1\n");
    auto& project = open(repository);
    History::showHistoryOfFile(*store, "now.txt", project);
    EXPECT_TRUE(logs("Rename, Begin"));
    EXPECT_EQ(project.tab.peek(), ProjectTab::log);
    EXPECT_EQ(text(project.log.query.peek().history), "später.txt at HEAD");
    // An untracked file is refused with a toast, and the history shown before stays in the log.
    History::showHistoryOfFile(*store, "new", project);
    EXPECT_TRUE(says("Not committed yet · no history"));
    EXPECT_EQ(text(project.log.query.peek().history), "später.txt at HEAD");
    History::clearHistory(*store);
    EXPECT_TRUE(logs("Other, Rename, Begin"));
}

// The file on disk has two lines more above those that are asked about.
TEST_F(Histories, FindWorkingLinesInTheLastCommit) {
    repository.commit("Begin", "a.txt", numbered(1, 20));
    repository.commit("Change", "a.txt", numbered(1, 9) + "line ten\n" + numbered(11, 20));
    repository.commit("Elsewhere", "a.txt", "first\n" + numbered(2, 9) + "line ten\n" + numbered(11, 20));
    repository.write("a.txt", "0\n00\nfirst\n" + numbered(2, 9) + "line ten\n" + numbered(11, 20));
    auto lines = [&](int first, int last) {
        return text(historyOfWorkingLines({Side::right, first, last}, "a.txt", "a.txt", repository.location()));
    };
    EXPECT_EQ(lines(11, 11), "a.txt:10 at HEAD");
    EXPECT_EQ(lines(0, 1), "none");
    EXPECT_EQ(lines(1, 3), "a.txt:1-2 at HEAD");

    auto& project = open(repository);
    History::showHistory(*store, {.path = "a.txt", .lines = HistoryFilter::Lines{LineNumber(10), LineNumber(10)}}, project);
    EXPECT_TRUE(logs("Change, Begin"));
    EXPECT_EQ(repository.git({"log", "--format=%s", "-s", "-L10,10:a.txt"}), "Change\nBegin");
}

TEST_F(Histories, TakeNoLinesForNewWhereTheHostDoesNotAnswer) {
    const Host host;
    repository.commit("Begin", "a.txt", numbered(1, 20));
    auto& project = add(host.location(repository.path()).projectKey());
    CodeScrollContainer container;
    container.resize(800, 600);
    store->viewer->attach(container);
    Viewing::openFile(*store, "a.txt", project);
    ASSERT_TRUE(waitFor([&] { return store->viewer->shown.peek() && container.canvas->selectedLineSpan(); }));
    // Logins are refused before the connections are cut, or a new connection could come up between
    // the two. The question about the selected lines then fails, and a failure must not be told as
    // the answer that the lines are new.
    host.refuseLogins();
    host.cutConnections();
    History::showHistoryOfSelection(*store);
    ASSERT_TRUE(waitFor([&] { return store->toast.peek().has_value(); }));
    EXPECT_NE(store->toast.peek(), "These lines are not committed yet · no history");
    host.acceptLogins();
    // The host lets logins in again, but the connection has to forget its failure, too, before the
    // refresh can reach the host.
    SSHConnection::connection(host.target()).clearFailure();
    project.following.refresh();
    EXPECT_TRUE(logs("Begin"));
}

TEST_F(Histories, FindACommitFarDown) {
    constexpr int commits = 2100;
    QByteArray stream = "reset refs/heads/main\n";
    for (int i = 1; i <= commits; i++) {
        const QByteArray message = "Number " + QByteArray::number(i), content = QByteArray::number(i);
        // One import is far quicker than 2100 runs of git commit. Each "data" needs the exact
        // number of bytes that follow: "Number 12" is 9. The times rise by a second, so the order
        // of the commits is clear.
        stream += "commit refs/heads/main\ncommitter A <a@example.com> " + QByteArray::number(1'700'000'000 + i) +
                  " +0000\ndata " + QByteArray::number(message.size()) + '\n' + message + "\nM 100644 inline a.txt\ndata " +
                  QByteArray::number(content.size()) + '\n' + content + "\n\n";
    }
    repository.git({"fast-import", "--quiet"}, stream);
    // The import writes objects and the branch, but neither the index nor the files. Without this
    // a.txt would not be on disk.
    repository.git({"reset", "--hard", "--quiet"});
    auto& project = open(repository);
    Viewing::openFile(*store, "a.txt", project);
    const QString first = repository.git({"rev-list", "--max-parents=0", "HEAD"});
    // The root commit is the oldest of 2100, and is still expected at the head of the list, before
    // at least 1999 others. Its details come later than the list, so they are waited for on their
    // own.
    History::openAnnotation(*store, first);
    EXPECT_TRUE(waitFor([&] {
        return project.log.commits.peek().size() >= 2000 && project.log.commits.peek().first().hash == first;
    }));
    EXPECT_EQ(project.log.selected.peek(), first);
    EXPECT_TRUE(waitFor([&] { return project.log.details.peek() && !project.log.details.peek()->files.isEmpty(); }));
}
