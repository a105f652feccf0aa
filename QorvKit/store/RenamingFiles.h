// What was typed in a file follows it when it gets another name.

#pragma once

#include <QString>

#include <functional>

namespace qorv {

class AppStore;
class Project;

namespace RenamingFiles {

// After a refresh: somebody may have renamed their files in a terminal. Then whatever shows them may look for them.
void followTypedTexts(Project&, AppStore&, const std::function<void()>& then);

void askRename(AppStore&, const QString& path, bool isDirectory, Project&);
void rename(AppStore&, const QString& from, const QString& to, bool isDirectory, Project&);  // also into another folder

}  // namespace RenamingFiles
}  // namespace qorv
