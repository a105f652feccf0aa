#include "editing/KeptSelection.h"

#include "diff/SequenceDiff.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr int mostEdits = 1000;                    // lines; beyond that nobody knows his place anyway

std::vector<quint64> hashes(const QStringList& lines) {
    std::vector<quint64> result;
    for (const QString& line : lines) result.push_back(qHash(line));
    return result;
}

}  // namespace

EditorSession::Selection keptSelection(const EditorSession::Selection& selection, const QStringList& before, const QStringList& after) {
    const auto common = commonElements(hashes(before), hashes(after), mostEdits);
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
