// Gives each item of a scope its rank: links run forward, and their total length is as small as can be.

#pragma once

#include "mermaid/layered/Scope.h"

#include <utility>

namespace qorv::Layered {

Ranks rankByLinks(const Scope&);
// The clusters first, as wholes: "clients, gateway, services, data" stand in bands below each other, whatever single lines do.
Ranks rankInBands(const Scope&);

struct RankEdge {                                  // rank(to) >= rank(from) + length
    int from = 0, to = 0;
    int length = 0;
    int weight = 0;                                // what each rank between them costs
};

// Which links of a graph to turn round so that it has no cycle.
std::vector<bool> backLinks(int count, const std::vector<std::pair<int, int>>& links);
// The cheapest ranks; each connected part begins at 0. Edges from a node to itself do not count.
std::vector<int> cheapestRanks(int count, const std::vector<RankEdge>&);

}  // namespace qorv::Layered
