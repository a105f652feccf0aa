// Makes the log show the history of one file, or of some of its lines.

#pragma once

#include <QString>

#include <optional>

namespace qorv {

struct HistoryFilter {
    struct Lines {                                 // from 1, the last one included
        int first = 1;
        int last = 1;
        bool operator==(const Lines&) const = default;
    };

    QString path;                                  // as the file is called at `rev`
    std::optional<Lines> lines = {};
    QString rev = "HEAD";                          // where the history starts

    QString title() const;                         // "a.c", "a.c:12", "a.c:12-20"
    bool operator==(const HistoryFilter&) const = default;
};

}  // namespace qorv
