#include "store/search/QuickOpenModel.h"

namespace qorv {

void QuickOpenModel::open(Scope next) {
    scope.set(next);
    // A file is often looked for again; what else was typed belongs to the last time.
    if (next != Scope::all && next != Scope::files) query.set({});
    focusToken.set(FocusToken::next());
}

}  // namespace qorv
