// Tells where a rebase has stopped, and why, from what Git has noted. That the index is clean says nothing: the commit may bring
// nothing new, or may not have been applied yet. Also tells of several picks or reverts of which one was not applied.

#pragma once

#include "platform/files/location.h"

#include <QString>

#include <optional>

namespace qorv::Git {

struct RebaseStop {
    enum class Reason {
        applying,  // in the middle of a commit, with conflicts or once they are solved: Continue commits the outcome
        editing,                                   // at a commit that the user wants to change: Continue adds to it
        pause,                                     // between two commits
        command,                                   // between two commits, since a command of the list has failed
        notApplied,                                // before a commit: a filter has failed, or a file was in its way
    };
    Reason reason = Reason::applying;
    QString what = {};                             // the subject of the commit, or the command
    QString commit = {};                           // the one that is being applied, or was to be
    bool isNext = false;                           // Git has put that commit back into its list, and will try it again

    bool isBetweenCommits() const { return reason != Reason::applying && reason != Reason::editing; }
    bool operator==(const RebaseStop&) const = default;
};
// None: no rebase has stopped. Picks and reverts that are in the middle of a commit don't count.
std::optional<RebaseStop> rebaseStop(const Location& repo);

// To be called before a rebase is continued, skipped or aborted. If a filter has failed, Git has written some files of a commit.
// These are no edits of the user, so they go back.
void clearHalfApplied(const Location& repo);
// The same for a commit that was to change its files from the version `from` to the version `to`.
void clearHalf(const QString& from, const QString& to, const Location& repo);
// Applies the commit after all. Without this Git would leave out a commit at which it has failed.
void applyOnceMore(const RebaseStop&, const Location& repo);
// Takes the commit out of Git's list: otherwise Skip would try it once more.
void leaveOut(const RebaseStop&, const Location& repo);

}  // namespace qorv::Git
