// Files that Git is not to follow.

#pragma once

#include "platform/windows/menu.h"
#include "store/ChangeTargets.h"

#include <QList>
#include <QString>

namespace qorv {

class AppStore;
class Project;

namespace IgnoringFiles {

void addIgnoreItems(AppStore&, Menu&, const QList<IgnoreTarget>&, Project&);
// Into `.gitignore`, or with `exclude` into the file that this clone keeps for itself.
void addToIgnoreFile(AppStore&, const QList<IgnoreTarget>&, bool exclude, Project&);
void confirmStopTracking(AppStore&, const QString& path, bool isDirectory, Project&);
void stopTracking(AppStore&, const QString& path, bool isDirectory, Project&);

}  // namespace IgnoringFiles
}  // namespace qorv
