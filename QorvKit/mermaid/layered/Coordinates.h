// Where each place stands in its layer, after Brandes and Köpf ("Fast and simple horizontal coordinate assignment"): lines
// straight, neighbours no closer than their separation.

#pragma once

#include "mermaid/layered/Scope.h"

namespace qorv::Layered {

// `separation` is the least distance of each place to its right neighbour. The result has the centres.
std::vector<double> coordinates(const Places&, const Layers&, const std::vector<double>& separation);

// Moves the bends of long lines nearer to the way between their ends. A path has the places of a link from top to bottom.
std::vector<double> straightened(std::vector<double> x, const std::vector<std::vector<int>>& paths, const Places&, const Layers&,
                                 const std::vector<double>& separation);

}  // namespace qorv::Layered
