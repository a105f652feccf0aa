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

    // In order. A line that was only written anew is a change of its own, whatever happened beside it.
    // None: the versions have too little in common.
    const std::optional<QList<Hunk>>& changes() const { return found; }
    bool saysTheSame(const Hunk&) const;

    // Behind the same character; in words that are gone, behind those that came for them.
    LinePosition follow(LinePosition place) const;

   private:
    QList<Hunk> apart(const struct CommonElements&, const Hunk& within) const;
    LinePosition followInside(const Hunk&, LinePosition place) const;

    const QStringList &before, &after;
    std::optional<QList<Hunk>> found;
};

}  // namespace qorv
