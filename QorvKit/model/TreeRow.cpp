#include "model/TreeRow.h"

#include <algorithm>

namespace qorv {

QList<TreeRow> ancestorRows(int row, const QList<TreeRow>& rows) {
    QList<TreeRow> found;
    if (row < 0 || row >= rows.size()) return found;
    int depth = rows[row].depth;
    for (int above = row - 1; above >= 0 && depth > 0; above--) {
        if (rows[above].depth >= depth) continue;
        found.append(rows[above]);
        depth = rows[above].depth;
    }
    std::ranges::reverse(found);
    return found;
}

}  // namespace qorv
