// While somebody types in a text, it stays as it is though the list of changes goes on. These show it as its change when the user
// asks for that.

#pragma once

#include "git/status/FileChange.h"

namespace qorv {

class AppStore;
class Project;

void compareShown(const FileChange&, const Project&, AppStore&);           // does nothing while another file is shown
void compareShown(AppStore&);                      // if the list has a change of the shown file

}  // namespace qorv
