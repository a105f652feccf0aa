// The order of the places in each layer: few crossings, and the members of a cluster side by side on all its ranks.

#pragma once

#include "mermaid/layered/Scope.h"

namespace qorv::Layered {

enum class Start { firstNeighbor, lastNeighbor, swapEqual, byIndex };          // different ways to look for a good order

struct Order {
    Layers layers;
    std::vector<double> clusterPlaces;             // the mean position of all that a cluster holds
    qint64 crossings = 0;
};

class Ordering {
   public:
    Ordering(const Places&, const std::vector<Cluster>&, const std::vector<RankSpan>&);

    Order fewCrossings(Start);
    // The same with the borders of the clusters around their members. `firstBorders` has the left one on the first rank of
    // each cluster; the right one and those of the next ranks follow it.
    Layers bordered(const Order&, const std::vector<int>& firstBorders);

   private:
    Layers firstOrder(Start) const;
    std::vector<double> clusterPlaces(const Layers&) const;
    std::vector<int> sorted(const std::vector<int>& layer, int rank, const std::vector<double>& values,
                            const std::vector<double>& clusterPlaces, const std::vector<int>* firstBorders = nullptr);
    qint64 crossings(const Layers&, const std::vector<int>& positions) const;
    void sweep(Layers&, std::vector<int>& positions, const std::vector<double>& clusterPlaces, bool downwards, bool swapsEqual);
    void exchangeNeighbors(Layers&, std::vector<int>& positions, bool swapsEqual) const;
    bool exchangeNeighbors(std::vector<int>& layer, std::vector<int>& positions, bool swapsEqual) const;
    Layers besideClusters(Layers) const;
    void leaveClusters(std::vector<int>& layer, std::vector<int>& positions, bool downwards) const;

    const Places& places;
    const std::vector<Cluster>& clusters;
    const std::vector<RankSpan>& spans;
    std::vector<std::vector<int>> clustersAt;      // those that reach a rank
    std::vector<size_t> listOf;                    // of each cluster, while a layer is sorted
};

}  // namespace qorv::Layered
