// Moving the checked-out branch to another commit, and taking that back.

#pragma once

#include "git/committing/IndexEntries.h"
#include "platform/files/location.h"
#include "platform/processes/environment.h"

#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

enum class ResetMode { soft, mixed, hard, keep };

// Undoes one move. It is only good while nothing has happened since.
struct HeadMove {
    std::optional<QString> branch = {};            // none: HEAD was detached
    QString before, after;                         // commits
    bool wentToPushed = false;                     // a remote had `after` already, and misses nothing when the branch goes back
    ResetMode mode = ResetMode::keep;
    bool broughtChanges = false;                   // local ones came along, and go back with it
    std::optional<QString> snapshot = {};          // a stash with the files that a hard reset has thrown away; in no list
    WorkingTree::IndexEntryMap index = {};         // what a mixed reset has changed in the index
    struct Other {
        QString branch, before, after;
        bool operator==(const Other&) const = default;
    };
    QList<Other> others = {};                      // branches that a rebase has taken along, as `rebase.updateRefs` wants it
    bool operator==(const HeadMove&) const = default;
};

namespace Git {

// A hard reset throws local changes away, also files that Git did not know but has to overwrite. Undo brings both back.
HeadMove reset(const QString& to, ResetMode mode, const Location& repo);

// Refuses when HEAD has moved since, when the new commits were pushed, and when it would overwrite local changes.
void undo(const HeadMove& move, const Location& repo);

// Runs a command that moves HEAD. It is never called off half-way.
HeadMove moveHead(const QStringList& command, const Location& repo, const Environment& environment = {});

}  // namespace Git
}  // namespace qorv
