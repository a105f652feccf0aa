#include "git/LogGraph.h"

#include <algorithm>

namespace qorv {

LogGraph::LogGraph(QList<GraphRow> laidOut) : rows(std::move(laidOut)) {
    index.reserve(rows.size());
    for (int row = 0; row < int(rows.size()); row++) {
        lanes = std::max(lanes, rows[row].width);
        index.insert(rows[row].commit.hash, row);
    }
}

int LogGraph::visibleLanes(int total, double width, double laneWidth) {
    if (total <= 0) return 1;
    return std::min(total, std::max(2, int((width * 0.25 - 6) / laneWidth)));
}

}  // namespace qorv
