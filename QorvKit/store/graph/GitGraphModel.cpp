#include "store/graph/GitGraphModel.h"

#include "view/focus.h"

namespace qorv {

void GitGraphModel::focusGraph() { FocusRequest::raise(graphFocusToken); }

}  // namespace qorv
