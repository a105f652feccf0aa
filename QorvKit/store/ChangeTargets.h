// What actions on files are given: the changes of one of several repositories, and paths to be ignored.

#pragma once

#include "git/status/FileChange.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv {

class AppStore;
struct ChangeRow;
class Project;

struct ProjectChanges {
    Project* project;
    QList<FileChange> changes;
};

struct IgnoreTarget {
    QString path;
    bool isDirectory = false;
    bool operator==(const IgnoreTarget&) const = default;
};

QList<FileChange> rollable(QList<FileChange>);     // those of them that have an earlier version here; submodules keep their own
QList<FileChange> newFiles(QList<FileChange>);     // those that no commit has
std::optional<QString> keptByOperation(const QList<FileChange>&, const Project&);    // why none can be thrown away or left out

// A text for one file, with its name in the place of %1, or for several, with their number.
QString aboutFiles(const QList<FileChange>& files, const QString& one, const QString& several);

QList<FileChange> selectedChanges(const Project&);
QList<FileChange> actionChanges(const ChangeRow&, const Project&);       // of a row's menu: the selection, if the row is in it
void toggleIncluded(AppStore&, Project&);          // the selection, for the next commit
void toggleIncluded(AppStore&, const ChangeRow&, Project&);              // the row alone
// The untracked files that an action applies to, whole folders first.
QList<IgnoreTarget> ignoreTargets(const ChangeRow&, const Project&);

}  // namespace qorv
