// Git checks everything before it writes the first file. Should it fail all the same, since a filter cannot fetch what a file
// holds or the disk is full, it ends there and then: some files are new, HEAD and the index are as before, and changes that a
// merge had put aside are in no list. These take such a step, and clean up after it before the failure goes on.

#pragma once

#include "git/status/RepoOperation.h"

#include <functional>
#include <optional>

namespace qorv::Git {

constexpr int stoppedByUser = -2;                  // the `code` of a failure when the user has stopped it and all is as before

void switchWhole(const QString& target, const std::function<void()>& step, const Location& repo);
// `isAside`: whether local changes are put aside meanwhile.
void mergeWhole(const QString& target, bool isAside, const std::function<void()>& step, const Location& repo);
// A hard one. `edits`: the local changes that it throws away, as a stash.
void resetWhole(const QString& target, const std::optional<QString>& edits, const std::function<void()>& step,
                const Location& repo);
void rebaseWhole(const QString& onto, const std::function<void()>& step, const Location& repo);
// A step that picks or reverts. Of several commits those before the failure stay, and Git waits at it.
void pickWhole(RepoOperation operation, const QString& first, const std::function<void()>& step, const Location& repo);

}  // namespace qorv::Git
