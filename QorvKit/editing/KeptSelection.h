// Where a selection stands after another program has changed the text.

#pragma once

#include "editing/EditorSession.h"

namespace qorv {

// The selection behind the same characters. `before` and `after` are the lines from `start` on that were exchanged.
EditorSession::Selection keptSelection(const EditorSession::Selection&, const QStringList& before,
                                       const QStringList& after, int start = 0);

}  // namespace qorv
