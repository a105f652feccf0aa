// What a commit made from the working tree left behind: enough to show it and to take it back.

#pragma once

#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::WorkingTree {

struct CommitResult {
    QString hash;                                  // empty when it could not be read: then nothing takes the commit back
    int fileCount = 0;
    QString message = {};
    std::optional<QString> amended = {};           // the commit that it replaced
    // Paths that the index still holds as they were before, so that the next commit would take them back. `resetIndex` with them
    // repeats what failed.
    QStringList outdated = {};

    bool operator==(const CommitResult&) const = default;
};

}  // namespace qorv::WorkingTree
