/*
 * Works out what a key does to a text given as plain lines, and changes nothing itself. The
 * functions return edits, the blanks for a tab or a range of rows, and leave it to the caller to
 * apply them. Edits are given in positions of the text as it was; the caret of a line break and
 * the selection of a shift hold for the text afterwards.
 */
#include "editing/TypingRules.h"

#include "editing/CaretSteps.h"
#include "platform/text/text.h"

namespace qorv::TypingRules {

namespace {

using Edit = EditorSession::Edit;

qsizetype indentLength(QStringView text) {
    return std::ranges::find_if(text, [](QChar c) { return c != u' ' && c != u'\t'; }) - text.begin();
}

bool isIndent(QStringView text) { return indentLength(text) == text.size(); }

QChar closingOf(QChar bracket) {
    switch (bracket.unicode()) {
        case u'{': return u'}';
        case u'[': return u']';
        case u'(': return u')';
        default: return {};
    }
}

// How much of the line's start goes when it is outdented.
int outdentLength(const QString& line, const QString& indentUnit) {
    if (line.startsWith(u'\t')) return 1;
    // With tabs as the unit, up to four leading spaces go as one step; a line with fewer gives up
    // just those it has.
    const auto most = std::min(line.size(), indentUnit == u"\t" ? 4 : indentUnit.size());
    return int(std::find_if(line.begin(), line.begin() + most, [](QChar c) { return c != u' '; }) - line.begin());
}

}  // namespace

Edit insertion(const QStringList& lines, TextPosition from, TextPosition to, const QString& text, const QString& indentUnit) {
    const QStringView line = lines[from.row], before = line.first(from.column);
    // The whole line must be blank, also behind the caret. With a unit of four spaces and the
    // caret at column 8, the edit replaces columns 4 to 8 with the brace.
    const bool stepsBack = text == u"}" && from == to && before.endsWith(indentUnit) && isIndent(line);
    if (stepsBack) from.column -= int(indentUnit.size());
    return {from, to, text};
}

Typed lineBreak(const QStringList& lines, TextPosition from, TextPosition to, const QString& indentUnit) {
    const QStringView before = QStringView(lines[from.row]).first(from.column);
    const QStringView after = QStringView(lines[to.row]).sliced(to.column);
    const QString indent = before.first(indentLength(before)).toString(), deeper = indent + indentUnit;
    const QStringView code = trimBlanks(before);
    if (code.isEmpty()) return {{{from.row, 0}, to, u'\n' + indent}};          // no blanks stay behind on the old line

    const QChar closing = closingOf(code.back());
    if (closing.isNull()) return {{from, to, u'\n' + indent}};
    const auto skipped = indentLength(after);
    if (skipped == after.size() || after[skipped] != closing) return {{from, to, u'\n' + deeper}};
    // The blanks before the closing bracket are replaced too, so it lands right at the old
    // indentation. With an indent and a unit of four spaces each, the caret goes to column 8 of
    // the middle line.
    to.column += int(skipped);
    return {{from, to, u'\n' + deeper + u'\n' + indent}, TextPosition{from.row + 1, int(deeper.size())}};
}

QString tab(const QString& line, int column, const QString& indentUnit) {
    if (indentUnit == u"\t") return indentUnit;
    const int width = int(indentUnit.size());
    // Fills up to the next stop: for a width of 4, display column 6 gives two spaces and column 8
    // gives four.
    return QString(width - EditableText::displayColumn(line, column) % width, u' ');
}

Range linesOf(TextPosition from, TextPosition to) {
    return {from.row, to.row + (to.row > from.row && to.column == 0 ? 0 : 1)};
}

Shifted shift(const QStringList& lines, const EditorSession::Selection& selection, const QString& indentUnit, bool outdent) {
    const auto [from, to] = std::minmax(selection.anchor, selection.head);
    const Range rows = linesOf(from, to);
    Shifted result{.selection = selection};
    for (int row = rows.to - 1; row >= rows.from; --row) {
        const int removed = outdent ? outdentLength(lines[row], indentUnit) : 0;
        // Among several rows the empty ones get no indentation, while a single empty line does.
        const bool isLeft = outdent ? removed == 0 : lines[row].isEmpty() && rows.length() > 1;
        if (isLeft) continue;
        result.edits.append({{row, 0}, {row, removed}, outdent ? QString() : indentUnit});
        for (TextPosition* end : {&result.selection.anchor, &result.selection.head}) {
            const bool startsLine = end->column == 0 && from != to;            // whole lines stay selected whole
            if (end->row != row || (startsLine && !outdent)) continue;
            // An end inside the removed blanks stops at column 0.
            end->column = std::max(0, end->column + (outdent ? -removed : int(indentUnit.size())));
        }
    }
    return result;
}

Edit withoutLines(const QStringList& lines, const Range& rows) {
    if (rows.to < lines.size()) return {{rows.from, 0}, {rows.to, 0}, {}};
    // With no line below, the break before the rows has to go instead, or an empty last line would
    // stay.
    const TextPosition start = rows.from > 0 ? CaretSteps::lineEnd(lines, {rows.from - 1, 0}) : TextPosition();
    return {start, CaretSteps::endOfText(lines), {}};
}

}  // namespace qorv::TypingRules
