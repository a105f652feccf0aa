// Remembers where the user was in each file that was read, in any window, so that it opens at the same lines again.

#pragma once

#include "editing/EditorSession.h"

#include <optional>
#include <utility>

namespace qorv {

struct ReadingPlace {
    std::pair<int, double> top;                    // the line at the upper edge, and how much of it is above the edge
    std::optional<EditorSession::Selection> selection;
    QList<Hunk> changes = {};                      // the changes that the text had then
    std::optional<int> reached = {};               // the change that the user had stepped to
    bool hasLookedElsewhere = false;               // the user has scrolled away from that change
    std::optional<QStringList> typed = {};         // the text, if the user has typed in it
};

void keepReadingPlace(const Location& root, const QString& path, const ReadingPlace& place);       // only the last files are kept
std::optional<ReadingPlace> readingPlace(const Location& root, const QString& path);
void forgetTypedPlace(const Location& root, const QString& path);      // stepping into a file begins with its changes

}  // namespace qorv
