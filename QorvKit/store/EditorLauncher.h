// Hands files and folders to the user's own editor, at the line that is being looked at. Where no editor has been chosen yet,
// the user is asked first. Only what lies on this computer can be opened so.

#pragma once

#include "diff/TextPosition.h"
#include "platform/files/location.h"
#include "platform/windows/menu.h"
#include "view/view.h"

#include <QString>

namespace qorv {

class AppStore;
class Project;

namespace EditorLauncher {

void openShownFile(AppStore&);                     // the viewer's, where its caret is
void openFile(AppStore&, const Location& root, const QString& path, LinePosition place);
void openFolder(AppStore&, const Project&);

// Appends "Open in …", where that is possible.
void addMenuItem(AppStore&, Menu&, const Location& root, const QString& path);
QString openInTitle();
QString openProjectTitle();

// `then` runs once an editor has been chosen.
void chooseEditor(AppStore&, Action then = {});
void editCustomCommand(AppStore&, Action then = {});

// The program that a double click in the file tree opens files with.
bool openWithTreeApp(AppStore&, const Location& file);                   // false: the caller shows the file itself

}  // namespace EditorLauncher
}  // namespace qorv
