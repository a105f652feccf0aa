// The same as in the viewer, without one.

#pragma once

#include "git/committing/FileVersions.h"
#include "model/PickableChange.h"
#include "model/Project.h"
#include "model/Ticks.h"

namespace qorv::test {

// Sides and hunks come from the versions to commit, so the line numbers a caller passes count in
// those texts, from zero.
inline PickableChange pickable(const FileChange& change, const Location& repo) {
    const auto sides = WorkingTree::versionsToCommit(change, repo).sides;
    const auto text = [](const QStringList& lines) { return std::make_shared<TextBuffer>(lines); };
    return {change, std::make_shared<DiffDocument>(text(sides.oldText), text(sides.newText), sides.hunks, LanguageSpec::text())};
}

// Does nothing if the list lacks the path. After writing a file, refresh first, and check the
// result, since no failure is reported here.
inline void leaveOut(const QSet<ChangeLine>& lines, const QString& path, Project& project) {
    const QList<FileChange> changes = project.allChanges();
    const auto change = std::ranges::find(changes, path, &FileChange::path);
    if (change != changes.end()) project.ticks.includeLines(false, lines, pickable(*change, project.url));
}

}  // namespace qorv::test
