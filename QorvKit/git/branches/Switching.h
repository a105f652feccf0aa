// Checking out branches and commits. Local changes come along; where they are in the way, Git refuses and nothing has changed.

#pragma once

#include "git/branches/Shortfall.h"
#include "platform/files/location.h"

#include <QString>

#include <optional>

namespace qorv::Git {

std::optional<Shortfall> switchBranch(const QString& name, const Location& repo);                  // a local one that exists
// It follows that one, such as "origin/main".
std::optional<Shortfall> switchToTrackingBranch(const QString& remoteBranch, const QString& name, const Location& repo);
// The new branch follows no other.
std::optional<Shortfall> switchToNewBranch(const QString& name, const std::optional<QString>& start, const Location& repo);
std::optional<Shortfall> detachHead(const QString& revision, const Location& repo);

}  // namespace qorv::Git
