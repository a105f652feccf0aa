/*
 * Keeps a grid of character cells up to date as text is written, erased, shifted and scrolled. A
 * row stores cells only as far as it needs to; everything to the right of them looks like `rest`,
 * so edits pad a row before they touch cells and may trim it afterwards. Cells hold numbers into
 * shared pools of looks, clusters and links, which `tick` has renumbered when one is full. Writing
 * goes through `room`, which prepares the cells, and `advance`, which moves the cursor and leaves
 * a wrap pending at the edge. Scrolling the whole screen turns a ring of rows, so the top row
 * becomes scroll-back without being copied.
 */
#include "terminal/Screen.h"

#include "platform/text/widths.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr int longestCluster = 16;  // code points in a cell

}  // namespace

// Two columns at least, so that a wide character has room.
Screen::Screen(int rows, int columns, int history)
    : width(std::max(2, columns)),
      height(std::max(1, rows)),
      most(history),
      ring(history + height),
      other(height),
      bottom(height - 1),
      right(width - 1) {
    resetTabs();
}

QString Screen::text(const Cell& cell) const {
    if (cell.text & Cell::Cluster) return clusters[cell.text & Cell::Value];
    char32_t c = cell.text & Cell::Value;
    return c == 0 ? QString() : QString::fromUcs4(&c, 1);
}

void Screen::tick() {
    time++;
    // Numbers change here. A number from `linkNumber` must be in the cursor's look before the next
    // call, as only links that cells or cursors use are kept.
    if (looks.isFull() || clusters.isFull() || links.isFull()) sweep();
}

// Without it, a program that prints ever new colours or links would fill the memory.
void Screen::sweep() {
    std::vector<bool> usedLooks(looks.size()), usedClusters(clusters.size()), usedLinks(links.size());
    auto eachRow = [&](auto visit) {
        for (Row& row : ring) visit(row);
        for (Row& row : other) visit(row);
    };
    eachRow([&](Row& row) {
        usedLooks[row.rest] = true;
        for (const Cell& cell : row.cells) {
            usedLooks[cell.look] = true;
            if (cell.text & Cell::Cluster) usedClusters[cell.text & Cell::Value] = true;
        }
    });
    // A link counts as used through a look that is itself still used, so the looks have to be
    // marked first.
    for (size_t i = 0; i < looks.size(); i++) {
        if (usedLooks[i]) usedLinks[looks[quint32(i)].link] = true;
    }
    // Cursors hold a whole look, not its number, so their links are marked and renumbered apart
    // from the cells.
    for (const TextCursor* cursor : {&at, &saved[0], &saved[1]}) usedLinks[cursor->look.link] = true;

    // Links go first, because the looks that stay are rewritten with the new link numbers.
    auto newLinks = links.sweep(usedLinks);
    for (TextCursor* cursor : {&at, &saved[0], &saved[1]}) cursor->look.link = newLinks[cursor->look.link];
    auto newLooks = looks.sweep(usedLooks, [&](Look look) {
        look.link = newLinks[look.link];
        return look;
    });
    auto newClusters = clusters.sweep(usedClusters);
    eachRow([&](Row& row) {
        row.rest = newLooks[row.rest];
        for (Cell& cell : row.cells) {
            cell.look = newLooks[cell.look];
            if (cell.text & Cell::Cluster) cell.text = (cell.text & ~Cell::Value) | newClusters[cell.text & Cell::Value];
        }
    });
    // `penLook` was not marked above and is an old number now; this looks it up again.
    penChanged();
}

// The cursor

void Screen::moveTo(int row, int column) {
    at.atEdge = false;
    // With a top margin of 5 and `fromMargins`, row 2 is row 7 of the screen, and nothing beyond
    // `bottom` can be reached.
    at.row = at.fromMargins ? std::clamp(row + top, top, bottom) : std::clamp(row, 0, height - 1);
    at.column = at.fromMargins ? std::clamp(column + left, left, right) : std::clamp(column, 0, width - 1);
}

void Screen::moveToColumn(int column) {
    at.atEdge = false;
    at.column = at.fromMargins ? std::clamp(column + left, left, right) : std::clamp(column, 0, width - 1);
}

void Screen::moveUp(int by) {
    at.atEdge = false;
    // A cursor that is already above the margin is not held by it and stops at the top of the
    // screen.
    at.row = std::max(at.row >= top ? top : 0, at.row - by);
}

void Screen::moveDown(int by) {
    at.atEdge = false;
    at.row = std::min(at.row <= bottom ? bottom : height - 1, at.row + by);
}

void Screen::moveLeft(int by) {
    bool back = wrapsBack && wraps;
    // Taking back a pending wrap counts as one step: the cursor stays on the last column, which is
    // where that character was written.
    if (back && at.atEdge) by--;
    at.atEdge = false;
    // Each round goes left as far as it can, then spends one step on reaching the end of the row
    // above. With 80 columns, 5 steps from row 5, column 2 go to column 0, then to row 4, column
    // 79, and end at column 77.
    for (;;) {
        int least = at.column >= left ? left : 0;
        int step = std::min(by, at.column - least);
        at.column -= step;
        by -= step;
        if (by == 0 || !back || at.row == 0 || at.row == top) return;
        at.row--;
        at.column = right;
        by--;
    }
}

void Screen::moveRight(int by) {
    at.atEdge = false;
    at.column = std::min(edge() - 1, at.column + by);
}

void Screen::carriageReturn() {
    at.atEdge = false;
    at.column = at.column >= left ? left : 0;
}

void Screen::lineFeed() {
    at.atEdge = false;
    // Below the bottom margin the cursor goes down to the last row and stays there without
    // scrolling. On the margin's row, but outside the column margins, it does not move at all.
    if (at.row != bottom)
        at.row = std::min(at.row + 1, height - 1);
    else if (at.column >= left && at.column <= right)
        scrollUp(1);
}

void Screen::reverseLineFeed() {
    at.atEdge = false;
    if (at.row != top)
        at.row = std::max(at.row - 1, 0);
    else if (at.column >= left && at.column <= right)
        scrollDown(1);
}

void Screen::tab(int by) {
    if (by > 0 && at.atEdge) return;               // or the next character would take the place of the last one
    at.atEdge = false;
    int step = by < 0 ? -1 : 1;
    // Worked out before the loop, whose counter `left` hides the margin of that name.
    int last = by < 0 ? (at.column >= left ? left : 0) : edge() - 1;
    for (int left = std::abs(by); left > 0 && at.column != last; left--) {
        // Moves at least one column, so a cursor on a tab stop goes on to the next: from column 8
        // to 16.
        do at.column += step;
        while (at.column != last && !tabs[at.column]);
    }
}

void Screen::resetTabs() {
    tabs.assign(width, false);
    for (int column = 0; column < width; column += 8) tabs[column] = true;
}

void Screen::restore() {
    at = saved[onAlternate];
    penChanged();
}

// Text

void Screen::pad(Row& row, int columns) {
    size_t size = size_t(columns);
    if (row.cells.size() >= size) return;
    // Grows by doubling, but not beyond the width, so a row written piece by piece is not moved
    // each time.
    if (row.cells.capacity() < size) row.cells.reserve(std::min<size_t>(width, std::max(size, 2 * row.cells.capacity())));
    row.cells.resize(size, Cell{0, row.rest});
}

// The opposite of `pad`: drops cells at the end that look just like the unstored ones.
void Screen::trim(Row& row) {
    while (!row.cells.empty() && row.cells.back() == Cell{0, row.rest}) row.cells.pop_back();
}

void Screen::split(Row& row, int column) {
    // A tail at this column means that the wide character begins one column before. Both halves
    // become empty but keep their looks.
    if (column <= 0 || size_t(column) >= row.cells.size() || !(row.cells[column].text & Cell::Tail)) return;
    row.cells[column - 1].text = row.cells[column].text = 0;
}

// The cells that are about to be written.
Cell* Screen::room(int count) {
    // `count` must fit between the cursor and the edge. The pointer holds only until the row's
    // cells are resized again.
    Row& row = line();
    split(row, at.column);
    split(row, at.column + count);
    pad(row, at.column + count);
    row.changed = time;
    return &row.cells[at.column];
}

void Screen::advance(int count) {
    int edge = this->edge();
    at.column += count;
    // The cursor does not leave the line: two columns written at 78 of 80 leave it at 79 with the
    // wrap pending.
    at.atEdge = at.column >= edge;
    if (at.atEdge) at.column = edge - 1;
}

void Screen::wrapLine() {
    // Must come before the line feed, which changes the cursor's row or scrolls. Between column
    // margins the text does not go on at the start of the next whole row, so nothing is marked.
    if (spansWidth()) line().wraps = true;
    carriageReturn();
    lineFeed();
}

void Screen::write(QByteArrayView ascii) {
    // In insert mode each character has to shift the rest of the line first.
    if (inserts) {
        for (char c : ascii) write(char32_t(c));
        return;
    }
    for (const char *next = ascii.begin(), *end = ascii.end(); next < end;) {
        if (at.atEdge && wraps) wrapLine();
        // Reached only without wrapping: "abcdefgh" on five columns first writes "abcde", then
        // skips to "h" and leaves "abcdh".
        if (at.atEdge) next = end - 1;  // only the last one stays to be seen
        int count = int(std::min<qsizetype>(edge() - at.column, end - next));
        Cell* cells = room(count);
        for (int i = 0; i < count; i++) cells[i] = {quint32(next[i]), penLook};
        next += count;
        advance(count);
    }
}

void Screen::write(char32_t c) {
    int count = columnsOf(c);
    if (count == 0) return join(c);
    if (at.atEdge && wraps) wrapLine();
    if (at.column + count > edge()) {  // a wide one on the last column
        if (wraps) {
            // This can also clear the row's `wraps`, so `wrapLine` has to follow it.
            erase(line(), at.column, edge());  // what stays free there is no text
            wrapLine();
        } else {
            // Without wrapping, the wide character takes the last two columns.
            at.column--;
        }
    }
    if (inserts) insertCharacters(count);
    Cell* cells = room(count);
    cells[0] = {quint32(c) | (count == 2 ? Cell::Wide : 0), penLook};
    if (count == 2) cells[1] = {Cell::Tail, penLook};
    advance(count);
}

// Accents, joiners and the like belong to the character before the cursor.
void Screen::join(char32_t c) {
    // With a wrap pending the cursor still stands on the last character written, not behind it.
    int column = at.atEdge ? at.column : at.column - 1;
    if (column < 0) return;
    Row& row = line();
    pad(row, column + 1);
    if (row.cells[column].text & Cell::Tail) column--;
    Cell& cell = row.cells[column];
    // An accent on an empty cell needs something to stand on, so it gets a space.
    QString whole = cell.text == 0 ? QStringLiteral(" ") : text(cell);
    if (whole.size() >= longestCluster) return;
    cell.text = clusters.number(whole + QString::fromUcs4(&c, 1)) | Cell::Cluster | (cell.text & Cell::Wide);
    row.changed = time;
}

// Erasing and moving text

quint32 Screen::blank() {
    // Only the ground colour is passed on; underlines, links or protection of the pen must not
    // show up in erased cells.
    if (at.look.ground == Colour()) return 0;
    Look look;
    look.ground = at.look.ground;
    return looks.number(look);
}

void Screen::clear(Row& row) {
    row.cells.clear();
    row.rest = blank();
    row.wraps = false;
    row.changed = time;
}

void Screen::erase(Row& row, int from, int to) {
    split(row, from);
    split(row, to);
    quint32 look = blank();
    if (to < width) {
        // Unstored cells look like `rest`. If the erased ones must look different, they have to
        // exist first.
        if (look != row.rest) pad(row, to);
        for (size_t i = from; i < std::min<size_t>(to, row.cells.size()); i++) row.cells[i] = {0, look};
    } else {
        // The cells before `from` must be stored before `rest` changes, or they would take the new
        // colour too.
        if (look != row.rest) pad(row, from);
        if (size_t(from) < row.cells.size()) row.cells.resize(from);
        row.rest = look;
        row.wraps = false;
    }
    row.changed = time;
}

void Screen::eraseUnprotected(Row& row, int from, int to) {
    // The size is read anew each time, because erasing the last column can shorten the row.
    for (int column = from; column < std::min(to, int(row.cells.size())); column++) {
        if (!(looks[row.cells[column].look].marks & Mark::Protected)) erase(row, column, column + 1);
    }
}

void Screen::eraseLine(Extent extent, bool spareProtected) {
    at.atEdge = false;
    int from = extent == Extent::After ? at.column : 0;
    int to = extent == Extent::Before ? at.column + 1 : width;
    if (spareProtected)
        eraseUnprotected(line(), from, to);
    else
        erase(line(), from, to);
}

void Screen::eraseScreen(Extent extent, bool spareProtected) {
    // The cursor's row is only partly erased, so it is done here and left out of the loop below.
    if (extent != Extent::All) eraseLine(extent, spareProtected);
    at.atEdge = false;
    int from = extent == Extent::After ? at.row + 1 : 0;
    int to = extent == Extent::Before ? at.row : height;
    for (int y = from; y < to; y++) {
        if (spareProtected)
            eraseUnprotected(row(y), 0, width);
        else
            clear(row(y));
    }
}

void Screen::eraseHistory() {
    // `scrolledOff` stays as it is, so the numbers of the rows on the screen do not change.
    for (; kept > 0; kept--) clear(row(-kept));
}

void Screen::eraseCharacters(int count) {
    at.atEdge = false;
    erase(line(), at.column, std::min(width, at.column + count));
}

// Moves the text from a column to the right margin: to the right, or to the left when `by` is negative.
void Screen::shift(Row& row, int column, int by) {
    int end = right + 1, length = end - column;
    by = std::clamp(by, -length, length);
    split(row, column);
    split(row, end);
    // The third place where a wide character can be cut: where text falls off at the margin, or
    // where the deleted part ends.
    split(row, by > 0 ? end - by : column - by);
    pad(row, end);
    auto cells = row.cells.begin();
    Cell free{0, blank()};
    if (by > 0) {
        // With column 10, right margin 79 and `by` 3, cells 10 to 76 move to 13 to 79, and 10 to
        // 12 become blank.
        std::move_backward(cells + column, cells + end - by, cells + end);
        std::fill(cells + column, cells + column + by, free);
    } else {
        std::move(cells + column - by, cells + end, cells + column);
        std::fill(cells + end + by, cells + end, free);
        if (end == width) row.wraps = false;
    }
    trim(row);
    row.changed = time;
}

void Screen::insertCharacters(int count) {
    at.atEdge = false;
    if (at.column >= left && at.column <= right) shift(line(), at.column, count);
}

void Screen::deleteCharacters(int count) {
    at.atEdge = false;
    if (at.column >= left && at.column <= right) shift(line(), at.column, -count);
}

void Screen::insertColumns(int count) {
    if (!isBetweenMargins()) return;
    for (int y = top; y <= bottom; y++) shift(row(y), at.column, count);
}

void Screen::deleteColumns(int count) {
    if (!isBetweenMargins()) return;
    for (int y = top; y <= bottom; y++) shift(row(y), at.column, -count);
}

void Screen::insertLines(int count) {
    if (!isBetweenMargins()) return;
    // Scrolls only from the cursor's row down, and directly through `scroll`, so no row goes to
    // the scroll-back.
    scroll(at.row, bottom, -count);
    carriageReturn();
}

void Screen::deleteLines(int count) {
    if (!isBetweenMargins()) return;
    scroll(at.row, bottom, count);
    carriageReturn();
}

// Up, or down when `by` is negative.
void Screen::scroll(int top, int bottom, int by) {
    int size = bottom - top + 1;
    by = std::clamp(by, -size, size);
    // Starts at the end the text moves towards, so each source row is still untouched when its
    // turn comes. With five rows and `by` 2, rows 0 to 2 take 2 to 4, then 3 and 4 are blanked.
    int from = by > 0 ? top : bottom, step = by > 0 ? 1 : -1;
    for (int i = 0; i < size; i++) {
        int y = from + i * step;
        bool isFree = i >= size - std::abs(by);
        if (spansWidth()) {
            if (isFree)
                clear(row(y));
            else
                std::swap(row(y), row(y + by));
        } else {
            split(row(y), left);
            split(row(y), right + 1);
            if (isFree) {
                erase(row(y), left, right + 1);
            } else {
                Row& source = row(y + by);
                split(source, left);
                split(source, right + 1);
                pad(row(y), right + 1);
                for (int column = left; column <= right; column++) row(y).cells[column] = source.at(column);
                trim(row(y));
            }
        }
        row(y).changed = time;
    }
    // The row above now stands before a different row, so its text no longer runs on into it.
    if (top > 0 || (kept > 0 && !onAlternate)) row(top - 1).wraps = false;
    if (by < 0) row(bottom).wraps = false;
}

// What leaves the top goes to the scroll-back, also when a status line stays below.
void Screen::scrollUp(int count) {
    // Text goes to the scroll-back only as whole rows from the top of the main screen; otherwise
    // rows move in place.
    if (top > 0 || !spansWidth() || onAlternate || most == 0) return scroll(top, bottom, count);
    for (count = std::min(count, bottom + 1); count > 0; count--) {
        // The old top becomes row -1, and the oldest row of the ring comes in at the bottom to be
        // used again.
        first = place(1);
        kept = std::min(kept + 1, most);
        scrolledOff++;
        // Rows below the margin moved up with the ring. Swapping puts them back and brings the
        // reused row to `bottom`.
        for (int y = height - 1; y > bottom; y--) {
            std::swap(row(y), row(y - 1));
            row(y).changed = time;
        }
        clear(row(bottom));
    }
}

void Screen::scrollDown(int count) { scroll(top, bottom, -count); }

void Screen::fill(char32_t c) {
    resetMargins();
    moveTo(0, 0);
    for (int y = 0; y < height; y++) {
        clear(row(y));
        row(y).cells.assign(width, Cell{c, 0});
    }
}

// Margins and screens

void Screen::setRows(int newTop, int newBottom) {
    newBottom = std::min(newBottom, height - 1);
    // Margins of fewer than two rows are ignored, and then the cursor stays where it is.
    if (newTop < 0 || newTop >= newBottom) return;
    top = newTop;
    bottom = newBottom;
    moveTo(0, 0);
}

void Screen::setColumns(int newLeft, int newRight) {
    newRight = std::min(newRight, width - 1);
    if (newLeft < 0 || newLeft >= newRight) return;
    left = newLeft;
    right = newRight;
    moveTo(0, 0);
}

// Leaves at least two rows to scroll where the screen has them: with the bottom margin and the
// cursor at 23, the top becomes 22.
void Screen::lockRowsAbove(bool lock) { top = lock ? std::min(at.row, std::max(0, bottom - 1)) : 0; }

void Screen::resetMargins() {
    top = 0;
    bottom = height - 1;
    resetColumnMargins();
}

void Screen::resetColumnMargins() {
    left = 0;
    right = width - 1;
}

void Screen::showAlternate(bool alternate) {
    if (alternate == onAlternate) return;
    onAlternate = alternate;
    at.atEdge = false;
    for (int y = 0; y < height; y++) {
        // Only the screen's rows change places; the scroll-back stays in the ring, and the cursor
        // is shared by both screens.
        std::swap(row(y), other[y]);
        row(y).changed = time;
    }
}

void Screen::reset() {
    showAlternate(false);
    // The cursor's look must be plain before rows are cleared, or they would take its old ground
    // colour.
    at = {};
    saved = {};
    penChanged();
    resetMargins();
    resetTabs();
    wraps = true;
    inserts = wrapsBack = hasColumnMargins = false;
    for (int y = 0; y < height; y++) clear(row(y));
    for (Row& row : other) clear(row);
    eraseHistory();
}

}  // namespace qorv
