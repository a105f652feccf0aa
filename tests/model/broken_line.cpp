// What is read from a host while the line to it is broken.

#include "model/ChangeList.h"
#include "model/ProjectFiles.h"
#include "model/TreeRow.h"
#include "platform/testing/robot.h"
#include "project_fixture.h"
#include "remote/SSHConnection.h"
#include "support/sshd.h"
#include "viewer.h"


namespace qorv {
namespace {

using namespace std::chrono_literals;
using test::paths;
using test::waitFor;

// A test host together with the two switches for the line to it. Both are const because they
// change the host and the shared connection, not this object.
struct Line {
    const test::Host host;

    void cut() const {
        // Logins are refused first. The other way round, a client could log in again between the
        // two calls and keep a working connection.
        host.refuseLogins();
        host.cutConnections();
    }
    void mend() const {
        host.acceptLogins();
        // The connection for this target is shared by everything that asks the host, so its
        // failure is cleared here, after logins are accepted again. In the other order a new
        // attempt could still be refused and leave a new failure.
        SSHConnection::connection(host.target()).clearFailure();
    }
};
// Adds the line to the viewer fixture, so that tests call cut(), mend() and host directly.
// ViewerTest is the first base and thus built before the host and destroyed after it.
struct ViewerOnHost : ViewerTest, Line {
    // If the line breaks between a write and its answer, the user is told that his text could not be saved.
    bool hasAnswered() const { return !viewer->awaitsTyped() && viewer->typed->missing().isEmpty(); }
    // While the list is read every few seconds.
    bool comesToHold(Project& project, const QByteArray& expected) {
        // Each round moves the test clock on by a second, refreshes project and viewer, and
        // succeeds once the file and the shown text both match. The 20 seconds are the limit for
        // the whole wait.
        return waitFor([&] {
            clock.advance(1s);
            // Kept in a variable so that the viewer is refreshed even in a round where the
            // project's refresh failed.
            const bool isRefreshed = test::refreshed(project);
            viewer->refresh({});
            // The text in the viewer comes without the last line break, which is added for the
            // comparison.
            return isRefreshed && repo.read("file.txt") == expected && text() + '\n' == QString(expected);
        }, 20s);
    }
};

TEST(BrokenLine, IsToldInItsPlaceAndReadAgain) {
    const Line line;
    const test::Repository repo;
    const QString first = repo.commit("First", "file.txt", "1\n");
    const auto project = test::projectOf(line.host.location(repo.path()));
    CommitLog& log = project->log;
    ASSERT_TRUE(test::refreshed(*project));
    log.refresh();
    // The log must have been read once before the cut, since the test later expects the old
    // commits to be still there.
    ASSERT_TRUE(waitFor([&] { return !log.isLoading.peek(); }));
    // Made after the log was read, so "Second" can appear in it only by reading the host again.
    repo.commit("Second", "new.txt", "1\n");

    line.cut();
    // From here to mend(), details, log, comparison and file list are all asked for over the
    // broken line. Each has its own place for the problem, checked one by one below.
    log.selected.set(first);
    project->loadCommitDetails();
    log.refresh();
    project->comparison.set(Comparison{.target = first, .title = "first"});
    project->loadComparison();
    project->files.reload();
    // Details exist even when they could not be read. They then carry the problem instead of
    // files.
    EXPECT_TRUE(waitFor([&] { return log.details.peek() && log.details.peek()->problem && log.problem.peek(); }, 20s));
    // A failed refresh must not empty the log: the commit read before the cut stays.
    EXPECT_EQ(test::subjects(log.commits.peek()), QStringList("First"));
    EXPECT_TRUE(waitFor([&] { return project->compareError.peek() && !project->isLoadingCompare.peek(); }, 20s));
    EXPECT_TRUE(waitFor([&] { return !project->files.isLoading.peek(); }, 20s));
    EXPECT_FALSE(project->files.problem.isEmpty());

    line.mend();
    // After mending, the project is only refreshed. The log, the details and the comparison have
    // to start again by themselves, while the file list is reloaded by hand further down.
    ASSERT_TRUE(test::refreshed(*project));
    EXPECT_TRUE(waitFor([&] { return test::subjects(log.commits.peek()) == QStringList{"Second", "First"}; }, 20s));
    EXPECT_TRUE(waitFor([&] { return !log.details.peek()->problem && !project->compareError.peek(); }, 20s));
    EXPECT_EQ(paths(log.details.peek()->files), QStringList("file.txt"));
    // The comparison goes from the first commit to the working tree, where the second one has
    // since added new.txt.
    EXPECT_TRUE(waitFor([&] { return paths(project->compared.shown.peek().of.changes()) == QStringList("new.txt"); }));
    EXPECT_FALSE(log.problem.peek());
    project->files.reload();
    EXPECT_TRUE(waitFor([&] { return project->files.index && project->files.problem.isEmpty(); }));
}

TEST(BrokenLine, LeavesNoIgnoredFolderEmpty) {
    const Line line;
    const test::Repository repo;
    repo.commit("First", ".gitignore", "build/\n");
    // The folder matches .gitignore, so its file can be listed only because showsIgnored is set
    // below.
    repo.write("build/out/a.o", "");
    const auto project = test::projectOf(line.host.location(repo.path()));
    project->files.showsIgnored = true;
    ASSERT_TRUE(test::refreshed(*project));
    project->files.reload();
    ASSERT_TRUE(waitFor([&] { return project->files.index && !project->files.isLoading.peek(); }));
    const auto isListed = [&] {
        // The rows are asked for anew at each call, so the same lambda serves before and after
        // mending.
        return std::ranges::any_of(project->files.rows(), [](const TreeRow& row) { return row.path == "build/out/a.o"; });
    };
    line.cut();
    project->files.expanded.set({"build", "build/out"});
    // More than one failure shows that the folders were asked for again after the first one, and
    // not given up.
    EXPECT_TRUE(waitFor([&] { return SSHConnection::connection(line.host.target()).failures() > 1; }, 20s));
    EXPECT_FALSE(isListed());
    line.mend();
    // Nobody opens the folders a second time. Refreshing the project has to be enough to fill
    // them.
    EXPECT_TRUE(waitFor([&] { return test::refreshed(*project) && isListed(); }, 20s));
}

// No look at the working tree tells of one that can't change.
TEST_F(ViewerOnHost, LeavesNoDifferenceOfACommitUnread) {
    const QString first = repo.commit("First", "file.txt", "1\n"), second = repo.commit("Second", "file.txt", "2\n");
    cut();
    // Both sides are commits, so the answer can't change with the working tree, and no change
    // there would cause another reading.
    DiffRequest request = change("file.txt", DiffRequest::Commit{second, first});
    request.root = host.location(repo.path());
    viewer->display(request);
    ASSERT_TRUE(waitFor([&] { return !viewer->isLoading.peek() && viewer->document.peek(); }, 20s));
    // A failed read still gives a document, but one without text.
    EXPECT_FALSE(viewer->document->isText());
    mend();
    const auto project = test::projectOf(request.root);
    ASSERT_TRUE(test::refreshed(*project));
    // The comma moves the clock on before each look. The request is not repeated, so the viewer
    // has to read again by itself.
    EXPECT_TRUE(waitFor([&] { return clock.advance(1s), viewer->document.peek()->isText(); }, 20s));
    EXPECT_EQ(text(), "2");
}

// Some open a file and type at once, and some of them have gone on before it is there.
TEST_F(ViewerOnHost, TakesWhatWasTypedForAFileThatCameLate) {
    repo.write("other.txt", "2\n");
    // In the first round the viewer stays on the file, in the second it has gone on to another
    // before the line is mended. The words must reach the file in both.
    for (const auto& [name, goesOn] : {std::pair("stays.txt", false), {"goes on.txt", true}}) {
        repo.write(name, "1\n");
        // Cut before the file is first opened, so there is no earlier text for the words to go
        // into.
        cut();
        DiffRequest request = file(repo, name);
        request.root = host.location(repo.path());
        viewer->display(request);
        viewer->focus();
        robot::type(window.get(), "typed");
        ASSERT_TRUE(waitFor([&] { return !viewer->isLoading.peek() && viewer->document.peek(); }, 20s));
        // The first word is typed without waiting for the load, this one after the load has
        // failed. Both must arrive joined and in order: "typed" and " late " before "1" give
        // "typed late 1".
        robot::type(window.get(), " late ");
        // This request keeps the root that file() gave it instead of the host's, so it doesn't
        // need the broken line.
        if (goesOn) viewer->display(file(repo, "other.txt"));
        mend();
        const auto project = test::projectOf(request.root);
        const auto isWritten = [&] {
            clock.advance(1s);
            // The file alone is not enough: the viewer must also have its answer, or the next
            // round would begin with words still on their way.
            return test::refreshed(*project) && repo.read(name) == "typed late 1\n" && hasAnswered();
        };
        EXPECT_TRUE(waitFor(isWritten, 20s)) << name;
        viewer->close();
    }
    // The text was there, and its comparison can't be read.
    repo.commit("First");
    DiffRequest shown = file(repo, "stays.txt");
    shown.root = host.location(repo.path());
    show(shown);
    viewer->focus();
    cut();
    DiffRequest compared = change("stays.txt");
    compared.root = shown.root;
    viewer->display(compared);
    // The file was shown as text a moment ago. What replaces it is a comparison that failed, and
    // the typing below goes into that.
    ASSERT_TRUE(waitFor([&] { return !viewer->isLoading.peek() && !viewer->document->isText(); }, 20s));
    robot::type(window.get(), "again ");
    mend();
    const auto project = test::projectOf(shown.root);
    EXPECT_TRUE(waitFor([&] {
        clock.advance(1s);
        // Asks only that the words are in the file, not where they stand.
        return test::refreshed(*project) && repo.read("stays.txt").contains("again ") && hasAnswered();
    }, 20s)) << repo.read("stays.txt").toStdString();
    viewer->close();
    // Nothing is shown any more, so this belongs to no file.
    cut();
    DiffRequest closed = file(repo, "stays.txt");
    closed.root = host.location(repo.path());
    viewer->display(closed);
    ASSERT_TRUE(waitFor([&] { return !viewer->isLoading.peek(); }, 20s));
    viewer->close();
    viewer->focus();
    // Typed after close(), so there is no file that these words could wait for.
    robot::type(window.get(), "nowhere");
    show(file(repo, "other.txt"));
    EXPECT_FALSE(viewer->awaitsTyped());
    // Covers the whole test: in none of its steps was the user told of a problem.
    EXPECT_EQ(toasts, QStringList());
}

TEST_F(ViewerOnHost, KeepsWhatAFormatterThereHasNotReadOfAFileThatCameLate) {
    repo.commit("First", "file.txt", "1\n2\n");
    cut();
    DiffRequest request = file(repo, "file.txt");
    request.root = host.location(repo.path());
    viewer->display(request);
    viewer->focus();
    robot::type(window.get(), "typed ");
    ASSERT_TRUE(waitFor([&] { return !viewer->isLoading.peek() && viewer->document.peek(); }, 20s));
    // The viewer leaves the file before it could be read, so the rest happens without the file
    // being shown.
    show(change("other.txt", DiffRequest::File()));
    mend();
    const auto project = test::projectOf(request.root);
    const auto comesTo = [&](const QByteArray& expected) {
        return waitFor([&] { return clock.advance(1s), test::refreshed(*project) && repo.read("file.txt") == expected; }, 20s);
    };
    ASSERT_TRUE(comesTo("typed 1\n2\n"));
    // Another program writes the file without having seen "typed ". From "1, 2" one side made
    // "typed 1, 2" and the other "1, two", and the file must come to hold both changes: "typed 1,
    // two".
    repo.write("file.txt", "1\ntwo\n");
    EXPECT_TRUE(comesTo("typed 1\ntwo\n")) << repo.read("file.txt").toStdString();
}

// It has read the file before the last save, and writes it after that. What Git writes was never meant to have the words.
TEST_F(ViewerOnHost, KeepsWhatAFormatterThereHasNotRead) {
    repo.commit("First", "file.txt", "1\n2\n");
    const auto project = test::projectOf(host.location(repo.path()));
    ASSERT_TRUE(test::refreshed(*project));
    DiffRequest request = file(repo, "file.txt");
    request.root = project->url;
    show(request);
    type("typed ", 0);
    // The words must have reached the file first, otherwise the next write would not be one that
    // overwrites them.
    ASSERT_TRUE(comesToHold(*project, "typed 1\n2\n"));
    repo.write("file.txt", "1\ntwo\n");
    EXPECT_TRUE(comesToHold(*project, "typed 1\ntwo\n")) << text().toStdString();
    type("more ", 0);
    ASSERT_TRUE(comesToHold(*project, "more typed 1\ntwo\n"));
    // Git puts back the committed text, and here the typed words must stay away, unlike after the
    // write above.
    repo.git({"checkout", "--", "file.txt"});
    EXPECT_TRUE(comesToHold(*project, "1\n2\n")) << text().toStdString();
}

TEST_F(ViewerOnHost, KeepsWhatAFormatterThereWritesOverWhileAnotherFileIsShown) {
    repo.commit("First", "file.txt", "1\n2\n");
    repo.commit("Second", "other.txt", "3\n");
    const auto project = test::projectOf(host.location(repo.path()));
    ASSERT_TRUE(test::refreshed(*project));
    DiffRequest request = file(repo, "file.txt"), other = file(repo, "other.txt");
    // Both requests need the project's own address as root, so that the viewer and the refreshed
    // project mean the same files.
    request.root = other.root = project->url;
    show(request);
    type("typed ", 0);
    ASSERT_TRUE(comesToHold(*project, "typed 1\n2\n"));
    show(other);
    // Written while the viewer shows the other file, and typed into again before any refresh of
    // the project.
    repo.write("file.txt", "1\ntwo\n");
    show(request);
    type("more ", 0);
    EXPECT_TRUE(comesToHold(*project, "more typed 1\ntwo\n")) << repo.read("file.txt").toStdString();

    // He saves before anybody has looked at the file once more.
    show(other);
    // This write lacks "more " and has "2" again instead of "two". The words must come back, but
    // "2" stays, as the other program wrote it.
    repo.write("file.txt", "typed 1\n2\n");
    show(request);
    type("and ", 0);
    // Saved at once, with no refresh in between that could have noticed the other write.
    save();
    EXPECT_TRUE(comesToHold(*project, "and more typed 1\n2\n")) << repo.read("file.txt").toStdString();
}

// Nobody has seen that version when another program adds a line to it.
TEST_F(ViewerOnHost, KeepsWhatAFormatterThereWritesOverWhileTheLineIsSilent) {
    repo.commit("First", "file.txt", "1\n2\n");
    const auto project = test::projectOf(host.location(repo.path()));
    ASSERT_TRUE(test::refreshed(*project));
    DiffRequest request = file(repo, "file.txt");
    request.root = project->url;
    show(request);
    type("typed ", 0);
    ASSERT_TRUE(save());
    // The save must have arrived before the host falls silent, so that the next write surely comes
    // after it.
    ASSERT_TRUE(waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    host.fallSilent();
    repo.write("file.txt", "1\ntwo\nthree\n");
    // The time is given in nanoseconds and lies 20 seconds ahead, so it differs from that of the
    // save even if both fall into the same second.
    files::setTime(repo.path("file.txt"), (QDateTime::currentSecsSinceEpoch() + 20) * 1'000'000'000);
    for (int minutes = 0; minutes < 3; ++minutes) {
        clock.advance(1min);
        // The condition is never met on purpose: this gives pending work 50 ms of real time after
        // each minute on the test clock.
        waitFor([] { return false; }, 50ms);
    }
    host.speakAgain();
    // The added third line must survive along with "typed " and "two", though the viewer had not
    // seen that version.
    EXPECT_TRUE(comesToHold(*project, "typed 1\ntwo\nthree\n")) << repo.read("file.txt").toStdString();
}

TEST_F(ViewerOnHost, KeepsNobodyWaitingInOtherRepositories) {
    repo.commit("First", "file.txt", "1\n");
    // The same repository is reached in two ways, by its own location and through the host. The
    // typed text belongs to the second.
    DiffRequest request = change("file.txt");
    request.root = host.location(repo.path());
    show(request);
    host.fallSilent();
    type("typed ", 0);
    std::optional<bool> here, there;
    // Saving for the repository's own location has nothing to wait for and must finish while the
    // host is silent. An empty optional means that the call has not returned.
    spawn([&]() -> Task<> { here = co_await viewer->typed->saveAndWait({repo.location()}); });
    spawn([&]() -> Task<> { there = co_await viewer->typed->saveAndWait({request.root}); });
    EXPECT_TRUE(waitFor([&] { return here.has_value(); }));
    EXPECT_TRUE(*here);
    // Tests that there is no answer yet, not that the answer is false.
    EXPECT_FALSE(there);
    host.speakAgain();
    EXPECT_TRUE(waitFor([&] { return there.has_value(); }));
    EXPECT_TRUE(*there);
    EXPECT_EQ(repo.read("file.txt"), "typed 1\n");
}

}  // namespace
}  // namespace qorv
