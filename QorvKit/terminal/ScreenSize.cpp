// Another size for a screen: the main one keeps its text and wraps it anew, the alternate one is cut, since its program
// draws it again anyway.

#include "terminal/Screen.h"

#include <algorithm>

namespace qorv {

namespace {

void cut(std::vector<Row>& screen, int rows, int columns, int cursorRow) {
    int above = std::max(0, cursorRow - rows + 1);  // the cursor's row stays
    screen.erase(screen.begin(), screen.begin() + std::min<int>(above, int(screen.size())));
    screen.resize(rows);
    for (Row& row : screen) {
        if (row.cells.size() <= size_t(columns)) continue;
        if (row.cells[columns].text & Cell::Tail) row.cells[columns - 1].text = 0;
        row.cells.resize(columns);
    }
}

// Lines without their old breaks go in, rows of the new width come out.
struct Wrapping {
    int columns;
    std::vector<Row> rows = {};
    int top = 0, cursorRow = 0, cursorColumn = 0;  // where the screen's first row and the cursor are now

    std::vector<Cell> line = {};
    qsizetype topAt = -1, cursorAt = -1;  // in the line, if they are

    void finish(quint32 rest) {
        while (!line.empty() && line.back() == Cell{0, rest}) line.pop_back();
        const qsizetype size = qsizetype(line.size());
        for (qsizetype from = 0, to = -1; to < size; from = to) {
            to = std::min(from + columns, size);
            if (to < size && line[to].text & Cell::Tail) to--;
            if (topAt >= from) top = int(rows.size());
            if (cursorAt >= from) {
                cursorRow = int(rows.size());
                cursorColumn = int(cursorAt - from);
            }
            Row& row = rows.emplace_back();
            row.rest = rest;
            row.wraps = to < size;
            if (from > 0 || to < size) row.cells.assign(line.begin() + from, line.begin() + to);
        }
        if (size <= columns) rows.back().cells = std::move(line);
        line.clear();
        topAt = cursorAt = -1;
    }
};

}  // namespace

void Screen::wrapAnew(int newRows, int newColumns, TextCursor& cursor) {
    int last = height - 1;
    while (last > cursor.row && row(last).cells.empty()) last--;
    bool wasFull = last == height - 1;

    Wrapping text{newColumns};
    text.rows.reserve(kept + height);
    for (int y = -kept; y <= last; y++) {
        Row& part = row(y);
        qsizetype start = qsizetype(text.line.size()), free = width - qsizetype(part.cells.size());
        if (y == 0) text.topAt = start;
        if (y == cursor.row) text.cursorAt = start + cursor.column + cursor.atEdge;
        if (start == 0)
            text.line = std::move(part.cells);
        else
            text.line.insert(text.line.end(), part.cells.begin(), part.cells.end());
        if (!part.wraps || y == last) {
            text.finish(part.rest);
            continue;
        }
        // One free cell before a wide character is no text: it had no room there.
        bool hadNoRoom = free == 1 && row(y + 1).at(0).text & Cell::Wide;
        if (!hadNoRoom) text.line.resize(text.line.size() + free, Cell{0, part.rest});
    }

    // A full screen stays full, another keeps its first row. The cursor is always to be seen.
    int total = int(text.rows.size());
    int start = std::min(text.cursorRow, std::max(wasFull ? 0 : text.top, total - newRows));
    text.rows.resize(std::min(total, start + newRows));

    ring = std::vector<Row>(most + newRows);
    first = 0;
    kept = std::min(start, most);
    for (int y = -kept; start + y < int(text.rows.size()); y++) row(y) = std::move(text.rows[start + y]);
    for (Row& row : ring) row.changed = time;
    cursor.row = text.cursorRow - start;
    cursor.atEdge = text.cursorColumn == newColumns;
    cursor.column = std::min(text.cursorColumn, newColumns - 1);
}

void Screen::resize(int rows, int columns) {
    rows = std::max(1, rows);
    columns = std::max(2, columns);  // or a wide character would have no place
    if (rows == height && columns == width) return;

    bool alternate = onAlternate;
    int cursorRow = alternate ? at.row : 0;
    if (alternate) showAlternate(false);
    wrapAnew(rows, columns, alternate ? saved[0] : at);
    cut(other, rows, columns, cursorRow);
    height = rows;
    width = columns;
    if (alternate) {
        showAlternate(true);
        at.row -= std::max(0, cursorRow - rows + 1);
    }
    for (TextCursor* cursor : {&at, &saved[0], &saved[1]}) {
        cursor->row = std::clamp(cursor->row, 0, height - 1);
        if (cursor->column >= width) cursor->atEdge = false;
        cursor->column = std::min(cursor->column, width - 1);
    }
    resetMargins();
    resetTabs();
}

}  // namespace qorv
