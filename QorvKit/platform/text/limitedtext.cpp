/*
 * Collects a long text but holds only its beginning; bytes and line feeds behind that are merely
 * counted, so that `beginning` can tell how many lines are missing.
 */
#include "platform/text/limitedtext.h"

#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

void LimitedText::append(QByteArrayView utf8) {
    // Once something was left out, `all` exceeds `kept.size()` and nothing more is taken, else
    // `kept` would have a gap. With 119,990 bytes kept, 30 more find room for 10.
    const qsizetype room = all == kept.size() ? std::min(most - kept.size(), utf8.size()) : 0;
    kept.append(utf8.first(room));
    all += utf8.size();
    lineFeedsLeftOut += std::ranges::count(utf8.sliced(room), '\n');
}

void LimitedText::append(const LimitedText& other) {
    append(QByteArrayView(other.kept));
    // The call above has counted what the other kept; only what it left out remains to be added.
    all += other.all - other.kept.size();
    lineFeedsLeftOut += other.lineFeedsLeftOut;
}

QString LimitedText::beginning(qsizetype budget) const {
    if (all <= budget) return decode(kept);
    qsizetype end = std::min(budget, kept.size());
    if (const qsizetype line = QByteArrayView(kept).first(end).lastIndexOf('\n'); line >= 0) {
        end = line + 1;
    } else {
        while (end > 0 && end < kept.size() && (uchar(kept[end]) & 0xC0) == 0x80) end--;
    }
    // The 1 is for the last line, which has no line feed to count: "a\nb\nc" with a budget of 3 is
    // cut behind "a\n", and 2 lines are missing.
    const qint64 lines = 1 + std::ranges::count(QByteArrayView(kept).sliced(end), '\n') + lineFeedsLeftOut;
    return decode(QByteArrayView(kept).first(end)) + fill("\n[… %1 more lines left out]\n", lines);
}

}  // namespace qorv
