// One conflict that Git has written into a file, between marker lines.

#pragma once

#include <QList>
#include <QStringList>

#include <optional>

namespace qorv {

enum class ConflictChoice { ours, theirs, both };

// What tells a marker from a line of the texts, such as a heading underlined with seven "=".
struct ConflictTexts {
    int markerLength = 7;                          // as an attribute may set it
    QStringList ours = {}, theirs = {};            // the versions in conflict
};

struct ConflictBlock {
    int start = 0;                                 // the lines of the markers: <<<<<<<
    std::optional<int> base = {};                  // |||||||, only where the common ancestor is shown
    int middle = 0;                                // =======
    int end = 0;                                   // >>>>>>>
    bool operator==(const ConflictBlock&) const = default;

    static QList<ConflictBlock> parse(const QStringList& lines, const ConflictTexts& = {});     // unfinished ones are left out
    // Whose lines they are, as Git has noted it: "Stashed changes", a branch, a commit with its subject. May be empty.
    QString nameOf(ConflictChoice, const QStringList& lines) const;
    QStringList linesFor(ConflictChoice, const QStringList& lines) const;  // what takes the place of the whole block
};

}  // namespace qorv
