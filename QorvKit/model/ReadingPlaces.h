// Where somebody was in each file that he has read, in whatever window: he comes back to the same lines.

#pragma once

#include "editing/EditorSession.h"

#include <optional>
#include <utility>

namespace qorv {

struct ReadingPlace {
    std::pair<int, double> top;                    // the line at the upper edge, and which part of it has gone
    std::optional<EditorSession::Selection> selection;
    QList<Hunk> changes = {};                      // that the text had
    std::optional<int> reached = {};               // of them, by stepping through
    bool hasLookedElsewhere = false;               // since it was reached
};

void keepReadingPlace(const Location& root, const QString& path, const ReadingPlace& place);       // only the last files are kept
std::optional<ReadingPlace> readingPlace(const Location& root, const QString& path);

}  // namespace qorv
