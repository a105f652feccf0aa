// Typeset lines of the canvas: how they look, where they break and where their columns stand.

#include "canvas/CodeCanvasView.h"

#include "platform/text/language.h"
#include "platform/text/text.h"

#include <climits>

namespace qorv {

namespace {

// Shared by painting and measuring. If glyphPositions used other settings than typesetLine, lines
// would break at places that do not fit what is drawn.
constexpr Shaping codeShaping{.tabs = 4, .ligatures = false};

// A line outside the text gives an empty string that lives on, so a reference can be returned in
// every case. Otherwise it points into the document and must not outlive it.
const QString& textOf(const DiffDocument& document, Side side, int line) {
    static const QString none;
    const QStringList& lines = (side == Side::left ? document.left : document.right)->lines;
    return line >= 0 && line < lines.size() ? lines[line] : none;
}

}  // namespace

TextLine CodeCanvasView::typesetLine(Side side, int line, const std::optional<Range>& part) const {
    if (!document) return {};
    const TextBuffer& buffer = side == Side::left ? *document->left : *document->right;
    const QString text = WrapLayout::shownText(textOf(*document, side, line));
    // The end is limited to the text, so a part may reach to INT_MAX, as subrowOf passes it for a
    // last row.
    const Range columns{part ? part->from : 0, part ? std::min(part->to, int(text.size())) : int(text.size())};
    std::vector<Span> colours;
    // Cuts a colour to the part and counts from its start: for a part from 10 to 20, a span from 8
    // to 14 becomes 4 characters at 0.
    const auto colour = [&](int from, int to, const QColor& color) {
        from = std::max(from, columns.from);
        to = std::min(to, columns.to);
        if (from < to) colours.push_back({.at = from - columns.from, .length = to - from, .colour = color});
    };
    // There may be fewer span lists than lines; a line without one stays uncoloured.
    if (line >= 0 && line < buffer.spans.size()) {
        colours.reserve(buffer.spans[line].size());
        for (const SyntaxSpan& span : buffer.spans[line]) {
            if (span.kind != TokenKind::plain) colour(span.start, span.start + span.length, theme.syntax[int(span.kind)]);
        }
    }
    // The ground of the current search result is bright in every theme, light ink would vanish on it.
    if (const auto found = matches.value(currentMatch, {.line = -1}); theme.isDark && found.side == side && found.line == line) {
        colour(found.range.from, found.range.to, theme.background);
    }
    return {QStringView(text).sliced(columns.from, columns.length()), codeFont.font, std::move(colours), codeShaping};
}

TextLine CodeCanvasView::foldLabel(int count) const {
    const QString number = QString::number(count);
    return {u"⋯  "_qs + say(number + u" unchanged lines"_qs, number + u" 行未变更"_qs), codeFont.font, {}, codeShaping};
}

// Has one place for each index and one for the end. An index inside a character holds the negative
// end of that character, which sets it apart from a real start. For "a", a pair of two code units
// and "b", with widths of 8, 16 and 8, the list is 0, 8, -24, 24, 32.
QList<float> CodeCanvasView::glyphPositions(const QString& text, int length) const {
    if (const auto places = summedPlaces(text, codeFont.font, codeShaping)) return {places->begin(), places->end()};
    const TextLine line(text, codeFont.font, {}, codeShaping);
    QList<float> positions(length + 1);
    double end = 0;
    for (const TextRange& character : characters(text)) {
        positions[character.at] = float(end);
        // Where directions mix, x can go back to the left, but these places have to grow. So the
        // widths are added up instead.
        if (line.runsBothWays()) {                 // only the room that it takes counts
            for (const Stretch& stretch : line.stretches(character)) end += stretch.to - stretch.from;
        } else {
            end = line.x(character.end());
        }
        for (qsizetype inside = character.at + 1; inside < character.end(); inside++) positions[inside] = -float(end);
    }
    positions[length] = float(end);
    return positions;
}

std::optional<QList<int>> CodeCanvasView::wrapBreaks(Side side, int line, double width) {
    return wrapStore.wrapLine(textOf(*document, side, line), width, codeFont.charWidth,
                              [this](const QString& text) { return glyphPositions(text, int(text.size())); });
}

double CodeCanvasView::hangingIndent(Side side, int line) const {
    return WrapLayout::hangingIndent(textOf(*document, side, line), codeFont.charWidth, wrapWidth(side));
}

// ---------------------------------------------------------------------------------------------------- Columns and places

CodeCanvasView::Subrow CodeCanvasView::subrowOf(Side side, int line, int index, const TextLine& typeset) {
    // A Subrow is one screen row of a line: its columns, its indent, and the shift that leads from
    // x in the typeset text to x on screen. Without a layout the one row holds the whole line.
    const auto* layout = currentWrapLayout();
    Subrow row{.text = typeset, .to = int(WrapLayout::shownLength(textOf(*document, side, line)))};
    if (!layout) return row;
    const auto [from, to] = layout->columnsOfSubrow(index, line, side);
    row.isLast = to == INT_MAX;
    row.to = std::min(to, row.to);
    row.from = std::min(from, row.to);             // the last row of a cut line may hold only its "…"
    if (from > 0) {
        row.indent = hangingIndent(side, line);
        // If the row begins at 800 in the whole line and the indent is 32, the shift is 768 and
        // its first character lands at 32.
        row.shift = typeset.x(from) - row.indent;
    }
    // With mixed directions, the characters of a row need not lie side by side in the whole line.
    // Such a row is typeset alone, so its columns count from `start` and its x from 0, and the
    // shift has to hold the indent alone.
    if (typeset.runsBothWays() && (from > 0 || !row.isLast)) {
        row.text = typesetLine(side, line, Range{from, to});
        row.start = from;
        row.shift = -row.indent;
    }
    return row;
}

int CodeCanvasView::subrowCount(Side side, int line) {
    const auto* layout = currentWrapLayout();
    return layout ? layout->subrowCount(line, side) : 1;
}

QPointF CodeCanvasView::caretPoint(Side side, int line, int column) {
    const TextLine typeset = typesetLine(side, line);
    const auto* layout = currentWrapLayout();
    const int index = layout ? layout->subrowOfColumn(column, line, side) : 0;
    const Subrow row = subrowOf(side, line, index, typeset);
    // The column is held to the end of the row and x to its indent, so the caret does not leave
    // the row on either side. y counts from the top of the line.
    return {std::max(row.indent, row.x(std::min(column, row.to))), index * codeFont.lineHeight};
}

int CodeCanvasView::columnAtX(Side side, int line, int subrow, double x) {
    const TextLine typeset = typesetLine(side, line);
    const Subrow row = subrowOf(side, line, std::clamp(subrow, 0, subrowCount(side, line) - 1), typeset);
    // The reverse of caretPoint: the shift leads back into the typeset text, and `start` turns its
    // index into a column of the line.
    const int column = std::clamp(row.start + int(row.text.index(x + row.shift)), row.from, row.to);
    // On a row from 0 to 80 that is not the last, a click far to the right gives the start of the
    // character before 80. On the last row 80 itself is allowed.
    if (column < row.to || row.isLast) return column;
    // The place behind the last character is the start of the next screen row.
    return std::max(row.from, int(characterStart(textOf(*document, side, line), row.to - 1)));
}

// A range is cut at each screen row: from 70 to 90 with a break at 80 gives one rectangle on each
// of two rows. Mixed directions can split it further, into several stretches on one row. Empty
// ranges give nothing.
QList<QRectF> CodeCanvasView::rangeRects(Side side, int line, const QList<Range>& ranges) {
    QList<QRectF> rects;
    const TextLine typeset = typesetLine(side, line);
    for (int index = 0, count = subrowCount(side, line); index < count; index++) {
        const Subrow row = subrowOf(side, line, index, typeset);
        for (const Range& range : ranges) {
            const int from = std::max(range.from, row.from), to = std::min(range.to, row.to);
            if (from >= to) continue;
            for (const Stretch& part : row.text.stretches({from - row.start, to - from})) {
                if (part.isEmpty()) continue;
                rects.append({part.from - row.shift, index * codeFont.lineHeight, part.to - part.from, codeFont.lineHeight});
            }
        }
    }
    return rects;
}

// ---------------------------------------------------------------------------------------------------- Moving by rows

std::optional<LinePosition> CodeCanvasView::positionByRows(int line, int column, int rows, double x) {
    // Walks one screen row at a time and applies x at the very end, so short rows on the way do
    // not pull the caret to the left. Going beyond the text leads to its start or end.
    const int count = isText() ? document->right->lineCount() : 0;
    if (count == 0) return {};
    const auto* layout = currentWrapLayout();
    line = std::clamp(line, 0, count - 1);
    int subrow = layout ? layout->subrowOfColumn(column, line, Side::right) : 0;
    for (int left = std::abs(rows), way = rows < 0 ? -1 : 1; left > 0; left--) {
        subrow += way;
        if (subrow >= 0 && subrow < subrowCount(Side::right, line)) continue;
        const int next = stepLine(line, way);
        if (next < 0) return LinePosition{0, 0};
        if (next >= count) return LinePosition{count - 1, int(document->right->lines.last().size())};
        if (next == line) return LinePosition{line, column};           // nothing but a fold lies there
        line = next;
        // Going down enters a line at its first screen row, going up at its last.
        subrow = way > 0 ? 0 : subrowCount(Side::right, line) - 1;
    }
    return LinePosition{line, columnAtX(Side::right, line, subrow, x)};
}

// The result may lie outside the text, and callers have to check it. A fold is crossed as a single
// step.
int CodeCanvasView::stepLine(int line, int by) {
    const auto* layout = currentWrapLayout();
    if (!layout || layout->folds.isEmpty()) return line + by;
    const int count = document->right->lineCount(), way = by < 0 ? -1 : 1;
    for (int left = std::abs(by); left > 0; left--) {
        int next = line + way;
        if (next < 0 || next >= count) return next + way * (left - 1);
        if (const auto fold = layout->foldContainingLine(next)) {
            const Range hidden = layout->folds[*fold].lines;
            // `to` is the first line after the fold: with 10 to 20 hidden, going down from 9 leads
            // to 20 and going up from 20 leads to 9.
            next = way > 0 ? hidden.to : hidden.from - 1;
            if (next < 0 || next >= count) return line;        // nothing but the fold lies there
        }
        line = next;
    }
    return line;
}

}  // namespace qorv
