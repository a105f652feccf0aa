// Repositories come in by the folders that the user points at, here or on a host. What the search has left out is told.

#pragma once

namespace qorv {

class AppStore;

namespace AddingProjects {

void tellOfLimit(AppStore&, int added);            // more than one folder may stand for
void tellOfDeeper(AppStore&, bool hasFound);       // further down than is searched; `hasFound`: others are in the list now

}  // namespace AddingProjects
}  // namespace qorv
