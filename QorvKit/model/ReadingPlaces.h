// Remembers where the user was in each file that he has read, in any window, so that he comes back to the same lines.

#pragma once

#include "editing/EditorSession.h"

#include <optional>
#include <utility>

namespace qorv {

struct ReadingPlace {
    std::pair<int, double> top;                    // the line at the upper edge, and how much of it is above the edge
    std::optional<EditorSession::Selection> selection;
    QList<Hunk> changes = {};                      // the changes that the text had then
    std::optional<int> reached = {};               // the change that he had stepped to
    bool hasLookedElsewhere = false;               // he has scrolled away from that change
    std::optional<size_t> typed = {};              // stands for the text, if he has typed in it: see `fingerprint`
};

size_t fingerprint(const QStringList& lines);

void keepReadingPlace(const Location& root, const QString& path, const ReadingPlace& place);       // only the last files are kept
std::optional<ReadingPlace> readingPlace(const Location& root, const QString& path);
void forgetTypedPlace(const Location& root, const QString& path);      // whoever steps into a file begins with its changes

}  // namespace qorv
