// Fetches what stands on one side of a shown file. The size is asked first: a log of 20 GB is told, not fetched. Devices and
// pipes in a file's place count as absent.

#pragma once

#include "diff/TextFormat.h"
#include "git/comparing/Conversions.h"
#include "platform/files/location.h"

#include <QByteArray>
#include <QString>

#include <optional>
#include <utility>

namespace qorv {

struct SideBytes {
    enum class State {
        absent,
        read,
        tooLarge,
        elsewhere,  // on a server of git-lfs only
        failed,
    };
    State state = State::absent;
    QByteArray bytes = {};                         // when it is too large, only its beginning, or nothing
    qint64 size = 0;
    QString problem = {};                          // why it failed
    struct Access {
        bool isLink = false, isWritable = false;
    };
    std::optional<Access> access = {};             // of a host's file, which tells it in the same exchange

    bool exists() const { return state == State::read || state == State::tooLarge; }
    bool isBinary() const { return qorv::isBinary(bytes); }
    std::optional<QByteArray> ifRead() const { return state == State::read ? std::optional(bytes) : std::nullopt; }
};

// A version that Git keeps. The revision ":0" is the index.
SideBytes readBlob(const QString& revision, const QString& path, const Location& repo, qint64 limit);
// Two of them, where that can be done in one run.
struct BlobPlace {
    QString revision, path;
    QString name() const { return revision + ':' + path; }
};
std::pair<SideBytes, SideBytes> readBlobs(const BlobPlace& left, const BlobPlace& right, const Location& repo, qint64 limit);
// The same as Git would write it to `place` in the working tree; none where it keeps no other encoding, ciphertext or pointer.
std::optional<SideBytes> readBlobForDisk(const QString& revision, const QString& path, const QString& place, const Location& repo,
                                         qint64 limit);

// A file of the working tree. What Git keeps of a symbolic link is the path that it holds, so that is what compares.
enum class LinkContents {
    Path,
    Target,
    None,  // a link counts as absent
};
SideBytes readWorkingFile(const Location& file, LinkContents, qint64 limit);

// All that a comparison with a host's working tree begins with, in one exchange: a user who looks
// through a list of changes waits for it at each.
struct WorkingSides {
    SideBytes kept, onDisk;
    Git::Conversions conversions;
};
WorkingSides readFromHost(const BlobPlace& kept, const QString& path, const Location& repo, qint64 limit);

}  // namespace qorv
