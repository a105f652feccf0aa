/*
 * Keeps the hash lookup and the widest lane count in step with the graph's rows as they are added.
 */
#include "git/LogGraph.h"

#include <algorithm>

namespace qorv {

LogGraph::LogGraph(QList<GraphRow> laidOut) : rows(std::move(laidOut)) {
    index.reserve(rows.size());
    for (int i = 0; i < rows.size(); i++) enter(i);
}

void LogGraph::append(GraphRow row) {
    rows.append(std::move(row));
    enter(int(rows.size()) - 1);
}

void LogGraph::enter(int place) {
    const GraphRow& row = std::as_const(rows)[place];
    lanes = std::max(lanes, row.width);
    index.insert(row.commit.hash, place);
}

int LogGraph::visibleLanes(int total, double width, double laneWidth) {
    if (total <= 0) return 1;
    // With width 400 and laneWidth 14, (100 - 6) / 14 gives 6 lanes; a narrow list still gets 2,
    // unless total is 1.
    return std::min(total, std::max(2, int((width * 0.25 - 6) / laneWidth)));
}

}  // namespace qorv
