#include "editing/KeptSelection.h"

#include "diff/SequenceDiff.h"

#include <algorithm>

namespace qorv {

static constexpr int mostEdits = 1000;             // lines; beyond that nobody knows his place anyway

EditorSession::Selection keptSelection(const EditorSession::Selection& selection, const QStringList& before, const QStringList& after) {
    const auto common = commonLines(before, after, mostEdits);
    if (!common) return selection;
    const auto kept = [&](TextPosition at) {
        int above = std::min(at.row, int(before.size()) - 1);
        while (above >= 0 && !common->left[size_t(above)]) --above;
        auto left = std::count(common->left.begin(), common->left.begin() + above + 1, true);
        int row = -1;
        while (left > 0) left -= common->right[size_t(++row)];
        return TextPosition{std::clamp(row + at.row - above, 0, int(after.size()) - 1), at.column};
    };
    return {kept(selection.anchor), kept(selection.head)};
}

}  // namespace qorv
