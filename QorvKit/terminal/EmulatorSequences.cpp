// Control sequences (CSI): ESC [ … and a final byte.

#include "terminal/Emulator.h"

#include <algorithm>

namespace qorv {

namespace {

// Bounds the stack of saved titles in changeTitles, so a program that saves in a loop cannot make
// it grow without end.
constexpr qsizetype mostTitles = 10;

// Packs the three bytes into one int so that a single switch can match them together; being
// constexpr, it also serves in the case labels. Zero stands for a byte that was not given: '?', 0,
// 'h' makes 0x3F0068.
constexpr int named(char privateMarker, char intermediate, char finalByte) {
    return privateMarker << 16 | intermediate << 8 | finalByte;
}

QByteArray number(int value) { return QByteArray::number(value); }

// A colour from the parameter `i` on, and how many it takes: 5;n or 2;r;g;b, with colons perhaps a colour space before r.
struct ReadColour {
    // Empty when the kind is unknown or the group too short. The count holds even then, so the
    // caller can step over what it could not use.
    std::optional<Colour> colour;
    int count = 1;
};

// Here `i` is the kind, the parameter after 38, 48 or 58. In 38;2;1;2;3 the length is 4 and red
// follows the kind directly. In 38:2::1:2:3 the colons make a group of 5 whose second place is the
// empty colour space, so red lies two after the kind.
ReadColour readColour(const Sequence& sequence, int i) {
    bool joined = sequence.belongsToLast(i);
    int end = i;
    while (joined && sequence.belongsToLast(end)) end++;
    // With colons the group itself shows where it ends. With semicolons only the kind can tell: 2
    // for a palette index, 4 for red, green and blue, and 1 for an unknown kind, so that just the
    // kind is passed over.
    int kind = sequence.value(i), length = joined ? end - i : kind == 5 ? 2 : kind == 2 ? 4 : 1;
    // The mask keeps the index from running into the bits that hold the kind of colour: 300
    // becomes 44.
    if (kind == 5 && length >= 2) return {Colour{Colour::Palette | quint32(sequence.value(i + 1) & 0xFF)}, length};
    if (kind != 2 || length < 4) return {{}, length};
    int red = i + (length >= 5 ? 2 : 1);
    quint32 rgb = 0;
    // Each channel is capped at 255, since a larger one would spill into its neighbour. 255, 128,
    // 0 gives 0xFF8000.
    for (int channel = 0; channel < 3; channel++) rgb = rgb << 8 | quint32(std::min(255, sequence.value(red + channel)));
    return {Colour{Colour::Rgb | rgb}, length};
}

}  // namespace

void Emulator::csi(const Sequence& given) {
    // Only a sequence ending in b may still find the last character. After any other it is zero,
    // so a repeat has to follow the character itself or another repeat.
    if (given.finalByte != 'b') lastCharacter = 0;
    if (given.privateMarker != 0 || given.intermediate != 0) return privateCsi(given);
    const int count = given.number();
    switch (given.finalByte) {
        case '@':  // ICH
            return rows.insertCharacters(count);
        case 'A':  // CUU
            return rows.moveUp(count);
        case 'B':  // CUD
        case 'e':  // VPR
            return rows.moveDown(count);
        case 'C':  // CUF
        case 'a':  // HPR
            return rows.moveRight(count);
        case 'D':  // CUB
            return rows.moveLeft(count);
        case 'E':  // CNL
            rows.moveDown(count);
            return rows.carriageReturn();
        case 'F':  // CPL
            rows.moveUp(count);
            return rows.carriageReturn();
        case 'G':  // CHA
        case '`':  // HPA
            return rows.moveToColumn(count - 1);
        case 'H':  // CUP
        case 'f':  // HVP
            // Row first, then column. Programs count both from one and the screen counts from
            // zero, so 5;10 goes to row 4, column 9.
            return rows.moveTo(count - 1, given.number(1) - 1);
        case 'I':  // CHT
            return rows.tab(count);
        case 'J':  // ED
            // 3 concerns the history alone. 0 to 2 are cast straight to Extent, so its enumerators
            // have to keep the order of the protocol; larger numbers must not reach the cast.
            if (given.value(0) == 3) return rows.eraseHistory();
            if (given.value(0) < 3) rows.eraseScreen(Screen::Extent(given.value(0)));
            return;
        case 'K':  // EL
            if (given.value(0) < 3) rows.eraseLine(Screen::Extent(given.value(0)));
            return;
        case 'L':  // IL
            return rows.insertLines(count);
        case 'M':  // DL
            return rows.deleteLines(count);
        case 'P':  // DCH
            return rows.deleteCharacters(count);
        case 'S':  // SU
            return rows.scrollUp(count);
        case 'T':  // SD
            return rows.scrollDown(count);
        case 'X':  // ECH
            return rows.eraseCharacters(count);
        case 'Z':  // CBT
            // Backward tabs are a negative count to the same method.
            return rows.tab(-count);
        case 'b':  // REP
            return repeat(count);
        case 'c':  // DA
            if (given.value(0) == 0) answer("\x1b[?62;22c");
            return;
        case 'd':  // VPA
            return rows.moveToRow(count - 1);
        case 'g':  // TBC
            if (given.value(0) == 0) rows.clearTab();
            if (given.value(0) == 3) rows.clearTabs();
            return;
        case 'h':  // SM
        case 'l':  // RM
            // One sequence may switch several modes: 4;20 with h turns on both. The final byte
            // alone decides between on and off.
            for (int i = 0; i < given.count; i++) setMode(given.value(i), given.finalByte == 'h');
            return;
        case 'm':  // SGR
            return setLook(given);
        case 'n':  // DSR
            return reportStatus(given);
        case 'r':  // DECSTBM
            // A bottom of zero stands for the last row. With 24 rows, 5;20 gives rows 4 to 19 and
            // 5;0 gives rows 4 to 23.
            return rows.setRows(count - 1, given.value(1) == 0 ? rows.rows() - 1 : given.value(1) - 1);
        case 's':  // SCOSC, or DECSLRM
            // The same final byte has two meanings, and private mode 69 decides: without column
            // margins it saves the cursor, with them it sets the left and right margin, where a
            // right one of zero means the last column.
            if (!rows.hasColumnMargins) return rows.save();
            return rows.setColumns(count - 1, given.value(1) == 0 ? rows.columns() - 1 : given.value(1) - 1);
        case 't':  // XTWINOPS
            return changeTitles(given);
        case 'u':  // SCORC
            return rows.restore();
        default:
            unknown('[' + given.text());
    }
}

// The same final byte means different things by what stands before it: p asks for a mode after $
// but resets after an exclamation mark. The parser puts 0x7F for more than one intermediate, which
// matches no case and so ends in the default.
void Emulator::privateCsi(const Sequence& given) {
    switch (named(given.privateMarker, given.intermediate, given.finalByte)) {
        case named('?', 0, 'h'):  // DECSET
        case named('?', 0, 'l'):  // DECRST
            for (int i = 0; i < given.count; i++) setPrivateMode(given.value(i), given.finalByte == 'h');
            return;
        case named('?', 0, 'J'):  // DECSED
            // The second argument sets the selective erase apart from the plain one in csi, which
            // leaves it out.
            if (given.value(0) < 3) rows.eraseScreen(Screen::Extent(given.value(0)), true);
            return;
        case named('?', 0, 'K'):  // DECSEL
            if (given.value(0) < 3) rows.eraseLine(Screen::Extent(given.value(0)), true);
            return;
        case named('?', 0, 'n'):  // DSR
            return reportStatus(given);
        case named('>', 0, 'c'):  // secondary DA
            if (given.value(0) == 0) answer("\x1b[>1;379;0c");
            return;
        case named('>', 0, 'm'):  // XTMODKEYS
            // 4;2 turns the longer key codes on and 4;0 turns them off. codeOf reads this flag to
            // decide whether a modified Return, Escape or Tab gets a code of its own.
            if (given.value(0) == 4 || !given.has(0)) mode.moreKeys = given.value(1) > 0;
            return;
        case named('?', '$', 'p'):  // DECRQM
        case named(0, '$', 'p'):  // DECRQM, ANSI modes
            return reportMode(given);
        case named(0, '!', 'p'):  // DECSTR
            return softReset();
        case named(0, ' ', 'q'):  // DECSCUSR
            // The numbers come in pairs, blinking and steady, and each pair falls together into
            // one shape: 1 and 2 give 0, 3 and 4 give 1, 5 and 6 give 2. The max keeps 0 from
            // going negative, so it equals 1.
            if (given.value(0) <= 6) mode.cursorShape = CursorShape(std::max(0, given.value(0) - 1) / 2);
            return;
        case named(0, '"', 'q'):  // DECSCA
            // Protection sits among the style marks of the pen but is changed here, not by the
            // style codes: a 0 in setLook keeps it.
            if (given.value(0) == 1)
                rows.pen().look.marks |= Mark::Protected;
            else
                rows.pen().look.marks &= ~quint32(Mark::Protected);
            return rows.penChanged();
        case named(0, '\'', '}'):  // DECIC
            return rows.insertColumns(given.number());
        case named(0, '\'', '~'):  // DECDC
            return rows.deleteColumns(given.number());
        default:
            unknown('[' + given.text());
    }
}

// Colours and styles

void Emulator::setLook(const Sequence& given) {
    // A reference to the pen itself, so the codes take effect in order: 1;0;3 leaves italic
    // without bold. The screen is told once, after the last code.
    Look& look = rows.pen().look;
    auto set = [&](quint32 marks) { look.marks |= marks; };
    auto drop = [&](quint32 marks) { look.marks &= ~marks; };
    for (int i = 0; i < given.count; i++) {
        // This also passes over the style of an underline, which case 4 reads without moving `i`.
        // Otherwise 4:3 would set the line and then italic as well.
        if (given.belongsToLast(i)) continue;  // of one that we do not know
        int code = given.value(i);
        switch (code) {
            case 0:
                // An empty parameter list gets here too, as the parser starts with one parameter
                // of zero. Protection and the link are not styles and outlive the reset.
                look = {.marks = look.marks & Mark::Protected, .link = look.link};
                break;
            case 1:
                set(Mark::Bold);
                break;
            case 2:
                set(Mark::Dim);
                break;
            case 3:
                set(Mark::Italic);
                break;
            case 4: {
                // 4 alone is style 1, and 4:3 is style 3. The number is cast to Underline, so one
                // beyond the last style changes nothing.
                int style = given.belongsToLast(i + 1) ? given.value(i + 1) : 1;
                if (style <= int(Underline::Dashed)) look.setLine(Underline(style));
                break;
            }
            case 5:
            case 6:
                set(Mark::Blinking);
                break;
            case 7:
                set(Mark::Inverse);
                break;
            case 8:
                set(Mark::Hidden);
                break;
            case 9:
                set(Mark::Struck);
                break;
            case 21:
                look.setLine(Underline::Double);
                break;
            case 22:
                // Bold and dim have no code of their own for turning off, so both go.
                drop(Mark::Bold | Mark::Dim);
                break;
            case 23:
                drop(Mark::Italic);
                break;
            case 24:
                look.setLine(Underline::None);
                break;
            case 25:
                drop(Mark::Blinking);
                break;
            case 27:
                drop(Mark::Inverse);
                break;
            case 28:
                drop(Mark::Hidden);
                break;
            case 29:
                drop(Mark::Struck);
                break;
            case 38:
            case 48:
            case 58: {
                // The count moves `i` past the whole colour. In 38;5;1;4 it is 2, so the loop goes
                // on with the 4; without the step, 5 and 1 would turn on blinking and bold.
                auto [colour, count] = readColour(given, i + 1);
                if (colour) (code == 38 ? look.text : code == 48 ? look.ground : look.underline) = *colour;
                i += count;
                break;
            }
            case 39:
                look.text = {};
                break;
            case 49:
                look.ground = {};
                break;
            case 53:
                set(Mark::Overlined);
                break;
            case 55:
                drop(Mark::Overlined);
                break;
            case 59:
                look.underline = {};
                break;
            default:
                // Each range holds eight palette colours, the bright ones starting at 8: 31 is
                // colour 1 and 92 is colour 10.
                if (code >= 30 && code < 38) look.text = {Colour::Palette | quint32(code - 30)};
                if (code >= 40 && code < 48) look.ground = {Colour::Palette | quint32(code - 40)};
                if (code >= 90 && code < 98) look.text = {Colour::Palette | quint32(code - 90 + 8)};
                if (code >= 100 && code < 108) look.ground = {Colour::Palette | quint32(code - 100 + 8)};
                // 38, 39, 48 and 49 have cases of their own, so the whole span from 30 to 49 can
                // be left out of this test.
                if (code < 30 || (code > 49 && code < 90) || code > 107) unknown('[' + number(code) + 'm');
        }
    }
    rows.penChanged();
}

// The reverse of setLook: the parameters that would bring back the present look. It starts with 0
// so that the result does not depend on what was set before. Bold on palette colour 1 gives
// 0;1;38:5:1. Protection and the link are not part of it.
QByteArray Emulator::describeLook() const {
    const Look& look = rows.cursor().look;
    QByteArray all = "0";
    constexpr std::pair<quint32, int> codes[] = {{Mark::Bold, 1},    {Mark::Dim, 2},    {Mark::Italic, 3}, {Mark::Blinking, 5},
                                              {Mark::Inverse, 7}, {Mark::Hidden, 8}, {Mark::Struck, 9}, {Mark::Overlined, 53}};
    for (auto [mark, code] : codes) {
        if (look.marks & mark) all += ';' + number(code);
    }
    if (look.line() != Underline::None) all += ";4:" + number(int(look.line()));
    // A default colour is of neither kind and adds nothing, as the leading 0 already stands for
    // it. The double colon leaves the colour space empty, the form readColour takes as a group of
    // five.
    for (auto [colour, code] : {std::pair{look.text, 38}, {look.ground, 48}, {look.underline, 58}}) {
        QRgb rgb = colour.number();
        if (colour.kind() == Colour::Palette) all += ';' + number(code) + ":5:" + number(int(rgb));
        if (colour.kind() == Colour::Rgb)
            all += ';' + number(code) + ":2::" + number(qRed(rgb)) + ':' + number(qGreen(rgb)) + ':' + number(qBlue(rgb));
    }
    return all;
}

// Modes

void Emulator::setMode(int number, bool on) {
    // Insertion belongs to the screen, while the line end mode is kept with the key modes, because
    // codeOf needs it for Return. A mode added here has to be added to modeState as well, or
    // reportMode answers that it is unknown.
    if (number == 4) rows.inserts = on;  // IRM
    if (number == 20) mode.newLine = on;  // LNM
}

std::optional<bool> Emulator::modeState(int number) const {
    if (number == 4) return rows.inserts;
    if (number == 20) return mode.newLine;
    return {};
}

void Emulator::setPrivateMode(int number, bool on) {
    // There is one setting for all three mouse modes, so the latest wins, and turning any of them
    // off stops the reports: after 1003 on and 1000 off nothing is reported.
    auto mouse = [&](MouseReports reports) { mode.mouse = on ? reports : MouseReports::None; };
    switch (number) {
        case 1:  // DECCKM
            mode.cursorKeys = on;
            return;
        case 3:  // DECCOLM
            // Widths do not change, but programs rely on the empty screen. Without leave nothing happens: resetting a terminal
            // sends this too.
            if (!mode.widthChanges) return;
            rows.resetMargins();
            rows.moveTo(0, 0);
            return rows.eraseScreen(Screen::Extent::All);
        case 5:  // DECSCNM
            mode.inverse = on;
            recoloured = rows.now();
            return;
        case 6:  // DECOM
            // The flag changes first, so that the move home already counts from the new origin.
            rows.pen().fromMargins = on;
            return rows.moveTo(0, 0);
        case 7:  // DECAWM
            rows.wraps = on;
            return;
        case 25:  // DECTCEM
            mode.cursorShown = on;
            return;
        case 40:  // DECCOLM allowed
            mode.widthChanges = on;
            return;
        case 45:  // reverse wraparound
            rows.wrapsBack = on;
            return;
        case 47:
        case 1047:
            return showAlternate(on, false);
        case 69:  // DECLRMM
            rows.hasColumnMargins = on;
            // Without the mode, programs can no longer set column margins, so none may stay
            // behind.
            if (!on) rows.resetColumnMargins();
            return;
        case 1000:
            return mouse(MouseReports::Clicks);
        case 1002:
            return mouse(MouseReports::Drags);
        case 1003:
            return mouse(MouseReports::Moves);
        case 1004:
            mode.focusReports = on;
            return;
        case 1006:  // SGR mouse
            mode.longMouse = on;
            return;
        case 1007:  // alternate scroll
            mode.wheelKeys = on;
            return;
        case 1048:
            return on ? rows.save() : rows.restore();
        case 1049:
            return showAlternate(on, true);
        case 2004:  // bracketed paste
            mode.pasteMarks = on;
            return;
        case 2026:  // synchronized output
            mode.heldBack = on;
            return;
        default:
            unknown("[?" + QByteArray::number(number) + (on ? 'h' : 'l'));
    }
}

// Covers the numbers of setPrivateMode except 3 and 1048, which act once and leave no state to ask
// for. Empty means unknown. 47, 1047 and 1049 give the same answer, since there is one alternate
// screen.
std::optional<bool> Emulator::privateModeState(int number) const {
    switch (number) {
        case 1:
            return mode.cursorKeys;
        case 5:
            return mode.inverse;
        case 6:
            return rows.cursor().fromMargins;
        case 7:
            return rows.wraps;
        case 25:
            return mode.cursorShown;
        case 40:
            return mode.widthChanges;
        case 45:
            return rows.wrapsBack;
        case 47:
        case 1047:
        case 1049:
            return rows.isAlternate();
        case 69:
            return rows.hasColumnMargins;
        case 1000:
            return mode.mouse == MouseReports::Clicks;
        case 1002:
            return mode.mouse == MouseReports::Drags;
        case 1003:
            return mode.mouse == MouseReports::Moves;
        case 1004:
            return mode.focusReports;
        case 1006:
            return mode.longMouse;
        case 1007:
            return mode.wheelKeys;
        case 2004:
            return mode.pasteMarks;
        case 2026:
            return mode.heldBack;
        default:
            return {};
    }
}

// The cursor is saved before the main screen goes and restored when it is back. A program that was killed has left the other
// screen behind for the next one.
void Emulator::showAlternate(bool on, bool andCursor) {
    // Only on the way in from the main screen: when the alternate one is already up, the cursor is
    // no longer that of the main screen.
    if (on && andCursor && !rows.isAlternate()) rows.save();
    bool wasShown = rows.isAlternate();
    rows.showAlternate(on);
    // 1049 clears even when the alternate screen is already up. 47 and 1047 clear only on a real
    // change, so repeating them keeps the contents; hence the state is read before the switch.
    if (on && (andCursor || !wasShown)) rows.eraseScreen(Screen::Extent::All);
    if (!on && andCursor) rows.restore();
}

// Answers

void Emulator::reportMode(const Sequence& given) {
    bool isPrivate = given.privateMarker == '?';
    // An empty state is answered with 0, on with 1 and off with 2. A question for private mode 25
    // while the cursor is shown gets ESC [?25;1$y.
    auto state = isPrivate ? privateModeState(given.value(0)) : modeState(given.value(0));
    answer(QByteArray(isPrivate ? "\x1b[?" : "\x1b[") + number(given.value(0)) + ';' +
           (!state   ? '0'
            : *state ? '1'
                     : '2') +
           "$y");
}

void Emulator::reportStatus(const Sequence& given) {
    bool isPrivate = given.privateMarker == '?';
    if (given.value(0) == 5 && !isPrivate) answer("\x1b[0n");
    if (given.value(0) != 6) return;
    const TextCursor& cursor = rows.cursor();
    // With the origin at the margins, positions are told from there, as moves are given. A cursor
    // in row 6 under a top margin of 4 is reported as row 3, counted from one.
    int row = cursor.row - (cursor.fromMargins ? rows.topMargin() : 0);
    int column = cursor.column - (cursor.fromMargins ? rows.leftMargin() : 0);
    answer((isPrivate ? "\x1b[?" : "\x1b[") + number(row + 1) + ';' + number(column + 1) + 'R');
}

void Emulator::changeTitles(const Sequence& given) {
    switch (given.value(0)) {
        case 18:
            return answer("\x1b[8;" + number(rows.rows()) + ';' + number(rows.columns()) + 't');
        case 22:
            // When the stack is full, the new title is dropped and the older ones stay.
            if (names.size() < mostTitles) names += name;
            return;
        case 23:
            // With nothing saved the present title stays, and no change is announced.
            if (names.isEmpty()) return;
            name = names.takeLast();
            return titleChanged();
        default:
            unknown('[' + given.text());
    }
}

}  // namespace qorv
