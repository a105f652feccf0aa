// Puts what other programs have changed in a text below the steps of undo, so that undo takes back only what was typed here.

#pragma once

#include "editing/EditorSession.h"
#include "editing/TextJoin.h"

namespace qorv {

// The change in the form in which steps of undo keep it. `lines`: the text before it.
EditorSession::Change lineChange(const TheirChange& change, const QStringList& lines);

// What leads from one text to the other: all lines from the first to the last one that differ.
EditorSession::Change changeBetween(const QStringList& before, const QStringList& after);

struct PlacedChange {
    TheirChange change;
    EditorSession::Change made;
};

// The selection after the change, behind the same letters as before.
EditorSession::Selection keptSelection(const EditorSession::Selection&, const PlacedChange&);

// Moves another program's change, the latest of the text, down the list of undo as if it had been made earlier. It stops above
// the first step that has changed the same place. Steps that could be done again there are dropped. `selection`: the text's, to
// which undo comes back.
void sinkChange(const PlacedChange&, QList<EditorSession::Group>& undo, QList<EditorSession::Group>& redo,
                const std::optional<EditorSession::Selection>& selection = {});

}  // namespace qorv
