/*
 * Draws a terminal's visible rows into an image and gives back the area that changed. For each
 * row, paint gathers what its looks depend on, compares that with the state kept from the last
 * time and draws the row again only if they differ. A row goes cell by cell: text with its ground,
 * then lines, then a cursor that isn't filled, through a pixel pointer that paint sets first.
 * setFont has to come before paint, since the tiles give the size of a cell.
 */
#include "terminal/ScreenPainter.h"

#include <algorithm>
#include <cstring>

namespace qorv {

namespace {

// Two pixels at a time, a channel in each lane.
using Lanes = quint16 __attribute__((vector_size(16)));
using Bytes = quint8 __attribute__((vector_size(8)));

Lanes twice(QRgb colour) {
    quint64 both = quint64(colour) << 32 | colour;
    Bytes bytes;
    std::memcpy(&bytes, &both, 8);
    return __builtin_convertvector(bytes, Lanes);
}

// A mask lies between the ground and the text's colour; a picture covers the ground.
void mix(quint32* to, const quint32* from, int width, Lanes text, Lanes ground, bool isMask) {
    for (int x = 0; x < width; x += 2) {
        Bytes bytes;
        std::memcpy(&bytes, from + x, 8);
        Lanes part = __builtin_convertvector(bytes, Lanes);
        Lanes result;
        if (isMask) {
            part += part >> 7;                     // 255 becomes 256
            // The two weights add up to 256, so no lane passes 255 * 256 = 65280 and 16 bits are
            // enough. A mask of 128 becomes 129: text 255 on ground 0 gives 255 * 129 >> 8 = 128.
            result = (ground * (256 - part) + text * part) >> 8;
        } else {
            // Lanes 3 and 7 hold alpha, as the bytes of a pixel lie blue, green, red, alpha in
            // little-endian memory. The picture's colours must already be multiplied by their
            // alpha, or the sum could pass 255.
            Lanes alpha = __builtin_shufflevector(part, part, 3, 3, 3, 3, 7, 7, 7, 7);
            result = part + ((ground * (255 - alpha)) >> 8);
        }
        bytes = __builtin_convertvector(result, Bytes);
        // Loads take pairs, so an odd width reads one pixel beyond it from the tile. The store
        // then writes one pixel only, or it would spoil the cell to the right.
        std::memcpy(to + x, &bytes, x + 1 < width ? 8 : 4);
    }
}

QRgb between(QRgb a, QRgb b, int percent) {
    auto channel = [&](int from, int to) { return from + (to - from) * percent / 100; };
    return qRgb(channel(qRed(a), qRed(b)), channel(qGreen(a), qGreen(b)), channel(qBlue(a), qBlue(b)));
}

}  // namespace

void ScreenPainter::setFont(const Font& font, double ratio) {
    tiles = Tiles::of(font, ratio);
    // With no states kept, every row counts as new at the next paint, even if the size of a cell
    // stays the same.
    painted.clear();
}

QRect ScreenPainter::paint(const Emulator& terminal, const Extras& extras) {
    const Screen& screen = terminal.screen();
    const QSize size(cell().width() * screen.columns(), cell().height() * screen.rows());
    if (image.size() != size) {
        image = QImage(size, QImage::Format_RGB32);
        // A new image has no defined contents, so no row may pass as painted.
        painted.clear();
    }
    if (coloured != terminal.coloursChanged()) painted.clear();
    coloured = terminal.coloursChanged();
    painted.resize(screen.rows());
    tiles->makeRoom();

    bits = reinterpret_cast<quint32*>(image.bits());
    across = image.bytesPerLine() / 4;
    blinking = false;
    int first = screen.rows(), last = -1;
    for (int y = 0; y < screen.rows(); y++) {
        RowState now = stateOf(terminal, extras, y);
        // Whether a row blinks is known only once paintRow has gone through its looks, so the
        // comparison borrows the last answer. A row without blinking text borrows the old phase
        // too, and a change of phase alone doesn't paint it again.
        now.hasBlinking = painted[y].hasBlinking;
        if (!now.hasBlinking) now.blinkedOff = painted[y].blinkedOff;
        if (painted[y] != now) {
            paintRow(terminal, y, y + extras.top, now);
            painted[y] = now;
            first = std::min(first, y);
            last = y;
        }
        blinking |= now.hasBlinking;
    }
    if (last < 0) return {};
    // One rectangle from the first to the last painted row, with untouched rows between them: rows
    // 2 and 5 at a cell height of 20 give y 40 and height 80.
    return {0, first * cell().height(), size.width(), (last - first + 1) * cell().height()};
}

ScreenPainter::RowState ScreenPainter::stateOf(const Emulator& terminal, const Extras& extras, int y) const {
    const Screen& screen = terminal.screen();
    const int row = y + extras.top;
    RowState state{.number = screen.number(row), .changed = screen.row(row).changed, .blinkedOff = extras.blinkedOff};
    if (auto selected = extras.selection.columnsIn(state.number, screen.columns()))
        state.selected = {selected->from, selected->to};
    if (extras.link) {
        for (auto& span : extras.link->spans) {
            if (span.row == row) state.linked = {span.column, span.column + span.count};
        }
    }
    // Shape and keyboard stay unset in other rows, so a change of focus repaints the cursor's row
    // alone. With top at -3, a cursor in row 5 is met at y 8.
    if (terminal.modes().cursorShown && screen.cursor().row == row) {
        state.cursor = screen.cursor().column;
        state.shape = terminal.modes().cursorShape;
        state.hasKeyboard = extras.hasKeyboard;
    }
    return state;
}

ScreenPainter::Colours ScreenPainter::coloursOf(const Emulator& terminal, const Look& look) const {
    QRgb text = terminal.colour(look.text, terminal.foreground()), ground = terminal.colour(look.ground, terminal.background());
    if (bool(look.marks & Mark::Inverse) != terminal.modes().inverse) std::swap(text, ground);
    if (look.marks & Mark::Dim) text = between(text, ground, 50);
    // Taken before the text is hidden, so the underline of hidden text keeps its colour.
    QRgb line = terminal.colour(look.underline, text);
    if (look.marks & Mark::Hidden) text = ground;
    return {text, ground, line};
}

QRgb ScreenPainter::ground(const Emulator& terminal) const { return coloursOf(terminal, {}).ground; }

void ScreenPainter::paintRow(const Emulator& terminal, int y, int row, RowState& state) {
    const Screen& screen = terminal.screen();
    const Row& text = screen.row(row);
    const int width = cell().width(), top = y * cell().height();
    const bool isCursorFilled = state.hasKeyboard && state.shape == CursorShape::Block;
    // The loop below steps over the second half of a wide character and would never meet a cursor
    // there, so it moves to the first half, say from column 5 to 4.
    const int cursor = state.cursor > 0 && text.at(state.cursor).text & Cell::Tail ? state.cursor - 1 : state.cursor;

    const QRgb cursorColour = terminal.modes().inverse ? terminal.background() : terminal.cursorColour();

    std::optional<quint32> known;
    Look look;
    Colours usual{};
    state.hasBlinking = false;
    for (int column = 0, columns = 1; column < screen.columns(); column += columns) {
        const Cell cell = text.at(column);
        columns = cell.text & Cell::Wide && column + 1 < screen.columns() ? 2 : 1;
        if (known != cell.look) {
            known = cell.look;
            look = screen.look(cell.look);
            usual = coloursOf(terminal, look);
            state.hasBlinking |= bool(look.marks & Mark::Blinking);
        }
        Colours colours = usual;
        if (column >= state.selected.first && column < state.selected.second) {
            const QColor& selection = terminal.palette().selection;
            // The selection's alpha says how far it covers the ground: 128 gives 128 * 100 / 255 =
            // 50 percent.
            colours.ground = between(colours.ground, selection.rgb(), selection.alpha() * 100 / 255);
        }
        if (isCursorFilled && column == cursor) colours = {ground(terminal), cursorColour, ground(terminal)};
        if (look.marks & Mark::Blinking && state.blinkedOff) colours.text = colours.ground;

        // The order matters: text covers the whole cell, ground included, so lines and cursor have
        // to follow.
        paintText(screen, cell, look, colours, column * width, top, columns);
        paintLines(look, colours, column * width, top, columns * width);
        if (column >= state.linked.first && column < state.linked.second) {
            fill(column * width, top + tiles->underline(), columns * width, tiles->thickness(), colours.text);
        }
        if (column == cursor && !isCursorFilled) paintCursor(cursorColour, state, column * width, top, columns * width);
    }
}

void ScreenPainter::paintText(const Screen& screen, Cell cell, const Look& look, Colours colours, int x, int y, int columns) {
    const int width = columns * this->cell().width(), height = this->cell().height();
    const int style = (look.marks & Mark::Bold ? Tiles::Bold : 0) | (look.marks & Mark::Italic ? Tiles::Italic : 0);
    const quint32 value = cell.text & Cell::Value;
    static const Tile blank;
    const Tile& tile = cell.text & Cell::Cluster          ? tiles->tile(screen.text(cell), columns, style)
                       : cell.text & Cell::Tail || !value ? blank
                                                          : tiles->tile(char32_t(value), columns, style);
    if (tile.kind == Tile::Blank) return fill(x, y, width, height, colours.ground);
    const Lanes text = twice(colours.text), ground = twice(colours.ground);
    for (int line = 0; line < height; line++) {
        mix(pixels(x, y + line), tile.pixels.data() + line * tile.stride, width, text, ground, tile.kind == Tile::Mask);
    }
}

void ScreenPainter::paintLines(const Look& look, Colours colours, int x, int y, int width) {
    const int thick = tiles->thickness(), height = cell().height(), line = y + tiles->underline();
    if (look.marks & Mark::Struck) fill(x, y + height / 2, width, thick, colours.text);
    if (look.marks & Mark::Overlined) fill(x, y, width, thick, colours.text);
    // `offset` gets the number of a piece and says how far it sinks, at most to the cell's bottom;
    // below 0 leaves a gap. Numbers count from the picture's left edge, not the cell's, so the
    // pattern doesn't begin anew in each cell: with length 2, a cell at x 9 starts with piece 4.
    auto pieces = [&](int length, auto offset) {
        for (int at = 0; at < width; at += length) {
            int lower = offset((x + at) / length);
            if (lower >= 0)
                fill(x + at, std::min(line + lower, y + height - thick), std::min(length, width - at), thick, colours.line);
        }
    };
    switch (look.line()) {
        case Underline::None: return;
        case Underline::Single: return fill(x, line, width, thick, colours.line);
        case Underline::Double:
            fill(x, std::min(line + 2 * thick, y + height - thick), width, thick, colours.line);
            // If the lower line was pushed up to the bottom edge, the upper one moves up as well
            // to keep a gap: height 20, thickness 2 and underline 16 give lines at 18 and 14.
            return fill(x, line - (line + 2 * thick > y + height - thick ? thick : 0), width, thick, colours.line);
        case Underline::Curly:
            return pieces(2 * thick, [&](int piece) { return piece % 2 ? thick : 0; });
        case Underline::Dotted:
            return pieces(thick, [](int piece) { return piece % 2 ? -1 : 0; });
        case Underline::Dashed:
            return pieces(3 * thick, [](int piece) { return piece % 2 ? -1 : 0; });
    }
}

// A frame while the keyboard is elsewhere.
void ScreenPainter::paintCursor(QRgb colour, const RowState& state, int x, int y, int width) {
    const int thick = tiles->thickness(), height = cell().height();
    if (state.hasKeyboard && state.shape == CursorShape::Bar) return fill(x, y, 2 * thick, height, colour);
    if (state.hasKeyboard) return fill(x, y + height - 2 * thick, width, 2 * thick, colour);
    fill(x, y, width, thick, colour);
    fill(x, y + height - thick, width, thick, colour);
    fill(x, y, thick, height, colour);
    fill(x + width - thick, y, thick, height, colour);
}

// Clips nothing: the caller keeps the rectangle inside the image. The top byte of an RGB32 pixel
// has to be 255.
void ScreenPainter::fill(int x, int y, int width, int height, QRgb colour) {
    for (int line = 0; line < height; line++) std::fill_n(pixels(x, y + line), width, colour | 0xFF000000);
}

}  // namespace qorv
