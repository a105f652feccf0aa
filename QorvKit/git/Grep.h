// Text search in the files of a repository.

#pragma once

#include "platform/files/location.h"
#include "platform/text/linenumber.h"
#include "platform/text/pattern.h"

#include <QList>
#include <QString>

#include <functional>

namespace qorv {

struct GrepOptions {
    bool caseSensitive = false;
    bool wholeWord = false;
    bool regex = false;                            // a regular expression, as `Pattern` takes it, instead of plain text
    QString fileMask = {};                         // "*.md, src/ json"; empty: all files
    bool operator==(const GrepOptions&) const = default;
};

struct GrepHit {
    QString path;
    LineNumber line = {};
    int column = 0;                                // where the first match begins in the line, as an editor shows it
    QString text = {};                             // the line, cut to 400 characters around the match
    int cut = 0;                                   // characters that stand before `text` in the line
    bool operator==(const GrepHit&) const = default;
};

namespace Git {

Pattern patternOf(const QString& text, const GrepOptions&);        // finds the same in a line; throws PatternError

// Hands on hits while Git still searches, at most `limit`. `onHits` runs on the calling thread. Throws `Failure` when Git
// refuses the pattern or gives up, perhaps after some hits; no match is no failure.
void grep(const QString& pattern, const GrepOptions& options, const Location& repo, int limit,
          const std::function<void(const QList<GrepHit>&)>& onHits);

}  // namespace Git
}  // namespace qorv
