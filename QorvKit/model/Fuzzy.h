// Finds what is meant by a few typed letters: they must stand in a text in that order, best in the file's name, at the beginnings
// of words or side by side. Upper and lower case are the same, and blanks in the query count for nothing.

#pragma once

#include <QList>
#include <QString>
#include <QStringList>

#include <string>
#include <vector>

namespace qorv::Fuzzy {

struct Ranked {
    QString path;
    qint64 score = 0;
    QList<int> positions = {};                     // of what was typed, as offsets into the path's UTF-8 form (see Utf8Map)
    qsizetype index = 0;                           // among the candidates
    bool operator==(const Ranked&) const = default;
};

// Texts prepared for many searches, since that takes longer than a search: made on a worker, then shared and never changed.
class Candidates {
   public:
    explicit Candidates(QStringList texts);

    const QStringList texts;

    // The best first, at most `limit`. Ties go to the shorter text, then to the earlier one. Nothing once a stop is requested.
    QList<Ranked> rank(const QString& query, int limit) const;

   private:
    friend class Matcher;

    struct Text {
        qsizetype begin, name, end;                // where it, its last component and the next text begin
        quint64 letters;                           // that occur in it, see `lettersOf`
    };
    std::string shown, folded;                     // all texts in UTF-8: as they are, and in lower case
    std::vector<Text> places;
};

}  // namespace qorv::Fuzzy
