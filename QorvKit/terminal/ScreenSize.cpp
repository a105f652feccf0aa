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
    struct Place { int row = 0, column = 0; };

    int columns;
    std::vector<Place> places;                     // where they were, and from their line's end on where they are now
    std::vector<Row> rows = {};

    std::vector<Cell> line = {};
    struct Here { size_t place; qsizetype at; };
    std::vector<Here> here = {};                   // the places in this line

    void finish(quint32 rest) {
        while (!line.empty() && line.back() == Cell{0, rest}) line.pop_back();
        const qsizetype size = qsizetype(line.size());
        for (qsizetype from = 0, to = -1; to < size; from = to) {
            to = std::min(from + columns, size);
            if (to < size && line[to].text & Cell::Tail) to--;
            for (const Here& one : here) {
                if (one.at >= from) places[one.place] = {int(rows.size()), int(one.at - from)};
            }
            Row& row = rows.emplace_back();
            row.rest = rest;
            row.wraps = to < size;
            if (from > 0 || to < size) row.cells.assign(line.begin() + from, line.begin() + to);
        }
        if (size <= columns) rows.back().cells = std::move(line);
        line.clear();
        here.clear();
    }
};

constexpr int endOfLine = 1 << 20;                 // a column behind all text

}  // namespace

QList<CellPosition> Screen::wrapAnew(int newRows, int newColumns, TextCursor& cursor, const QList<CellPosition>& followed) {
    int last = height - 1;
    while (last > cursor.row && row(last).cells.empty()) last--;
    bool wasFull = last == height - 1;

    std::vector<Wrapping::Place> places{{0, 0}, {cursor.row, cursor.column + cursor.atEdge}};
    for (const auto& place : followed) {
        const int y = std::clamp(rowOf(place.row), -kept, last);
        const bool isAtEnd = rowOf(place.row) > last || (place.column >= width && !row(y).wraps);
        places.push_back({y, isAtEnd ? endOfLine : place.column});
    }

    Wrapping text{newColumns, places};
    text.rows.reserve(kept + height);
    for (int y = -kept; y <= last; y++) {
        Row& part = row(y);
        qsizetype start = qsizetype(text.line.size()), free = width - qsizetype(part.cells.size());
        if (start == 0)
            text.line = std::move(part.cells);
        else
            text.line.insert(text.line.end(), part.cells.begin(), part.cells.end());
        const bool goesOn = part.wraps && y < last;
        // One free cell before a wide character is no text: it had no room there.
        const bool hadNoRoom = goesOn && free == 1 && row(y + 1).at(0).text & Cell::Wide;
        if (goesOn && !hadNoRoom) text.line.resize(text.line.size() + free, Cell{0, part.rest});
        for (size_t i = 0; i < places.size(); i++) {
            if (places[i].row == y)
                text.here.push_back({i, start + std::min(places[i].column, hadNoRoom ? width - 1 : endOfLine)});
        }
        if (!goesOn) text.finish(part.rest);
    }
    const auto &top = text.places[0], &at = text.places[1];

    // A full screen stays full, another keeps its first row. The cursor is always to be seen.
    int total = int(text.rows.size());
    int start = std::min(at.row, std::max(wasFull ? 0 : top.row, total - newRows));
    text.rows.resize(std::min(total, start + newRows));

    ring = std::vector<Row>(most + newRows);
    first = 0;
    kept = std::min(start, most);
    for (int y = -kept; start + y < int(text.rows.size()); y++) row(y) = std::move(text.rows[start + y]);
    for (Row& row : ring) row.changed = time;
    cursor.row = at.row - start;
    cursor.atEdge = at.column == newColumns;
    cursor.column = std::min(at.column, newColumns - 1);

    QList<CellPosition> moved;
    for (size_t i = 2; i < text.places.size(); i++) {
        const auto [y, column] = text.places[i];
        const bool isCutOff = y >= start + newRows;
        moved.push_back({number(isCutOff ? newRows - 1 : y - start), isCutOff ? newColumns : std::min(column, newColumns)});
    }
    return moved;
}

QList<CellPosition> Screen::resize(int rows, int columns, QList<CellPosition> places) {
    rows = std::max(1, rows);
    columns = std::max(2, columns);  // or a wide character would have no place
    if (rows == height && columns == width) return places;

    bool alternate = onAlternate;
    int cursorRow = alternate ? at.row : 0;
    if (alternate) showAlternate(false);
    places = wrapAnew(rows, columns, alternate ? saved[0] : at, places);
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
    return places;
}

}  // namespace qorv
