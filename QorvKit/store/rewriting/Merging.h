// Joining the checked-out branch with another one, by a merge or by a rebase.

#pragma once

#include "git/rewriting/MergeWork.h"

#include <QString>

namespace qorv {

class AppStore;
class Project;

namespace Merging {

// The other side: a commit, or the full name of a ref.
struct Target {
    QString revision;
    QString label;                                 // "origin/main", "1a2b3c4"
};

void merge(AppStore&, Project&, const Target&);
void rebase(AppStore&, Project&, const Target& onto);        // asks when pushed commits are concerned, or work in merges

// What a dialog says of work in merges, above a list of its files. Empty: there is none.
QString leftOutByRebase(const Git::MergeWork&);

}  // namespace Merging
}  // namespace qorv
