// The rows of a terminal: scroll-back and screen, the cursor, margins and tab stops, and everything that writes, erases or
// moves text. It knows no bytes and no sequences.
//
// Row 0 is the top of the screen, negative rows are scroll-back. Columns and rows count from 0, margins are inclusive.

#pragma once

#include "terminal/Cells.h"

#include <QByteArrayView>
#include <QList>

#include <array>
#include <compare>

namespace qorv {

struct TextCursor {
    int row = 0, column = 0;
    bool atEdge = false;                           // pending wrap: the last column is written, the next character begins a line
    bool fromMargins = false;                      // DECOM: places count from the margins and stay inside them
    Look look;
    std::array<char, 4> sets = {'B', 'B', 'B', 'B'};                         // character sets, and the one in use
    int set = 0;
};

// A place in the text, which stays with it while it scrolls.
struct CellPosition {
    qint64 row = 0;                                // see Screen::number
    int column = 0;                                // an edge between cells
    auto operator<=>(const CellPosition&) const = default;
};

class Screen {
   public:
    Screen(int rows, int columns, int history);

    int rows() const { return height; }
    int columns() const { return width; }
    int history() const { return kept; }           // rows of scroll-back
    Row& row(int y) { return ring[place(y)]; }
    const Row& row(int y) const { return ring[place(y)]; }
    qint64 number(int y) const { return scrolledOff + y; }                   // stays with a row while it scrolls off the screen
    int rowOf(qint64 number) const { return int(number - scrolledOff); }

    const Look& look(quint32 number) const { return looks[number]; }
    QString text(const Cell&) const;               // empty where nothing was written
    const QString& link(const Cell& cell) const { return links[looks[cell.look].link]; }
    quint32 linkNumber(const QString& address) { return links.number(address); }

    size_t looksKept() const { return looks.size(); }

    // Time goes on with every call of `tick`; rows remember when they changed.
    quint64 now() const { return time; }
    void tick();

    // The cursor.
    const TextCursor& cursor() const { return at; }
    TextCursor& pen() { return at; }                   // for its look, sets and `fromMargins` only
    void penChanged() { penLook = looks.number(at.look); }
    void moveTo(int row, int column);              // as programs count: perhaps from the margins
    void moveToRow(int row) { moveTo(row, at.column - (at.fromMargins ? left : 0)); }
    void moveToColumn(int column);
    void moveUp(int by);                           // stops at the margin, as the other ways do
    void moveDown(int by);
    void moveLeft(int by);
    void moveRight(int by);
    void carriageReturn();
    void lineFeed();                               // scrolls at the bottom
    void reverseLineFeed();
    void tab(int by);                              // negative: backwards
    void setTab() { tabs[at.column] = true; }
    void clearTab() { tabs[at.column] = false; }
    void clearTabs() { tabs.assign(width, false); }
    void save() { saved[onAlternate] = at; }
    void restore();                                // without an earlier `save`: home, and no colours
    void forgetSaved() { saved[onAlternate] = {}; }

    // Text at the cursor.
    bool wraps = true, inserts = false, wrapsBack = false;                   // DECAWM, IRM, reverse wraparound
    void write(QByteArrayView ascii);              // printable characters only
    void write(char32_t);

    // Erasing leaves the cursor's ground colour.
    enum class Extent { After, Before, All };
    void eraseLine(Extent, bool spareProtected = false);
    void eraseScreen(Extent, bool spareProtected = false);
    void eraseHistory();
    void eraseCharacters(int count);
    void insertCharacters(int count);
    void deleteCharacters(int count);
    void insertLines(int count);
    void deleteLines(int count);
    void insertColumns(int count);
    void deleteColumns(int count);
    void scrollUp(int count);
    void scrollDown(int count);
    void fill(char32_t);

    bool hasColumnMargins = false;                 // DECLRMM: only then they can be set
    // Margins hold cursor movement and scrolling; setting them moves the cursor home.
    void setRows(int top, int bottom);             // DECSTBM
    void setColumns(int left, int right);          // DECSLRM
    void lockRowsAbove(bool);                      // the cursor's row becomes the top margin
    void resetMargins();
    void resetColumnMargins();
    int topMargin() const { return top; }
    int bottomMargin() const { return bottom; }
    int leftMargin() const { return left; }

    bool isAlternate() const { return onAlternate; }
    void showAlternate(bool);                      // the one without scroll-back
    // At least 1 × 2. Wraps the text of the main screen anew, and tells where places in it are then.
    QList<CellPosition> resize(int rows, int columns, QList<CellPosition> places = {});
    void reset();                                  // as new, without scroll-back

   private:
    int place(int y) const {
        int i = first + y;
        return i < 0 ? i + int(ring.size()) : i >= int(ring.size()) ? i - int(ring.size()) : i;
    }
    Row& line() { return row(at.row); }
    bool spansWidth() const { return left == 0 && right == width - 1; }
    bool isBetweenMargins() const {
        return at.row >= top && at.row <= bottom && at.column >= left && at.column <= right;
    }
    int edge() const { return at.column <= right ? right + 1 : width; }      // the first column that a line cannot reach
    quint32 blank();                               // the look of what is erased

    void pad(Row&, int columns);
    void trim(Row&);
    void split(Row&, int column);                  // blanks a wide character that an edit at this column would cut
    Cell* room(int count);
    void advance(int count);
    void wrapLine();
    void join(char32_t);
    void erase(Row&, int from, int to);
    void eraseUnprotected(Row&, int from, int to);
    void clear(Row&);
    void shift(Row&, int column, int by);
    void scroll(int top, int bottom, int by);
    void resetTabs();
    void sweep();
    QList<CellPosition> wrapAnew(int rows, int columns, TextCursor&, const QList<CellPosition>& places);

    int width, height, most;                       // `most` rows of scroll-back
    std::vector<Row> ring;                         // scroll-back and screen
    int first = 0;                                 // of the screen, in the ring
    int kept = 0;
    qint64 scrolledOff = 0;                        // rows that ever left the screen
    std::vector<Row> other;                        // the screen that is not shown
    bool onAlternate = false;

    TextCursor at;
    std::array<TextCursor, 2> saved;                   // of the main and the alternate screen
    quint32 penLook = 0;
    int top = 0, bottom, left = 0, right;
    std::vector<bool> tabs;

    Pool<Look> looks;
    Pool<QString> clusters, links;
    quint64 time = 1;
};

}  // namespace qorv
