// The same as in the viewer, without one.

#pragma once

#include "git/leaving_out.h"
#include "model/Project.h"

namespace qorv::test {

inline void leaveOut(const QSet<ChangeLine>& lines, const QString& path, Project& project) {
    CommitChoices choices = project.choices();
    for (const FileChange& change : project.allChanges())
        if (change.path == path) choices.leftOut[path] = leavingOut(lines, change, project.url);
    project.choose(choices);
}

}  // namespace qorv::test
