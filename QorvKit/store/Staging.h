// Staging files and lines in the index of their repositories.

#pragma once

#include "git/committing/ChangeLine.h"
#include "git/status/FileChange.h"
#include "store/ChangeTargets.h"

#include <QList>
#include <QSet>

namespace qorv {

class AppStore;
class Project;

namespace Staging {

void stageFiles(AppStore&, const QList<ProjectChanges>&, bool stage);    // in the index of their repositories
// By the change's own stage they are staged, or unstaged. The flag only chooses the words.
void stageLines(AppStore&, const QSet<ChangeLine>&, const FileChange&, Project&, bool wholeHunk);
void setTracked(AppStore&, bool add, const QList<FileChange>&, Project&);  // new files, to follow their ticks

}  // namespace Staging
}  // namespace qorv
