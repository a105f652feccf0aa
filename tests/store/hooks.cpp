// Hooks that change the disk while Git commits: many put aside what is not part of the commit, and bring it back at their end.

#include "canvas/CodeScrollContainer.h"
#include "committing_fixture.h"
#include "git/HookDoor.h"
#include "git/status/FilesAside.h"
#include "git/status/StaleIndex.h"
#include "model/Following.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/leaving_out.h"
#include "model/saved.h"
#include "platform/files/files.h"
#include "platform/tasks/stop.h"
#include "settings/ChangesSettings.h"
#include "store/Viewing.h"
#include "store/sync/Pushing.h"
#include "support/sshd.h"

#include <future>
#include <thread>

using namespace qorv;
using namespace qorv::test;
using namespace std::chrono_literals;

// Ends with the repository, too: a test may be killed.
constexpr char waitForGo[] = "while [ -d .git -a ! -e .git/go ]; do sleep 0.01; done";

// A hook and its test take turns through files in `.git`, where they do not show up as changes.
// The hook touches `.git/waiting` once it has put a file aside, and goes on when the test writes
// `.git/go`. Between the two the test types, saves or refreshes. A test that does this twice must
// remove both files first, or the second round would not wait.
struct Hooks : Commits {
    CodeScrollContainer container;

    // Selects the change of the path and waits until its editor can take text. An ASSERT in a
    // helper leaves just the helper, so the test goes on after a failure here.
    void edit(const QString& path) {
        project->selectedChangeID.set("f:" + path);
        Viewing::followSelectedChange(*store, *project);
        ASSERT_TRUE(waitFor([&] { return canType() && store->viewer->editor->path == path; }));
    }
    void openThere(const test::Host& host) {       // the same repository, as one on a host
        const auto there = std::make_shared<Project>(host.location(repository.path()));
        store->attach(there);
        Viewing::select(*store, *there);
        ASSERT_TRUE(waitFor([&] { return there->hasLoaded.peek() && !there->isRefreshing.peek(); }));
        // From here on the helpers work with the project on the host. `project` gets a bare
        // pointer, so the store it is attached to has to keep it alive.
        project = there.get();
        container.resize(800, 600);
        store->viewer->attach(container);
    }
    // Not while a refresh that has seen the files of a moment ago loads the shown one anew.
    bool canType() const { return store->viewer->editor && !store->viewer->isLoading; }
    // Puts the text at the very start of the file, so what is typed later stands first: "typed "
    // and then "twice " before "2" make "twice typed 2".
    void type(const QString& text) const {
        ASSERT_TRUE(waitFor([&] { return canType(); }));
        container.canvas->placeCaret(0, 0);
        EditorSession& editor = *store->viewer->editor;
        editor.change(0, [&] {
            return QList{editor.edit({{0, 0}, {0, 0}, text}, EditorSession::Kind::typing, *editor.selection)};
        });
    }
    // Ends when `goOn` is called, and refuses when somebody has touched `b` by then.
    void addHookThatPutsAside(const QByteArray& file, const QString& name = "pre-commit") const {
        // FILE gets the content of HEAD while its own waits in `.git/aside`. Had the program saved
        // into it meanwhile, `git diff --quiet` would find a difference, and the hook would end
        // with 1 and make Git give up. Otherwise the last line brings the old content back, over
        // whatever is there.
        const QByteArray script = "cp FILE .git/aside; git show HEAD:FILE >FILE; touch .git/waiting\n"
                                  "WAIT\n"
                                  "git diff --quiet HEAD -- FILE || { echo somebody has changed it >&2; exit 1; }\n"
                                  "cp .git/aside FILE\n";
        // The replacement minds upper and lower case, so WAIT does not match the "waiting" in the
        // name of the file.
        addHook(name, QByteArray(script).replace("FILE", file).replace("WAIT", waitForGo));
    }
    // When this returns, the hook has put its file aside already. The hook in place must touch
    // `.git/waiting`, and no such file may be left from before.
    void beginCommit() const {
        project->commitMessage.set("One");
        Committing::commit(*store);
        ASSERT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")); }));
    }
    // By a Git that this process has not started itself: such a one counts as ours.
    std::future<int> commitOutside() const {
        // Git hands an alias that starts with `!` to a shell, so `git commit` is no direct child
        // of this process. A shell may replace itself with its last command; `exit $?` after it
        // keeps the shell in between, and passes on the result of the commit. The future waits for
        // its thread when it is destroyed, so `.git/go` has to be written before.
        return std::async(std::launch::async, [this] {
            return repository.status({"-c", "alias.outside=!git commit -qm Outside a; exit $?", "outside"});
        });
    }
    // Until `.git/go` is there, somebody writes the message of a commit in a terminal. `name`: what his editor is called.
    std::future<int> writeMessageOutside(const QString& name) const {
        // The hook of before would put files aside again. This one ends at once, so the editor is
        // what Git waits for.
        addHook("pre-commit", "exit 0\n");
        repository.git({"add", "b"});
        repository.remove(".git/go");
        auto writing = std::async(std::launch::async, [this, name] {
            // What follows the script of `sh -c` becomes its `$0`, and Git appends the path of the
            // message, which becomes `$1`. So `name` stands in the command line of the process
            // without changing what it does.
            const QString editor = fill("sh -c 'touch .git/editing; %1; echo More >$1' %2", waitForGo, name);
            return repository.status({"-c", "core.editor=" + editor, "commit", "-q"});
        });
        EXPECT_TRUE(waitFor([&] { return files::exists(repository.path(".git/editing")); }));
        return writing;
    }
    // For work that the program itself has begun: it returns when that has settled, so the tests
    // can look at the results at once.
    void goOn() const {
        repository.write(".git/go", "");
        settle();
    }
    // Git takes a file away for a moment before it writes the new one.
    bool comesToHold(const QString& path, const QByteArray& text) const {
        return waitFor([&] { return files::read(repository.path(path), 1000).bytes == text; });
    }
};

TEST_F(Hooks, FindTheFilesAsTheyLeftThem) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    container.resize(800, 600);
    store->viewer->attach(container);
    // b stays out of the commit. Its change is the one that the hook has to put aside, and that
    // must still be unticked at the end.
    project->ticks.setIncluded(false, {change("b")});
    addHookThatPutsAside("b");
    edit("b");
    beginCommit();

    type("typed ");
    // The disk holds the version of HEAD now. Writing would make the hook refuse, and its last
    // step would replace the text anyway, so the text is kept until the hooks are done.
    EXPECT_EQ(store->viewer->typed->save(), TextState::waits);
    // To this refresh b looks unchanged. Neither the typed text nor the entry in the list may be
    // lost by that: coming back from a must show "typed 2" again.
    project->following.refresh();
    edit("a");
    edit("b");
    EXPECT_EQ(store->viewer->document->right->lines.first(), "typed 2");
    type("twice ");
    edit("a");
    // Texts that are not on disk yet stay listed, also when their file is no longer the shown one.
    const auto missing = store->viewer->typed->missing();
    ASSERT_EQ(missing.size(), 1);
    EXPECT_EQ(missing.first().path, "b");
    EXPECT_EQ(missing.first().state, TextState::waits);
    EXPECT_EQ(repository.read("b"), "1\n");
    EXPECT_FALSE(project->ticks.isIncluded(change("b")));

    goOn();
    EXPECT_EQ(committed(), "One a") << dialog().toStdString();
    // The hook first copies back "2", and the text that waited is written after it. In the other
    // order the hook would have overwritten it.
    EXPECT_EQ(repository.read("b"), "twice typed 2\n");
    EXPECT_EQ(project->allChanges().size(), 1);
    EXPECT_FALSE(project->ticks.isIncluded(change("b")));
    EXPECT_TRUE(store->viewer->typed->missing().isEmpty());
}

// The program has not started that commit, but the hooks do the same.
TEST_F(Hooks, FindTheFilesAsTheyLeftThemInATerminalToo) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    container.resize(800, 600);
    store->viewer->attach(container);
    addHookThatPutsAside("b");
    edit("b");
    // A slow filter, as one for large files: the hooks come long after the index was locked.
    repository.write(".git/info/attributes", "a filter=slow\n");
    // The filter keeps Git busy for half a second before pre-commit runs, with the index locked
    // already. The program must not conclude from that first moment that no files are put aside.
    auto terminal = std::async(std::launch::async, [&] {
        return repository.status({"-c", "filter.slow.clean=sleep 0.5; cat", "commit", "-qm", "Outside", "a"});
    });
    // The hook's file alone does not tell that the program has noticed. Typing before that would
    // test something else.
    EXPECT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")) && project->work->isStill(); }));
    type("typed ");
    EXPECT_EQ(store->viewer->typed->save(), TextState::waits);
    repository.write(".git/go", "");
    EXPECT_TRUE(comesToHold("b", "typed 2\n"));
    EXPECT_EQ(terminal.get(), 0);
    EXPECT_EQ(committed(), "Outside a");

    // While somebody writes the message, the files are what he has.
    auto writing = writeMessageOutside("sh");
    // pre-commit has ended, and Git waits for the editor. Nothing is put aside by now, so saving
    // need not wait for a message that may take long.
    EXPECT_EQ(Git::filesAside(repository.location()), Git::FilesAside::No);
    repository.write(".git/go", "");
    EXPECT_EQ(writing.get(), 0);
}

// A merge or revert may wait for its editor for minutes, and does nothing before.
TEST_F(Hooks, AreFarWhileGitWaitsForAnEditor) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    // A second child of the first commit with the same files. "Two" then makes the branches part,
    // so the merge cannot just move forward and needs a message, yet has no conflicts.
    const QString side = repository.git({"commit-tree", "-p", "HEAD", "-m", "Side", "HEAD^{tree}"});
    repository.git({"commit", "-qm", "Two", "a"});
    container.resize(800, 600);
    store->viewer->attach(container);
    edit("b");
    QByteArray expected = "2\n";
    // Both commands leave b alone. Each opens the editor, which waits until the test lets it go.
    for (const QStringList& command : {QStringList{"revert", "--edit", "HEAD"}, {"merge", "--edit", side}}) {
        SCOPED_TRACE(command[0].toStdString());
        auto writing = std::async(std::launch::async, [&] {
            const QString editor = fill("sh -c 'touch .git/editing; %1' sh", waitForGo);
            return repository.status(QStringList{"-c", "core.editor=" + editor} + command);
        });
        EXPECT_TRUE(waitFor([&] { return files::exists(repository.path(".git/editing")); }));
        repository.write("b", expected += "agent\n");
        type("typed ");
        store->viewer->typed->save();
        // Must hold while the editor is still open, as `.git/go` is written afterwards. The line
        // written from outside has to survive as well: the first round ends with "typed 2" and
        // "agent", the second with "typed typed 2" and two lines "agent".
        EXPECT_TRUE(comesToHold("b", expected = "typed " + expected)) << repository.read("b").toStdString();
        repository.write(".git/go", "");
        writing.get();
        settle();
        // Otherwise the next editor would end at once, and the wait for it would be over before it
        // has started.
        for (const char* file : {".git/go", ".git/editing"}) repository.remove(file);
    }
}

TEST_F(Hooks, FindTheFilesAsTheyLeftThemInATerminalOfAHostToo) {
    const test::Host host;
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    // The hook runs on the other side of the connection, so whether files are put aside has to be
    // found out there.
    openThere(host);
    addHookThatPutsAside("b");
    edit("b");
    auto terminal = std::async(std::launch::async, [&] { return repository.status({"commit", "-qm", "Outside", "a"}); });
    ASSERT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")); }));
    type("typed ");
    store->viewer->typed->save();
    EXPECT_TRUE(waitFor([&] { return project->work->isStill(); }));
    repository.write(".git/go", "");
    EXPECT_TRUE(comesToHold("b", "typed 2\n"));
    EXPECT_EQ(terminal.get(), 0);
    settle();

    // While somebody writes the message, the files are what he has, whatever his folder is called.
    auto writing = writeMessageOutside("pre-commit");
    type("more ");
    store->viewer->typed->save();
    EXPECT_TRUE(waitFor([&] { return !store->viewer->typed->isOnItsWay(); }));
    // The message is still being written, and the text is on disk nevertheless.
    EXPECT_EQ(repository.read("b"), "more typed 2\n");
    repository.write(".git/go", "");
    EXPECT_EQ(writing.get(), 0);
    settle();
}

// A rebase puts changes aside as well.
TEST_F(Hooks, OfARebaseInATerminalOfAHostKeepWhatIsTyped) {
    const test::Host host;
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"b", "2\n"}});
    openThere(host);
    edit("b");
    QByteArray expected = "2\n";
    // Typing may come before or after the program has looked at the files that the rebase has
    // changed. In the first round the text is saved at once, in the second a refresh has seen "1"
    // in b before.
    for (const bool isSeenFirst : {false, true}) {
        SCOPED_TRACE(isSeenFirst);
        // `--exec` runs this after a replayed commit. By then `--autostash` has taken the change
        // of b away, and Git brings it back when the rebase is over.
        const QString step = QString("touch .git/waiting; ") + waitForGo;
        auto terminal = std::async(std::launch::async, [&] {
            return repository.status({"rebase", "--quiet", "--autostash", "--force-rebase", "--root", "--exec", step});
        });
        ASSERT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")); }));
        if (isSeenFirst) project->following.refresh();
        else type("typed "), store->viewer->typed->save();
        EXPECT_TRUE(waitFor([&] { return project->work->isStill(); }));
        if (isSeenFirst) type("typed "), store->viewer->typed->save();
        // The save from above has not touched the file: Git could not bring back its stash over a
        // b that has changed again.
        EXPECT_EQ(repository.read("b"), "1\n");
        repository.write(".git/go", "");
        EXPECT_EQ(terminal.get(), 0);
        // First the stash gives back what was there, then the typed text goes in: "typed 2", and
        // "typed typed 2" in the second round.
        EXPECT_TRUE(comesToHold("b", expected = "typed " + expected)) << repository.read("b").toStdString();
        settle();
        for (const char* file : {".git/go", ".git/waiting"}) repository.remove(file);
    }
}

// What is typed must not wait until a refresh has run a slow filter over thousands of files.
TEST_F(Hooks, AreNotTakenForFiltersOfARefresh) {
    open({{"a", "1\n"}}, {});
    repository.write(".git/info/attributes", "a filter=slow\n");
    // In the configuration of the repository, so the Git that refreshes the index runs it as well.
    // It stays in the filter until `.git/go` is there.
    repository.git({"config", "filter.slow.clean", fill("touch .git/begun; %1; cat", waitForGo)});
    // The time no longer matches the index, so Git has to read the file again, and runs the filter
    // on it.
    files::setTime(repository.path("a"), 1'000'000'000);
    const Location here = repository.location();
    auto refresh = std::async(std::launch::async, [&] { return Git::FreshIndex::make(here.child(".git"), here); });
    EXPECT_TRUE(waitFor([&] { return files::exists(repository.path(".git/begun")); }));
    // A Git is at work and runs a child, like one with a hook, but this child changes none of the
    // files.
    EXPECT_EQ(Git::filesAside(here), Git::FilesAside::No);
    repository.write(".git/go", "");
    EXPECT_TRUE(refresh.get());
}

// Most hook managers take the place of their script, and some have no name of a hook in theirs.
TEST_F(Hooks, AreKnownUnderAnyName) {
    const Repository server{{"--bare"}};
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"b", "2\n"}});
    repository.git({"remote", "add", "origin", server.path()});
    container.resize(800, 600);
    store->viewer->attach(container);
    edit("b");
    // The hook becomes this script by `exec`, so the name of the hook is gone from the command
    // line. The checkout inside runs without hooks, or post-checkout would start itself again.
    repository.write(".git/manager", "cp b .git/aside; git -c core.hooksPath=/dev/null checkout -q -- b; touch .git/waiting\n"
                                     "while [ ! -e .git/go ]; do sleep 0.01; done; cp .git/aside b\n");
    // One hook runs before the work of its command and one after it. Neither command commits, so b
    // keeps its change through both rounds.
    const QList<std::pair<QString, QStringList>> commands = {{"pre-push", {"push", "-q", "origin", "main"}},
                                                             {"post-checkout", {"checkout", "-q", "-b", "topic"}}};
    QByteArray typed = "2\n";
    for (const auto& [hook, command] : commands) {
        SCOPED_TRACE(hook.toStdString());
        addHook(hook, "exec sh .git/manager\n");
        auto terminal = std::async(std::launch::async, [&] { return repository.status(command); });
        ASSERT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")) && project->work->isStill(); }));
        type("typed ");
        typed.prepend("typed ");
        EXPECT_EQ(store->viewer->typed->save(), TextState::waits);
        repository.write(".git/go", "");
        EXPECT_TRUE(comesToHold("b", typed)) << repository.read("b").toStdString();
        EXPECT_EQ(terminal.get(), 0);
        settle();
        // The hook goes as well, so the next round starts with its own alone.
        for (const QString& file : QStringList{"waiting", "go", "hooks/" + hook}) repository.remove(".git/" + file);
    }
}

// A refresh may read the files before anybody has noticed that Git works there.
TEST_F(Hooks, KeepWhatTheyPutAsideInTheList) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    addHookThatPutsAside("b");
    // Without this the program could notice the commit by itself, before the refresh that is
    // tested here.
    project->following.stopWatching();
    auto terminal = commitOutside();
    while (!files::exists(repository.path(".git/waiting"))) std::this_thread::sleep_for(10ms);
    // b holds the content of HEAD at this moment. The refresh has to find out that Git works
    // there, and keep b in the list: two changes, until the commit has taken a and one is left.
    project->following.refresh();
    EXPECT_TRUE(waitFor([&] { return project->work->isStill(); }));
    EXPECT_EQ(project->allChanges().size(), 2);
    repository.write(".git/go", "");
    EXPECT_EQ(terminal.get(), 0);
    EXPECT_TRUE(waitFor([&] { return project->allChanges().size() == 1; }));
}

TEST_F(Hooks, MayHavePutFilesAsideBeforeTheirRepositoryIsOpened) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    addHookThatPutsAside("b");
    project->following.stopWatching();
    const double stopped = seconds();
    // The result does not matter: this just lets 0.2 seconds pass.
    waitFor([&] { return seconds() - stopped > 0.2; });        // it may still be looking
    auto terminal = commitOutside();
    ASSERT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")); }));
    // Nobody watches, so the hook has gone unnoticed. Starting to watch has to find what is going
    // on already, and not just what changes from then on.
    EXPECT_FALSE(project->work->isStill());
    project->following.startWatching();
    EXPECT_TRUE(waitFor([&] { return project->work->isStill(); }));
    repository.write(".git/go", "");
    EXPECT_EQ(terminal.get(), 0);
    // The files are released when the commit is over, not when somebody asks for them next.
    EXPECT_TRUE(waitFor([&] { return !project->work->isStill(); }));
    EXPECT_EQ(repository.read("b"), "2\n");
}

TEST_F(Hooks, AreNotNeededToPutFilesAside) {
    open({{"a", "1\n2\n3\n4\n5\n"}}, {});
    container.resize(800, 600);
    store->viewer->attach(container);
    repository.commit("Second", "b", "1\n");
    repository.git({"checkout", "-qb", "side"});
    repository.commit("Beside", "new", "1\n");
    repository.git({"checkout", "-q", "main"});
    const QString wait = fill("touch .git/waiting; %1", waitForGo);
    // Git runs post-merge before it brings back its autostash, so a is still put aside while this
    // waits. The rebase gets the same wait through `--exec`.
    addHook("post-merge", wait.toUtf8());
    const QList<QStringList> commands = {{"rebase", "-q", "--autostash", "--exec", wait, "HEAD~1"},
                                         {"merge", "-q", "--autostash", "side"}};
    // The last line differs from the commit and the typing goes to the first, so the text at the
    // end shows that both have come back: "typed 1" up to "five".
    QByteArray text = "1\n2\n3\n4\nfive\n";
    repository.write("a", text);
    for (const QStringList& command : commands) {
        SCOPED_TRACE(command.first().toStdString());
        // a has been written behind the program's back, and `edit` needs it in the list of
        // changes.
        refresh(*project);
        edit("a");
        auto terminal = std::async(std::launch::async, [&] { return repository.status(command); });
        ASSERT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")) && project->work->isStill(); }));
        EXPECT_EQ(repository.read("a"), "1\n2\n3\n4\n5\n");
        type("typed ");
        EXPECT_EQ(store->viewer->typed->save(), TextState::waits);
        repository.write(".git/go", "");
        EXPECT_EQ(terminal.get(), 0);
        EXPECT_TRUE(comesToHold("a", text = "typed " + text));
        settle();
        repository.remove(".git/go");
        repository.remove(".git/waiting");
    }
}

// A push goes on for as long as its server takes, and nobody waits for that.
struct HooksOfPushes : Hooks {
    const Repository server{{"--bare"}};

    // With a commit to push, and `b` changed.
    void openAhead() {
        // "First" is on the server and "Second" is not, so there is one commit to push. The
        // changed b belongs to neither.
        repository.commit("First", "b", "1\n");
        repository.git({"remote", "add", "origin", server.path()});
        repository.git({"push", "--quiet", "--set-upstream", "origin", "main"});
        repository.commit("Second", "a", "1\n");
        open({}, {{"b", "2\n"}});
    }
    // Returns also when a dialog has opened. A hook that refuses at once does not touch
    // `.git/waiting`, and would otherwise be waited for in vain.
    void push() const {
        Pushing::push(*store, *project, false);
        ASSERT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")) || store->dialog.peek(); }));
    }
    QString pushed() const { return server.git({"log", "-1", "--format=%s", "main"}); }
};

TEST_F(HooksOfPushes, FindTheFilesAsTheyLeftThem) {
    openAhead();
    container.resize(800, 600);
    store->viewer->attach(container);
    addHookThatPutsAside("b", "pre-push");
    // This one runs on the side of the server, in the folder of the bare repository, and has its
    // own `waiting` and `go` there. It holds the push up after pre-push has ended.
    server.write("hooks/pre-receive", "#!/bin/sh\ntouch waiting; while [ -d hooks -a ! -e go ]; do sleep 0.01; done\n");
    // Git passes over a hook that may not be executed.
    ASSERT_EQ(chmod(server.path("hooks/pre-receive").toUtf8(), 0755), 0);
    edit("b");
    push();
    EXPECT_TRUE(project->work->isStill());         // already, not soon: they have put it aside by now
    type("typed ");
    EXPECT_EQ(store->viewer->typed->save(), TextState::waits);
    // While the push is at work, the commit is refused with a toast that names what it would wait
    // for.
    Committing::commit(*store);
    EXPECT_EQ(toast(), "Wait for “Pushing…” to finish");

    repository.write(".git/go", "");
    EXPECT_TRUE(comesToHold("b", "typed 2\n"));
    // The push still hangs on the server, but the local hook is done and has brought b back. From
    // here on saving has to work at once, not when the push ends.
    EXPECT_TRUE(waitFor([&] { return files::exists(server.path("waiting")) && !project->work->isStill(); }));
    type("more ");
    EXPECT_EQ(test::saved(*store->viewer->typed), TextState::saved);
    server.write("go", "");
    settle();
    EXPECT_EQ(pushed(), "Second") << dialog().toStdString();
}

TEST_F(HooksOfPushes, BringEverythingBackWhenThePushIsStopped) {
    openAhead();
    // A shell runs its trap when the command in front has ended, but `wait` is interrupted by the
    // signal. So `sleep` goes to the background, and the trap starts without delay. It takes 0.3
    // seconds to copy b back: who kills the hook in that time loses the change.
    addHook("pre-push", "cp b .git/aside; git show HEAD:b >b\n"
                        "trap 'kill $!; sleep 0.3; cp .git/aside b; exit 1' INT; sleep 60 & touch .git/waiting; wait\n");
    push();
    project->work->stop();
    EXPECT_TRUE(project->work->activity.peek()->isStopping);
    settle();
    EXPECT_EQ(repository.read("b"), "2\n");
    // Whoever stops a push knows why it has failed, so no dialog says it.
    EXPECT_EQ(dialog(), "");

    repository.remove(".git/waiting");
    // The empty trap ignores the interrupt, and `sleep` inherits that. The first call of `stop`
    // has no effect on them, the second has to end them without asking, or `settle` would wait for
    // the whole minute.
    addHook("pre-push", "trap '' INT; touch .git/waiting; sleep 60\n");
    push();
    project->work->stop();
    project->work->stop();                         // one that does not listen
    settle();
    EXPECT_EQ(pushed(), "First");
}

// Each would bring back what the other has put aside.
TEST_F(HooksOfPushes, WaitForThoseOfACommit) {
    openAhead();
    addHookThatPutsAside("b");
    // Puts nothing aside, and just leaves a mark that it has run.
    addHook("pre-push", "touch .git/pushing\n");
    repository.write("a", "2\n");
    refresh(*project);
    project->ticks.setIncluded(false, {change("b")});
    beginCommit();
    Pushing::push(*store, *project, false);
    EXPECT_TRUE(waitFor([&] { return project->work->activity.peek().has_value(); }));
    // The push has begun for the program, but its hook must not run while b is put aside. One
    // second without the mark counts as waiting.
    EXPECT_FALSE(waitFor([&] { return files::exists(repository.path(".git/pushing")); }, std::chrono::seconds(1)));
    goOn();
    // `goOn` has let the commit finish, and the push came after it by itself.
    EXPECT_TRUE(files::exists(repository.path(".git/pushing")));
    EXPECT_EQ(committed(), "One a") << dialog().toStdString();
    EXPECT_EQ(repository.read("b"), "2\n");
}

// The commit was asked for before they began, and has waited for what was typed or for the list.
TEST_F(HooksOfPushes, AreAwaitedByACommitThatHasBegun) {
    openAhead();
    addHookThatPutsAside("b", "pre-push");
    addHook("pre-commit", "touch .git/committing\n");
    repository.write("a", "2\n");
    refresh(*project);
    project->ticks.setIncluded(false, {change("b")});
    push();
    const auto kept = project->shared_from_this();
    // Calls the step behind `Committing::commit`, which would refuse with a toast while a push is
    // at work. `kept` holds the project for as long as the job may need it.
    const Job commit = spawn(store, [=, this]() -> Task<> { co_await Committing::make(*store, kept, "One"); });
    // pre-commit may not begin before pre-push has brought b back, or it could put aside the
    // content of HEAD in place of the change.
    EXPECT_FALSE(waitFor([&] { return files::exists(repository.path(".git/committing")); }, std::chrono::seconds(1)));
    goOn();
    EXPECT_TRUE(waitFor([&] { return !commit.running(); }));
    EXPECT_EQ(committed(), "One a") << dialog().toStdString();
    EXPECT_EQ(repository.read("b"), "2\n");
}

// Git goes on with the files of a host when somebody waits for it no longer.
TEST_F(Hooks, FindARepositoryStillAlsoWhenTheWindowIsBusy) {
    open({{"a", "1\n"}}, {});
    auto asked = std::async(std::launch::async, [here = repository.location()] {
        // The flag is set from the start, as if the caller had already given up. The files still
        // have to be held, because Git may go on without him.
        const StopScope called(std::make_shared<std::atomic<bool>>(true));
        return Git::keepStill(here, Git::Others::ignored);
    });
    // Nothing is handled on this thread for a moment, like in a busy window. The answer may come
    // late, but it has to come once `waitFor` lets the work go on.
    std::this_thread::sleep_for(300ms);
    EXPECT_TRUE(waitFor([&] { return asked.wait_for(0s) == std::future_status::ready; }));
    auto still = asked.get();
    EXPECT_TRUE(project->work->isStill());
    // The result holds the files for as long as it lives. Dropping it lets them go, though not at
    // the same instant, hence the wait.
    still.reset();
    EXPECT_TRUE(waitFor([&] { return !project->work->isStill(); }));
}

TEST_F(HooksOfPushes, TellWhyTheyRefuse) {
    openAhead();
    addHook("pre-push", "echo 3 is not 4; exit 1\n");
    push();
    EXPECT_EQ(dialog(), "Push failed");
    // The words of the hook come first, then an empty line and what Git says itself.
    EXPECT_TRUE(store->dialog.peek()->output->startsWith("3 is not 4\n\nerror: ")) << store->dialog.peek()->output->toStdString();
}

// As Ctrl+C does in a terminal. Who ends them at once never sees again what they have put aside.
TEST_F(Hooks, BringEverythingBackWhenTheCommitIsStopped) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    project->ticks.setIncluded(false, {change("b")});
    // Puts b aside and waits in the background, so that an interrupt runs the trap at once.
    // Bringing b back takes 0.3 seconds, and the program has to grant them.
    addHook("pre-commit", "cp b .git/aside; git show HEAD:b >b\n"
                          "trap 'kill $!; sleep 0.3; cp .git/aside b; exit 1' INT; sleep 60 & touch .git/waiting; wait\n");
    beginCommit();
    project->work->stopCommit();
    EXPECT_TRUE(project->work->isStoppingCommit);
    settle();
    EXPECT_EQ(toast(), "The commit was stopped.");
    EXPECT_EQ(repository.read("b"), "2\n");
    // A lock that is left behind would make Git refuse the next commit.
    EXPECT_FALSE(repository.has(".git/index.lock"));
    EXPECT_FALSE(project->ticks.isIncluded(change("b")));

    repository.remove(".git/waiting");
    // Ignores the interrupt, and so does its `sleep`. The second call below has to end it by
    // force, and also then without a commit and without a lock.
    addHook("pre-commit", "trap '' INT; touch .git/waiting; sleep 60\n");
    beginCommit();
    project->work->stopCommit();
    project->work->stopCommit();                   // one that does not listen
    settle();
    // Just the commit made by `open`: neither attempt has added one.
    EXPECT_EQ(repository.git({"rev-list", "--count", "HEAD"}), "1");
    EXPECT_FALSE(repository.has(".git/index.lock"));
}

// One that formats a file and adds it takes the whole file. That is Git's way, but somebody had left out a line of it.
TEST_F(Hooks, AreToldOfWhenTheyCommitMore) {
    open({{"a", "1\n2\n3\n"}}, {{"a", "one\n2\npassword\n"}});
    // True is the left side, and rows count from 0. Both the removal of "3" and the new "password"
    // stay out, so the commit should hold "one", "2" and "3". The hook then adds the file as it is
    // on disk.
    test::leaveOut({{true, 2, "3"}, {false, 2, "password"}}, "a", *project);
    addHook("pre-commit", "git add a\n");
    commit("One line");
    EXPECT_TRUE(waitFor([&] { return toast() == "A hook has also committed what you had left out of a"; }))
        << toast().toStdString();
    // The button takes the commit back, which leaves the first one alone.
    pressToastButton();
    EXPECT_EQ(repository.git({"rev-list", "--count", "HEAD"}), "1");
}

// Though its user has asked to push each commit at once.
TEST_F(Hooks, HaveNothingPushedUnaskedThatWasLeftOut) {
    const test::Repository shared({"--bare"});
    store->settings.changes.confirmCommitPush.set(false);
    open({{"a", "1\n2\n3\n"}, {"b", "1\n"}}, {{"a", "one\n2\npassword\n"}, {"b", "2\n"}, {"new", "key\n"}});
    repository.git({"remote", "add", "origin", shared.path()});
    repository.git({"push", "--quiet", "--set-upstream", "origin", "main"});
    refresh(*project);
    const auto commitAndPush = [&] {
        project->commitMessage.set("One");
        Pushing::commitAndPush(*store);
        settle();
    };
    project->ticks.setIncluded(false, {change("a")});
    // No hook yet, so nothing that was left out gets into the commit, and it is pushed without a
    // question.
    commitAndPush();
    EXPECT_TRUE(waitFor([&] { return toast() == "Pushed 1 commit to origin/main"; })) << toast().toStdString();

    const QString pushed = repository.head();
    project->ticks.setIncluded(true, {change("a")});
    test::leaveOut({{true, 2, "3"}, {false, 2, "password"}}, "a", *project);
    // Takes whatever is on disk, and with it the line left out of a. What should have been pushed
    // at once now needs a question first.
    addHook("pre-commit", "git add --all\n");
    commitAndPush();
    EXPECT_TRUE(waitFor([&] { return dialog() == "Push 1 commit to origin/main?"; })) << toast().toStdString();
    EXPECT_TRUE(waitFor([&] { return toast() == "A hook has also committed what you had left out of 2 files"; }))
        << toast().toStdString();
    // The server still stands at the first push: while the question is open, nothing has gone out.
    EXPECT_EQ(shared.git({"rev-parse", "main"}), pushed);
}

// It knows its own lines, but not those of others.
TEST_F(Hooks, AreToldOfWhenTheyCommitSomeMoreLines) {
    open({{"a", "1\n2\n3\n4\n5\n"}}, {{"a", "onq\n6\nfcriguna\n8\nbfhz\n"}});
    // Leaves two places out, so the commit takes "one" alone. The rest of the file differs from
    // the disk, but by the user's choice, and no hook may be blamed for it.
    test::leaveOut({{true, 2, "3"}, {false, 2, "password"}, {true, 4, "5"}, {false, 4, "five"}}, "a", *project);
    commit("One line");
    EXPECT_FALSE(toast().startsWith("A hook")) << toast().toStdString();

    test::leaveOut({{true, 2, "3"}, {false, 2, "password"}}, "a", *project);
    // Writes a version of its own into the index and leaves the file on disk alone. It holds
    // "password", which was left out, but has "5" where "five" was picked. So it is neither what
    // was chosen nor the whole file, and the toast speaks of some.
    addHook("pre-commit", "printf 'one\\n2\\npassword\\n4\\n5\\n' >.git/new; "
                          "git update-index --cacheinfo 100644,$(git hash-object -w .git/new),a\n");
    commit("Last line");
    EXPECT_TRUE(waitFor([&] { return toast() == "A hook has also committed some of what you had left out of a"; }))
        << toast().toStdString();
}

// A review server knows a change by a line that a hook has added, also when it is committed anew.
TEST_F(Hooks, FindTheirLinesInTheMessageThatComesBack) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    // Adds its line unless there is one already. The text is made from the message, so a second
    // line would show up as a difference below.
    addHook("commit-msg", "grep -q Change-Id: \"$1\" || printf '\\nChange-Id: I%s\\n' $(git hash-object \"$1\") >>\"$1\"\n");
    commit("One");
    const QString message = repository.git({"log", "-1", "--format=%B"}).trimmed();
    EXPECT_TRUE(message.startsWith("One\n\nChange-Id: I"));
    // Takes the commit back and puts its message into the field, with the line of the hook.
    pressToastButton();
    EXPECT_EQ(project->commitMessage.peek(), message);
    // Git strips the space at the end. The hook finds its line and adds no other, so the message
    // comes out as before.
    commit(message + " ");
    EXPECT_EQ(repository.git({"log", "-1", "--format=%B"}).trimmed(), message);
}

// A plain script is ended like in a terminal, and leaves everything in the stash.
TEST_F(Hooks, AreToldOfWhenTheyBringNothingBack) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    project->ticks.setIncluded(false, {change("b")});
    // The stash takes the changes away, and the interrupt ends the script before `git stash pop`.
    // The mark comes from the background after 0.2 seconds, when `sleep` should be running in
    // front, so that the stash is complete by then.
    addHook("pre-commit", "git stash --quiet --keep-index; (sleep 0.2; touch .git/waiting) & sleep 60; git stash pop\n");
    beginCommit();
    project->work->stopCommit();
    settle();
    // b is named and a is not: `--keep-index` has left the ticked change of a on disk. The content
    // of b can still be found in the stash.
    EXPECT_TRUE(waitFor([&] { return dialog() == "Changes of b have vanished"; })) << dialog().toStdString();
    EXPECT_EQ(repository.git({"show", "stash@{0}:b"}), "2");
}

// The commit holds the file, but not what was left out of it: that is nowhere.
TEST_F(Hooks, AreToldOfWhenTheyBringNothingBackOfAFileThatWasPickedFrom) {
    open({{"a", "1\n2\n3\n"}}, {{"a", "one\n2\npassword\n"}});
    test::leaveOut({{true, 2, "3"}, {false, 2, "password"}}, "a", *project);
    // Brings a back from the index, which holds "one", "2" and "3". That overwrites "password" on
    // disk, and no stash has kept it.
    addHook("pre-commit", "git checkout --quiet -- a\n");
    commit("One line");
    EXPECT_TRUE(waitFor([&] { return dialog() == "Changes of a have vanished"; })) << toast().toStdString();
}
