// What rewrites history, where Git stops in the middle of it, and the way back.

#include "canvas/CodeScrollContainer.h"
#include "git/Git.h"
#include "git/branches/History.h"
#include "git/rewriting/HeadMove.h"
#include "git/stashes/Stash.h"
#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/Project.h"
#include "remote/SSHConnection.h"
#include "store/Viewing.h"
#include "store/graph/GraphPopup.h"
#include "store/rewriting/Dropping.h"
#include "store/rewriting/HeadMoves.h"
#include "store/rewriting/Merging.h"
#include "store/rewriting/Operations.h"
#include "store/rewriting/Picking.h"
#include "store/rewriting/Resetting.h"
#include "store/rewriting/RevisionMenus.h"
#include "store/sync/Pulling.h"
#include "store/syncing_fixture.h"
#include "support/sshd.h"

#include <fstream>

#include <sys/stat.h>

namespace qorv {
namespace {

struct Rewriting : test::SyncingTest {
    QList<Commit> log(const QString& revision) const { return Git::log({revision}, 100, repository.location()); }
    QString subjects() const { return repository.git({"log", "--format=%s"}).replace('\n', ", "); }
    void onSide(const std::function<void()>& work) const {
        repository.git({"switch", "--quiet", "-c", "side"});
        work();
        repository.git({"switch", "--quiet", "main"});
    }
    void resolve(const QString& name, const QByteArray& bytes) const {
        repository.write(name, bytes);
        repository.git({"add", name});
        refresh(*project);
    }
};

TEST_F(Rewriting, PicksWhatIsMissingAndNothingElse) {
    openPushed();
    onSide([&] {
        repository.commit("One", "b", "1\n");
        repository.git({"switch", "--quiet", "-c", "inner"});
        repository.commit("Inner", "c", "1\n");
        repository.git({"switch", "--quiet", "side"});
        repository.git({"merge", "--quiet", "--no-ff", "-m", "Joined", "inner"});
        repository.commit("Two", "d", "1\n");
    });
    repository.commit("Own", "e", "1\n");
    repository.git({"cherry-pick", "side~2"});     // "One", by another name
    const QString before = repository.head();
    QList<Commit> chosen = log("side");
    chosen.removeIf([](const Commit& commit) { return commit.subject == "Inner" || commit.subject == "First"; });
    run(Picking::cherryPick, chosen);
    EXPECT_EQ(toast(), fill("Cherry-picked %1 · 2 left out", log("side").first().hash.left(7)));
    EXPECT_EQ(subjects(), "Two, One, Own, First");
    pressToastButton();
    EXPECT_EQ(repository.head(), before);

    run(Picking::cherryPick, QList{log("side").at(3)});
    EXPECT_EQ(toast(), "The current branch already has these changes");
    run(Picking::revert, log("HEAD").first(2));
    EXPECT_EQ(toast(), "Reverted 2 commits");
    EXPECT_FALSE(repository.has("b") || repository.has("e"));
    const QString reverted = repository.head();
    repository.commit("Since", "f", "1\n");
    pressToastButton();
    EXPECT_EQ(dialog(), "Could not undo");
    EXPECT_EQ(repository.git({"rev-parse", "HEAD^"}), reverted);
}

TEST_F(Rewriting, RevertsNothingThatIsNoLongerThere) {
    openPushed();
    repository.commit("Old", "b", "1\n");
    repository.commit("New", "b", "2\n");
    repository.commit("Old again", "b", "1\n");
    run(Picking::revert, QList{log("HEAD~").first()});
    EXPECT_EQ(toast(), "The current branch no longer has these changes");
}

TEST_F(Rewriting, GoesOnAfterEachConflict) {
    openPushed();
    onSide([&] {
        repository.commit("One", "a", "one\n");
        repository.commit("Two", "a", "two\n");
        repository.commit("Three", "b", "three\n");
    });
    repository.commit("Own", "a", "own\n");
    repository.git({"switch", "--quiet", "side"});
    const QString before = repository.head();
    run(Merging::rebase, Merging::Target{"refs/heads/main", "main"});
    EXPECT_EQ(dialog(), "The rebase stopped at conflicts");
    store->answerDialog(true);
    run(Operations::proceed);
    EXPECT_EQ(toast(), "Resolve the conflicts first");
    resolve("a", "both\n");
    run(Operations::proceed);
    EXPECT_EQ(dialog(), "Stopped at more conflicts");
    store->answerDialog(true);
    run(Operations::skip);
    EXPECT_EQ(dialog(), "Skip this commit?");
    confirm();
    EXPECT_EQ(toast(), "Skipped · the rebase is done");
    EXPECT_EQ(subjects(), "Three, One, Own, First");
    undo();
    EXPECT_EQ(repository.git({"rev-parse", "side", "HEAD"}), before + '\n' + before);

    run(Picking::revert, log("HEAD").mid(1, 2));   // the second one stops, as the latest commit is about the same line
    run(Operations::skip);
    if (!dialog().isEmpty()) confirm();
    undo();
    EXPECT_EQ(repository.head(), before);
}

TEST_F(Rewriting, OffersToClearTheWayBack) {
    openPushed();
    repository.commit("Notes", "notes", "1\n");
    onSide([&] {
        repository.remove("notes");
        repository.commit("One", "a", "one\n");
    });
    const QString before = repository.commit("Own", "a", "own\n");
    const std::pair<void (*)(AppStore&, Project&), const char*> ways[] = {
        {Operations::skip, "Could not skip the commit"}, {Operations::confirmAbort, "Could not abort the cherry-pick"}};
    for (const auto& [back, title] : ways) {
        run(Picking::cherryPick, log("side").first(1));
        store->answerDialog(true);
        repository.write("notes", "mine\n");
        run(back);
        confirm();
        EXPECT_EQ(dialog(), title);
        confirm();
        EXPECT_EQ(repository.head() + repository.git({"status", "--porcelain"}), before);
        EXPECT_EQ(repository.read("notes"), "1\n");
    }
}

// The line breaks when Git has just answered: that it has stopped is only known once the host can be asked.
TEST_F(Rewriting, TellsOfConflictsOnceTheHostAnswers) {
    repository.commit("One", "a", "1\n");
    const QString two = repository.commit("Two", "a", "2\n");
    repository.commit("Three", "a", "3\n");
    repository.status({"revert", "--no-edit", two});
    const test::Host host;
    const auto there = add(host.location(repository.path()).projectKey()).shared_from_this();
    const auto& connection = SSHConnection::connection(host.target());
    host.refuseLogins();
    host.cutConnections();
    const int before = connection.failures();
    const auto job = spawn([&]() -> Task<> {
        co_await HeadMoves::report(*store, there, {RepoOperation::revert, Error{"CONFLICT (content): Merge conflict in a"}});
    });
    EXPECT_TRUE(test::waitFor([&] { return connection.failures() > before + 1; }));
    EXPECT_FALSE(store->dialog.peek());
    host.acceptLogins();
    SSHConnection::connection(host.target()).clearFailure();
    project = &add(repository.location().projectKey());
    GraphPopup::show(*store, *project, {});        // of another one, where somebody looks meanwhile
    there->following.refresh();
    ASSERT_TRUE(test::waitFor([&] { return store->dialog.peek().has_value(); }));
    EXPECT_TRUE(store->dialog.peek()->title.endsWith("The revert stopped at conflicts"));
    EXPECT_TRUE(store->graphUnderDialog.peek());
}

TEST_F(Rewriting, GoesOnOnlyWithWhatWasTyped) {
    openPushed();
    onSide([&] { repository.commit("One", "a", "there\n"); });
    repository.commit("Own", "a", "here\n");
    run(Picking::cherryPick, log("side").first(1));
    store->answerDialog(true);
    resolve("a", "both\n");
    CodeScrollContainer container;
    container.resize(800, 600);
    store->viewer->attach(container);
    project->selectedChangeID.set("f:a");
    Viewing::followSelectedChange(*store, *project);
    ASSERT_TRUE(test::waitFor([&] { return store->viewer->editor && !store->viewer->isLoading; }));
    std::ofstream formatter(repository.path("a").toStdString());
    formatter << "bo" << std::flush;
    EditorSession& editor = *store->viewer->editor;
    editor.change(0, [&] { return QList{editor.edit({{0, 0}, {0, 0}, "my "}, EditorSession::Kind::typing, {})}; });
    Operations::proceed(*store, *project);
    settle();
    EXPECT_EQ(subjects(), "Own, First");
    formatter << "th\n";
    formatter.close();
    Operations::proceed(*store, *project);
    settle();
    EXPECT_EQ(subjects(), "One, Own, First");
    EXPECT_EQ(repository.git({"show", "HEAD:a"}), "my both");
}

TEST_F(Rewriting, BringsBackACommitThatWasSkipped) {
    openPushed();
    theyPush("a");
    repository.commit("Own", "a", "own\n");
    const QString own = repository.head();
    run(Pulling::pull, PullStrategy::rebase, false);
    store->answerDialog(true);
    run(Operations::skip);
    confirm();
    EXPECT_EQ(subjects(), "Their a, First");
    undo();
    EXPECT_EQ(repository.head(), own);
}

TEST_F(Rewriting, PutsChangesBackOnlyAtTheEndAndTellsIfTheyClash) {
    openPushed();
    repository.write("local", "1\n");
    repository.commit("Base", "b", "1\n");
    onSide([&] {
        repository.commit("One", "a", "one\n");
        repository.commit("Two", "local", "two\n");
    });
    repository.commit("Own", "a", "own\n");
    repository.write("local", "mine\n");
    run(Merging::rebase, Merging::Target{"refs/heads/side", "side"});
    confirm();                                     // with a stash
    EXPECT_EQ(dialog(), "The rebase stopped at conflicts");
    const auto isOver = store->dialog.peek()->isOver;
    EXPECT_FALSE(isOver());
    store->answerDialog(true);
    resolve("a", "both\n");
    EXPECT_TRUE(isOver());
    run(Operations::proceed);
    EXPECT_EQ(dialog(), "The rebase is done · your local changes clash with it");
    EXPECT_EQ(project->status.peek().conflictCount(), 1);
    EXPECT_FALSE(project->status.peek().operation);
}

TEST_F(Rewriting, EndsAMergeByACommitOrNotAtAll) {
    openPushed();
    onSide([&] { repository.commit("Side", "a", "side\n"); });
    repository.commit("Own", "a", "own\n");
    const QString before = repository.head();
    const Merging::Target side{"refs/heads/side", "side"};
    run(Merging::merge, side);
    EXPECT_EQ(dialog(), "The merge stopped at conflicts");
    run(Operations::confirmAbort);
    confirm();
    EXPECT_EQ(toast(), "Aborted · back to where you were");
    EXPECT_EQ(repository.head(), before);

    run(Merging::merge, side);
    store->answerDialog(true);
    resolve("a", "both\n");
    run(Operations::proceed);
    EXPECT_TRUE(toast().startsWith("Merge committed"));
    EXPECT_TRUE(subjects().startsWith("Merge branch 'side'"));
    const QString merged = repository.head();
    pressToastButton();
    EXPECT_EQ(repository.head(), before);
    repository.git({"reset", "--quiet", "--hard", merged});
    run(Merging::merge, side);
    EXPECT_EQ(toast(), "main already has everything in side");
}

// Git can settle a conflict by itself as the user did before.
TEST_F(Rewriting, SaysThatConflictsAreSettledAlready) {
    openPushed();
    repository.git({"config", "rerere.enabled", "true"});
    repository.git({"config", "rerere.autoUpdate", "true"});
    onSide([&] { repository.commit("Side", "a", "side\n"); });
    repository.commit("Own", "a", "own\n");
    const QString before = repository.head();
    const Merging::Target side{"refs/heads/side", "side"};
    const std::function<void()> cases[] = {
        [&] { run(Merging::merge, side); },
        [&] { run(Merging::rebase, side); },
        [&] { run(Picking::cherryPick, log("side").first(1)); },
    };
    cases[0]();
    EXPECT_EQ(dialog(), "The merge stopped at conflicts");
    resolve("a", "both\n");
    run(Operations::proceed);
    for (const auto& begin : cases) {
        repository.git({"reset", "--quiet", "--hard", before});
        GraphPopup::show(*store, *project, {});
        begin();
        EXPECT_EQ(dialog(), "All conflicts are settled, as you have done it before");
        store->answerDialog(true);
        EXPECT_FALSE(store->popup.peek()) << "it would cover the files to be looked at";
        run(Operations::proceed);
        EXPECT_EQ(repository.git({"show", "HEAD:a"}), "both");
    }
}

// A failed signature ends in the same state as a commit that brings nothing new. To skip it would throw it away.
TEST_F(Rewriting, TellsAFailureFromAnEmptyCommit) {
    openPushed();
    onSide([&] { repository.commit("Side", "b", "1\n"); });
    repository.git({"config", "commit.gpgSign", "true"});
    repository.git({"config", "gpg.program", "false"});
    run(Picking::cherryPick, log("side").first(1));
    EXPECT_EQ(dialog(), "Cherry-pick failed");
    repository.git({"config", "--unset", "commit.gpgSign"});
    store->answerDialog(true);
    run(Operations::proceed);
    EXPECT_EQ(toast(), "The cherry-pick is done");
}

// To skip it, as an empty one, would throw the changes away that are being committed anew.
TEST_F(Rewriting, TellsACommitThatIsBeingSplitFromAnEmptyOne) {
    openPushed();
    repository.write("a", "two\n");
    repository.commit("Two things", "b", "1\n");
    repository.git({"-c", "sequence.editor=sed -i s/^pick/edit/", "rebase", "--quiet", "--interactive", "HEAD~1"});
    repository.git({"reset", "--quiet", "HEAD~1"});
    refresh(*project);
    run(Operations::proceed);
    EXPECT_EQ(dialog(), "Could not continue the rebase");
    EXPECT_TRUE(store->dialog.peek()->message.startsWith("“Two things” was taken back"));
    EXPECT_EQ(repository.read("a"), "two\n");
}

TEST_F(Rewriting, PutsLocalChangesAsideAndTellsWhichClash) {
    openPushed();
    onSide([&] { repository.commit("Side", "a", "side\n"); });
    repository.write("a", "mine\n");
    run(Merging::merge, Merging::Target{"refs/heads/side", "side"});
    EXPECT_EQ(dialog(), "Your local changes are in the way");
    confirm();
    EXPECT_EQ(dialog(), "Merged side into main · fast-forward · your local changes clash with it");
    EXPECT_EQ(project->status.peek().conflictCount(), 1);
    EXPECT_EQ(Git::stashes(repository.location()).size(), 1);
}

// Git calls it a success when a hook has written into a file that was put aside.
TEST_F(Rewriting, TellsWhichEditsAreNotBackAndBringsBackWhatFits) {
    openPushed();
    repository.commit("Base", "lock", "1\n");
    onSide([&] { repository.commit("Side", "b", "side\n"); });
    repository.commit("Own", "b", "own\n");
    repository.git({"reset", "--quiet", "--hard", "HEAD^"});
    repository.write(".git/hooks/post-merge", "#!/bin/sh\necho made >lock\n");
    chmod(qPrintable(repository.path(".git/hooks/post-merge")), 0755);
    for (const char* name : {"a", "lock"}) repository.write(name, "mine\n");
    repository.git({"config", "merge.autoStash", "true"});
    run(Merging::merge, Merging::Target{"refs/heads/side", "side"});
    EXPECT_EQ(dialog(), "Merged side into main · fast-forward · some of your edits are not back");
    EXPECT_EQ(store->dialog.peek()->items.size(), 2);
    confirm();
    EXPECT_EQ(toast(), "What fits is back · the rest stays in the stash “autostash”");
    EXPECT_EQ(repository.read("a") + repository.read("lock"), "mine\nmade\n");
    undo();
    EXPECT_EQ(repository.read("a") + repository.read("lock"), "mine\nmade\n");
    EXPECT_EQ(dialog(), fill("Undone · main is back at %1 · some of your edits are not back", repository.head().left(7)));
}

TEST_F(Rewriting, IsNotDoneWhereARebaseStandsAtTheNextCommit) {
    openPushed();
    for (const char* name : {"b", "c", "d"}) repository.commit(name, name, "1\n");
    repository.git({"-c", "sequence.editor=sed -i s/^pick/edit/", "rebase", "--quiet", "--interactive", "HEAD~3"});
    run(Operations::proceed);
    EXPECT_EQ(toast(), "The rebase stands at “c”, to be edited · Continue goes on");
    EXPECT_FALSE(store->toastAction.peek());
    run(Operations::proceed);
    run(Operations::proceed);
    EXPECT_EQ(toast(), "The rebase is done");
}

TEST_F(Rewriting, AsksBeforeARebaseLosesWhatOnlyMergesHave) {
    openPushed();
    onSide([&] { repository.commit("Side", "b", "1\n"); });
    repository.git({"branch", "onto", "side"});
    repository.commit("Own", "c", "1\n");
    repository.git({"merge", "--quiet", "--no-ff", "-m", "Joined", "side"});
    const Merging::Target onto{"refs/heads/onto", "onto"};
    run(Merging::rebase, onto);
    EXPECT_EQ(toast(), "Rebased main onto onto");
    pressToastButton();
    repository.write("glue", "by hand\n");
    repository.git({"add", "glue"});
    repository.git({"commit", "--quiet", "--amend", "--no-edit"});
    run(Merging::rebase, onto);
    EXPECT_EQ(dialog(), "Rebase without the work in merge commits?");
    EXPECT_EQ(store->dialog.peek()->items.first().title, "glue");
    EXPECT_TRUE(repository.has("glue"));
    confirm();
    pressToastButton();
    EXPECT_TRUE(repository.has("glue"));
}

// Neither are pushed commits made anew then, nor local changes in the way.
TEST_F(Rewriting, AsksNothingWhereARebaseChangesNothing) {
    openPushed();
    repository.git({"branch", "base"});
    repository.commit("Own", "b", "1\n");
    repository.git({"push", "--quiet"});
    repository.write("b", "edited\n");
    run(Merging::rebase, Merging::Target{"refs/heads/base", "base"});
    EXPECT_EQ(dialog(), "");
    EXPECT_EQ(toast(), "main is already on top of base");
}

TEST_F(Rewriting, ResetsAndBringsBackWhatWasThrownAway) {
    openPushed();
    for (const char* name : {"b", "c", "d"}) repository.commit(name, name, "1\n");
    repository.git({"push", "--quiet", "origin", "HEAD^:main"});
    const QString before = repository.head();
    const Commit first = log("HEAD").last();
    repository.write("a", "staged\n");
    repository.git({"add", "a"});
    repository.write("a", "edited\n");
    repository.write("new", "new\n");
    const QString changes = repository.git({"status", "--short"});
    for (const auto& [mode, after] : {std::pair{ResetMode::soft, "MM a\nA  b\nA  c\nA  d\n?? new"},
                                      {ResetMode::mixed, " M a\nA  b\nA  c\nA  d\n?? new"},
                                      {ResetMode::hard, "?? new"}}) {
        run(Resetting::confirm, first);
        EXPECT_EQ(dialog(), fill("Reset main to %1?", first.hash.left(7)));
        EXPECT_TRUE(message().startsWith("3 commits leave main:\n2 of them are already on the remote"))
            << message().toStdString();
        store->pickDialogChoice(int(mode));
        confirm();
        EXPECT_EQ(repository.head(), first.hash);
        EXPECT_EQ(repository.git({"status", "--short"}), after);
        pressToastButton();
        EXPECT_EQ(repository.head(), before);
        EXPECT_EQ(repository.git({"status", "--short"}), changes);
        EXPECT_EQ(repository.git({"show", ":a"}), "staged");
    }
    EXPECT_TRUE(repository.git({"reflog"}).contains("local changes in "));
    run(Resetting::confirm, log("HEAD").first());
    EXPECT_TRUE(toast().startsWith("main is already at"));
}

TEST_F(Rewriting, DropsACommitAfterItHasWarned) {
    openPushed();
    repository.commit("Unwanted", "b", "1\n");
    repository.git({"push", "--quiet"});
    repository.commit("Later", "c", "1\n");
    run(Dropping::confirm, log("HEAD").at(1));
    EXPECT_EQ(message(), "Its changes leave main.\nThe commit after it is replayed as a new commit.\n"
                         "It is already on the remote: afterwards main can only be pushed by force.");
    confirm();
    EXPECT_EQ(subjects(), "Later, First");
    pressToastButton();
    EXPECT_EQ(subjects(), "Later, Unwanted, First");
    run(Dropping::confirm, log("HEAD").last());
    EXPECT_EQ(toast(), "The first commit can't be dropped");
}

// Each title that can be chosen, in order.
QStringList offered(const Menu& menu) {
    QStringList titles;
    for (const MenuItem& item : menu)
        if (!item.isSeparator() && (!item.enabled || item.enabled())) titles.append(item.title);
    return titles;
}

TEST_F(Rewriting, OffersWhatFitsTheChosenCommits) {
    openPushed();
    onSide([&] {
        repository.commit("Side", "b", "1\n");
        repository.commit("Top", "c", "1\n");
    });
    repository.commit("Own", "d", "1\n");
    refresh(*project);
    const QList<Commit> all = log("--all");
    const auto find = [&](const QString& subject) { return *std::ranges::find(all, subject, &Commit::subject); };
    const auto items = [&](const QString& clicked, const QStringList& selected) {
        QSet<QString> hashes;
        for (const QString& subject : selected) hashes.insert(find(subject).hash);
        const auto chosen = RevisionMenus::chosenCommits(find(clicked), hashes, all);
        const QStringList menu = offered(RevisionMenus::commitMenu(*store, *project, find(clicked), chosen, all));
        return menu.sliced(3, menu.size() - 7);    // without what every commit has
    };
    EXPECT_EQ(items("Top", {}), (QStringList{"Cherry-Pick", "Merge into main", "Rebase main onto Here", "Reset main to Here…"}));
    EXPECT_EQ(items("Own", {"Side", "Top"}), (QStringList{"Revert Commit", "Drop Commit…"}));
    EXPECT_EQ(items("Own", {"Own", "Side", "Top"}), (QStringList{"Cherry-Pick 2 Commits", "Revert 1 Commits"}));
    EXPECT_EQ(items("First", {}), (QStringList{"Revert Commit", "Reset main to Here…"}));
    project->log.selectedAll.set({find("Own").hash, "gone from the branch since"});
    EXPECT_TRUE(offered(RevisionMenus::commitMenu(*store, *project, find("Own"), project->log)).contains("Revert Commit"));

    const auto ofRef = [&](GitRef ref) {
        return offered(RevisionMenus::refItems(*store, *project, ref, {{"origin", "https://github.com/a/b"}}));
    };
    const auto branch = [](const char* name, GitRef::Kind kind) {
        return GitRef{.name = name, .shortName = shortRefName(name), .kind = kind};
    };
    EXPECT_EQ(ofRef(branch("refs/remotes/origin/main", GitRef::Kind::remote)),
              (QStringList{"Merge origin/main into main", "Rebase main onto origin/main", "Create Pull Request…"}));
    EXPECT_EQ(ofRef(branch("refs/tags/v1", GitRef::Kind::tag)), (QStringList{"Push to origin", "Delete", "Delete from origin…"}));
}

}  // namespace
}  // namespace qorv
