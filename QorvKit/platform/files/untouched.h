// A file of this machine, read and perhaps written while nobody else has it open: whoever wants to open it waits until this goes,
// so it lives for milliseconds. What is read so is a version of the file, and no half of one. Workers only.

#pragma once

#include "platform/files/files.h"
#include "platform/processes/descriptor.h"

#include <memory>

namespace qorv::files {

class Untouched {
   public:
    enum class Others {
        None,
        Read,     // have it open, but not to write
        Write,    // nobody knows what it will hold
        Unknown,  // on a network's disk, or of another owner
    };

    // To be read only, others may read it meanwhile.
    enum class Purpose { Read, Write };
    Untouched(const QString& path, Purpose);
    ~Untouched();
    Untouched(const Untouched&) = delete;
    Untouched& operator=(const Untouched&) = delete;

    Others others() const { return whoElse; }
    // A program may go on, so that `read` finds half of a text. What has not changed for ten seconds counts as whole: some keep a
    // file open for ever, such as a log.
    bool isBeingWritten() const;
    Contents read(qint64 limit);
    // In place of `old`, which was read. All or nothing, and nothing where another content has come between or somebody waits for
    // the file: try again when he has read it.
    InPlaceResult write(const QByteArray& old, const QByteArray& now);

    // Keeps its number, which the next new file would get else, and what it holds. Disturbs nobody.
    std::shared_ptr<const Descriptor> place() const;

   private:
    const QString path;
    Descriptor file;
    int problem = 0, problemOfWriting = 0;         // why it can't be opened, or not to be written
    Others whoElse = Others::Unknown;
    bool isLeased = false;
};

// What a file holds that was seen at this place, though it may have no name any more. None: it can't be read.
std::optional<QByteArray> contentsOf(const Descriptor& place, qint64 limit);
quint64 numberOf(const Descriptor& place);

}  // namespace qorv::files
