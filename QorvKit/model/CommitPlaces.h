// Where each commit of a list stands, by hash.
//
// The list may have a million and grows while somebody scrolls. One large table would move all of its entries at once whenever it
// becomes full, which takes longer than a frame; many small ones do so at different times.

#pragma once

#include "model/LogRows.h"

#include <QHash>

#include <array>
#include <optional>

namespace qorv {

class CommitPlaces {
   public:
    void append(const LogRows::Page& page) {       // it stands after those that are there
        for (const GraphRow& row : page) tables[tableOf(row.commit.hash)].insert(row.commit.hash, count++);
    }
    std::optional<int> of(const QString& hash) const {
        const auto& table = tables[tableOf(hash)];
        const auto found = table.find(hash);
        return found == table.end() ? std::nullopt : std::optional(*found);
    }

   private:
    using Tables = std::array<QHash<QString, int>, 64>;
    // By another part of the hash than the tables themselves use, or each would be crowded.
    static size_t tableOf(const QString& hash) { return qHash(hash, 1) % std::tuple_size_v<Tables>; }

    Tables tables;
    int count = 0;
};

}  // namespace qorv
