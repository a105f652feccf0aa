// The local change in the viewer, while single hunks and lines of it can be picked for the next commit.

#pragma once

#include "canvas/CodeCanvasView.h"
#include "git/committing/PickedLines.h"
#include "git/status/FileChange.h"

#include <memory>
#include <optional>

namespace qorv {

class Project;
class ViewerModel;

struct PickableChange {
    FileChange change;
    std::shared_ptr<DiffDocument> document;

    // Nothing while revisions are compared, during a merge and the like, with white space ignored, and for all but changed text.
    static std::optional<PickableChange> shownIn(const ViewerModel&, const Project&);

    WorkingTree::Sides sides() const;              // without their bytes
    QSet<ChangeLine> lines() const;                // all changed ones, of both sides
    bool isWholeIn(const QSet<ChangeLine>&) const;             // whether these hold all of them
    QSet<ChangeLine> linesOfHunk(int hunk) const;
    // The changed lines among these, together with those that stand beside them: pointing at the new half of a changed line
    // means the old one, too.
    QSet<ChangeLine> linesAt(const QList<SourceLine>&) const;
};

}  // namespace qorv
