// A copy of commits that nothing but a way back needs. `git gc --prune=now` deletes what no ref and no reflog has, and a ref for
// them would stand in every log and go out with `git push --mirror`. So the copy lies outside of the repository, on its machine,
// for as long as somebody may undo it. Nobody waits for it: a worker makes it while Git still has them.

#pragma once

#include "platform/files/location.h"

#include <QString>

#include <memory>

namespace qorv::Git {

// The last one to forget it deletes it, also one that is still being made.
using SpareCommits = std::shared_ptr<const struct CopiedCommits>;

SpareCommits spareStash(const QString& hash, const Location& repo);
SpareCommits spareOf(const QString& object, const Location& repo);           // a tag or commit, with all that no ref has
void giveBack(const SpareCommits& spare, const Location& repo);              // Git may still have them. Never fails

}  // namespace qorv::Git
