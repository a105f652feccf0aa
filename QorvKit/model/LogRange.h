// Limits the log to the commits that one revision has and another lacks.

#pragma once

#include <QString>

#include <optional>

namespace qorv {

struct LogRange {
    QString include;
    QString exclude;
    QString includeTitle = {};
    QString excludeTitle = {};
    bool newerSide = false;                        // of a comparison: the commits only on the working side
    std::optional<QString> heading = {};           // of the commits that a push would send

    bool operator==(const LogRange&) const = default;
};

}  // namespace qorv
