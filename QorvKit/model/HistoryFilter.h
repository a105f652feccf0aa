// Makes the log show the history of one file, or of some of its lines.

#pragma once

#include "platform/text/linenumber.h"

#include <QString>

#include <optional>

namespace qorv {

struct HistoryFilter {
    struct Lines {
        LineNumber first, last;                    // both included
        bool operator==(const Lines&) const = default;
    };

    QString path;                                  // as the file is called at `rev`
    std::optional<Lines> lines = {};
    QString rev = "HEAD";                          // where the history starts

    QString title() const;                         // "a.c", "a.c:12", "a.c:12-20"
    bool operator==(const HistoryFilter&) const = default;
};

}  // namespace qorv
