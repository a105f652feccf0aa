// What was left out of the next commit stays out: its choices follow the files wherever these go.

#pragma once

#include "git/status/RepoStatus.h"
#include "model/CommitChoices.h"

namespace qorv {

// The choices for the files as Git lists them now, also under new names. What is not listed may come back, as
// from a stash; when another change comes in its place, that one is committed. Blocks, and costs nothing where
// nothing is left out. Without any news the very same.
CommitChoices followed(const CommitChoices&, const RepoStatus& now, const Location& repo);

// The former choices for a commit that was taken back. What was left out of these files since then stays out, too. Blocks.
CommitChoices withNewer(CommitChoices former, const CommitChoices& since, const QStringList& paths, const RepoStatus& now,
                        const Location& repo);

}  // namespace qorv
