// Reviews of commits: the user's AI tool reads one and writes what it thinks of it into a terminal tab, which then goes on as a
// shell.

#pragma once

#include "platform/windows/menu.h"

namespace qorv {

class AppStore;
class Project;

namespace Review {

void ofCommit(AppStore&, const QString& hash, Project&);                 // asks for the command when there is none yet
void ofLatestCommit(AppStore&);                    // of the selected project
Menu menuItem(AppStore&, const QString& hash, Project&);                 // empty where there are no terminals

}  // namespace Review
}  // namespace qorv
