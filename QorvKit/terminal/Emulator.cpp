/*
 * Turns what the parser finds in a program's output into changes of the screen and the modes.
 * feed() hands the bytes to the parser, which calls back with text, characters, controls and
 * escapes; these write at the screen's pen or change it. Entry points that change the screen call
 * its tick() first, so that later changes carry a newer time. lastCharacter links the callbacks:
 * writing sets it, controls and escapes clear it, and repeat() uses it up. The notes of print() go
 * past the parser.
 */
#include "terminal/Emulator.h"

#include "platform/processes/trace.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr qsizetype most = 65536;  // bytes between two looks at what can be forgotten

// Lines, corners and signs from the old line-drawing set, for ` to ~.
constexpr std::u16string_view drawing = u"◆▒␉␌␍␊°±␤␋┘┐┌└┼⎺⎻─⎼⎽├┤┴┬│≤≥π≠£·";

char32_t fromSet(char set, char32_t c) {
    if (set == '0' && c == '_') return ' ';
    // The offset from the backquote is the index: 'q' is 17 places behind it and becomes ─.
    if (set == '0' && c >= '`' && c <= '~') return drawing[c - '`'];
    if (set == 'A' && c == '#') return U'£';
    return c;
}

}  // namespace

Emulator::Emulator(int rows, int columns, int history) : rows(rows, columns, history) {}

void Emulator::feed(QByteArrayView bytes) {
    // 150000 bytes go in as 65536, 65536 and 18928. A sequence may be cut in two here, because the
    // same parser takes the next piece.
    for (; !bytes.isEmpty(); bytes = bytes.sliced(std::min(most, bytes.size()))) {
        rows.tick();
        parser.feed(bytes.first(std::min(most, bytes.size())), *this);
    }
}

void Emulator::print(QStringView note) {
    rows.tick();
    TextCursor before = rows.cursor();
    // With inserting off and wrapping on, a note neither pushes text aside nor piles up at the
    // right edge. Both are put back at the end, as is the look, but the cursor stays behind the
    // note.
    bool inserted = std::exchange(rows.inserts, false), wrapped = std::exchange(rows.wraps, true);
    rows.pen().look = {.marks = Mark::Dim};
    rows.penChanged();
    if (before.column > 0) {
        rows.carriageReturn();
        rows.lineFeed();
    }
    for (char32_t c : scalars(note)) {
        if (c == '\n') {
            rows.carriageReturn();
            rows.lineFeed();
        } else if (!isControl(c)) {
            rows.write(c);
        }
    }
    rows.pen().look = before.look;
    rows.penChanged();
    rows.inserts = inserted;
    rows.wraps = wrapped;
}

void Emulator::clear() {
    rows.tick();
    Look before = std::exchange(rows.pen().look, {});
    rows.moveTo(0, 0);
    rows.eraseScreen(Screen::Extent::All);
    rows.eraseHistory();
    rows.pen().look = before;
}

void Emulator::recover() {
    rows.tick();
    rows.showAlternate(false);
    Modes kept{.cursorKeys = mode.cursorKeys, .pasteMarks = mode.pasteMarks};  // the shell's own
    mode = kept;
    softReset();
    // softReset() has just switched this off. pasteMarks needs no such line, as softReset() leaves
    // it alone.
    mode.cursorKeys = kept.cursorKeys;
}

QList<CellPosition> Emulator::resize(int height, int width, const QList<CellPosition>& places) {
    rows.tick();
    return rows.resize(height, width, places);
}

// Text

void Emulator::text(QByteArrayView ascii) {
    char set = rows.cursor().sets[rows.cursor().set];
    if (set == 'B') {
        rows.write(ascii);
    } else {
        for (char c : ascii) rows.write(fromSet(set, char32_t(c)));
    }
    // Kept as it was drawn, since repeat() writes it without asking the set again. The run must
    // not be empty, or back() has nothing to read.
    lastCharacter = fromSet(set, char32_t(ascii.back()));
}

void Emulator::character(char32_t c) {
    rows.write(c);
    lastCharacter = c;
}

void Emulator::repeat(int count) {
    // Taken out, so a second repeat without new text in between does nothing.
    const char32_t c = std::exchange(lastCharacter, 0);
    if (c == 0) return;
    // At most one row's worth: on 80 columns a count of 5000 writes 80 characters.
    for (count = std::min(count, rows.columns()); count > 0; count--) rows.write(c);
}

void Emulator::control(uchar byte) {
    lastCharacter = 0;
    switch (byte) {
        case 0x07:  // BEL
            return bell();
        case 0x08:  // BS
            return rows.moveLeft(1);
        case 0x09:  // HT
            return rows.tab(1);
        case 0x0A:  // LF
        case 0x0B:  // VT
        case 0x0C:  // FF
            if (mode.newLine) rows.carriageReturn();
            return rows.lineFeed();
        case 0x0D:  // CR
            return rows.carriageReturn();
        case 0x0E:  // SO
            // Only chooses among the four slots; escape() fills them and text() looks the choice
            // up.
            rows.pen().set = 1;
            return;
        case 0x0F:  // SI
            rows.pen().set = 0;
            return;
    }
}

void Emulator::escape(char intermediate, char finalByte) {
    lastCharacter = 0;
    if (intermediate >= '(' && intermediate <= '+') {  // SCS
        // '(' to '+' are slots 0 to 3, so ESC ) 0 puts line drawing into slot 1, and SO then
        // brings it into use. A set we don't know leaves the slot as it was.
        if (finalByte == '0' || finalByte == 'A' || finalByte == 'B') rows.pen().sets[intermediate - '('] = finalByte;
        return;
    }
    if (intermediate == '#' && finalByte == '8') return rows.fill('E');  // DECALN
    if (intermediate != 0) return unknown(QByteArray(1, intermediate) + finalByte);
    switch (finalByte) {
        case '7':  // DECSC
            return rows.save();
        case '8':  // DECRC
            return rows.restore();
        case 'D':  // IND
            return rows.lineFeed();
        case 'E':  // NEL
            rows.carriageReturn();
            return rows.lineFeed();
        case 'H':  // HTS
            return rows.setTab();
        case 'M':  // RI
            return rows.reverseLineFeed();
        case 'c':  // RIS
            return reset();
        case 'l':  // memory lock
            return rows.lockRowsAbove(true);
        case 'm':  // memory unlock
            return rows.lockRowsAbove(false);
        case 'n':  // LS2
            rows.pen().set = 2;
            return;
        case 'o':  // LS3
            rows.pen().set = 3;
            return;
        default:
            unknown(QByteArray(1, finalByte));
    }
}

void Emulator::unknown(const QByteArray& sequence) {
    if (isTracing()) traceUnknown("terminal: ESC " + QString::fromLatin1(sequence));
}

void Emulator::softReset() {
    rows.resetMargins();
    // Only the place survives. Look, sets and the chosen slot return to their defaults, so a
    // program that ended in line drawing doesn't leave the shell's letters as lines.
    rows.pen() = {.row = rows.cursor().row, .column = rows.cursor().column};
    rows.penChanged();
    rows.forgetSaved();
    rows.inserts = rows.wrapsBack = rows.hasColumnMargins = false;
    rows.wraps = true;
    mode.cursorKeys = false;
    mode.cursorShown = true;
}

void Emulator::reset() {
    rows.reset();
    mode = {};
    colours.clear();
    // Dropping the program's colours can change cells that nobody wrote to, so this counts as a
    // change of colour too.
    recoloured = rows.now();
    names.clear();
    lastCharacter = 0;
}

}  // namespace qorv
