// Most programs empty a file before they write it anew, and write a long text piece by piece; some take it away before that.
// Whoever reads in between would take what is still to come for deleted.

#pragma once

#include "platform/files/files.h"
#include "platform/files/location.h"

namespace qorv {

// `known` is what the file held before. A file that nobody has touched for a second is as it was meant.
bool isHalfWritten(const QByteArray& found, const QByteArray& known, const files::FileInfo& info);

// False: it has gone, and nobody has written it anew within a second. Blocks. What a host has is not waited for.
bool isThereSoon(const Location& file);

}  // namespace qorv
