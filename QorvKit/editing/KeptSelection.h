// Where a selection stands after another program has changed the text.

#pragma once

#include "editing/EditorSession.h"

namespace qorv {

// On the same lines, wherever they are now; in lines that are gone, as far below the last one that is left.
EditorSession::Selection keptSelection(const EditorSession::Selection&, const QStringList& before, const QStringList& after);

}  // namespace qorv
