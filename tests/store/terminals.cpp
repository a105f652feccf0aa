/*
 * Drives the terminal manager of a store: the order and choice of tabs, what is remembered for
 * each project, saving and restoring, maximizing, and the question before a busy tab is closed. A
 * plain tab starts no program until setSize gives it a size, so many tests work with sessions
 * alone. The others give a size, type, and wait for text in the emulator, since programs answer in
 * their own time. Tests of remote tabs use a local SSH host, whose processes have to be asked for
 * over the connection.
 */
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "remote/SSHSession.h"
#include "settings/RegionSettings.h"
#include "settings/TerminalSettings.h"
#include "settings/WindowLayout.h"
#include "store/Regions.h"
#include "store/terminals_fixture.h"
#include "support/sshd.h"
#include "terminal/RemoteLogin.h"

#include <gmock/gmock.h>

#include <QDir>

using namespace qorv;
using namespace qorv::test;
using testing::ElementsAre;

namespace {

// Tabs that nobody has seen yet: no program runs in them.
struct Terminals : StoreTest {
    const QString folder = QDir::tempPath();
    std::shared_ptr<TerminalManager> terminals = store->terminals;
    Settings& settings = Settings::shared();

    // The settings are one shared object, so tabs saved by one test would otherwise be there for
    // the next to restore.
    Terminals() { settings.terminals.terminalTabs.set({}); }
    ~Terminals() override { settings.terminals.terminalTabs.set({}); }

    Project& select(const QString& key) const {
        Project& project = add(key);
        store->selectedProjectID.set(project.id);
        return project;
    }
    TerminalSession& open(const Project& project) const { return *terminals->open(project.id, project.url); }
    // No widget takes the keyboard here, so the focus is set by hand. cycleTab counts from the
    // focused tab, and select alone would not move that starting point.
    void focus(const TerminalSession& tab) const {
        terminals->focusedID.set(tab.id);
        terminals->select(const_cast<TerminalSession&>(tab));
    }
    // One row for each saved tab: project, a space, directory, and a star if it is the active one,
    // as in "/a /tmp*". Nothing saved gives an empty list.
    QStringList saved() const {
        QStringList rows;
        for (const auto& tab : settings.terminals.terminalTabs.peek().value_or(QList<SavedTerminalTab>())) {
            rows.append(tab.project + " " + tab.directory + (tab.active ? "*" : ""));
        }
        return rows;
    }
};

}  // namespace

TEST_F(Terminals, StandInTheOrderOfTheirProjects) {
    Project &a = select("/a"), &b = add("/b");
    auto& home = *terminals->open({}, Location::folder("/"));
    auto &ofB = open(b), &a1 = open(a), &a2 = open(a);
    // They were opened as home, ofB, a1, a2. The order of the projects decides first, then the
    // order of opening, and a tab of no project comes last.
    EXPECT_THAT(terminals->orderedSessions(), ElementsAre(&a1, &a2, &ofB, &home));

    EXPECT_FALSE(terminals->cycleTab(1));          // no tab has the keyboard
    focus(a2);
    // From a2 the way leads over ofB and home round to a1. Each round moves the focus along, or
    // the next step would start from a2 again.
    for (auto* next : {&ofB, &home, &a1}) {
        EXPECT_TRUE(terminals->cycleTab(1));
        EXPECT_EQ(terminals->selectedID.peek(), next->id);
        focus(*next);
    }
    terminals->cycleTab(-1);
    EXPECT_EQ(terminals->selectedID.peek(), home.id);
    // There are only four tabs, so this one does not exist and all that happens is a beep.
    terminals->activateTab(5);
    EXPECT_EQ(beeps, 1);
    terminals->activateTab(1);
    EXPECT_EQ(store->selectedProject(), &a);
}

TEST_F(Terminals, AreRememberedForEachProject) {
    Project &a = select("/a"), &b = add("/b");
    auto &a1 = open(a), &a2 = open(a), &b1 = open(b);
    terminals->select(a1);
    EXPECT_EQ(terminals->shownSession(&a), &a1);
    EXPECT_EQ(terminals->shownSession(&b), &b1);
    // The tab shown for "/a" goes, and the other tab of the same project takes its place, not the
    // one of "/b".
    terminals->closeSession(a1);
    EXPECT_EQ(terminals->shownSession(&a), &a2);
    EXPECT_TRUE(terminals->isVisible.peek());
    terminals->closeSession(a2);
    EXPECT_EQ(terminals->shownSession(&a), nullptr);
    EXPECT_TRUE(terminals->isVisible.peek());      // there is still one elsewhere
    terminals->removeProject(b);
    EXPECT_TRUE(terminals->sessions.peek().isEmpty());
}

// There the tab's own program is `ssh`, whatever runs.
TEST_F(Terminals, AskTheirHostWhetherSomethingRuns) {
    const Host host;
    const Repository repository;
    Project& far = select(host.location(repository.path()).projectKey());
    const auto openFar = [&]() -> TerminalSession& {
        auto& tab = *terminals->open(far.id, far.url);
        tab.setSize({});
        // The shell's number on the host is known only after the login, and the first output shows
        // that the shell has begun. Typing or closing earlier would test a tab that is still
        // connecting.
        EXPECT_TRUE(waitFor([&] { return tab.shellOnHost() && !shown(tab.emulator).isEmpty(); }));
        return tab;
    };
    SSHSession::run("true", host.target());        // whoever looks at the project is logged in
    const auto isGone = [&] { return waitFor([&] { return terminals->sessions.peek().isEmpty(); }); };
    // There is no waiting before the next check: the tab has to be gone as soon as the call
    // returns, without an answer from the host.
    terminals->closeSession(openFar());
    EXPECT_TRUE(terminals->sessions.peek().isEmpty()) << "nobody has typed anything";

    auto& idle = openFar();
    idle.type("sleep 100 & echo $((40+2))\r");     // what stays behind is not in front
    // The typed line is echoed too, but it holds $((40+2)), so a 42 at the start of a line can
    // only come from the shell having run it.
    EXPECT_TRUE(waitFor([&] { return shown(idle.emulator).contains("\n42"); }));
    terminals->closeSession(idle);
    EXPECT_TRUE(isGone());

    auto& busy = openFar();
    busy.type("sh -c 'echo $((40+2)); sleep 100'\r");        // by the time it answers it is in front
    EXPECT_TRUE(waitFor([&] { return shown(busy.emulator).contains("\n42"); }));
    terminals->closeSession(busy);
    EXPECT_TRUE(waitFor([&] { return store->dialog.peek().has_value(); }));
    // Declining has to leave the tab open.
    store->answerDialog(false);
    EXPECT_EQ(terminals->sessions.peek().size(), 1);
}

TEST_F(Terminals, LeaveTheWindowWithTheLastMaximizedOne) {
    Project& a = select("/a");
    // With the other parts hidden, the terminal is all that the window shows.
    for (auto* visible : {&store->sidebarVisible, &store->listVisible, &store->viewerVisible}) visible->set(false);
    terminals->toggleMaximize();                   // opens one
    EXPECT_TRUE(terminals->isMaximized.peek());
    auto& second = open(a);
    terminals->closeSession(second);
    EXPECT_TRUE(terminals->isMaximized.peek());
    // The last tab takes the maximized terminal with it, so the viewer has to come back or the
    // window would be empty.
    terminals->closeSession(*terminals->sessions.peek().first());
    EXPECT_FALSE(terminals->isMaximized.peek() || terminals->isVisible.peek());
    EXPECT_TRUE(store->viewerVisible.peek());
}

// They would be covered, and the window empty once the terminal is hidden.
TEST_F(Terminals, MakeRoomForOtherParts) {
    select("/a");
    const std::function<void()> wishes[] = {
        [&] { Regions::toggleMaximize(*store, WindowLayout::Region::viewer); },
        [&] { store->focusList(); },
        [&] { store->focusTree(); },
        [&] { store->viewer->focus(); },
    };
    // Each wish begins with a maximized terminal and has to end that state by itself.
    for (const auto& wish : wishes) {
        terminals->toggleMaximize();
        ASSERT_TRUE(terminals->isMaximized.peek());
        wish();
        EXPECT_FALSE(terminals->isMaximized.peek());
        terminals->isVisible.set(false);           // the next time without an animation
    }
}

TEST_F(Terminals, ComeBackWithTheirProjects) {
    const QString gone = folder + "/gone";
    settings.regions.terminalVisible.set(true);
    settings.terminals.terminalTabs.set(QList<SavedTerminalTab>{{"/a", folder, false},
                                                                {"/a", "/", true},
                                                                {"/a", gone, false},
                                                                {"/b", folder, false},
                                                                {"", folder, true},
                                                                {"ssh://me@server/srv/app", "/tmp", true}});
    Project &a = select("/a"), &far = add("ssh://me@server/srv/app");
    terminals->restoreSavedTabs();
    const auto places = [&](const Project& project) {
        QStringList keys;
        for (auto* tab : terminals->sessionsOf(project)) keys += tab->directory.projectKey();
        return keys;
    };
    // The third folder does not exist, so its tab opens in the folder of the project instead.
    EXPECT_THAT(places(a), ElementsAre(folder, "/", "/a"));
    EXPECT_EQ(terminals->shownSession(&a)->directory.path(), "/");
    // Six tabs were saved. Three are of "/a" and one of no project; the other two wait, as "/b" is
    // not in the store and the project on the host has not been selected yet.
    EXPECT_EQ(terminals->sessions.peek().size(), 4);                     // with that of no project

    // What is still to come is kept.
    EXPECT_THAT(saved(),
                ElementsAre("/a " + folder, "/a /*", "/a /a", " " + folder, "/b " + folder, "ssh://me@server/srv/app /tmp*"));

    // A folder on a host is never one of this computer, even where both exist.
    store->selectedProjectID.set(far.id);
    // Selecting the project was enough to open its tab, and the saved "/tmp" is read as a path on
    // its host.
    EXPECT_THAT(places(far), ElementsAre("ssh://me@server/tmp"));
    // Ending all tabs must not empty the saved list, or the next start would have nothing to
    // restore.
    terminals->terminateAll();
    open(a);
    EXPECT_EQ(saved().size(), 6);                  // nothing is written any more
}

TEST_F(Terminals, RunUntilTheirShellEnds) {
    Project& project = select(folder);
    auto& shell = openShell(*store, project);
    const auto kept = terminals->sessions.peek().first();
    // A program sets the title of its terminal with the text between ESC ]0; and BEL.
    shell.type("printf '\\033]0;a title\\007'; pwd\r");
    EXPECT_TRUE(waitFor([&] { return shell.title.peek() == "a title"; }));
    // The line break in front ties the match to the output of pwd, as a prompt would hardly begin
    // a line with the folder.
    EXPECT_TRUE(waitFor([&] { return shown(shell.emulator).contains(QString('\n') + folder); }));
    shell.type("exit\r");
    EXPECT_TRUE(waitFor([&] { return terminals->sessions.peek().isEmpty(); }));
    // With the last tab gone, the terminal hides itself.
    EXPECT_FALSE(terminals->isVisible.peek());
}

// `exec` gives a program the shell's own number.
TEST_F(Terminals, AskAboutAProgramInPlaceOfTheShell) {
    Project& project = select(folder);
    auto& tab = openShell(*store, project);
    // Two programs follow each other under one process number: first sh, which waits in read, then
    // sleep once a line arrives.
    tab.type("exec sh -c 'echo $((40+2)); read line; exec sleep 100'\r");
    EXPECT_TRUE(waitFor([&] { return shown(tab.emulator).contains("\n42"); }));
    EXPECT_EQ(tab.running(), TerminalSession::Running::no) << "only another shell";
    // The empty line ends read, and sleep replaces sh. Comparing process numbers would still find
    // the shell, so the answer has to come from what the process is now.
    tab.type("\r");
    EXPECT_TRUE(waitFor([&] { return tab.running() == TerminalSession::Running::yes; }));
    EXPECT_EQ(tab.processName.peek(), "sleep");
    terminals->closeSession(tab);
    EXPECT_TRUE(store->dialog.peek().has_value());
}

TEST_F(Terminals, RunAGivenCommandBehindAnotherTab) {
    Project& project = select(folder);
    // No size is given here, and the command has to run all the same. The cat at the end keeps the
    // tab from closing before its output is read.
    auto& tab = *terminals->open(project.id, project.url, TerminalStart{"echo $((6 * 7)); exec cat", {}});
    EXPECT_TRUE(waitFor([&] { return shown(tab.emulator).contains("42"); }));
}

TEST_F(Terminals, StayWhenNothingCouldBegin) {
    // Nothing is expected to listen on port 1 of this computer, so ssh fails at once without a
    // real host.
    Project &project = select(folder), &far = add("ssh://nobody@127.0.0.1:1/srv");
    settings.terminals.terminalShell.set("/nowhere/shell");
    struct {
        TerminalSession* tab;
        QString says;
    } cases[] = {
        {terminals->open(project.id, project.url), "Could not start /nowhere/shell."},
        {terminals->open(project.id, project.url, TerminalStart{"/nowhere/tool", "A banner"}), "sh has ended with an error."},
        {terminals->open(far.id, far.url), "ssh has ended with an error."},
    };
    // The expected messages are the English ones.
    setUsesChinese(false);
    for (auto& one : cases) {
        // Input that comes before there is a program must do no harm, even if none ever starts.
        one.tab->type("typed before it runs");
        one.tab->setSize({});
        EXPECT_TRUE(waitFor([&] { return shown(one.tab->emulator).contains(one.says); }))
            << shown(one.tab->emulator).toStdString();
    }
    EXPECT_TRUE(shown(cases[1].tab->emulator).startsWith("A banner\n\n"));
    // The failed tabs stay open, or nobody could read why they failed.
    EXPECT_EQ(terminals->sessions.peek().size(), 3);
    settings.terminals.terminalShell.set({});
}

TEST_F(Terminals, StayWhenTheirShellFailsAtOnce) {
    Project& project = select(folder);
    // This program does start, unlike a missing one, but ends at once with status 1. A shell that
    // ends normally closes its tab; this one has to stay with its message.
    settings.terminals.terminalShell.set("/bin/false");
    auto& tab = *terminals->open(project.id, project.url);
    tab.setSize({});
    EXPECT_TRUE(waitFor([&] { return shown(tab.emulator).contains("false has ended with an error."); }))
        << shown(tab.emulator).toStdString();
    EXPECT_EQ(terminals->sessions.peek().size(), 1);
    settings.terminals.terminalShell.set({});
}

// Whatever reads the line that logs us in, and whatever the folder is called.
TEST_F(Terminals, LogInToHosts) {
    setUsesChinese(false);
    const Folder there;
    // The name holds a space, both kinds of quotes and a variable. If any shell on the way split
    // or expanded it, the login would miss this folder and ls would not list "file".
    there.write("it's \"here\" $HOME/file", "1");
    for (const QString program : {"/bin/dash", "/bin/bash", "/usr/bin/zsh", "/usr/bin/fish"}) {
        // Shells that are not installed here are passed over.
        if (!QFile::exists(program)) continue;
        // The host hands the command sent by ssh to the shell under test, which therefore has to
        // parse the login line itself.
        const Host host({.shell = fill("export SHELL=%1; exec %1 -c \"$SSH_ORIGINAL_COMMAND\"", program)});
        Project& far = add(host.location(there.path("it's \"here\" $HOME")).projectKey());
        auto& tab = *terminals->open(far.id, far.url);
        // The size is unusual on purpose of the check below: stty prints "30 100" only if rows and
        // columns have reached the host.
        tab.setSize({30, 100});
        tab.type("ls; stty size; echo $SHELL\r");
        const auto says = [&](const QString& text) { return waitFor([&] { return shown(tab.emulator).contains(text); }); };
        EXPECT_TRUE(says("file") && says("30 100") && says(program)) << shown(tab.emulator).toStdString();
        ASSERT_TRUE(tab.shellOnHost());
        // Counts 1 while the shell waits for input and 0 once something else is in front.
        const auto atPrompt = [&] { return shellsAtPrompt({*tab.shellOnHost()}, *far.url.sshTarget()).size(); };
        EXPECT_TRUE(waitFor([&] { return atPrompt() == 1; }));
        tab.type("exec cat\r");                    // has the number of the shell
        EXPECT_TRUE(waitFor([&] { return atPrompt() == 0; }));
        // A lost connection ends ssh with an error, so the tab stays and says so.
        host.cutConnections();
        EXPECT_TRUE(says("ssh has ended")) << shown(tab.emulator).toStdString();
    }
}
