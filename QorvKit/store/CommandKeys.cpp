/*
 * Lays the stored keymap over the default keys of the commands, answers key presses and labels
 * from the result, and edits, imports and exports that keymap. Only differences are stored: a
 * command without an entry has its default keys, unless another command has been given them.
 * Readers go through OwnKeys, which applies that rule. Edits go through giveKeys, which takes the
 * chosen keys from whatever command held them and sets the map once, while an import replaces the
 * whole map. Commands with a shortcutLabel keep fixed keys and take no part in edits.
 */
#include "store/CommandKeys.h"

#include "settings/Keymap.h"

#include "platform/files/files.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/panels.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/Undo.h"
#include "store/terminals/TerminalManager.h"

namespace qorv::CommandKeys {

// ---------------------------------------------------------------------------------------------------- Commands

static Chord keysOf(const AppCommand& command) { return {command.key, command.modifiers}; }

// What the keyboard sends for them: Ctrl+Tab also stands for Super+Tab, so both are the same to the user.
static Chord pressedFor(const Chord& chord) { return secondChord(chord).value_or(chord); }

namespace {

// Works on a copy of the keymap, with the taken chords gathered once, so one instance serves a
// whole pass over the commands. It does not see later changes of the setting: build a new one
// after each.
class OwnKeys {
   public:
    // Chords are gathered in the form in which they are pressed, so two spellings that the
    // keyboard sends alike count as the same keys.
    explicit OwnKeys(const Keymap& keymap) : keymap(keymap) {
        for (const QString& keys : keymap)
            if (const auto chord = parseShortcut(keys)) taken.append(pressedFor(*chord));
    }

    // A stored shortcut that can't be read counts as none. The default keys of a command, which may be new in this version, give
    // way to keys that the user has chosen for another one.
    AppCommand in(AppCommand command) const {
        // There are three cases. A command with an entry gets the keys of that entry, even if they
        // are none. One without an entry keeps its default keys while nobody has taken them, and
        // otherwise has none. If the keymap holds only ⌘K for git.push, git.commit, whose default
        // is ⌘K, comes out without keys.
        const auto own = keymap.constFind(command.id);
        if (command.shortcutLabel || (own == keymap.constEnd() && !taken.contains(pressedFor(keysOf(command))))) return command;
        const Chord chord = own == keymap.constEnd() ? Chord() : parseShortcut(*own).value_or(Chord());
        command.key = chord.key;
        command.modifiers = chord.mods;
        return command;
    }

   private:
    const Keymap keymap;
    QList<Chord> taken;
};

}  // namespace

// Expects a command that has been through OwnKeys::in, as it takes the keys in it for the user's
// own. The result is empty if there is nothing to press.
static QString labelOf(const AppCommand& command, const AppStore& store) {
    const bool isInTerminal = store.terminals->focusedID.get().has_value();              // tips follow the keyboard
    const bool isHeardElsewhere = command.shortcutLabel.has_value();
    const Chord first = isHeardElsewhere ? parseShortcut(*command.shortcutLabel).value_or(Chord()) : keysOf(command);
    Chord keys = keysToPress(first, store.window, isHeardElsewhere);
    // In the table, ⌘W is the other chord of view.closeFile alone. While a terminal has the
    // keyboard, that command shows no keys rather than these.
    const bool closesTab = isInTerminal && command.otherKeys == Chord{"w", Mod::Command};
    // Other keys stand in only for a command without an entry of its own. One whose keys the user
    // has removed shows none, just as commandForKeys no longer runs it by its other keys.
    if (keys.key.isEmpty() && command.otherKeys && !closesTab && !store.settings.tools.shortcuts->contains(command.id)) {
        keys = keysToPress(*command.otherKeys, store.window);
    }
    return formatShortcut(keys.key, keys.mods);
}

// Keeps the order of the table, on which both the menus and the choice between equal keys in
// commandForKeys rest.
QList<AppCommand> commands(AppStore& store) {
    QList<AppCommand> shown;
    const OwnKeys own(store.settings.tools.shortcuts);
    for (const auto& command : buildCommands(store)) {
        if (command.action) shown.append(own.in(command));
    }
    return shown;
}

Menu commandMenu(AppStore& store, AppCommand::Group group) {
    Menu menu;
    for (const auto& command : commands(store)) {
        // Skipped before the separator is added, so a command that is left out leaves no line
        // behind.
        if (command.group != group || command.id == "help.settings") continue;     // which stand in the program's own menu
        if (command.separatorBefore) menu.push_back(MenuItem::separator());
        // The tick is worked out here, while the menu is built; the test for being enabled is
        // handed on as it is.
        menu.push_back({.title = command.title,
                        .run = command.action,
                        .enabled = command.isEnabled,
                        .checked = command.isOn && command.isOn(),
                        .keys = shownKeys(labelOf(command, store))});
    }
    return menu;
}

// Imported keymaps may give the same keys to several commands: one that can run now comes first.
std::optional<KeyCommand> commandForKeys(AppStore& store, const Chord& chord) {
    // Matches on a command's first keys and on its other keys are collected apart, so that a
    // default second chord can't take a key press from a command that has it as its first.
    std::optional<KeyCommand> found, second;
    for (const auto& command : commands(store)) {
        const bool isFirst = !command.key.isEmpty() && keysOf(command) == chord;
        // Other keys count only while the command has no entry in the keymap, even if that entry
        // gives it no keys.
        if (!isFirst && (command.otherKeys != chord || store.settings.tools.shortcuts.peek().contains(command.id))) continue;
        auto& place = isFirst ? found : second;
        // A match that can run stays, and one that can't gives way to the next. With matches
        // disabled, enabled, enabled, the second is returned; if none can run, it is the last of
        // them, marked as disabled.
        if (!place || !place->enabled) place = KeyCommand{!command.isEnabled || command.isEnabled(), command.action};
    }
    // A match on first keys wins here even if it is disabled and the other one is not.
    return found ? found : second;
}

// Empty as well for an id that is unknown or not offered in this edition, since buildCommand finds
// neither.
QString shortcutLabel(AppStore& store, const QString& commandID) {
    const auto command = buildCommand(commandID, store);
    return command ? labelOf(OwnKeys(store.settings.tools.shortcuts).in(*command), store) : QString();
}

QString titleWithShortcut(AppStore& store, const QString& title, const QString& commandID) {
    const QString label = shortcutLabel(store, commandID);
    return label.isEmpty() ? title : title + " (" + shownKeys(label) + ')';
}

QString titleWithShortcut(AppStore& store, const QString& title, const Chord& fixedKeys) {
    // The value is dropped; the read is there because these tips, like those of labelOf, follow
    // the keyboard.
    store.terminals->focusedID.get();
    const Chord keys = keysToPress(fixedKeys, store.window);
    return keys.key.isEmpty() ? title : title + " (" + shownKeys(keys) + ')';
}

// ---------------------------------------------------------------------------------------------------- Changing keys

// Gives a command its keys. The one that had them has none then, and is named in the returned sentence.
static QString giveKeys(const QString& commandID, const Chord& chosen, AppStore& store) {
    Observed<Keymap>& shortcuts = store.settings.tools.shortcuts;
    // Clashes are judged by the keys as they were before the change, while the new entries go into
    // a second copy. Otherwise the outcome would depend on which command the loop meets first.
    const Keymap before = shortcuts.peek();
    const OwnKeys own(before);
    Keymap keymap = before;
    const auto give = [&](const AppCommand& command, const Chord& keys) {
        // Compared with the default keys, as the commands here come straight from buildCommands.
        // Choosing the default therefore leaves no entry, and the map holds nothing but real
        // differences.
        if (pressedFor(keysOf(command)) == pressedFor(keys)) {
            keymap.remove(command.id);             // the default keys apply again
        } else {
            keymap[command.id] = formatShortcut(keys.key, keys.mods);
        }
    };
    QStringList displaced;
    for (const auto& command : buildCommands(store)) {
        // Fixed keys are neither changed nor counted as a clash: ⌘K can be given away although
        // term.clear shows it too.
        if (command.shortcutLabel) continue;
        if (command.id == commandID) {
            give(command, chosen);
        } else if (!chosen.key.isEmpty() && pressedFor(keysOf(own.in(command))) == pressedFor(chosen)) {
            // Stores an entry without keys instead of just removing the old one. If the chosen
            // keys move on later, this command stays without any and does not get its default back
            // unasked. There can be several such commands, as an import may have given them the
            // same keys.
            give(command, {});
            displaced.append(QString(command.title).remove(u'…'));
        }
    }
    shortcuts.set(keymap);
    if (displaced.isEmpty()) return {};
    return fill(say("%1 no longer runs %2", "%1 不再用于“%2”"), shownKeys(chosen), displaced.join(say(", ", "、")));
}

// An empty key takes the command's keys away; nothing is displaced then, and no message is shown.
void setShortcut(AppStore& store, const QString& commandID, const QString& key, Mods mods) {
    const QString displaced = giveKeys(commandID, {key, mods}, store);
    if (!displaced.isEmpty()) store.showToast(displaced);
}

// Undoes the change that was just made, but leaves keys alone that were chosen after it.
static std::function<bool()> backTo(const Keymap& before, Settings& settings) {
    // Call this after the change, since the state to be undone is read here. The settings are held
    // by reference and must outlive the returned function.
    return [before, after = settings.tools.shortcuts.peek(), &settings] {
        Keymap all = settings.tools.shortcuts.peek();
        // A command in both maps comes up twice. The second time its keys no longer equal those
        // after the change, so it is skipped.
        for (const QString& command : before.keys() + after.keys()) {
            const auto keysIn = [&](const Keymap& keymap) {
                return keymap.contains(command) ? std::optional(keymap[command]) : std::nullopt;
            };
            // Skips what the change did not touch and what has been changed since. If a reset
            // removed the entry of git.push and the user then chose new keys for it, those stay. A
            // missing entry and one without keys are told apart, because they mean different
            // things.
            if (keysIn(before) == keysIn(after) || keysIn(all) != keysIn(after)) continue;
            if (const auto keys = keysIn(before)) all[command] = *keys;
            else all.remove(command);
        }
        settings.tools.shortcuts.set(all);
        return true;
    };
}

// Another command may have its default keys by now, and gives them back.
void resetShortcut(AppStore& store, const QString& commandID) {
    const auto command = buildCommand(commandID, store);
    if (!command) return;
    // Taken before giveKeys sets the new map, or there would be nothing to go back to.
    const Keymap before = store.settings.tools.shortcuts.peek();
    // The command comes from the table, so these are its default keys, and giveKeys removes its
    // entry.
    const QString displaced = giveKeys(commandID, {command->key, command->modifiers}, store);
    // Asked for only now, so that the message names the keys that are in force after the reset.
    const QString keys = shownKeys(shortcutLabel(store, commandID)), title = QString(command->title).remove(u'…');
    const QString again = keys.isEmpty() ? fill(say("%1 has no keys again", "“%1”恢复为没有快捷键"), title)
                                         : fill(say("%1 is %2 again", "“%1”恢复为 %2"), title, keys);
    Undo::tellUndoable(store, {.parts = {},
                               .summary = displaced.isEmpty() ? again : displaced,
                               .takeBack = backTo(before, store.settings)});
}

void resetAllShortcuts(AppStore& store) {
    const Keymap before = store.settings.tools.shortcuts.peek();
    // With no entries there is nothing to reset, and no undo step is offered.
    if (before.isEmpty()) return;
    store.settings.tools.shortcuts.set({});
    Undo::tellUndoable(store, {.parts = {},
                               .summary = say("Default shortcuts are back", "已恢复默认快捷键"),
                               .takeBack = backTo(before, store.settings)});
}

// ---------------------------------------------------------------------------------------------------- The keymap file

void askImportKeymap(AppStore& store) {
    OpenPanel panel{
        .title = say("Import Keymap", "导入快捷键"),
        .message = say("Choose a Qorvel keymap file.", "选择一个 Qorvel 快捷键文件。"),
        .button = say("Import", "导入"),
        .types = {"text/plain"},
    };
    openPanel(panel, store.window, [&store](const QStringList& files) {
        if (!files.isEmpty()) importKeymap(store, files[0]);
    });
}

void importKeymap(AppStore& store, const QString& file) {
    spawn(store.shared_from_this(), [&store, file]() -> Task<> {
        constexpr qint64 mostBytes = 1024 * 1024;
        const auto contents = co_await background([file] { return files::read(file, mostBytes); });
        // A failed read and bytes that can't be decoded as UTF-8 end alike: with a message and the
        // old keymap untouched.
        const auto text = contents.state == files::ReadState::Read ? decode(contents.bytes, Encoding::Utf8) : std::nullopt;
        if (!text) co_return store.showToast(say("Couldn't read the file", "无法读取这个文件"));

        QSet<QString> changeable;
        for (const auto& command : buildCommands(store)) {
            if (!command.shortcutLabel) changeable.insert(command.id);
        }
        Keymap keymap = parseKeymap(*text, changeable);
        // A bare letter would run its command while the user types.
        keymap.removeIf([](const auto& entry) {
            // Entries without a readable chord stay, as they stand for commands without keys.
            const auto chord = parseShortcut(*entry);
            return chord && shortcutProblem(chord->key, chord->mods);
        });
        // An empty result is accepted if the header is there: such a file brings back all
        // defaults.
        if (keymap.isEmpty() && !text->contains(keymapHeader))
            co_return store.showToast(say("This file holds no Qorvel shortcuts", "这个文件里没有 Qorvel 的快捷键"));
        // Replaces the map rather than merging into it, so earlier choices that the file does not
        // hold are gone.
        store.settings.tools.shortcuts.set(keymap);
        store.showToast(counted(keymap.size(), say("Imported 1 shortcut; the others are the defaults", "已导入 1 个快捷键，其余为默认"),
                                say("Imported %1 shortcuts; the others are the defaults", "已导入 %1 个快捷键，其余为默认")));
    });
}

void askExportKeymap(AppStore& store) {
    SavePanel panel{
        .title = say("Export Keymap", "导出快捷键"),
        .button = say("Export", "导出"),
        .name = "Qorvel keymap.txt",
        .types = {"txt"},
        .extension = "txt",
    };
    savePanel(panel, store.window, [&store](const std::optional<QString>& file) {
        if (file) exportKeymap(store, *file);
    });
}

void exportKeymap(AppStore& store, const QString& file) {
    // The keymap is copied when the export is asked for, so changes made during the writing don't
    // get into the file.
    spawn(store.shared_from_this(), [&store, file, keymap = store.settings.tools.shortcuts.peek()]() -> Task<> {
        try {
            co_await background([file, text = keymapText(keymap).toUtf8()] { files::writeAtomic(file, text); });
            store.showToast(counted(keymap.size(), say("Exported 1 changed shortcut", "已导出 1 个改过的快捷键"),
                                    say("Exported %1 changed shortcuts", "已导出 %1 个改过的快捷键")));
        } catch (const Error& error) {
            store.showToast(fill(say("Couldn't write the file: %1", "无法写入文件：%1"), error.text));
        }
    });
}

}  // namespace qorv::CommandKeys
