/*
 * Searches the words as a reader sees them, then leads each hit back to the source through the
 * place kept for every shown character.
 */
#include "markdown/MarkdownFind.h"

#include "markdown/MarkdownDocument.h"

namespace qorv {

QList<Range> shownOccurrences(QStringView text, const QStringMatcher& matcher) {
    const MarkdownDocument document(text);
    const qsizetype length = matcher.pattern().size();
    QList<Range> found;
    for (const Range& words : runningTexts(document, {0, int(text.size())})) {
        const PlainText shown = plainTextWithPlaces(document, text, words);
        for (qsizetype at = matcher.indexIn(shown.words); at >= 0;) {
            const Range place{shown.places[size_t(at)].from, shown.places[size_t(at + length) - 1].to};
            const bool isInLine = !text.sliced(place.from, place.length()).contains(u'\n');
            if (isInLine) found.append(place);
            // A hit that spans a line feed is dropped, and the search goes on one character later
            // to find overlapping ones.
            at = matcher.indexIn(shown.words, at + (isInLine ? length : 1));
        }
    }
    return found;
}

}  // namespace qorv
