// The commit graph beside a log: its rows, and where each commit stands.

#pragma once

#include "git/GraphRow.h"

#include <QHash>

namespace qorv {

struct LogGraph {
    QList<GraphRow> rows = {};
    int lanes = 1;                                 // of the widest row
    QHash<QString, int> index = {};                // row by hash

    LogGraph() = default;
    explicit LogGraph(QList<GraphRow> rows);
    void append(GraphRow);

    // How many lanes a list of this width draws: the graph takes at most a quarter of it.
    static int visibleLanes(int total, double width, double laneWidth);
    bool operator==(const LogGraph&) const = default;

   private:
    void enter(int place);
};

}  // namespace qorv
