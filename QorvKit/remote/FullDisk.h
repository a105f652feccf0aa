// What to say when a program had no room on a disk. Its own words, "No space left on device", do not name the place.

#pragma once

#include "platform/files/location.h"

#include <optional>

namespace qorv {

QString noRoomIn(const QString& folder);
// None when `said` speaks of something else. Programs write to their folder, or where `mktemp` has failed in their words.
std::optional<QString> fullDiskIn(const QString& said, const Location& folder);

}  // namespace qorv
