// What was lately saved in files on hosts. A formatter there may have read such a file before and write it now: what its version
// lacks was not taken out of the text.

#pragma once

#include "model/Meet.h"
#include "platform/files/location.h"

namespace qorv::SavedThere {

void note(const Location& file, const QByteArray& before, const QByteArray& after);    // main thread
void forget(const Location& file);                 // as in `TextFile::forgetSaves`

// For a worker, which asks the host whether Git has written what the file holds.
struct Question {
    Location root;
    QString path;
    QList<Save> saves;                             // that the writer of a version found now may not have read
    std::optional<QByteArray> readBy(const QByteArray& known, const QByteArray& version) const;     // none: all of them
};
Question about(const Location& root, const QString& path);             // main thread

}  // namespace qorv::SavedThere
