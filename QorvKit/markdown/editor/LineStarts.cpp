/*
 * Works out where the visible text of a line begins, and from that what a further line must begin
 * with and how far a selection reaches. Two measures carry the rest: firstShown stops behind
 * indentation, quote and list marks, firstLetter also goes behind a heading's mark and into the
 * first cell of a table row. isAtStart compares a place with both, and wholeLines asks it at each
 * end of a selection. Nothing here keeps state; document and text have to belong together, because
 * offsets of the one index the other.
 */
#include "markdown/editor/LineStarts.h"

#include "diff/Indentation.h"
#include "markdown/FenceLanguage.h"
#include "markdown/MarkdownMarkers.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;
using Prefix = MarkdownDocument::Prefix;

// As wide as the marks, tabs included.
QString blanksFor(QStringView marks) {
    QString blanks = marks.toString();
    // Tabs stay, since their width depends on the column they stand in: "-\t" becomes a blank and
    // a tab, which ends at the same tab stop.
    std::ranges::replace_if(blanks, [](QChar c) { return c != u'\t'; }, u' ');
    return blanks;
}

}  // namespace

int firstShown(const MarkdownDocument& document, QStringView text, int index) {
    const auto& line = document.lines[size_t(index)];
    if (line.kind == Kind::html) return document.prefixEnd(index);             // its source is read by its indentation
    // The minimum keeps the result inside the line even where contentStart lies behind its end.
    if (line.kind != Kind::heading && line.kind != Kind::footnote) return std::min(line.contentStart, line.range.to);
    // The content of these two begins behind their own mark, so only the blanks after the prefixes
    // are skipped: in "## Title" the result is the place of the first "#", not of the "T".
    return markers::afterBlanks(text.utf16(), document.prefixEnd(index), std::min(line.contentStart, line.range.to));
}

int firstLetter(const MarkdownDocument& document, QStringView text, int index) {
    const auto& line = document.lines[size_t(index)];
    if (line.kind == Kind::heading || line.kind == Kind::html) return std::min(line.contentStart, line.range.to);
    const bool isRow = line.kind == Kind::tableHeader || line.kind == Kind::tableRow;
    // A delimiter row is no such row and gets no cells here, so it falls back to firstShown, as
    // does a row in which no cell was found.
    const auto cells = isRow ? document.cells(document.tables[size_t(line.index)], line.row) : std::span<const Range>();
    return cells.empty() ? firstShown(document, text, index) : cells.front().from;
}

bool isAtStart(const MarkdownDocument& document, QStringView text, int place) {
    const int line = document.lineIndex(place), letter = firstLetter(document, text, line);
    // In "## Title" the places 0 and 3 count as the start, 1 and 2 don't, as they are within the
    // visible mark. In a table row everything before the first cell counts, the leading pipe
    // included.
    return place <= firstShown(document, text, line) || place == letter || (place < letter && tableOfLine(document, line));
}

QString furtherLine(const MarkdownDocument& document, QStringView text, int line) {
    return furtherLine(document, text, line, document.prefixEnd(line));
}

// Goes through the prefixes from the left and stops at the first that ends behind `upTo`. Quote
// marks are copied, since each line needs them again; list marks become blanks, since a copy would
// begin a new item. "> 1. a" gives "> " and three blanks.
QString furtherLine(const MarkdownDocument& document, QStringView text, int line, int upTo) {
    QString start;
    int at = document.lines[size_t(line)].range.from;
    for (const Prefix& prefix : document.prefixes(line)) {
        if (prefix.range.to > upTo) break;
        at = prefix.range.to;
        const QStringView marks = text.sliced(prefix.range.from, prefix.range.length());
        if (prefix.kind != Prefix::Kind::item) {
            start += marks;
            continue;
        }
        // A task's box is left out of the width, because further lines align with the text behind
        // the list mark: "- [ ] a" gives two blanks, not six.
        const QString blanks = blanksFor(prefix.box < 0 ? marks : marks.first(prefix.box - prefix.range.from));
        start += blanks.leftJustified(prefix.marker.to - prefix.range.from + 1, u' ');         // an empty item may lack its blank
    }
    // What follows the last prefix taken is copied as it is, such as the indentation of a fence.
    // The maximum covers an `upTo` that lies before the line.
    start += text.sliced(at, std::max(0, upTo - at));
    return start;
}

QString codeStart(const MarkdownDocument& document, QStringView text, int line) {
    // The index of a line counts in the code blocks only when the line belongs to one, so callers
    // must make sure of that. The first line of the block is the model, as a later one may be
    // indented differently.
    const int first = document.codeBlocks[size_t(document.lines[size_t(line)].index)].lines.from;
    return furtherLine(document, text, first, firstShown(document, text, first));
}

QString codeIndent(const MarkdownDocument& document, QStringView text, int line) {
    const auto& block = document.codeBlocks[size_t(document.lines[size_t(line)].index)];
    QStringList code;
    for (int index = block.lines.from; index < block.lines.to; ++index) {
        const auto& each = document.lines[size_t(index)];
        const int start = std::min(each.contentStart, each.range.to);
        // Fences and blank lines are left out, since they say nothing about how the code is
        // indented.
        if (each.kind == Kind::code && !trimBlanks(text.sliced(start, each.range.to - start)).isEmpty())
            code.append(text.sliced(start, each.range.to - start).toString());
    }
    return indentUnit(code, fenceLanguage(block.language(text)));
}

// Only blanks go, a tab at the end stays.
QString withoutEndBlanks(QString line) {
    while (line.endsWith(u' ')) line.chop(1);
    return line;
}

SelectionEnds wholeLines(const MarkdownDocument& document, QStringView text, SelectionEnds ends) {
    const auto lineOf = [&](int place) { return document.lineIndex(place); };
    const auto rangeOf = [&](int place) { return document.lines[size_t(lineOf(place))].range; };
    auto& [from, to] = ends;
    const bool isBackward = to < from;
    if (isBackward) std::swap(from, to);
    if (lineOf(from) == lineOf(to)) {
        // Within one line the marks are never selected: an end that lies in them moves behind
        // them.
        for (int* end : {&from, &to}) *end = std::max(*end, firstShown(document, text, lineOf(*end)));
    } else {
        // Parts of a table's rows would break it.
        if (tableOfLine(document, lineOf(from))) from = rangeOf(from).from;
        // An end at the start of a row takes nothing of that row, so it isn't stretched over it.
        if (tableOfLine(document, lineOf(to)) && !isAtStart(document, text, to)) to = rangeOf(to).to;
        // Has to come after the table's ends were moved, because those count as starts and ends of
        // lines now. In "- a\n- b" a selection from 2 to 5 is whole and becomes 0 to 4; one from 3
        // to 5 isn't, and becomes 3 to 6.
        const bool isWhole = isAtStart(document, text, from) && (isAtStart(document, text, to) || to == rangeOf(to).to);
        for (int* end : {&from, &to}) {
            const bool takesMarks = isWhole || tableOfLine(document, lineOf(*end));
            if (isAtStart(document, text, *end))
                *end = takesMarks ? rangeOf(*end).from : firstLetter(document, text, lineOf(*end));
        }
    }
    if (isBackward) std::swap(from, to);
    return ends;
}

Range typedOver(const MarkdownDocument& document, QStringView text, const Range& selection) {
    const int first = document.lineIndex(selection.from), last = document.lineIndex(selection.to);
    const bool isWhole = first != last && selection.from == document.lines[size_t(first)].range.from;
    if (!isWhole || selection == Range{0, int(text.size())}) return selection;
    // A selection that ends in front of a line leaves the break before it, or that line would be
    // joined to the typed words. In "- a\n- b\n- c" the range 0 to 8 becomes 2 to 7, so typing "x"
    // gives "- x\n- c".
    const bool endsAtStart = selection.to == document.lines[size_t(last)].range.from;
    return {firstLetter(document, text, first), endsAtStart ? document.lines[size_t(last) - 1].range.to : selection.to};
}

}  // namespace qorv
