// One text in two versions: which lines another program has changed, and where a place of the first version lies in the second.
// Formatters change how a line is written, not what it says: blanks, quotes, brackets, commas and semicolons weigh nothing beside
// its words.

#pragma once

#include "diff/Hunk.h"

#include <QStringList>

#include <optional>

namespace qorv {

class TextVersions {
   public:
    TextVersions(const QStringList& before, const QStringList& after);         // both must live longer

    // The changes in order. A line that says the same in another form is a change by itself. None: the versions have too little
    // in common.
    const std::optional<QList<Hunk>>& changes() const { return found; }
    bool saysTheSame(const Hunk&) const;

    // Where a place of the first version lies in the second: behind the same character. If that is gone, behind what has replaced
    // it.
    LinePosition follow(LinePosition place) const;

   private:
    QList<Hunk> apart(const struct CommonElements&, const Hunk& within) const;
    LinePosition followInside(const Hunk&, LinePosition place) const;

    const QStringList &before, &after;
    std::optional<QList<Hunk>> found;
};

}  // namespace qorv
