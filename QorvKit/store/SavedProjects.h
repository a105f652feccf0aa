// The list of projects from one start to the next, and what follows each refresh of them.

#pragma once

namespace qorv {

class AppStore;
class Project;

namespace SavedProjects {

void saveProjects(AppStore&);                      // after every change of the list, its order or the selection
void readAgain(Project&);                          // also tries a host again that has refused or failed
void refreshProjects(AppStore&);                   // the command: of the group or project that is shown
void projectDidRefresh(AppStore&, Project&);       // after every refresh
void restoreProjects(AppStore&);

}  // namespace SavedProjects
}  // namespace qorv
