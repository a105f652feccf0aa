// A private file of this process, which holds a lock on it as long as it lives. When the process has ended, however it ended,
// another one can tell that nobody looks after the file any more, and take it. Blocks, but never waits for the disk itself: what
// was written survives the end of the program, though perhaps not a power cut. Any thread, one at a time.

#pragma once

#include "platform/processes/descriptor.h"
#include "platform/tasks/error.h"

#include <QByteArray>
#include <QString>

#include <optional>
#include <vector>

namespace qorv {

class HeldFile {
   public:
    explicit HeldFile(const QString& path);        // nothing is written yet
    const QString& path() const { return place; }

    void write(const QByteArray&);                 // all or nothing; mode 0600, folders 0700. Throws
    void append(const QByteArray&);                // to what was written. Throws
    void remove();

    // Those in a folder that belong to no running process. They are ours from now on.
    static std::vector<HeldFile> takeAbandoned(const QString& folder);

   private:
    QString place;
    Descriptor file;
};

}  // namespace qorv
