/*
 * Finds the conflicts that Git has marked in the lines of a file, and gives the lines that are
 * left of one once a side is chosen. A block holds line numbers and no text, so linesFor needs the
 * same list that parse has read.
 */
#include "git/ConflictBlock.h"

namespace qorv {

namespace {

constexpr int markerLength = 7;

// The character of the marker that a line is, else none.
char16_t markerOf(const QString& line) {
    if (line.size() < markerLength) return 0;
    const QChar sign = line[0];
    if (sign != u'<' && sign != u'|' && sign != u'=' && sign != u'>') return 0;
    for (int i = 1; i < markerLength; i++) {
        if (line[i] != sign) return 0;
    }
    // An eighth sign makes it ordinary text: "========" is no marker. The "\r" is there for files
    // with CRLF.
    const bool ends = line.size() == markerLength || line[markerLength] == u' ' || line[markerLength] == u'\r';
    return ends ? sign.unicode() : 0;
}

}  // namespace

QList<ConflictBlock> ConflictBlock::parse(const QStringList& lines) {
    QList<ConflictBlock> blocks;
    std::optional<ConflictBlock> open;
    bool isDivided = false;
    for (int line = 0; line < lines.size(); line++) {
        const char16_t marker = markerOf(lines[line]);
        if (marker == u'<') {
            // A block that was still open is dropped here, so only those with a divider and an end
            // are returned.
            open = ConflictBlock{.start = line};
            isDivided = false;
        } else if (!open || !marker) {
            continue;
        } else if (isDivided && marker == u'>') {
            open->end = line;
            blocks.append(*open);
            open.reset();
        } else if (!isDivided && marker == u'=') {
            open->middle = line;
            isDivided = true;
        } else if (!isDivided && marker == u'|' && !open->base) {
            open->base = line;
        }
    }
    return blocks;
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
