// The lines that differ between two versions of a file, as Git sees them. The user's Git settings play no part.

#pragma once

#include "diff/Hunk.h"
#include "platform/files/location.h"
#include "platform/processes/process.h"
#include "platform/tasks/parallel.h"

#include <QByteArray>
#include <QList>

#include <optional>

namespace qorv::Git {

// Hunks without word highlights; none when Git could not compare. A side that does not exist gives no hunks, nor do equal ones.
// Endings count: CR LF differs from LF.
std::optional<QList<Hunk>> diff(const std::optional<QByteArray>& left, const std::optional<QByteArray>& right, bool ignoreWhitespace,
                                const Environment& environment = {});

// The same of two versions that Git reads itself, so that it can begin while they are still being fetched and made ready to be shown.
class EarlyDiff {
   public:
    // `versions` stands for them on the command line of `git diff`: "HEAD~:file", "HEAD:file", "--" or, against the working tree,
    // "HEAD:file", "--", "file". `size` is as much as is known of the larger one. Git is stopped when this goes.
    EarlyDiff(const QStringList& versions, qint64 size, bool ignoreWhitespace, const Location& repo);

    // Waits for Git; once only. None: it did not compare exactly these, or found no text.
    std::optional<QList<Hunk>> between(const QByteArray& left, const QByteArray& right);

   private:
    struct Found {
        QString left, right;                       // object names
        QString algorithm;
        QList<Hunk> hunks;
    };
    static std::optional<Found> read(const QByteArray& output, const QString& algorithm);
    static std::optional<Found> find(const QStringList& versions, qint64 size, bool ignoreWhitespace, const Location& repo);

    Alongside<std::optional<Found>> found;
};

// How Git finds them, by the size of a file in bytes: the best way takes too long in files of very many lines. Everybody who shows
// or counts lines asks here, or a list would tell other numbers than the comparison itself.
QString diffAlgorithm(qint64 size);

// What to tell of two versions without hunks.
QString identityNote(bool sameBytes, bool ignoreWhitespace);

// The hunks of a unified difference without context; none when it says that the files are binary.
std::optional<QList<Hunk>> parseHunks(QByteArrayView output);

// What the user's attributes have Git do with a file before it stores it, besides line endings.
struct Conversions {
    bool recodes = false;                          // its text, from another encoding
    bool filters = false;                          // through a program: Git may keep ciphertext, or only a pointer to the contents
    bool expands = false;                          // "$Id$"
    bool operator==(const Conversions&) const = default;
};
Conversions conversionsOf(const QString& path, const Location& repo);
// The same for whoever asks more in one exchange with a host.
QStringList questionForConversions(const QString& path);
Conversions conversionsIn(QByteArrayView answer);

// Whether Git stores LF for the CR LF of this file, so that a stored version differs from the working tree's in every line.
bool convertsLineEndings(const QString& path, const Location& repo);

// The stored version of a file with the line endings of the one on disk, where Git is what makes the difference.
QByteArray withEndingsOnDisk(const QByteArray& stored, const QByteArray& onDisk, const QString& path, const Location& repo);

}  // namespace qorv::Git
