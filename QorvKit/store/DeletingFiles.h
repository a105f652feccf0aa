// Files go into the Trash. A host has none: there they are deleted, and a copy is kept as long as the undo can need it.

#pragma once

#include "git/status/FileChange.h"
#include "store/ChangeTargets.h"

#include <QList>
#include <QString>

namespace qorv {

class AppStore;
class Project;

namespace DeletingFiles {

QString deletedSummary(const QList<FileChange>&, bool isRemote);         // "Moved main.c to the Trash"

void deleteSelectedNewFiles(AppStore&);            // asks
void confirmDeleteNewFiles(AppStore&, const QList<FileChange>&, Project&);
void deleteNewFiles(AppStore&, const QList<ProjectChanges>&);
void confirmDelete(AppStore&, const QString& path, bool isDirectory, Project&);

}  // namespace DeletingFiles
}  // namespace qorv
