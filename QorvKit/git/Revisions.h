// What a revision typed by the user or named by a ref stands for.

#pragma once

#include "git/history/Commit.h"
#include "platform/files/location.h"

#include <optional>

namespace qorv::Git {

// Nothing when there is no such commit. Only a missing Git and a lost connection throw.
std::optional<QString> resolveCommit(const QString& revision, const Location& repo);                 // the full hash
std::optional<Commit> commit(const QString& revision, const Location& repo);
std::optional<QString> mergeBase(const QString& a, const QString& b, const Location& repo);          // best common ancestor

}  // namespace qorv::Git
