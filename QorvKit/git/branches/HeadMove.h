// Moving the checked-out branch to another commit, and taking that back.

#pragma once

#include "git/branches/LeftEdits.h"
#include "git/branches/SpareCommits.h"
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
    // A stash, in no list, of the local changes that were thrown away or put aside for it. An edit that the new commits have
    // as well is in it alone.
    std::optional<QString> snapshot = {};
    Git::SpareCommits spare = {};                  // the same, whatever becomes of it in the repository
    bool broughtChanges = false;                   // those of the snapshot are in the files again
    Git::LeftEdits left = {};                      // but for these
    WorkingTree::IndexSnapshot index = {};         // what a mixed reset has changed in the index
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

// After a mixed reset Git does not know new files any more, neither the user's nor those of the commits that were taken back, and
// the next commit would go without them. This lets it know them again, and what it has not checked out of other files.
void keepNewFiles(HeadMove& reset, const Location& repo);

// Local changes come along, and those of the snapshot come back, joined with what was edited since. Answers with the edits that
// clash. Throws while all is as before: when HEAD has moved since, when the new commits were pushed, or a new file is in the way.
LeftEdits undo(const HeadMove& move, const Location& repo);

void noteEnd(HeadMove& move, const StashesBefore&, const Location& repo);     // of a move that may have put changes aside

// Runs a command that moves HEAD. It is never called off half-way.
HeadMove moveHead(const QStringList& command, const Location& repo, const Environment& environment = {});

}  // namespace Git
}  // namespace qorv
