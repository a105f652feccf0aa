// Checking out branches and commits. Local changes come along; where they are in the way, Git refuses and nothing has changed.

#pragma once

#include "git/rewriting/HookFailure.h"
#include "platform/files/location.h"

#include <QString>

#include <optional>

namespace qorv::Git {

HookFailure switchBranch(const QString& name, const Location& repo);                        // a local one that exists
HookFailure switchToTrackingBranch(const QString& remoteBranch, const QString& name, const Location& repo);     // "origin/main"
// The new branch follows no other.
HookFailure switchToNewBranch(const QString& name, const std::optional<QString>& start, const Location& repo);
HookFailure detachHead(const QString& revision, const Location& repo);

}  // namespace qorv::Git
