// The linked worktrees of a repository.

#pragma once

#include "git/branches/Shortfall.h"
#include "platform/files/location.h"

#include <QList>
#include <QSet>
#include <QString>

#include <optional>

namespace qorv::Git {

struct Worktree {
    QString path;
    std::optional<QString> branch = {};            // the full name; none: detached, or a bare repository
    bool isBare = false;
    bool isPrunable = false;                       // its folder is gone
    bool operator==(const Worktree&) const = default;
};

QList<Worktree> parseWorktrees(const QString& output);                       // `worktree list --porcelain`; the main one first
QSet<QString> checkedOutBranches(const Location& repo);                      // full names, in all worktrees; empty on failure
QList<Worktree> worktrees(const Location& repo);

// Checks a branch out in a new folder. Where there is none of that name it is made: from HEAD, or to follow "origin/review".
std::optional<Shortfall> addWorktree(const QString& path, const QString& branch, bool newBranch, const Location& repo,
                                     const std::optional<QString>& tracking = {});

}  // namespace qorv::Git
