// Most programs empty a file before they write it anew. What is read in between is no version of it.

#pragma once

#include <QString>

namespace qorv::files {

// Whether some program has the file open to write it. False where the disk doesn't tell: it is on another machine, or the file
// belongs to another user.
bool isBeingWritten(const QString& path);

// Whether what was just read is a version of the file: nobody has written it meanwhile. `before`: its `stamp` before it was read.
bool isReadWhole(const QString& path, const QString& before);

}  // namespace qorv::files
