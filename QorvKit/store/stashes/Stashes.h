// Putting local changes aside, and what can be done with them afterwards.

#pragma once

#include "git/stashes/StashEntry.h"

namespace qorv {

class AppStore;
class Project;

namespace Stashes {

void ask(AppStore&, Project&);                     // what to call them, and whether new files go along
bool apply(AppStore&, Project&, const StashEntry&, bool pop);        // false: not now, and the user knows why
void confirmDrop(AppStore&, Project&, const StashEntry&);
void show(AppStore&, Project&, const StashEntry&); // as a comparison

// What a program that ended in the middle of a checkout has left in the list: offers to put it back. Looks once for each project.
void offerForgotten(AppStore&, Project&);

}  // namespace Stashes
}  // namespace qorv
