// The lines and dots of the commit graph. Every commit takes one row; the lines of its branch and of those beside it run
// through the row in lanes, numbered from the left.

#pragma once

#include "git/history/Commit.h"
#include "git/history/LogAuthor.h"

#include <QList>

#include <optional>

namespace qorv {

struct GraphRow {
    struct Segment {
        enum class Span { intoNode, through, outOfNode };  // upper half, full height, lower half

        Span span = Span::through;
        int from = 0;                              // lane at the upper end
        int to = 0;
        int color = 0;
        bool operator==(const Segment&) const = default;
    };

    Commit commit;
    int column = 0;                                // lane of the dot
    int color = 0;                                 // counts up with every new line; the drawing maps it to its palette
    QList<Segment> segments = {};
    int width = 1;                                 // in lanes

    // The commits that match, joined through the hidden ones between them: their parents are the nearest matching ancestors.
    struct Matches {
        QList<Commit> commits;
        bool more = false;                         // there were more than `limit`
    };
    static Matches filtered(const QList<Commit>& commits, int limit, const QString& query,
                            const std::optional<LogAuthor>& author);

    bool operator==(const GraphRow&) const = default;
};

}  // namespace qorv

Q_DECLARE_TYPEINFO(qorv::GraphRow, Q_RELOCATABLE_TYPE);
