// Searching the commit graph: the matches make a graph of their own, in which each leads to the nearest ones below it.

#pragma once

#include "model/LogReader.h"

namespace qorv {

struct LinkedRows {
    LogRows rows;
    QList<Commit> linked;                          // the same commits, their parents being the nearest matches
    bool isCut = false;                            // there are more than can be shown
};

inline constexpr int mostSearched = 20'000;        // commits, the latest ones

// Tens of milliseconds for so many: belongs on workers. The commits come with their messages.
LinkedRows linkedRows(const QList<Commit>& commits, const QString& text, const std::optional<LogAuthor>& author);

}  // namespace qorv
