// Where a selection stands after another program has changed the text.

#pragma once

#include "editing/EditorSession.h"

namespace qorv {

// Behind the same characters. The lines from `start` on were exchanged, or the whole text.
EditorSession::Selection keptSelection(const EditorSession::Selection&, const QStringList& before,
                                       const QStringList& after, int start = 0);

}  // namespace qorv
