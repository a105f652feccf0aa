// Removing a linked worktree, and what goes away for good with its folder.

#pragma once

#include "git/branches/History.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <QList>
#include <QStringList>

#include <optional>

namespace qorv::Git {

struct WorktreeLoss {
    QList<FileChange> changes = {};
    QStringList ignored = {};                      // "node_modules/", ".env"
    CommitRange commits = {};                      // that are on no branch

    // A worktree has repositories of its own for its submodules. What no server has of them is nowhere else.
    struct Submodule {
        QString name;
        CommitRange commits = {};
        QStringList stashes = {};                  // their messages
        bool operator==(const Submodule&) const = default;
    };
    QList<Submodule> submodules = {};              // only those that have something to lose

    bool isEmpty() const { return *this == WorktreeLoss(); }
    bool operator==(const WorktreeLoss&) const = default;
};

// Deletes the folder, unless something would be lost that the user has not agreed to: then it answers with all there is.
std::optional<WorktreeLoss> removeWorktree(const QString& path, const WorktreeLoss& agreed, const Location& repo);

}  // namespace qorv::Git
