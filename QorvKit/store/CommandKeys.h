// The commands with the user's own keys.

#pragma once

#include "platform/input/keys.h"
#include "platform/windows/menu.h"
#include "store/AppCommand.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv {

class AppStore;

namespace CommandKeys {

QList<AppCommand> commands(AppStore&);             // all that can be shown, in menus and lists
Menu commandMenu(AppStore&, AppCommand::Group);    // of the main menu
std::optional<KeyCommand> commandForKeys(AppStore&, const Chord&);       // for `Window::commands`
QString shortcutLabel(AppStore&, const QString& commandID);              // in the notation of the keymap; empty: none
QString titleWithShortcut(AppStore&, const QString& title, const QString& commandID);  // "Commit (Ctrl+K)"
QString titleWithShortcut(AppStore&, const QString& title, const Chord& fixedKeys);
void setShortcut(AppStore&, const QString& commandID, const QString& key, Mods);  // ask `shortcutProblem` first; no key: none
void resetShortcut(AppStore&, const QString& commandID);
void resetAllShortcuts(AppStore&);
void askImportKeymap(AppStore&);
void importKeymap(AppStore&, const QString& file);
void askExportKeymap(AppStore&);
void exportKeymap(AppStore&, const QString& file);

}  // namespace CommandKeys
}  // namespace qorv
