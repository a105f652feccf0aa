// What a log shows: where its history begins, and what narrows it down.

#pragma once

#include "git/history/LogAuthor.h"
#include "model/HistoryFilter.h"
#include "model/LogRange.h"

#include <QStringList>

namespace qorv {

struct LogQuery {
    QStringList refs = {};                         // full names; none: the current branch
    std::optional<LogRange> range = {};            // wins over them
    QString text = {};
    std::optional<LogAuthor> author = {};
    std::optional<HistoryFilter> history = {};

    // Not "--all": that has stashes, notes and what others keep among the refs too.
    static QStringList allBranches() { return {"HEAD", "--branches", "--remotes", "--tags"}; }
    bool showsAllBranches() const { return refs == allBranches(); }
    QStringList revisions() const;                 // for Git
    QString searched() const;                      // the text without the blanks around it
    bool leavesOut() const;                        // commits between those that it shows: there is no graph
    std::optional<QString> refsTitle() const;      // of refs that were chosen one by one: "main, origin/dev +2"

    bool operator==(const LogQuery&) const = default;
};

}  // namespace qorv
