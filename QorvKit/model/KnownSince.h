// Since when the files in which somebody types are known to hold what the editor believes. What Git did to them before that is in
// the text already. Main thread only.

#pragma once

#include "platform/files/location.h"

#include <limits>

namespace qorv::KnownSince {

// All times are nanoseconds since 1970, as those of files.
constexpr qint64 never = std::numeric_limits<qint64>::max();

void noteRead(const Location& file, double secondsAgo = 0);
void noteWritten(const Location& file, qint64 time);
void forget(const Location& file);                 // the user takes it as it is
qint64 of(const Location& file);                   // `never`, if nothing is known

}  // namespace qorv::KnownSince
