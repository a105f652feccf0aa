// A private file that is locked as long as its process lives. When the process has ended, for whatever reason, another one finds
// the file without an owner, and can take it over. Blocks, but doesn't wait until the bytes are on the disk: they survive the end
// of the program, though perhaps not a power cut. Any thread, one at a time.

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
    void append(const QByteArray&);                // adds to what was written. Throws
    void remove();

    // Takes over the files of a folder whose processes have ended.
    static std::vector<HeldFile> takeAbandoned(const QString& folder);

   private:
    QString place;
    Descriptor file;
};

}  // namespace qorv
