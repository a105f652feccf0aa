// Finds files and names by a few typed letters. A match inside the file name beats one spread over folders; word starts,
// capitals, runs of letters and early matches count more.

#pragma once

#include <QList>
#include <QString>
#include <QStringList>

namespace qorv::Fuzzy {

struct Ranked {
    QString path;
    qint64 score = 0;                              // larger is better
    QList<int> positions = {};                     // of the matched bytes in the path's UTF-8 form, ascending
    bool operator==(const Ranked&) const = default;
};

// The best first, at most `limit`. A query without a letter finds nothing.
QList<Ranked> rank(const QString& query, const QStringList& candidates, int limit);
// For long lists on workers: gives up with an empty answer when the worker is to stop.
QList<Ranked> rankCancellable(const QString& query, const QStringList& candidates, int limit);

}  // namespace qorv::Fuzzy
