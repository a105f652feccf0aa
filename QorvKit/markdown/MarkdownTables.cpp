/*
 * Works out edits for tables in Markdown text: typing in a cell, new rows, and columns that are
 * added, removed or widened. Nothing is changed here; the functions return replacements with
 * positions in the text they were given. Rows are split anew from the text, since the document
 * gives the lines of a table but the cells with their blanks are needed. Changes to a column are
 * collected line by line and joined into one edit, so that they apply together. Tables whose
 * columns are lined up are recognised by their widths, and new or widened cells then keep to them.
 */
#include "markdown/MarkdownTables.h"

#include "markdown/MarkdownMarkers.h"

#include "platform/text/text.h"
#include "platform/text/widths.h"

namespace qorv::MarkdownTables {

namespace {

using Kind = MarkdownDocument::Kind;

// A row as it is written: its cells reach from pipe to pipe, with their blanks.
struct Row {
    markers::RowPipes pipes;
    std::vector<Range> cells;
    int start() const { return pipes.row.from; }
    int end() const { return pipes.row.to; }
};

Row splitRow(QStringView text, Range range) {
    Row row;
    row.pipes = markers::eachCell(text.utf16(), range.from, range.to, [&](Range cell) { row.cells.push_back(cell); });
    return row;
}

Row rowOf(QStringView text, const MarkdownDocument& document, int line) {
    return splitRow(text, {document.lines[line].contentStart, document.lines[line].range.to});
}

// Row 0 is the header, and the line of dashes below it is no row: row 1 is two lines below the
// header.
int lineOf(const MarkdownDocument::Table& table, int row) { return table.lines.from + (row == 0 ? 0 : row + 1); }

// One replacement in a line of the table, and where the caret would go in it.
struct LineEdit {
    int line = 0;
    Range range;
    QString replacement;
    // Counted from the start of the replacement.
    int caret = 0;
};

// All of them as one. The caret goes into the row where it was, or into the header where that row did not change.
std::optional<Edit> combined(const std::vector<LineEdit>& edits, QStringView text, const MarkdownDocument::Table& table,
                             int row) {
    // The edits have to be in the order of the text and must not overlap, since what lies between
    // two of them is copied.
    if (edits.empty()) return {};
    Edit whole{.range = {edits.front().range.from, edits.back().range.to}};
    int done = whole.range.from;
    for (const auto& edit : edits) {
        whole.replacement += text.sliced(done, edit.range.from - done);
        // The header comes first and sets the caret; the edit of the row itself, if there is one,
        // comes later and sets it anew. The result is a position in the text after the edit.
        if (edit.line == table.lines.from || edit.line == lineOf(table, row))
            whole.caret = whole.range.from + int(whole.replacement.size()) + edit.caret;
        whole.replacement += edit.replacement;
        done = edit.range.to;
    }
    return whole;
}

QStringView part(QStringView text, const Range& range) { return text.sliced(range.from, range.length()); }

// Of all columns, with their blanks, where the rows are lined up, but perhaps for one; else none. Rows that merely are of one
// length are not lined up. The line below the header only counts where nothing else does.
std::vector<int> alignedWidths(QStringView text, const MarkdownDocument& document, const MarkdownDocument::Table& table,
                               int except = -1) {
    std::vector<int> widths, words;
    bool hasRoom = false;
    // `except` is a line, not a row. The line of dashes is left out as long as at least two rows
    // can be compared with each other.
    const bool hasRows = table.rows() - (except >= 0) > 1;
    for (int line = table.lines.from; line < table.lines.to; line++) {
        const bool isDelimiter = line == table.lines.from + 1;
        if (line == except || (isDelimiter && hasRows)) continue;
        const auto cells = rowOf(text, document, line).cells;
        const bool isFirst = widths.empty();
        if (!isFirst && cells.size() != widths.size()) return {};
        for (size_t i = 0; i < cells.size(); i++) {
            const int width = columnsOf(part(text, cells[i])), own = columnsOf(trimBlanks(part(text, cells[i])));
            if (isFirst) widths.push_back(width), words.push_back(own);
            if (width != widths[i]) return {};
            // Equal widths alone prove nothing: "| a |" and "| b |" fit by chance. "| a   |" and
            // "| ccc |" are both 5 wide around words of 1 and 3, so somebody filled them up. For
            // the line of dashes, more than 3 units are the sign.
            hasRoom |= isDelimiter ? own > 3 : own != words[i];
        }
    }
    return hasRoom ? widths : std::vector<int>();
}

bool hasTable(const MarkdownDocument& document, int table) { return table >= 0 && table < int(document.tables.size()); }

}  // namespace

// Makes typed text fit into one cell: a bare "|" would begin another cell and a line break would
// end the row.
QString cellText(QStringView typed, bool afterBackslash) {
    QString safe;
    bool isEscaped = afterBackslash;
    for (const QChar c : typed) {
        if (c == u'|' && !isEscaped) safe += u'\\';
        // A backslash that is itself escaped escapes nothing, so the "|" behind two of them still
        // gets its own. `afterBackslash` carries this over from the text before the caret.
        isEscaped = c == u'\\' && !isEscaped;
        if (c != u'\r') safe += c == u'\n' ? QChar(u' ') : c;
    }
    return safe;
}

Edit typeInCell(QStringView text, const Range& cell, int caret, QStringView typed, bool keepsPipe) {
    const bool isEmpty = trimBlanks(text.sliced(cell.from, cell.length())).isEmpty(), isBlank = trimBlanks(typed).isEmpty();
    // The first unit is looked at only in a cell that has one.
    const bool isSpaced = isEmpty || text[cell.from] == u' ', isClosed = cell.to < text.size() && text[cell.to] == u'|';
    // In an empty cell the text starts behind one blank, wherever the caret was.
    if (isEmpty) caret = std::min(cell.from + 1, cell.to);
    const QString before = cell.isEmpty() ? " " : "";
    if (isEmpty && isBlank) return {{caret, caret}, before, caret + int(before.size())};
    // One blank stays before the pipe, unless a blank is typed, which then merely takes the place
    // of another.
    const int behind = cell.to - caret, free = isBlank ? behind : behind - 1;
    // Blanks behind the caret make room for the typed text, so the pipe keeps its column. In "| a
    // |" with the caret behind the "a", 4 units follow, 3 are free and "bc" takes 2 of them; five
    // letters would take 3 and push the pipe by 2. These units are taken unseen, so the caret has
    // to be behind the words of the cell.
    const int taken = isClosed && (keepsPipe || isBlank) ? std::clamp(free, 0, columnsOf(typed)) : 0;
    const QString after = isClosed && isSpaced && !isBlank && behind == 0 ? " " : "";
    return {{caret, caret + taken}, before + typed.toString() + after, caret + int(before.size() + typed.size())};
}

std::optional<Edit> insertRow(QStringView text, const MarkdownDocument& document, int index, int after, int column) {
    if (!hasTable(document, index)) return {};
    const auto& table = document.tables[index];
    // A row after the header goes below the line of dashes, which has to stay directly under the
    // header.
    const int above = after == 0 ? table.lines.from + 1 : lineOf(table, after);
    if (after < 0 || above >= int(document.lines.size())) return {};
    const auto& line = document.lines[above];
    const std::vector<int> widths = alignedWidths(text, document, table);
    // What stands before the content of the line above is repeated, so the new row stays in the
    // same surroundings, such as a quote.
    QString row = '\n' + text.sliced(line.range.from, line.contentStart - line.range.from).toString() + '|';
    Edit edit{{line.range.to, line.range.to}};
    for (int i = 0; i < table.columns; i++) {
        row += QString(i < int(widths.size()) ? std::max(2, widths[i]) : 2, ' ');
        // The caret lands behind the blanks of its cell. With two columns that are not lined up
        // the row is "|  |  |", and a column beyond the last one counts as the last.
        if (i == std::min(column, table.columns - 1)) edit.caret = line.range.to + int(row.size());
        row += '|';
    }
    edit.replacement = row;
    return edit;
}

// Lets the other rows follow a cell that has grown. The widths come from those rows without the
// changed one, which no longer fits. No edits result if they were not lined up or the cell is not
// wider than they are.
std::vector<Edit> widenColumn(QStringView text, const MarkdownDocument& document, int index, int row, int column) {
    if (!hasTable(document, index)) return {};
    const auto& table = document.tables[index];
    const int own = lineOf(table, row);
    const auto widths = alignedWidths(text, document, table, own);
    const auto cells = rowOf(text, document, own).cells;
    if (column >= int(std::min(widths.size(), cells.size()))) return {};
    const int wider = columnsOf(part(text, cells[column])) - widths[column];
    std::vector<Edit> edits;
    for (int line = table.lines.from; line < table.lines.to && wider > 0; line++) {
        const auto others = rowOf(text, document, line).cells;
        const bool isDelimiter = line == table.lines.from + 1;
        // The positions are those of the text before the first of these edits; none takes the
        // others into account.
        if (line == own || column >= int(others.size()) || columnsOf(part(text, others[column])) != widths[column]) continue;
        // Dashes are put in before the first one, so a ":" at either end keeps its place.
        const int dash = isDelimiter ? int(text.indexOf(u'-', others[column].from)) : others[column].to;
        edits.push_back({{dash, dash}, QString(wider, isDelimiter ? '-' : ' ')});
    }
    return edits;
}

std::optional<Edit> insertColumn(QStringView text, const MarkdownDocument& document, int index, int row, int column, Side side) {
    if (!hasTable(document, index)) return {};
    const auto& table = document.tables[index];
    const int beside = side == Side::right ? column : column - 1;              // the new cells stand behind this one
    std::vector<LineEdit> edits;
    for (int line = table.lines.from; line < table.lines.to; line++) {
        const Row written = rowOf(text, document, line);
        const QString blanks = document.lines[line].kind == Kind::tableDelimiter ? " --- " : "  ";
        if (beside >= int(written.cells.size())) continue;
        // Tells whether a pipe already stands where the new cell begins. If so, the cell goes
        // behind it and brings just its closing pipe; else it brings both. To the left of "a | b"
        // that gives "|  | a | b", to the right "a | b |  |".
        const bool hasPipe =
            beside < 0 ? written.pipes.leading : beside + 1 < int(written.cells.size()) || written.pipes.trailing;
        const int pipe = beside < 0 ? written.start() : written.cells[beside].to;
        const int place = hasPipe ? pipe + 1 : pipe;
        const QString before = hasPipe ? "" : beside < 0 ? "|" : " |", after = !hasPipe && beside < 0 ? "| " : "|";
        edits.push_back({line, {place, place}, before + blanks + after, int(before.size() + blanks.size())});
    }
    return combined(edits, text, table, row);
}

std::optional<Edit> deleteColumn(QStringView text, const MarkdownDocument& document, int index, int row, int column) {
    if (!hasTable(document, index)) return {};
    const auto& table = document.tables[index];
    // The last column cannot be deleted, as no table would be left.
    if (table.columns < 2 || column < 0 || column >= table.columns) return {};
    std::vector<LineEdit> edits;
    for (int line = table.lines.from; line < table.lines.to; line++) {
        const Row written = rowOf(text, document, line);
        if (column >= int(written.cells.size())) continue;
        const Range cell = written.cells[column];
        const bool isFirst = column == 0 && !written.pipes.leading;
        // A cell goes with the pipe before it. The first one has none if the row starts without a
        // pipe, so it takes the one behind it: "a | b" becomes " b" here.
        const Range gone = isFirst ? Range{cell.from, std::min(cell.to + 1, written.end())} : Range{cell.from - 1, cell.to};
        QString rest = text.sliced(written.start(), written.end() - written.start())
                           .toString()
                           .remove(gone.from - written.start(), gone.length());
        // Pipes at both ends, or what is left could be a list item, a quote or an underline, and the table would end there.
        if (!written.pipes.leading) rest = "| " + trimBlanks(rest).toString();
        if (column + 1 == int(written.cells.size()) && !written.pipes.trailing) rest = trimBlanks(rest).toString() + " |";

        // The row is split again because pipes and blanks have moved. The caret goes behind the
        // words of the cell to the left, or of the new first cell if the first was deleted.
        const Row left = splitRow(rest, {0, int(rest.size())});
        const int beside = std::max(0, column - 1);
        int caret = left.start();
        if (beside < int(left.cells.size()))
            caret = markers::beforeBlanks(QStringView(rest).utf16(), left.cells[beside].from, left.cells[beside].to);
        edits.push_back({line, {written.start(), written.end()}, rest, caret});
    }
    return combined(edits, text, table, row);
}

}  // namespace qorv::MarkdownTables
