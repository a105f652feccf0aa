// Lays out one scope whose ranks are known.

#pragma once

#include "mermaid/layered/Ordering.h"
#include "mermaid/layered/Scope.h"

namespace qorv::Layered {

struct ScopeLayout {
    Layout layout;                                 // `edges` has the links, then the loops
    double cost = 0;                               // of crossings, of lines against the direction and of long ones
};

// None when long lines and clusters take more than `mostPlaces` places in the layers.
std::optional<ScopeLayout> layOut(const Scope&, const Ranks&, int mostPlaces);

}  // namespace qorv::Layered
