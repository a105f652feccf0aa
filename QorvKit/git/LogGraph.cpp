#include "git/LogGraph.h"

#include <algorithm>

namespace qorv {

LogGraph::LogGraph(const QList<GraphRow>& laidOut) {
    rows.reserve(laidOut.size());
    index.reserve(laidOut.size());
    for (const GraphRow& row : laidOut) append(row);
}

void LogGraph::append(GraphRow row) {
    lanes = std::max(lanes, row.width);
    index.insert(row.commit.hash, int(rows.size()));
    rows.append(std::move(row));
}

int LogGraph::visibleLanes(int total, double width, double laneWidth) {
    if (total <= 0) return 1;
    return std::min(total, std::max(2, int((width * 0.25 - 6) / laneWidth)));
}

}  // namespace qorv
