// Taking files, hunks and lines back to how they were committed.

#pragma once

#include "git/status/FileChange.h"
#include "store/ChangeTargets.h"

#include <QList>

#include <optional>

namespace qorv {

class AppStore;
class Project;

namespace RollingBack {

void rollBackSelection(AppStore&);                 // where the keyboard is; asks, but for a single change in the viewer
void rollBackHighlightedChange(AppStore&);         // in the viewer
void rollBackHunk(AppStore&, int hunk);            // of the viewer's file
void confirmRollBack(AppStore&, const QList<FileChange>&, Project&);
void rollBack(AppStore&, const QList<ProjectChanges>&);
QList<FileChange> fileActionChanges(const AppStore&, const Project&);    // of a command: where the keyboard is
std::optional<FileChange> viewerChange(const AppStore&, const Project&);  // the local change that the viewer shows
void moveSelection(AppStore&, const QList<FileChange>& leaving, Project&);

}  // namespace RollingBack
}  // namespace qorv
