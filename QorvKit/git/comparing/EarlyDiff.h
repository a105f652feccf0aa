// The lines that differ between two versions that Git reads itself, so that it can begin while they are
// still being fetched and made ready to be shown.

#pragma once

#include "diff/Hunk.h"
#include "platform/files/location.h"
#include "platform/tasks/parallel.h"

#include <QByteArray>
#include <QList>
#include <QStringList>

#include <optional>

namespace qorv::Git {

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

}  // namespace qorv::Git
