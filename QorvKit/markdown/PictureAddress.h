// What the address of a picture in a Markdown text means. Nothing is read here; any thread.

#pragma once

#include "platform/files/location.h"

#include <optional>

namespace qorv {

// Where a document lies, and with it where its addresses begin.
struct PictureSource {
    QString folder = {};                           // of the document; empty: not on this computer
    QString root = {};                             // of its repository, for "/logo.png"; empty likewise
    struct Revision {
        QString commit;                            // empty: its files as they are now, on a host
        QString folder;                            // of the document in the repository
        Location repository;
        bool operator==(const Revision&) const = default;
    };
    std::optional<Revision> revision = {};         // the document comes from there, and so do its pictures
    bool operator==(const PictureSource&) const = default;
};

struct PictureAddress {
    enum class Kind { none, data, file, revision, onHost, web } kind = Kind::none;
    QString target;                                // the address itself, a path, a path in the repository
    bool operator==(const PictureAddress&) const = default;
};
PictureAddress pictureAddress(const QString& written, const PictureSource&);

// The bytes of a "data:" address; nothing when it is none.
std::optional<QByteArray> dataOf(const QString& address);

constexpr qint64 largestPicture = 25 << 20;        // bytes; larger ones are neither shown nor exported

}  // namespace qorv
