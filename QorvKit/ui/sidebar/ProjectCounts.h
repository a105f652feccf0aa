// What projects say about themselves in few words, in rows, tabs and tooltips.

#pragma once

#include "git/status/RepoStatus.h"

#include <QList>
#include <QString>

namespace qorv {

class Project;

int changeCount(const QList<Project*>&);
QString changesText(int count);                    // "3 changes"
QString repositoriesText(const QList<Project*>&);  // "2 repositories"; linked worktrees are none
QString aheadBehindText(const RepoStatus&);        // "↑2 ↓1"; empty when there is nothing to push or pull

}  // namespace qorv
