// Changes of other programs below the steps of undo, so that those take back only what was done here.

#pragma once

#include "editing/EditorSession.h"
#include "editing/TextJoin.h"

namespace qorv {

// As a step of undo would record it, in a text of so many lines.
EditorSession::Change lineChange(const TheirChange& change, const QStringList& gone, int lineCount);

// `change` is the latest one of a text that now has so many lines, and no step yet. It sinks below all steps that lie in other
// lines, and stays above the first that touches the same ones. What it touches can no longer be done again.
void sinkChange(const TheirChange& change, const QStringList& gone, int lineCount, QList<EditorSession::Group>& undo,
                QList<EditorSession::Group>& redo);

EditorSession::Selection follow(const EditorSession::Selection& selection, const LineEdit& edit);

}  // namespace qorv
