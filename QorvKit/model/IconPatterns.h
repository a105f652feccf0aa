// Where icons usually stand, and the files of a folder that stand there.
//
// A pattern is a path. "{a,b}" gives alternatives, "*" any part of one name, "$name" the name of the folder that is searched.

#pragma once

#include <QHash>
#include <QList>
#include <QStringList>

#include <vector>

namespace qorv {

inline constexpr int applicationTier = 1, webTier = 5;
const QList<QStringList>& iconTiers();             // the most telling places first

QStringList expandBraces(const QString& pattern);  // in order; braces do not nest

// Reads each folder at most once, never one behind a link.
class IconPatterns {
   public:
    explicit IconPatterns(const QString& root);

    QStringList files(const QString& pattern);     // below the root, as they are spelt there; letter case does not matter

   private:
    struct Entry {
        QString name, lowerName;
        bool isFolder;
    };
    struct Part;

    const std::vector<Entry>& entries(const QString& folder);
    QStringList matches(const QString& name, const QStringList& folders, bool wantsFiles);

    QString root, rootName;
    QHash<QString, std::vector<Entry>> listings;   // by path below the root, "" or "a/b/"
};

}  // namespace qorv
