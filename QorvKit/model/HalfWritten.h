// Most programs empty a file before they write it anew, and write a long text piece by piece; some take it away before that. If
// it is read in between, what is still missing looks deleted.

#pragma once

#include "platform/files/files.h"
#include "platform/files/location.h"

#include <chrono>
#include <optional>

namespace qorv {

// Whether the file was read in the middle of a write. `known`: what it held before. A file that nobody has touched for a second
// is complete.
bool isHalfWritten(const QByteArray& found, const QByteArray& known, std::chrono::nanoseconds age);

// Whether a program is writing over what it held before: `known`, or what Git has staged of it. One that only adds to it, as to a
// log, doesn't count. Blocks. What a host has is not looked at.
bool isBeingWritten(const QString& path, const Location& repo, const std::optional<QByteArray>& known);

// False: it has gone, and nobody has written it anew within a second. Blocks. What a host has is not waited for.
bool isThereSoon(const Location& file);

}  // namespace qorv
