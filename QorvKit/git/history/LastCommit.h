// The commit that the next one would follow, or replace.

#pragma once

#include "platform/files/location.h"

#include <QStringList>

namespace qorv::Git {

struct LastCommit {
    QString hash, message;
    QStringList pushedTo;                          // remote branches that have it
};
LastCommit lastCommit(const Location& repo);       // throws when there is none

}  // namespace qorv::Git
