/*
 * Turns byte positions into runs of plain and marked text, in two steps. For "abcd" at offset 10,
 * the positions 11 and 12 mark "b" and "c", which gives the runs "a", "bc" and "d".
 */
#include "ui/controls/HighlightMatches.h"

#include "platform/text/text.h"
#include "themes/ChromeColors.h"

#include <set>

namespace qorv {

using namespace view;

StyledText highlightMatches(const QString& text, const QList<int>& positions, int offset, const QColor& color, double size) {
    Utf8Map bytes(text);
    // Sorted and without duplicates, which the loop over it needs: `done` only moves forward.
    std::set<qsizetype> marked;                    // where characters begin
    for (int position : positions) {
        auto at = position < offset ? std::nullopt : bytes.position(position - offset);
        // A position inside a character or at the end of the text marks nothing.
        if (at && *at < text.size() && characterStart(text, *at) == *at) marked.insert(*at);
    }

    StyledText runs;
    qsizetype done = 0;
    auto plainUntil = [&](qsizetype end) {
        if (end > done) runs.push_back({.text = text.mid(done, end - done), .color = color});
    };
    for (auto begin : marked) {
        const bool continues = begin == done && !runs.empty();       // neighbours are one run: each costs typesetting
        plainUntil(begin);
        done = characterEnd(text, begin);
        const QString character = text.mid(begin, done - begin);
        if (continues) runs.back().text += character;
        else runs.push_back({.text = character, .color = chrome().accent, .weight = Bold, .size = pt(size)});
    }
    plainUntil(text.size());
    return runs;
}

}  // namespace qorv
