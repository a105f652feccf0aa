// What the viewer shows while revisions are compared.

#pragma once

#include "git/comparing/DiffRequest.h"
#include "git/status/FileChange.h"
#include "model/Comparison.h"

namespace qorv {

class AppStore;
class Project;

namespace ComparedFiles {

void showSelectedComparisonFile(AppStore&, Project&);                    // after the selection in the compared files has moved
DiffRequest comparisonRequest(const AppStore&, const FileChange&, const Comparison&, const Project&);
void showComparisonSelection(AppStore&, const Comparison&, Project&);    // the selected file, or picks one

}  // namespace ComparedFiles
}  // namespace qorv
