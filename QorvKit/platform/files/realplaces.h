// A folder behind a link has several paths. Lists keep the one that the user knows it by, but it is one place: this
// remembers where it really is, since the disk or host that knows may not answer at once.

#pragma once

#include "platform/files/location.h"

namespace qorv {

// As far as anybody has looked, else the location itself. On any thread, and without asking the disk.
Location realPlace(const Location&);

void lookForRealPlace(const QString& localPath);   // blocks
void rememberRealPlace(const Location& named, const Location& real);

}  // namespace qorv
