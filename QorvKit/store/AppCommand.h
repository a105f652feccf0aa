// What the user can do in a window. Menus, keys, hints, the action palette and the keymap are all made from one table, which
// stands in Commands.cpp. Main thread only.

#pragma once

#include "platform/input/keys.h"
#include "view/view.h"

#include <QList>
#include <QString>

#include <functional>
#include <optional>

namespace qorv {

class AppStore;

struct AppCommand {
    enum class Group { file, view, navigate, git, terminal };            // the menus

    QString id;                                    // "git.push"; keymap files name it so
    QString title;
    QString symbol;
    Group group = Group::file;
    QString key;                                   // with `modifiers` its shortcut, as in a `Chord`
    Mods modifiers;
    std::optional<Chord> otherKeys;                // heard too, unless the user chose others or another command has them
    std::optional<QString> shortcutLabel;          // keys that somebody else listens for: only shown, never changed
    bool separatorBefore = false;
    std::function<bool()> isEnabled;               // none: always
    std::function<bool()> isOn;                    // what it switches; none: it is no switch
    Action action;                                 // none: still to be built, so the command is to be shown nowhere

    static QString groupTitle(Group);
};

// Every command of a window, with its default shortcut. What is shown to the user comes from `CommandKeys::commands`.
QList<AppCommand> buildCommands(AppStore&);
std::optional<AppCommand> buildCommand(const QString& id, AppStore&);

}  // namespace qorv
