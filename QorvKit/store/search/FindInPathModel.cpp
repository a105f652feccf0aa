#include "store/search/FindInPathModel.h"

namespace qorv {

void FindInPathModel::open(const std::optional<QString>& text) {
    if (text) query.set(*text);
    focusToken.set(FocusToken::next());
}

}  // namespace qorv
