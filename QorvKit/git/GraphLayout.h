// Lays out the commit graph one commit after the other, so that a log which grows page by page need not begin again.

#pragma once

#include "git/GraphRow.h"

#include <QHash>

#include <vector>

namespace qorv {

class GraphLayout {
   public:
    GraphRow next(const Commit&);                  // in the order of the log: children before their parents

   private:
    // The lanes at the lower edge of the last row. A busy lane leads down to a commit that is still to come; no two lead to
    // the same.
    struct Lane {
        bool isBusy = false;
        int color = 0;
    };
    int count() const { return int(lanes.size()); }
    std::optional<int> leadingTo(const QString& hash) const;
    int open();
    void lead(int lane, const QString& hash);
    void end(int lane, const QString& hash);

    std::vector<Lane> lanes;
    QHash<QString, int> targets;
    int nextColor = 0;
};

}  // namespace qorv
