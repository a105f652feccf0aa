// What the viewer shows beside the lines of a file: when each was last changed, and by whom.

#pragma once

#include "git/history/Blame.h"

namespace qorv {

struct LineAnnotation {
    QString hash;                                  // of the commit that the line comes from
    QString author;
    QString email;
    QDateTime date;
    QString summary;
    QString label;                                 // "2024-05-17 Ada Example"
    double recency = 1;                            // from 0, the file's oldest commit, to 1, its latest
    bool operator==(const LineAnnotation&) const = default;
};

struct LineAnnotations {
    QList<LineAnnotation> entries = {};
    QList<int> lines = {};                         // index of the entry for each line of the text, or -1
    int columns = 15;                              // width of the widest label

    LineAnnotations() = default;
    explicit LineAnnotations(int columns) : columns(columns) {}        // nothing yet: it keeps the room free
    LineAnnotations(const Blame& blame, int lineCount);
    std::optional<LineAnnotation> entryAt(int line) const;
    bool operator==(const LineAnnotations&) const = default;
};

}  // namespace qorv
