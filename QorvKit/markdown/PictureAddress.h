// What the address of a picture in a Markdown text means. Nothing is read here; any thread.

#pragma once

#include "platform/files/location.h"

#include <optional>

namespace qorv {

// Where a document lies, and with it where its addresses begin.
struct PictureSource {
    Location folder = {};                          // of the document; empty: not known
    Location root = {};                            // of its repository, for "/logo.png"; empty likewise
    struct Revision {
        QString commit;
        QString folder;                            // of the document in the repository
        bool operator==(const Revision&) const = default;
    };
    std::optional<Revision> revision = {};         // the document comes from there, and so do its pictures
    Location file(const QString& path) const;      // on the machine of the document
    bool operator==(const PictureSource&) const = default;
};

struct PictureAddress {
    enum class Kind { none, data, file, revision, web } kind = Kind::none;
    QString target;                                // the address itself, a path, a path in the repository
    bool operator==(const PictureAddress&) const = default;
};
PictureAddress pictureAddress(const QString& written, const PictureSource&);

// The bytes of a "data:" address; nothing when it is none.
std::optional<QByteArray> dataOf(const QString& address);

constexpr qint64 largestPicture = 25 << 20;        // bytes; larger ones are neither shown nor exported

}  // namespace qorv
