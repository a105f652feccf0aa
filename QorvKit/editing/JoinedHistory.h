// Changes of other programs below the steps of undo, so that those take back only what was done here.

#pragma once

#include "editing/EditorSession.h"
#include "editing/TextJoin.h"

namespace qorv {

// As a step of undo would record it, in the text as it is before.
EditorSession::Change lineChange(const TheirChange& change, const QStringList& lines);

// What leads from one text to the other: all lines from the first to the last one that differ.
EditorSession::Change changeBetween(const QStringList& before, const QStringList& after);

struct PlacedChange {
    TheirChange change;
    EditorSession::Change made;
};

// Behind the same letters, once the change was made.
EditorSession::Selection keptSelection(const EditorSession::Selection&, const PlacedChange&);

// The latest change of a text, and no step yet. It sinks below all steps that have changed other places, and stays above the
// first that touches the same one. What it touches can no longer be done again.
void sinkChange(const PlacedChange&, QList<EditorSession::Group>& undo, QList<EditorSession::Group>& redo);

}  // namespace qorv
