// A temporary folder on the machine of a repository, for files that Git reads there by path: a commit message, a list of
// paths, a copy of the index. Blocks. A copy of the value means the same folder; the code that made it removes it.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/stop.h"

#include <QByteArray>

#include <optional>

namespace qorv {

struct Scratch {
    Location url;

    static Scratch create(const Location& repo);                             // throws `Error`
    Location write(const QString& name, const QByteArray& bytes) const;      // throws `Error`; replaces what has the name
    // Into the folder, of a file on the same machine; nothing when it cannot be copied. Keeps the time of its last change: Git
    // judges by that of an index which files may have changed since.
    std::optional<Location> copy(const Location& source, const QString& name) const;
    void remove() const;                                                     // never fails; on a host in the background
};

// One for a single operation, gone with the object.
class ScratchFolder {
   public:
    explicit ScratchFolder(const Location& repo) : folder(Scratch::create(repo)) {}
    ~ScratchFolder() {
        const Shield shield;
        folder.remove();
    }
    ScratchFolder(const ScratchFolder&) = delete;
    ScratchFolder& operator=(const ScratchFolder&) = delete;

    const Scratch folder;
};

}  // namespace qorv
