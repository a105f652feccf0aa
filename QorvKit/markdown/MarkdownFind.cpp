#include "markdown/MarkdownFind.h"

#include "markdown/MarkdownDocument.h"

namespace qorv {

QList<Range> shownOccurrences(QStringView text, const QStringMatcher& matcher) {
    const MarkdownDocument document(text);
    const qsizetype length = matcher.pattern().size();
    QList<Range> found;
    for (const Range& words : runningTexts(document, {0, int(text.size())})) {
        const PlainText shown = plainTextWithPlaces(document, text, words);
        for (qsizetype at = matcher.indexIn(shown.words); at >= 0; at = matcher.indexIn(shown.words, at + length))
            found.append({shown.places[size_t(at)].from, shown.places[size_t(at + length) - 1].to});
    }
    return found;
}

}  // namespace qorv
