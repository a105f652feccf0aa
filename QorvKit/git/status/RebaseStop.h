// Where a rebase has stopped, and why, as Git has noted it. A clean index alone tells nothing: the commit may bring in nothing
// new, or nothing of it may be there yet. The same for several picks or reverts, where one was not applied.

#pragma once

#include "platform/files/location.h"

#include <QString>

#include <optional>

namespace qorv::Git {

struct RebaseStop {
    enum class Reason {
        applying,                                  // a commit, with conflicts or until a moment ago: Continue commits the outcome
        editing,                                   // one that somebody wants to change: Continue adds to it
        pause,                                     // between two commits
        command,                                   // the same, since one of its commands has failed
        notApplied,                                // a filter has failed, or a file was in the way of a commit
    };
    Reason reason = Reason::applying;
    QString what = {};                             // the subject of the commit, or the command
    QString commit = {};                           // that is being applied, or was about to be
    bool isNext = false;                           // Git has put it back into its list, and tries it once more

    bool isBetweenCommits() const { return reason != Reason::applying && reason != Reason::editing; }
    bool operator==(const RebaseStop&) const = default;
};
// None: no rebase has stopped, and picks or reverts at most in the middle of a commit.
std::optional<RebaseStop> rebaseStop(const Location& repo);

// Before one goes on, is skipped or aborted: what Git had written of a commit when a filter failed is no edit of the user.
void clearHalfApplied(const Location& repo);
// The same, of a commit that was to change its files from one version to another.
void clearHalf(const QString& from, const QString& to, const Location& repo);
// Git itself forgets a commit at which it has died.
void applyOnceMore(const RebaseStop&, const Location& repo);
void leaveOut(const RebaseStop&, const Location& repo);      // of the list, or Skip would try it once more

}  // namespace qorv::Git
