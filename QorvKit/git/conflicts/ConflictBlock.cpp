#include "git/conflicts/ConflictBlock.h"

#include <algorithm>

namespace qorv {

namespace {

// The character of the marker that a line is, else none.
char16_t markerOf(const QString& line, int length) {
    if (line.size() < length) return 0;
    const QChar sign = line[0];
    if (sign != u'<' && sign != u'|' && sign != u'=' && sign != u'>') return 0;
    for (int i = 1; i < length; i++) {
        if (line[i] != sign) return 0;
    }
    const bool ends = line.size() == length || line[length] == u' ' || line[length] == u'\r';
    return ends ? sign.unicode() : 0;
}

// How many lines the texts have in common when all of `part` stands in `whole`; else none.
int linesFound(const QStringList& part, const QStringList& whole) {
    for (qsizetype at = 0; !part.isEmpty() && (at = whole.indexOf(part.first(), at)) >= 0; at++)
        if (whole.mid(at, part.size()) == part) return int(part.size());
    return 0;
}

// The block, divided at this line. The common ancestor stands above it; a line below that looks like its marker belongs to a
// text.
ConflictBlock dividedAt(int divider, ConflictBlock block) {
    block.middle = divider;
    if (block.base > divider) block.base.reset();
    return block;
}

// Several lines of a conflict may look like the one that divides the sides. This takes the one around which the texts of both
// sides are found.
ConflictBlock divided(QList<int> dividers, const ConflictBlock& block, const QStringList& lines, const ConflictTexts& texts) {
    std::ranges::stable_partition(dividers, [&](int divider) { return block.base && divider > *block.base; });
    ConflictBlock best = dividedAt(dividers.takeFirst(), block);
    const auto linesOf = [&](const ConflictBlock& one) {
        return linesFound(one.linesFor(ConflictChoice::ours, lines), texts.ours) +
               linesFound(one.linesFor(ConflictChoice::theirs, lines), texts.theirs);
    };
    int most = dividers.isEmpty() ? 0 : linesOf(best);
    for (const int divider : dividers) {
        const ConflictBlock other = dividedAt(divider, block);
        const int found = linesOf(other);
        if (found <= most) continue;
        most = found;
        best = other;
    }
    return best;
}

}  // namespace

QList<ConflictBlock> ConflictBlock::parse(const QStringList& lines, const ConflictTexts& texts) {
    QList<ConflictBlock> blocks;
    std::optional<ConflictBlock> open;
    QList<int> dividers;
    for (int line = 0; line < lines.size(); line++) {
        const char16_t marker = markerOf(lines[line], texts.markerLength);
        if (marker == u'<') {
            open = ConflictBlock{.start = line};
            dividers.clear();
        } else if (!open || !marker) {
            continue;
        } else if (marker == u'=') {
            dividers.append(line);
        } else if (marker == u'>' && !dividers.isEmpty()) {
            open->end = line;
            blocks.append(divided(dividers, *open, lines, texts));
            open.reset();
        } else if (marker == u'|' && !open->base) {
            open->base = line;
        }
    }
    return blocks;
}

QString ConflictBlock::nameOf(ConflictChoice choice, const QStringList& lines) const {
    if (choice == ConflictChoice::both) return {};
    return lines.value(choice == ConflictChoice::ours ? start : end).section(u' ', 1).trimmed();
}

QStringList ConflictBlock::linesFor(ConflictChoice choice, const QStringList& lines) const {
    const QStringList ours = lines.mid(start + 1, base.value_or(middle) - start - 1);
    const QStringList theirs = lines.mid(middle + 1, end - middle - 1);
    switch (choice) {
        case ConflictChoice::ours: return ours;
        case ConflictChoice::theirs: return theirs;
        case ConflictChoice::both: break;
    }
    return ours + theirs;
}

}  // namespace qorv
