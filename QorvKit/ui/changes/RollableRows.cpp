/*
 * Walks the open rows once, with the rows in sight alongside, and stops at the first file that can
 * be rolled back.
 */
#include "ui/changes/RollableRows.h"

#include "store/ChangeTargets.h"

namespace qorv {

bool canRollBack(QSet<QString> selected, const std::optional<QString>& shown, const QList<ChangeRow>& rows,
                 const QList<ChangeRow>& open) {
    if (shown) selected.insert(*shown);
    // Moves on only at a match, so `rows` must keep the order of `open`.
    auto next = rows.begin();
    std::optional<int> depth;                      // of the selected row above
    for (const ChangeRow& row : open) {
        const bool isInSight = next != rows.end() && next->id == row.id;
        if (isInSight) ++next;
        // Below a folder of depth 1, rows of depth 2 belong to it; the next of depth 1 ends it.
        if (depth && row.depth <= *depth) depth.reset();
        if (!depth && isInSight && selected.contains(row.id)) depth = row.depth;
        if (depth && row.file() && !rollable({*row.file()}).isEmpty()) return true;
    }
    return false;
}

}  // namespace qorv
