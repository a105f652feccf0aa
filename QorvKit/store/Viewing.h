// What the viewer shows: it follows what is selected.

#pragma once

#include "diff/TextPosition.h"
#include "git/comparing/DiffRequest.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <QString>

#include <optional>

namespace qorv {

class AppStore;
struct Commit;
class Project;
enum class ProjectTab;

namespace Viewing {

void updateViewer(AppStore&);                      // whenever anything selected has changed
void select(AppStore&, Project&);
void showTab(AppStore&, ProjectTab);
void followSelectedChange(AppStore&, Project&);    // after the selection in the list of changes has moved
void showCommitFileSelection(AppStore&, Project&);                       // after that among a commit's files has
void showTreeSelection(AppStore&, Project&);       // after that in the file tree has
void dropBrowsedFile(AppStore&, Project&, bool reload);                  // a commit was picked instead
void loadCommitDetails(AppStore&, Project&);       // and shows the file that is selected in them
void commitDetailsLoaded(AppStore&, Project&);
void openFile(AppStore&, const QString& path, Project&, std::optional<LinePosition> place = {});    // selects the project as well
void showFile(AppStore&, const QString& path, Project&, std::optional<LinePosition> place = {});
void noteRecent(AppStore&, const QString& path, const Project&);
void revealInFileManager(AppStore&);               // the viewer's file
void revealInFileManager(AppStore&, const Location&);
void bringForward(AppStore&, Project&);
DiffRequest commitRequest(const AppStore&, const FileChange&, const Commit&, const Project&);
bool isShown(const AppStore&, const QString& path, const Location& root);
void show(AppStore&, const DiffRequest&, const std::optional<QString>& stamp);

}  // namespace Viewing
}  // namespace qorv
