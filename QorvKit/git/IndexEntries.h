// What the index holds for single paths. Read before and after a step, it lets the step be undone without touching a file.

#pragma once

#include "platform/location.h"

#include <QMap>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::WorkingTree {

// "100644,<object>" by path; none where the path is not in the index, or only in conflict.
using IndexEntryMap = QMap<QString, std::optional<QString>>;

struct IndexSnapshot {
    IndexEntryMap before, after;                   // of the same paths
};

IndexEntryMap indexEntries(const QStringList& paths, const Location& repo);            // every given path is a key

// All of them or, when it throws, none. A path without an entry leaves the index; its file stays.
void writeIndexEntries(const IndexEntryMap& entries, const Location& repo);

}  // namespace qorv::WorkingTree
