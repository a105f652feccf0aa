// Text search in the files of a repository.

#pragma once

#include "platform/files/location.h"
#include "platform/text/linenumber.h"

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
    int column = 0;                                // of the first match, in UTF-8 bytes of `text`, from 1
    QString text = {};                             // the line, cut to 400 bytes around the match
    int cut = 0;                                   // characters that stand before `text` in the line
    bool operator==(const GrepHit&) const = default;
};

namespace Git {

// Hands on hits while Git still searches, at most `limit`. `onHits` runs on the calling thread. Throws `Failure` when Git
// refuses the pattern or gives up, perhaps after some hits; no match is no failure.
void grep(const QString& pattern, const GrepOptions& options, const Location& repo, int limit,
          const std::function<void(const QList<GrepHit>&)>& onHits);

}  // namespace Git
}  // namespace qorv
