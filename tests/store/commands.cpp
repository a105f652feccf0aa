/*
 * Checks the table of the app's commands and the keys that run them. A test changes the keymap in
 * `settings.tools.shortcuts`, through CommandKeys or directly, and then asks CommandKeys which
 * command a chord runs, which keys a label shows, or reads the toast that tells of the change.
 * Where a real window takes part, the robot presses keys in it and they reach CommandKeys through
 * `window.commands`, unless the recorder is listening and takes them first. The keymap outlives a
 * single store, so the fixture empties it before and after each test.
 */
#include "model/Project.h"
#include "platform/desktop/edition.h"
#include "platform/files/paths.h"
#include "platform/testing/robot.h"
#include "platform/text/language.h"
#include "platform/windows/appearance.h"
#include "platform/windows/focus.h"
#include "platform/windows/panels.h"
#include "platform/windows/window.h"
#include "settings/ChangesSettings.h"
#include "settings/LookSettings.h"
#include "settings/ToolSettings.h"
#include "store/CommandKeys.h"
#include "store/ShortcutRecorder.h"
#include "store/Viewing.h"
#include "store/store_fixture.h"
#include "store/terminals/TerminalManager.h"

#include <gmock/gmock.h>

using namespace qorv;
using namespace qorv::test;
using testing::ElementsAre;

struct Commands : StoreTest {
    // English and an empty keymap are the ground that the tests stand on: they compare whole
    // messages, and count on the default keys until they change them.
    Commands() {
        setUsesChinese(false);
        store->settings.tools.shortcuts.set({});
    }
    // Goes through the shared settings because a test may have destroyed the store by now, as
    // DoNothingOnceTheirWindowIsGone does.
    ~Commands() { Settings::shared().tools.shortcuts.set({}); }

    // Holds only what differs from the defaults. An empty text as value means that the command has
    // lost the keys it has by default.
    QMap<QString, QString> keymap() const { return store->settings.tools.shortcuts.peek(); }
    // Keys that are empty or can't be parsed become an empty chord, which takes the command's keys
    // away. The toast is emptied first, so that toast() afterwards tells of this change alone.
    void give(const QString& id, const QString& keys) const {
        const Chord chord = parseShortcut(keys).value_or(Chord());
        store->toast.set({});
        CommandKeys::setShortcut(*store, id, chord.key, chord.mods);
    }
    // Finds the command with the user's keymap applied, so its key is empty once its keys went to
    // another. An unknown id gives nothing, and callers that dereference the result must pass one
    // that exists.
    std::optional<AppCommand> shown(const QString& id) const {
        for (const auto& command : CommandKeys::commands(*store)) {
            if (command.id == id) return command;
        }
        return {};
    }
    // No toast reads as an empty text, so a test can also check that nothing was said.
    QString toast() const { return store->toast.peek().value_or(""); }
};

// ---------------------------------------------------------------------------------------------------- The table

TEST_F(Commands, AreWholeInEveryEdition) {
    // Builds the table anew at each call, since its contents depend on the edition that is set at
    // that moment.
    const auto idsNow = [&] {
        QStringList ids;
        for (const auto& command : buildCommands(*store)) ids.append(command.id);
        return ids;
    };
    const QStringList direct = idsNow();
    // The set drops duplicates, so equal sizes mean that no id occurs twice.
    EXPECT_EQ(QSet<QString>(direct.begin(), direct.end()).size(), direct.size());
    EXPECT_THAT(direct.first(3), ElementsAre("project.add", "project.addSSH", "project.openWindow"));
    EXPECT_THAT(direct.last(3), ElementsAre("term.insertPath", "term.clear", "term.close"));

    // The edition isn't part of the store, so it is set back by hand as soon as the ids are taken.
    setEdition(Edition::appStore);
    const QStringList confined = idsNow();
    setEdition(Edition::direct);
    EXPECT_EQ(confined.last(), "project.grantAccess");
    EXPECT_FALSE(confined.contains("term.new") || confined.contains("file.openInEditor"));
}

// Until then there seems to be no branch. Of a folder that can't be read, nobody knows.
TEST_F(Commands, WaitForTheFirstStatusOfAProject) {
    // One folder is a repository with a commit but no remote, the other is no repository at all.
    const test::Repository repo;
    const Folder other;
    repo.commit("First", "a", "1\n");
    // Pulls right after attaching, without waiting for the project to load, so the action itself
    // has to wait for the status before it can say anything fitting.
    const auto pull = [this](const QString& path) {
        const auto project = std::make_shared<Project>(Location::folder(path));
        store->attach(project);
        Viewing::select(*store, *project);
        store->toast.set({});
        buildCommand("git.pull", *store)->action();
        EXPECT_TRUE(waitFor([&] { return store->toast.peek().has_value(); }));
        return toast();
    };
    EXPECT_EQ(pull(repo.path()), "main follows no remote branch · push it first");
    EXPECT_EQ(pull(other.path()), "Could not read repository");
}

// A folder that the user chooses opens all projects below it, and no others.
TEST_F(Commands, GrantAConfinedEditionItsFolders) {
    const test::Repository repo;
    Project& below = open(repo);
    Project& elsewhere = add("/elsewhere");
    for (Project* project : {&below, &elsewhere}) project->needsAccess.set(true);
    // Answers the panel in the user's place with the folder above the repository. "/elsewhere"
    // doesn't lie below it.
    fakes().openPanel = [&](const OpenPanel& panel) {
        EXPECT_EQ(panel.start, realHomeDirectory());
        return QStringList{parentPath(repo.location().path())};
    };
    setEdition(Edition::appStore);
    buildCommand("project.grantAccess", *store)->action();
    // The grant takes effect some time after the action returns. Only after this wait does it mean
    // something that the other project is still closed.
    EXPECT_TRUE(waitFor([&] { return !below.needsAccess.peek(); }));
    setEdition(Edition::direct);
    EXPECT_TRUE(elsewhere.needsAccess.peek());
}

// Whatever keys they have by default, no two commands share them, and the user could have chosen them.
TEST_F(Commands, HaveKeysOfTheirOwn) {
    QHash<QString, QString> owners;
    for (const auto& command : buildCommands(*store)) {
        if (command.key.isEmpty()) continue;
        // Compares the keys as formatted text, in which key and modifiers together make one entry
        // of the hash.
        const QString keys = formatShortcut(command.key, command.modifiers);
        EXPECT_FALSE(owners.contains(keys)) << qPrintable(command.id + " and " + owners[keys]);
        owners[keys] = command.id;
    }
    EXPECT_EQ(owners["⇧⌘'"], "term.maximize");
}

TEST_F(Commands, RunInTheirOwnWindow) {
    Window window({});
    window.commands = [&](const Chord& chord) { return CommandKeys::commandForKeys(*store, chord); };
    store->window = &window;
    window.bringForward();
    // Keys pressed before the window is active might not reach it.
    ASSERT_TRUE(waitFor([&] { return window.isActiveWindow(); }));
    // ⌃⌘S is the default of view.projects and hides the sidebar. After the change below the old
    // keys must leave it hidden, and only the new ones show it again.
    robot::press(&window, "⌃⌘S");
    EXPECT_FALSE(store->sidebarVisible.peek());

    give("view.projects", "⌥⌘S");                  // works at once
    robot::press(&window, "⌃⌘S");
    EXPECT_FALSE(store->sidebarVisible.peek());
    robot::press(&window, "⌥⌘S");
    EXPECT_TRUE(store->sidebarVisible.peek());
}

TEST_F(Commands, ThatCannotRunLeaveTheirKeys) {
    const Chord closing{"j", Mod::Command};
    EXPECT_FALSE(CommandKeys::commandForKeys(*store, closing));

    // Imported keymaps may give the same keys twice.
    store->settings.tools.shortcuts.set({{"view.closeFile", "⌘J"}, {"view.flat", "⌘J"}});
    // No file is open, so view.closeFile can't run. The lookup has to pass over it and find
    // view.flat, which has the same keys.
    ASSERT_TRUE(CommandKeys::commandForKeys(*store, closing)->enabled);
    const bool flat = store->settings.changes.flatList.peek();
    CommandKeys::commandForKeys(*store, closing)->run();
    EXPECT_NE(store->settings.changes.flatList.peek(), flat);
    // The fixture resets the keymap but not this setting, so the test puts it back.
    store->settings.changes.flatList.set(flat);
}

TEST_F(Commands, DoNothingOnceTheirWindowIsGone) {
    // The commands are taken while the store lives and called after it has gone, so their
    // functions must notice that it is no longer there.
    const auto commands = CommandKeys::commands(*store);
    store.reset();
    for (const auto& command : commands) {
        command.action();
        // A command may come without an isEnabled function, and calling an empty one would throw.
        // Of those that have one, file.openInEditor alone still answers yes without a store.
        if (command.isEnabled) EXPECT_EQ(command.isEnabled(), command.id == "file.openInEditor") << qPrintable(command.id);
    }
}

TEST_F(Commands, SwitchTheAppearanceThatIsSeen) {
    auto& chosen = store->settings.look.appearance;
    setDesktopAppearance(Appearance::Dark);
    chosen.set(Appearance::System);
    store->settings.applyAppearance();
    // The choice is System and the desktop is dark, so dark is what is seen and the command
    // chooses Light. From there it goes to Dark, not back to System.
    shown("view.theme")->action();
    EXPECT_EQ(chosen.peek(), Appearance::Light);
    shown("view.theme")->action();
    EXPECT_EQ(chosen.peek(), Appearance::Dark);
}

TEST_F(Commands, FillTheMenus) {
    const Menu menu = CommandKeys::commandMenu(*store, AppCommand::Group::file);
    EXPECT_EQ(menu[0].title, "Add Project…");
    // Menus write the keys in words, where the keymap has ⌘N.
    EXPECT_EQ(menu[0].keys, "Ctrl+N");
    EXPECT_TRUE(std::ranges::any_of(menu, &MenuItem::isSeparator));
    for (const auto& item : menu) EXPECT_TRUE(item.isSeparator() || item.run) << qPrintable(item.title);
}

// ---------------------------------------------------------------------------------------------------- Keys of the user

TEST_F(Commands, GiveTheirKeysToOthers) {
    // One change makes two entries: view.viewer gets the keys, and project.add an empty text,
    // without which its default would still hold.
    give("view.viewer", "⌘N");
    EXPECT_EQ(keymap(), (QMap<QString, QString>{{"project.add", ""}, {"view.viewer", "⌘N"}}));
    EXPECT_EQ(toast(), "Ctrl+N no longer runs Add Project");
    EXPECT_EQ(shown("project.add")->key, "");

    give("view.flat", "⌘N");                       // the last one had none by default
    // view.viewer has lost ⌘N in turn, but needs no empty entry, since there is no default to hold
    // back.
    EXPECT_EQ(keymap(), (QMap<QString, QString>{{"project.add", ""}, {"view.flat", "⌘N"}}));
    give("project.add", "⌘N");                     // its default again
    // Keys equal to the default aren't stored, and view.flat has none by default, so both entries
    // go.
    EXPECT_EQ(keymap(), (QMap<QString, QString>()));
    EXPECT_EQ(toast(), "Ctrl+N no longer runs Toggle Tree / Flat List");

    // git.refresh has default keys, so taking them away must be stored. For view.flat the same
    // call leaves nothing behind.
    give("git.refresh", "");
    give("view.flat", "");
    EXPECT_EQ(keymap(), (QMap<QString, QString>{{"git.refresh", ""}}));
    EXPECT_EQ(toast(), "");

    setUsesChinese(true);
    give("git.push", "⌘K");
    EXPECT_EQ(toast(), "Ctrl+K 不再用于“提交”");
}

// Ctrl+Shift+"." also does what Super+Shift+"." would.
TEST_F(Commands, TakeBothKeysOfAPair) {
    give("view.flat", "⇧⌘.");
    EXPECT_EQ(toast(), "Ctrl+Shift+. no longer runs Increase Font Size");
    // These keys count as a default of view.fontUp, so giving them back leaves nothing in the map.
    give("view.fontUp", "⇧⌘.");
    EXPECT_EQ(keymap(), (QMap<QString, QString>()));
}

// Some desktops keep Alt+F12 for themselves; where it gets through, it goes on working.
TEST_F(Commands, HaveASecondDefaultUntilSomebodyChoosesKeys) {
    // Tells only whether some command has the keys, not which one. The keys must be parseable,
    // since the result is dereferenced unchecked.
    const auto runs = [&](const char* keys) {
        return CommandKeys::commandForKeys(*store, *parseShortcut(QString::fromUtf8(keys))).has_value();
    };
    EXPECT_TRUE(runs("⇧F12"));
    EXPECT_TRUE(runs("⌥F12"));
    // Any choice of the user replaces both defaults, not just the first.
    give("view.terminal", "⌘J");
    EXPECT_FALSE(runs("⇧F12"));
    EXPECT_FALSE(runs("⌥F12"));
    give("view.flat", "⌥F12");
    // ⇧F12 is the first default again, but the second stays with view.flat, to which the user has
    // given it.
    give("view.terminal", "⇧F12");
    const bool before = store->settings.changes.flatList.peek();
    CommandKeys::commandForKeys(*store, *parseShortcut("⌥F12"))->run();
    EXPECT_NE(store->settings.changes.flatList.peek(), before);

    EXPECT_TRUE(runs("⇧⇧"));
    give("nav.everywhere", "");
    EXPECT_FALSE(runs("⇧⇧"));
}

// As after an update that brings new ones.
TEST_F(Commands, LeaveToTheUserWhatHeHasChosen) {
    // Set directly and not with give(), so that view.terminal gets no empty entry and its default
    // really competes with the user's choice.
    store->settings.tools.shortcuts.set({{"view.flat", "⇧F12"}});
    const bool before = store->settings.changes.flatList.peek();
    CommandKeys::commandForKeys(*store, *parseShortcut("⇧F12"))->run();
    EXPECT_NE(store->settings.changes.flatList.peek(), before);
    // The first default is taken, so the label falls back to the second. Once view.flat is reset,
    // the first is free and shown again.
    EXPECT_EQ(CommandKeys::shortcutLabel(*store, "view.terminal"), "⌥F12");
    CommandKeys::resetShortcut(*store, "view.flat");
    EXPECT_EQ(CommandKeys::shortcutLabel(*store, "view.terminal"), "⇧F12");
}

TEST_F(Commands, TellTheirKeys) {
    // "no keys" can't be parsed, so git.push ends up without a label instead of with its default.
    store->settings.tools.shortcuts.set({{"nav.everywhere", "⌘J"}, {"git.commit", "⌥⌘N"}, {"git.push", "no keys"}});
    const std::pair<const char*, const char*> labels[]{{"nav.everywhere", "⌘J"},  {"git.commit", "⌥⌘N"}, {"git.push", ""},
                                                       {"view.terminal", "⇧F12"}, {"view.viewer", ""},   {"no.such", ""}};
    for (const auto& [id, label] : labels) EXPECT_EQ(CommandKeys::shortcutLabel(*store, id), label) << id;
    // Labels keep the symbols of the keymap, while titles spell the keys out in brackets and stay
    // bare if there are none.
    EXPECT_EQ(CommandKeys::titleWithShortcut(*store, "Commit", "git.commit"), "Commit (Ctrl+Alt+N)");
    EXPECT_EQ(CommandKeys::titleWithShortcut(*store, "Diff", "view.viewer"), "Diff");
}

// A terminal has Ctrl+key for its program, Ctrl+Shift+L stands for Ctrl+L there, and it clears itself.
TEST_F(Commands, TellTheKeysThatATerminalLeavesThem) {
    // Claims ⌘K for itself, which is the default of git.commit, so that command has no label while
    // this widget has the focus.
    struct Terminal : QWidget, KeyView {
        bool claims(const Chord& chord) const override { return chord == Chord{"k", Mod::Command}; }
        bool isTerminal() const override { return true; }
    };
    Window window({});
    window.commands = [&](const Chord& chord) { return CommandKeys::commandForKeys(*store, chord); };
    store->window = &window;
    auto* terminal = new Terminal;
    terminal->setFocusPolicy(Qt::StrongFocus);
    window.setContent(terminal);
    window.bringForward();
    giveFocus(terminal);
    // ⌘T is shown with Shift added. ⌘L of nav.line becomes ⇧⌘L in the same way, which is the first
    // default of nav.outline, so that one falls back to ⌘F12.
    const std::pair<const char*, const char*> labels[]{{"term.new", "⇧⌘T"},     {"term.clear", "⇧⌘K"}, {"git.commit", ""},
                                                       {"git.undo", ""},        {"nav.line", "⇧⌘L"},   {"nav.outline", "⌘F12"},
                                                       {"nav.everywhere", "⇧⇧"}};
    for (const auto& [id, label] : labels) EXPECT_EQ(CommandKeys::shortcutLabel(*store, id), label) << id;
    EXPECT_EQ(CommandKeys::titleWithShortcut(*store, "Settings", Chord{",", Mod::Command}), "Settings (Ctrl+Shift+,)");
    give("nav.outline", "⇧⌘L");                    // back to the default: both keys again
    EXPECT_EQ(CommandKeys::shortcutLabel(*store, "nav.outline"), "⌘F12");
    // Keys with Alt are left to the app, so they are shown unchanged.
    give("nav.outline", "⌥⌘L");
    EXPECT_EQ(CommandKeys::shortcutLabel(*store, "nav.outline"), "⌥⌘L");
    clearFocus(&window);
    EXPECT_EQ(CommandKeys::shortcutLabel(*store, "term.new"), "⌘T");
}

TEST_F(Commands, GetTheirDefaultsBack) {
    CommandKeys::resetAllShortcuts(*store);
    EXPECT_EQ(toast(), "");
    give("view.flat", "⌘J");
    give("view.log", "⌥L");
    // Kept to compare: the toast of the reset has an action that must bring back exactly this
    // keymap.
    const auto own = keymap();
    CommandKeys::resetAllShortcuts(*store);
    EXPECT_TRUE(keymap().isEmpty());
    store->takeToastAction();
    EXPECT_EQ(keymap(), own);
    CommandKeys::resetShortcut(*store, "view.log");
    EXPECT_EQ(keymap().keys(), QStringList{"view.flat"});
    EXPECT_EQ(toast(), "Git Log is Ctrl+9 again");
    give("view.flat", "⌘U");
    // The action is still that of resetting view.log, although give() has emptied the toast. It
    // brings back ⌥L there and leaves view.flat the ⌘U it got since, not the ⌘J it had before.
    store->takeToastAction();                      // takes nothing else back
    EXPECT_EQ(keymap()["view.log"], own["view.log"]);
    EXPECT_EQ(keymap()["view.flat"], "⌘U");
}

TEST_F(Commands, AreSharedAsAFile) {
    const Folder folder;
    const QString file = folder.path("keys.txt");
    // Files are read and written in the background, so the message is waited for.
    const auto says = [&](const QString& message) { return waitFor([&] { return toast() == message; }); };
    give("view.flat", "⌘J");
    give("project.add", "");
    const auto own = keymap();
    CommandKeys::exportKeymap(*store, file);
    // The command without keys counts too: one entry has new keys, the other an empty text.
    EXPECT_TRUE(says("Exported 2 changed shortcuts"));
    store->settings.tools.shortcuts.set({});
    CommandKeys::importKeymap(*store, file);
    EXPECT_TRUE(says("Imported 2 shortcuts; the others are the defaults"));
    EXPECT_EQ(keymap(), own);

    // A bare letter would run its command while the user types, and ⌘C would no longer copy.
    folder.write("keys.txt", "git.push=K\nview.log=⌘C\ngit.delete=⌘D\nproject.add=\nview.flat=⌥J");
    CommandKeys::importKeymap(*store, file);
    EXPECT_TRUE(waitFor([&] { return keymap() != own; }));
    // Unfit lines are dropped one by one and the others still count, so two of the five remain.
    EXPECT_EQ(keymap(), (QMap<QString, QString>{{"project.add", ""}, {"view.flat", "⌥J"}}));

    // The first file has no usable line, the second a byte that never occurs in UTF-8. Either way
    // the keymap keeps its two entries.
    for (const auto& [bytes, message] : {std::pair("git.push=K", "This file holds no Qorvel shortcuts"),
                                         std::pair("view.flat=⌘J\xff", "Couldn't read the file")}) {
        folder.write("keys.txt", bytes);
        CommandKeys::importKeymap(*store, file);
        EXPECT_TRUE(says(message));
        EXPECT_EQ(keymap().size(), 2);
    }
    CommandKeys::exportKeymap(*store, folder.path("no/such/folder"));
    EXPECT_TRUE(waitFor([&] { return toast().startsWith("Couldn't write the file: "); }));

    store->settings.tools.shortcuts.set({});
    CommandKeys::exportKeymap(*store, file);
    EXPECT_TRUE(says("Exported 0 changed shortcuts"));
    store->settings.tools.shortcuts.set(own);
    CommandKeys::importKeymap(*store, file);
    // An import replaces the whole keymap. An exported file without entries is still recognised,
    // unlike the one above with only an unfit line, and so it clears everything.
    EXPECT_TRUE(says("Imported 0 shortcuts; the others are the defaults"));
    EXPECT_TRUE(keymap().isEmpty());
}

// ---------------------------------------------------------------------------------------------------- Recording

struct Recording : Commands {
    Window window{{}};
    // Bound to the recorder of the store that the test begins with. Whoever replaces the store
    // must keep that recorder alive.
    ShortcutRecorder& recorder = *store->shortcutRecorder;

    Recording() {
        store->window = &window;
        window.commands = [this](const Chord& chord) { return CommandKeys::commandForKeys(*store, chord); };
        window.bringForward();
        waitFor([&] { return window.isActiveWindow(); });
    }
    // Whether it goes on listening.
    bool record(const QString& id, const QString& keys) {
        recorder.start(id, *store);
        robot::press(&window, keys);
        // The id is set as long as the recorder listens, so false means that it has ended, whether
        // it took the keys or not.
        return recorder.commandID.peek().has_value();
    }
};

TEST_F(Recording, TakesTheNextKeys) {
    // These are the default keys of view.projects, so without the recorder they would hide the
    // sidebar.
    EXPECT_FALSE(record("view.viewer", "⌃⌘S"));
    EXPECT_TRUE(store->sidebarVisible.peek());     // they ran nothing
    EXPECT_EQ(keymap().value("view.viewer"), "⌃⌘S");
    EXPECT_FALSE(record("view.viewer", "F5"));
    EXPECT_EQ(keymap().value("view.viewer"), "F5");
    // Escape alone cancels and leaves F5 in place. With a modifier it is a shortcut like others.
    EXPECT_FALSE(record("view.viewer", "⎋"));
    EXPECT_EQ(keymap().value("view.viewer"), "F5");
    EXPECT_FALSE(record("view.viewer", "⌥⎋"));
    EXPECT_EQ(keymap().value("view.viewer"), "⌥⎋");
    EXPECT_FALSE(record("view.viewer", "⌫"));
    // Without keys view.viewer is back at its default, so no entry stays.
    EXPECT_FALSE(keymap().contains("view.viewer"));
    EXPECT_FALSE(record("project.add", "⌦"));
    EXPECT_EQ(keymap().value("project.add"), "");
}

TEST_F(Recording, GoesOnAfterKeysThatCannotBe) {
    EXPECT_TRUE(record("view.viewer", "K"));
    EXPECT_EQ(toast(), "A shortcut needs Ctrl, Alt or Super, unless it is an F key.");
    EXPECT_TRUE(record("view.log", "⌘C"));
    EXPECT_EQ(toast(), "Ctrl+C is kept by the system or for editing.");
    // Pressed without a new start: the recorder has refused ⌘C but still listens for view.log.
    robot::press(&window, "⌥J");
    EXPECT_EQ(keymap(), (QMap<QString, QString>{{"view.log", "⌥J"}}));   // only the last one was listening
}

TEST_F(Recording, EndsAtAClickOrWithItsWindow) {
    recorder.start("view.viewer", *store);
    robot::click(&window, {5, 5});
    EXPECT_FALSE(recorder.commandID.peek());
    recorder.start("view.viewer", *store);
    // Keeps the old recorder alive while its store goes, so that it could still swallow the keys.
    const auto kept = store->shortcutRecorder;
    store = AppStore::make();
    robot::press(&window, "⌃⌘S");
    // `window.commands` looks up the store at each press, so the keys now hide the sidebar of the
    // new one.
    EXPECT_FALSE(store->sidebarVisible.peek());
}
