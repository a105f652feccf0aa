// Preferences that reach further than `Settings`.

#pragma once

#include <QString>

#include <optional>

namespace qorv {

// Declares functions that change preferences in the store, ask for them in a dialog and, through
// `followSettings`, carry them on to Git and the projects.
class AppStore;

namespace WiderSettings {

void setUsesStagingArea(AppStore&, bool);
void adjustInterfaceFontSize(AppStore&, double step);
void adjustTerminalFontSize(AppStore&, double step);
void toggleIgnoredFiles(AppStore&);
void askForTerminalShell(AppStore&);
void askForNetworkProxy(AppStore&);
void setNetworkProxy(AppStore&, const std::optional<QString>&);
void followSettings(AppStore&);

}  // namespace WiderSettings
}  // namespace qorv
