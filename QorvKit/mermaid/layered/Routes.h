// The ways of the lines between the places, around the items that stand in between.

#pragma once

#include "mermaid/layered/Scope.h"

namespace qorv::Layered {

struct Rows {                                      // of the layers: where they stand and how high they are
    std::vector<double> y, height;
    double top(int rank) const { return y[size_t(rank)] - height[size_t(rank)] / 2; }
    double bottom(int rank) const { return y[size_t(rank)] + height[size_t(rank)] / 2; }
};

class Routing {
   public:
    Routing(const Places&, const Layers&, const std::vector<double>& x, const Rows&);

    Route along(const std::vector<int>& path) const;
    std::vector<Route> loops(const Scope&) const;

   private:
    QPointF center(int place) const { return {x[size_t(place)], rows.y[size_t(places.rank[size_t(place)])]}; }
    void leadThrough(Points& points, size_t at, const std::vector<int>& path, size_t label) const;
    bool isBlocked(int rank, int except, QPointF from, QPointF to) const;
    double port(int place, QPointF toward, double y) const;

    const Places& places;
    const std::vector<double>& x;
    const Rows& rows;
    std::vector<std::vector<int>> items;           // of each layer, from left to right
};

}  // namespace qorv::Layered
