// Joining the checked-out branch with another one, by a merge or by a rebase.

#pragma once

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
void rebase(AppStore&, Project&, const Target& onto);        // asks when commits are concerned that were pushed

}  // namespace Merging
}  // namespace qorv
