// What was typed in a file follows it when it gets another name.

#pragma once

#include <QString>

namespace qorv {

class AppStore;
class Project;

namespace RenamingFiles {

void followTypedTexts(Project&, AppStore&);        // after a refresh: where Git tells of a renaming, as by `git mv` in a terminal

void askRename(AppStore&, const QString& path, bool isDirectory, Project&);
void rename(AppStore&, const QString& from, const QString& to, bool isDirectory, Project&);  // also into another folder

}  // namespace RenamingFiles
}  // namespace qorv
