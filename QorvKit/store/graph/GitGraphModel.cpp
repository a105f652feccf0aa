#include "store/graph/GitGraphModel.h"

#include "view/focus.h"

namespace qorv {

void GitGraphModel::focusGraph() { graphFocusToken.set(FocusToken::next()); }

}  // namespace qorv
