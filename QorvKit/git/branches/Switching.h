// Checking out branches and commits. Local changes come along; where they are in the way, Git refuses and nothing has changed.

#pragma once

#include "platform/files/location.h"

#include <QString>

#include <optional>

namespace qorv::Git {

void switchBranch(const QString& name, const Location& repo);                        // a local one that exists
void switchToTrackingBranch(const QString& remoteBranch, const QString& name, const Location& repo);     // "origin/main"
void switchToNewBranch(const QString& name, const std::optional<QString>& start, const Location& repo);  // follows no other
void detachHead(const QString& revision, const Location& repo);

}  // namespace qorv::Git
