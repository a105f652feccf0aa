// A text that was typed in stays as it is while the list follows it. Whoever asks for its change gets that.

#pragma once

#include "git/status/FileChange.h"

namespace qorv {

class AppStore;
class Project;

void compareShown(const FileChange&, const Project&, AppStore&);           // nothing happens while another file is shown
void compareShown(AppStore&);                      // where the list has a change of the shown file

}  // namespace qorv
