// Where each commit of a list stands, by hash.
//
// The list may have a million and grows while somebody scrolls. A table that is full moves all of its entries into a larger one,
// which takes longer than a frame; here another as large as all before it takes what comes next, and nothing is moved.

#pragma once

#include "model/LogRows.h"

#include <QHash>

#include <optional>
#include <vector>

namespace qorv {

class CommitPlaces {
   public:
    void append(const LogRows::Page& page) {       // it stands after those that are there
        for (const GraphRow& row : page) {
            if (tables.empty() || tables.back().size() == tables.back().capacity())
                tables.emplace_back().reserve(qMax(1000, count));
            tables.back().insert(row.commit.hash, count++);
        }
    }
    std::optional<int> of(const QString& hash) const {
        for (const auto& table : tables) {
            if (const auto found = table.find(hash); found != table.end()) return *found;
        }
        return {};
    }

   private:
    std::vector<QHash<QString, int>> tables;
    int count = 0;
};

}  // namespace qorv
