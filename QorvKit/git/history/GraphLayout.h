// Lays out the commit graph one commit after the other, so that a log which grows page by page need not begin again.

#pragma once

#include "git/history/GraphRow.h"

#include <QHash>
#include <QSet>

#include <vector>

namespace qorv {

// Git lists commits as fast as it finds them when no order is asked for. Where clocks were wrong, a parent then comes before
// one of its children; here it waits for the last of them that is on the same page. Nothing else moves.
QList<Commit> childrenFirst(const QList<Commit>& page);

class GraphLayout {
   public:
    // Children before their parents. No line leads up to a parent that was there before.
    GraphRow next(const Commit&);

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
    QSet<QString> done;                            // all commits that were laid out
    int nextColor = 0;
};

}  // namespace qorv
