#pragma once

#include "git/status/RebaseStop.h"
#include "git/status/RepoStatus.h"

namespace qorv {

// Why a merge, rebase or the like has stopped, and how it goes on. `stop`: as far as that is known.
struct StopText {
    QString text;
    bool isFailure = false;
};
StopText stopText(const RepoStatus&, const std::optional<Git::RebaseStop>& stop);

// "↑3 only on main"
QString onlyOnText(bool newer, int count, const QString& name);

}  // namespace qorv
