// Finds what is meant by a few typed letters: they must stand in a candidate in that order, best in the file's name, at the
// beginnings of words or side by side. Upper and lower case are the same, and blanks in the query count for nothing.

#pragma once

#include <QList>
#include <QString>
#include <QStringList>

namespace qorv::Fuzzy {

struct Ranked {
    QString path;
    qint64 score = 0;
    QList<int> positions = {};                     // of what was typed, as offsets into the path's UTF-8 form (see Utf8Map)
    bool operator==(const Ranked&) const = default;
};

// The best first, at most `limit`. Ties go to the shorter candidate, then to the earlier one.
QList<Ranked> rank(const QString& query, const QStringList& candidates, int limit);
// For workers: nothing once the stop has been requested.
QList<Ranked> rankCancellable(const QString& query, const QStringList& candidates, int limit);

}  // namespace qorv::Fuzzy
