// The same as in the viewer, without one.

#pragma once

#include "git/leaving_out.h"
#include "model/PickableChange.h"
#include "model/Project.h"

namespace qorv::test {

inline void leaveOut(const QSet<ChangeLine>& lines, const QString& path, Project& project) {
    CommitChoices choices = project.choices();
    for (const FileChange& change : project.allChanges())
        if (change.path == path) choices.leftOut[path] = leavingOut(lines, change, project.url);
    project.choose(choices);
}

inline PickableChange pickable(const FileChange& change, const Location& repo) {
    const auto sides = WorkingTree::versionsToCommit(change, repo).sides;
    const auto text = [](const QStringList& lines) { return std::make_shared<TextBuffer>(lines); };
    return {change, std::make_shared<DiffDocument>(text(sides.oldText), text(sides.newText), sides.hunks, LanguageSpec::text())};
}

}  // namespace qorv::test
