// Texts that tell what is selected in them: in "one ‹two‸" that is "two", and the caret stands behind it.

#pragma once

#include "diff/TextPosition.h"

#include <QStringList>

#include <algorithm>

namespace qorv::test {

constexpr QChar anchorMark = u'‹', headMark = u'‸';

struct MarkedText {
    explicit MarkedText(const QString& marked) : lines(marked.split(u'\n')) {
        // Removes the first such mark from the lines and tells where it stood, or gives
        // `otherwise` when there is none.
        const auto take = [this](QChar mark, const LinePosition& otherwise) {
            const auto line = std::ranges::find_if(lines, [mark](const QString& text) { return text.contains(mark); });
            if (line == lines.end()) return otherwise;
            const int column = int(line->indexOf(mark));
            line->remove(column, 1);
            return LinePosition{int(line - lines.begin()), column};
        };
        head = take(headMark, {});
        // Without an anchor mark nothing is selected: the anchor falls on the head.
        anchor = take(anchorMark, head);
        // The head was measured with the anchor mark still before it: in "one ‹two‸" it is found
        // at 8, the anchor at 4, so the head becomes 7.
        if (anchor.line == head.line && anchor.column < head.column) head.column--;
    }

    QStringList lines;
    LinePosition anchor, head;
};

inline QString marked(QStringList lines, const TextPosition& anchor, const TextPosition& head) {
    // The head mark goes in first and pushes an anchor behind it along: with head 4 and anchor 7
    // the anchor mark goes in at 8.
    const bool isBehind = anchor.row == head.row && anchor.column > head.column;
    lines[head.row].insert(head.column, headMark);
    if (anchor != head) lines[anchor.row].insert(anchor.column + isBehind, anchorMark);
    return lines.join(u'\n');
}

}  // namespace qorv::test
