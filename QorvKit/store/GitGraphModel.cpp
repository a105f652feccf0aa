/*
 * Asks for the keyboard on behalf of the graph by raising a token by one and recording the new
 * value as the latest focus request.
 */
#include "store/GitGraphModel.h"

#include "view/focus.h"

namespace qorv {

void GitGraphModel::focusGraph() {
    graphFocusToken.set(graphFocusToken.peek() + 1);
    FocusRequest::record(graphFocusToken.peek());
}

}  // namespace qorv
