// The changes of single files between two commits or trees, brought to where the rest has moved on.

#pragma once

#include "platform/files/location.h"
#include "platform/processes/environment.h"

#include <QStringList>

namespace qorv::Git {

enum class PatchPlace { disk, index };

// Answers with those that do not fit. In the index they may be in conflict then. An environment with
// GIT_INDEX_FILE leads to another one.
QStringList patch(const QStringList& paths, const QString& from, const QString& to, PatchPlace, const Location& repo,
                  const Environment& environment = {});

}  // namespace qorv::Git
