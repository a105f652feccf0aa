/*
 * Checks when a project is read again and what it then shows, with real repositories, real Git
 * commands and a real watch on the disk. Most tests build a Watched, which waits until the watch
 * stands, then change something and wait for the status, the stale marks or the count of
 * refreshes. Tests about long times put a FakeClock in place only after that start, and advance it
 * by hand. Remote projects are read through a local host or merely polled.
 */
#include "git/Git.h"
#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/ProjectFiles.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/testing/fakes.h"
#include "project_fixture.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include <sys/resource.h>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using test::pass;
using test::paths;
using test::projectOf;
using test::refreshed;
using test::Repository;
using test::waitFor;

// Without the temporary file of an atomic write, and without waiting for the disk.
void put(const Repository& repo, const QString& name, const QByteArray& bytes) {
    files::makeFolders(parentPath(repo.path(name)));
    // The stream is a temporary, so the file is closed and its bytes are written out by the end of
    // this statement.
    std::ofstream(pathToBytes(repo.path(name)).toStdString()) << bytes.toStdString();
}

// A watched project that has been read.
struct Watched {
    // Declared before the project, so the folder outlives it when both are destroyed.
    Repository repo;
    std::shared_ptr<Project> project;
    int refreshes = 0;

    // An empty Location stands for the repository made here; any other place is watched instead.
    Watched() : Watched(Location()) {}
    explicit Watched(const Location& place) {
        repo.commit("First", "file.txt", "1\n");
        project = projectOf(place == Location() ? repo.location() : place);
        // The callback keeps this address, so a Watched has to stay where it was built.
        project->onRefreshed = [this](Project&) { refreshes++; };
        pass(20ms);                                // what was made just now counts as changed
        EXPECT_TRUE(refreshed(*project));
        // Another refresh follows once the watch stands.
        if (!project->url.isRemote()) EXPECT_TRUE(waitFor([&] { return refreshes > 1 && !project->isRefreshing.peek(); }));
        // From here on the count holds only what a test itself brings about.
        refreshes = 0;
    }
    void rest() {                                  // until the next change is read without delay
        pass(1100ms);
        EXPECT_EQ(refreshes, 0);
    }
    // The order counts as well, so the names have to be given as the status lists them.
    bool shows(const QStringList& changed) const {
        return waitFor([&] { return paths(project->status.peek().changes) == changed; });
    }
};

TEST(Refresh, ShowsAChangeOnDiskWithinHalfASecond) {
    Watched watched;
    // Starts above the limit so that the loop runs at least once; the first try within half a
    // second ends it.
    double quickest = 60;                          // the machine may be busy with something else now and then
    QStringList files;
    for (int tries = 0; tries < 10 && quickest > 0.5; tries++) {
        pass(1100ms);                              // until the next change is read without delay
        const double start = seconds();
        // Each try needs a new name: a file that is already listed would be found at once, whether
        // or not the write was noticed.
        files.append(QString("new%1.txt").arg(tries));
        put(watched.repo, files.last(), "2\n");
        EXPECT_TRUE(watched.shows(files));
        quickest = std::min(quickest, seconds() - start);
    }
    EXPECT_LT(quickest, 0.5);
    // A new file changes the tree of files but no commit, so the log stays as it is.
    EXPECT_TRUE(watched.project->files.isStale);
    EXPECT_FALSE(watched.project->log.isStale);
}

TEST(Refresh, ReadsABurstOfWritesFewTimes) {
    Watched watched;
    const double start = seconds();
    for (int i = 0; i < 1000; i++) {
        put(watched.repo, QString("new/%1.txt").arg(i), "2\n");
        // Lets the event loop run ten times during the burst, so that refreshes can start in the
        // midst of it.
        if (i % 100 == 0) pass(20ms);
    }
    pass(2500ms);
    EXPECT_EQ(watched.project->status.peek().changes.size(), 1000);
    // One refresh a second is allowed, and three in any case: a burst of 1.5 s with the pause of
    // 2.5 s after it would allow four.
    EXPECT_LE(watched.refreshes, std::max(3.0, seconds() - start));      // on a busy machine the burst itself takes longer
}

// The tree reads the files whenever it comes into view, which is no part of a refresh an hour ago.
TEST(Refresh, HearsOfAChangeAfterAQuietHour) {
    Watched watched;
    watched.rest();
    FakeClock clock;
    // Nothing really waits for an hour; only the time that the project reads has moved on.
    clock.advance(1h);
    watched.project->files.reload();
    EXPECT_TRUE(waitFor([&] { return watched.project->files.index && !watched.project->files.isLoading.peek(); }));
    put(watched.repo, "new.txt", "2\n");
    EXPECT_TRUE(waitFor([&] { return watched.project->files.isStale; }));          // it was heard of
    // Hearing of the change and reading it are separate steps, and the second depends on the
    // clock, which stands still until it is advanced.
    clock.advance(1s);
    EXPECT_TRUE(watched.project->isRefreshing.peek());
}

// One that took long has waited for a cold disk or a line that was dead for a moment. Two of them tell of a large repository.
TEST(Refresh, RestsLongerOnlyAfterASecondLongOne) {
    Watched watched;
    watched.rest();
    FakeClock clock;
    // The clock jumps while the refresh is under way, so one that really takes a moment seems to
    // have lasted 20 seconds.
    const auto refreshLong = [&] {
        watched.project->following.refresh();
        clock.advance(20s);
        EXPECT_TRUE(waitFor([&] { return !watched.project->isRefreshing.peek(); }));
    };
    // The first round has one long refresh, and the next change is read within a second. The
    // second round has two in a row, and its change has to wait longer.
    for (const bool rests : {false, true}) {
        refreshLong();
        if (rests) refreshLong();
        // Cleared by hand, or the wait below would end on a mark left from before.
        watched.project->files.isStale = false;
        put(watched.repo, rests ? "second.txt" : "first.txt", "2\n");
        EXPECT_TRUE(waitFor([&] { return watched.project->files.isStale; }));      // it was heard of
        clock.advance(1s);
        // One second is enough after a single long refresh, but not after two.
        EXPECT_EQ(watched.project->isRefreshing.peek(), !rests);
        EXPECT_TRUE(waitFor([&] { return !watched.project->isRefreshing.peek(); }));
    }
}

// A build writes into an ignored folder, which nobody watches; a change that counts is heard of as before.
TEST(Refresh, RestsWhileABuildWrites) {
    Watched watched;
    watched.repo.commit("Ignore", ".gitignore", "/build/\n*.log\n");
    watched.repo.write("build/old.o", "1");
    watched.repo.write("logs/x.log", "1");
    EXPECT_TRUE(watched.shows({}));
    pass(2500ms);
    // The commit and the first files have been read by now and are not to be counted with the
    // build.
    watched.refreshes = 0;
    // Two seconds of writes to ignored files, some in an ignored folder and some beside files that
    // would count.
    for (int i = 0; i < 20; i++) {
        put(watched.repo, QString("build/%1.o").arg(i), "1");
        put(watched.repo, "logs/x.log", QByteArray::number(i));
        pass(100ms);
    }
    EXPECT_LE(watched.refreshes, 1);
    put(watched.repo, "logs/readme.txt", "2\n");    // the folder has only held ignored files so far
    EXPECT_TRUE(watched.shows({"logs/readme.txt"}));
    put(watched.repo, "new/deep/file.txt", "2\n");
    EXPECT_TRUE(watched.shows({"logs/readme.txt", "new/deep/file.txt"}));
    pass(2500ms);
    // The folder did not exist when the watch began, so a second file shows that it is watched by
    // now and not merely found once.
    put(watched.repo, "new/deep/later.txt", "2\n");
    EXPECT_TRUE(watched.shows({"logs/readme.txt", "new/deep/file.txt", "new/deep/later.txt"}));

    watched.repo.write(".gitignore", "*.log\n");
    // With the rule gone, the 21 files in build show up, and with them .gitignore and the three
    // files from above, 25 in all.
    EXPECT_TRUE(waitFor([&] { return watched.project->status.peek().changes.size() > 20; }));
    pass(2500ms);
    // A folder that was ignored until now has to be watched from here on like any other.
    put(watched.repo, "build/seen.o", "1");
    EXPECT_TRUE(waitFor([&] { return paths(watched.project->status.peek().changes).contains("build/seen.o"); }));
}

TEST(Refresh, HearsOfCommitsButNotOfLocksAndObjects) {
    Watched watched;
    // The log is loaded first, so that a stale mark can only come from what follows.
    watched.project->log.refresh();
    EXPECT_TRUE(waitFor([&] { return !watched.project->log.isLoading.peek(); }));
    watched.rest();
    for (const char* name : {".git/index.lock", ".git/refs/heads/main.lock", ".git/FETCH_HEAD", ".git/objects/ab/cd"}) {
        put(watched.repo, name, "x");
    }
    // Removing a lock must be as quiet as making one. Git would also refuse the commit below while
    // index.lock is there.
    watched.repo.remove(".git/index.lock");
    watched.repo.remove(".git/refs/heads/main.lock");
    pass(700ms);
    EXPECT_EQ(watched.refreshes, 0);
    EXPECT_FALSE(watched.project->log.isStale);

    // An empty commit changes no file of the working tree, so only the Git folder can tell of it.
    watched.repo.git({"commit", "--allow-empty", "-m", "Second"});
    EXPECT_TRUE(waitFor([&] { return watched.refreshes > 0; }));
    EXPECT_TRUE(watched.project->log.isStale);

    // The log is loaded again by the first refresh that ends while it shows.
    watched.project->tab.set(ProjectTab::log);
    EXPECT_TRUE(refreshed(*watched.project));
    EXPECT_TRUE(waitFor([&] { return watched.project->log.commits.peek().size() == 2; }));
}

TEST(Refresh, WatchesTheGitFolderOfALinkedWorktree) {
    Repository main;
    main.commit("First", "file.txt", "1\n");
    test::Folder place;
    // A linked worktree keeps its own HEAD and index within the main repository's Git folder and
    // shares the branches with it, so what matters to it lies in two places outside its own
    // folder.
    main.git({"worktree", "add", "-b", "side", place.path("side")});
    Watched watched(Location::folder(place.path("side")));
    watched.project->log.refresh();
    EXPECT_TRUE(waitFor([&] { return !watched.project->log.isLoading.peek(); }));
    watched.rest();

    // Another worktree's index is its own business; a branch is everybody's.
    main.write("more.txt", "2\n");
    // Writes the index of the main worktree only.
    main.git({"add", "more.txt"});
    pass(700ms);
    EXPECT_EQ(watched.refreshes, 0);
    main.git({"branch", "other"});
    EXPECT_TRUE(waitFor([&] { return watched.project->log.isStale; }));

    // Changes the HEAD of the linked worktree, after which its status names no branch.
    Git::run({"checkout", "--detach"}, watched.project->url);
    EXPECT_TRUE(waitFor([&] { return !watched.project->status.peek().branch; }));
}

TEST(Refresh, WatchesAGitFolderElsewhere) {
    const test::Folder place;
    // The working tree then has only a small .git file that points to the real folder, and HEAD is
    // written there.
    const Repository repo({"--separate-git-dir=" + place.path("git")});
    const auto project = projectOf(repo.location());
    project->following.startWatching();
    ASSERT_TRUE(refreshed(*project));
    repo.git({"checkout", "-b", "other"});         // changes no file of the working tree
    EXPECT_TRUE(waitFor([&] { return project->status.peek().branch == "other"; }));
}

TEST(Refresh, FollowsARunningOneByASingleOther) {
    Watched watched;
    // Two requests before the event loop runs make one refresh; the three after it join into one
    // more, which gives two in all.
    for (int i = 0; i < 2; i++) watched.project->following.refresh();
    QCoreApplication::processEvents();             // from here on one that was asked for sees more than the one that runs
    for (int i = 0; i < 3; i++) watched.project->following.refresh();
    EXPECT_TRUE(waitFor([&] { return !watched.project->isRefreshing.peek(); }));
    EXPECT_EQ(watched.refreshes, 2);               // directly: somebody waits to see what was done meanwhile
    // Time enough for a third one to show itself, if any were still due.
    pass(1200ms);
    EXPECT_EQ(watched.refreshes, 2);
}

TEST(Refresh, ReadsACommitMadeHereOnce) {
    Watched watched;
    put(watched.repo, "new.txt", "2\n");
    EXPECT_TRUE(watched.shows({"new.txt"}));
    pass(1500ms);
    // The new file has been read by now, so only the refreshes for the commit are counted.
    watched.refreshes = 0;
    watched.repo.git({"add", "new.txt"});
    watched.repo.git({"commit", "-m", "Second"});
    pass(5ms);                                     // as long as Git is asked for the new commit
    // The watch hears of the same commit that is asked about here, and both have to end in a
    // single refresh.
    watched.project->following.refresh();
    EXPECT_TRUE(watched.shows({}));
    pass(2s);
    EXPECT_EQ(watched.refreshes, 1);
}

// Whatever moment of a refresh a file is written in, before, while or after Git looks at its folder.
TEST(Refresh, MissesNothingThatIsWrittenWhileItRuns) {
    Watched watched;
    QStringList all;
    for (int i = 0; i < 8; i++) {
        const QString name = QString("new%1.txt").arg(i);
        // One byte longer each round, so the watch has something to report just before the refresh
        // is asked for.
        put(watched.repo, "early.txt", QByteArray(i + 1, 'x'));
        watched.project->following.refresh();
        // The delay grows from 0 to 14 ms, which puts the write at another moment of the refresh
        // in each round.
        pass(std::chrono::milliseconds(2 * i));
        put(watched.repo, name, "2\n");
        all.append(name);
        EXPECT_TRUE(watched.shows(QStringList("early.txt") + all)) << i;
    }
}

TEST(Refresh, WaitsForItsWindow) {
    Watched watched;
    // What nobody can see is not read: the change only leaves a note that a refresh is due.
    watched.project->isVisibleProvider = [] { return false; };
    watched.repo.write("new.txt", "2\n");
    EXPECT_TRUE(waitFor([&] { return watched.project->needsRefreshWhenVisible; }));
    EXPECT_EQ(watched.refreshes, 0);
    // One that is asked for directly runs all the same, and clears the note.
    EXPECT_TRUE(refreshed(*watched.project));
    EXPECT_FALSE(watched.project->needsRefreshWhenVisible);

    watched.project->isDormant = true;
    // A dormant project does not even follow a direct request.
    watched.project->following.refresh();
    EXPECT_FALSE(watched.project->isRefreshing.peek());
}

TEST(Refresh, KeepsWhatItKnowsWhenAFolderIsAway) {
    Watched watched;
    watched.repo.write("new.txt", "2\n");
    EXPECT_TRUE(watched.shows({"new.txt"}));
    const QString away = watched.repo.path() + "-away";
    // Moves the whole repository, so both the files and the Git folder are gone at once.
    files::moveItem(watched.repo.path(), away);
    EXPECT_TRUE(waitFor([&] { return watched.project->errorMessage.peek().has_value(); }));
    // The error stands beside the last good status and does not replace it.
    EXPECT_EQ(paths(watched.project->status.peek().changes), QStringList("new.txt"));

    files::moveItem(away, watched.repo.path());
    EXPECT_TRUE(refreshed(*watched.project));
    EXPECT_FALSE(watched.project->errorMessage.peek());
    // No refresh is asked for here, so the watch has to stand again after the folder's return.
    watched.repo.write("newer.txt", "3\n");
    EXPECT_TRUE(waitFor([&] { return watched.project->status.peek().changes.size() == 2; }));
}

// While they can't be watched, those that nobody looks at take turns.
TEST(Refresh, FindsOneFolderAfterTheOtherThatIsBack) {
    Watched first, second;
    FakeClock clock;
    // Moves the clock by a quarter of a second at each look, until the project has an error or,
    // when fails is false, has none any more.
    const auto failsSoon = [&](const Watched& watched, bool fails) {
        return waitFor([&] {
            clock.advance(250ms);
            return watched.project->errorMessage.peek().has_value() == fails;
        });
    };
    // The first comes up twice, to show that its turn comes again after the second has had one.
    for (const Watched* watched : {&first, &second, &first}) {
        watched->project->isLookedAt = [] { return false; };
        const QString away = watched->repo.path() + "-away";
        files::moveItem(watched->repo.path(), away);
        EXPECT_TRUE(failsSoon(*watched, true));
        files::moveItem(away, watched->repo.path());
        EXPECT_TRUE(failsSoon(*watched, false));
    }
}

TEST(Refresh, FollowsTheFolderThatTookTheOldPlace) {
    const test::Folder place;
    Repository main;
    main.commit("First", "file.txt", "1\n");
    main.git({"worktree", "add", "-b", "side", place.path("here")});
    main.git({"clone", "-q", main.path(), place.path("next")});
    Watched watched(Location::folder(place.path("here")));

    // The worktree makes way and the clone takes its path, so the project's location stays the
    // same while the repository behind it is another.
    std::filesystem::rename(place.path("here").toStdString(), place.path("old").toStdString());
    std::filesystem::rename(place.path("next").toStdString(), place.path("here").toStdString());
    // The worktree was on "side", so "main" can only come from the clone.
    EXPECT_TRUE(waitFor([&] { return watched.project->status.peek().branch == "main"; }, 20s));
    // The Git folder lay within the main repository before; had the old one been kept, the project
    // would go on listening to the wrong place.
    EXPECT_EQ(watched.project->gitDirectory->path(), place.path("here/.git"));
    pass(1500ms);
    // Reading the new repository once is not enough: its files have to be watched too.
    place.write("here/new.txt", "2\n");
    EXPECT_TRUE(waitFor([&] { return paths(watched.project->status.peek().changes) == QStringList("new.txt"); }, 20s));
}

TEST(Refresh, OffersTheMessageOfAMerge) {
    Repository repo;
    repo.makeConflict();
    const auto project = projectOf(repo.location());
    EXPECT_TRUE(refreshed(*project));
    EXPECT_TRUE(project->commitMessage.peek().startsWith("Merge branch 'side'"));

    repo.git({"merge", "--abort"});
    EXPECT_TRUE(refreshed(*project));
    // The offered message goes with the merge it belonged to, since nobody has changed it.
    EXPECT_EQ(project->commitMessage.peek(), "");

    project->commitMessage.set("Mine");
    // While somebody writes, the text must not be replaced under their hands, not even by the
    // message of a merge.
    project->messageBox.isBeingWritten.set(true);
    repo.status({"merge", "side"});
    EXPECT_TRUE(refreshed(*project));
    EXPECT_EQ(project->commitMessage.peek(), "Mine");          // in the midst of it
    // Once the writing is over, the next refresh puts the draft aside and offers the merge's
    // message.
    project->messageBox.isBeingWritten.set(false);
    EXPECT_TRUE(refreshed(*project));
    EXPECT_TRUE(project->commitMessage.peek().startsWith("Merge branch 'side'"));
    project->commitMessage.set("Merge it, carefully");
    repo.git({"merge", "--abort"});
    EXPECT_TRUE(refreshed(*project));
    EXPECT_EQ(project->commitMessage.peek(), "Mine");          // it was for the next commit
    repo.status({"merge", "side"});
    EXPECT_TRUE(refreshed(*project));
    // The reworded text was kept apart from the draft and comes back when the merge is begun
    // again.
    EXPECT_EQ(project->commitMessage.peek(), "Merge it, carefully");
}

TEST(Refresh, PollsHostsLessOftenInTheBackground) {
    test::application();
    FakesScope fakes;
    FakeClock clock;
    // Names under .invalid never resolve, so no real host can answer here.
    const auto project = std::make_shared<Project>(Location::fromProjectKey("ssh://nowhere.invalid/x"));
    int asked = 0;
    // Counts each time the project asks whether it may be seen; the answer is no, so the count
    // stands for the polls.
    project->isVisibleProvider = [&] { return asked++, false; };
    project->following.startWatching();
    setAppActive(true);
    clock.advance(15500ms);
    EXPECT_EQ(asked, 3);
    setAppActive(false);
    clock.advance(30s);
    // Two more in 30 seconds, against three in about half that time while the application was
    // active.
    EXPECT_EQ(asked, 5);
    project->following.stopWatching();
    // After the stop even a long time brings no further poll.
    clock.advance(30s);
    EXPECT_EQ(asked, 5);
}

TEST(Refresh, ReadsARepositoryOnAHost) {
    const test::Host host;
    Repository repo;
    repo.commit("First", "file.txt", "1\n");
    const auto project = projectOf(host.location(repo.path()));
    project->following.startWatching();
    ASSERT_TRUE(refreshed(*project));
    EXPECT_EQ(project->status.peek().branch, "main");
    project->log.refresh();
    ASSERT_TRUE(waitFor([&] { return !project->log.isLoading.peek(); }));
    EXPECT_EQ(project->log.commits.peek().size(), 1);
    // Cleared by hand, so that the mark at the end must come from the second commit.
    project->files.isStale = false;

    repo.commit("Second", "new.txt", "1\n");
    ASSERT_TRUE(refreshed(*project));
    EXPECT_TRUE(project->log.isStale);
    EXPECT_TRUE(project->files.isStale);
}

TEST(Refresh, LeavesACommandThatHangsOnAHost) {
    const test::Host host;
    Repository repo;
    repo.commit("First", "file.txt", "1\n");
    const auto project = projectOf(host.location(repo.path()));
    ASSERT_TRUE(refreshed(*project));

    repo.write(".git/info/attributes", "file.txt filter=slow\n");
    repo.git({"config", "filter.slow.clean", "sleep 60"});
    // As long as the old text, so Git can't tell by the size and has to read the file through the
    // filter, which sleeps for a minute.
    repo.write("file.txt", "2\n");
    project->following.refresh();
    pass(500ms);
    // Only commands started from now on go without the filter; the one that hangs keeps sleeping.
    repo.git({"config", "--unset", "filter.slow.clean"});
    project->following.refresh(0.1);
    // Ten seconds are far less than the minute of sleep, so the answer can't have come from
    // waiting for the first command.
    EXPECT_TRUE(waitFor([&] { return paths(project->status.peek().changes) == QStringList("file.txt"); }, 10s));
}

// User and system time of all threads of this process, in seconds: 1.25 s and 0.5 s give 1.75. The
// Git processes it starts are not included.
double processorTime() {
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) + double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e6;
}

TEST(Refresh, CostsNothingWhileNothingHappens) {
    Repository repo;
    repo.commit("First", "file.txt", "1\n");
    std::vector<std::shared_ptr<Project>> projects;
    for (int i = 0; i < 200; i++) {
        projects.push_back(projectOf(repo.location()));
        projects.back()->following.startWatching();
        projects.back()->following.refresh();
    }
    // A project that failed to load would be idle too, so an error does not count as read.
    const auto isRead = [](auto& project) { return project->hasLoaded.peek() && !project->errorMessage.peek(); };
    EXPECT_TRUE(waitFor([&] { return std::ranges::all_of(projects, isRead); }, 30s));
    const auto spent = [] {
        const double before = processorTime();
        pass(3s);
        return processorTime() - before;
    };
    double last = spent();                         // one more status of each follows when its watch stands
    // The work of starting up dies down by and by, so it measures up to 25 times more and stops at
    // the first quiet stretch.
    for (int tries = 0; tries < 25 && last >= 0.02; tries++) last = spent();
    // For all 200 projects together that is less than one percent of a processor over three
    // seconds.
    EXPECT_LT(last, 0.02);
}

}  // namespace
}  // namespace qorv
