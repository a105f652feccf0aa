// Changes of other programs below the steps of undo, so that those take back only what was done here.

#pragma once

#include "editing/EditorSession.h"
#include "editing/TextJoin.h"

namespace qorv {

// As a step of undo would record it, in a text of so many lines.
EditorSession::Change lineChange(const TheirChange& change, int lineCount);

// What leads from one text to the other: all lines from the first to the last one that differ.
EditorSession::Change changeBetween(const QStringList& before, const QStringList& after);

// `change` is the latest one of a text that now has so many lines, and no step yet. It sinks below all steps that lie in other
// lines, and stays above the first that touches the same ones. What it touches can no longer be done again.
void sinkChange(const TheirChange& change, int lineCount, QList<EditorSession::Group>& undo, QList<EditorSession::Group>& redo);

}  // namespace qorv
