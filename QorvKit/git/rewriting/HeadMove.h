// Moving the checked-out branch to another commit, and taking that back.

#pragma once

#include "git/committing/IndexEntries.h"
#include "git/rewriting/SpareCommits.h"
#include "git/stashes/LeftEdits.h"
#include "platform/files/location.h"
#include "platform/processes/environment.h"

#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

enum class ResetMode { soft, mixed, hard, keep };

// What it takes to undo a move. It is only good while nothing has happened since.
struct HeadMove {
    std::optional<QString> branch = {};            // none: HEAD was detached
    QString before, after;                         // commits
    bool wentToPushed = false;                     // a remote had `after` already, and misses nothing when the branch goes back
    ResetMode mode = ResetMode::keep;
    // The local changes that the move threw away or put aside, as a stash that no list shows. Where the new commits have the same
    // edit, only this still tells that it was the user's own.
    std::optional<QString> snapshot = {};
    Git::SpareCommits spare = {};                  // a copy of it, in case Git removes it as unused
    bool broughtChanges = false;                   // the changes of the snapshot are in the files again
    Git::LeftEdits left = {};                      // those of them that are not
    WorkingTree::IndexSnapshot index = {};         // what a mixed reset has changed in the index
    struct Other {
        QString branch, before, after;
        bool operator==(const Other&) const = default;
    };
    QList<Other> others = {};  // other branches that a rebase has moved as well, as `rebase.updateRefs` asks for it
    bool operator==(const HeadMove&) const = default;
};

namespace Git {

// A hard reset throws local changes away, also files that Git did not know but has to overwrite. Undo brings both back.
HeadMove reset(const QString& to, ResetMode mode, const Location& repo);

// After a mixed reset Git no longer knows new files, neither those that the user had added nor those of the commits that were
// taken back, and the next commit would lack them. This adds them again, and marks again what was not checked out
// (`--skip-worktree`).
void keepNewFiles(HeadMove& reset, const Location& repo);

// Local changes stay, and those of the snapshot come back, joined with what was edited since. Answers with the edits that clash.
// Throws when HEAD has moved since, when the new commits were pushed, or when a new file is in the way; then nothing has changed.
LeftEdits undo(const HeadMove& move, const Location& repo);

// fills in `after`, and what has become of local changes that the move put aside
void noteEnd(HeadMove& move, const StashesBefore&, const Location& repo);

// Runs a command that moves HEAD. It is never called off half-way.
HeadMove moveHead(const QStringList& command, const Location& repo, const Environment& environment = {});

}  // namespace Git
}  // namespace qorv
