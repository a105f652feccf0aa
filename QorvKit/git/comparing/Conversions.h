// Git may store a file in another form than the one on disk, by the user's attributes and settings.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>
#include <QStringList>

namespace qorv::Git {

// What it does with a file before it stores it, besides line endings.
struct Conversions {
    bool recodes = false;                          // its text, from another encoding
    bool filters = false;                          // by a program: Git may keep ciphertext, or only a pointer to the contents
    bool expands = false;                          // "$Id$"
    bool operator==(const Conversions&) const = default;
};
Conversions conversionsOf(const QString& path, const Location& repo);
// The same question as a part of a larger one to a host.
QStringList questionForConversions(const QString& path);
Conversions conversionsIn(QByteArrayView answer);

// Whether Git stores LF for the CR LF of this file, so that a stored version differs from the working tree's in every line.
bool convertsLineEndings(const QString& path, const Location& repo);

// Whether Git keeps such a file on the disk as `stored`, whatever it converts.
bool isStoredAs(const QByteArray& stored, const QByteArray& onDisk, const QString& path, const Location& repo);

// The stored version of a file with the line endings and the "$Id$" of the one on disk, where Git is what makes the difference.
QByteArray asOnDisk(const QByteArray& stored, const QByteArray& onDisk, const QString& path, const Location& repo);

}  // namespace qorv::Git
