// Keeps a picture of what a terminal shows and paints anew only the rows that look different.

#pragma once

#include "terminal/Emulator.h"
#include "terminal/TerminalLinks.h"
#include "terminal/TerminalSelection.h"
#include "terminal/Tiles.h"

#include <QImage>

namespace qorv {

class ScreenPainter {
   public:
    // What is to be seen besides the text itself.
    struct Extras {
        int top = 0;                               // the first row shown: below 0 when scrolled back
        TerminalSelection selection = {};
        std::optional<TerminalLinks::Link> link = {};                        // underlined
        bool hasKeyboard = false;
        bool blinkedOff = false;
    };

    void setFont(const Font&, double ratio);
    QSize cell() const { return tiles->cell(); }   // in device pixels, as everything here

    QRect paint(const Emulator&, const Extras&);   // what has changed in the picture
    const QImage& picture() const { return image; }
    QRgb ground(const Emulator&) const;            // of what the cells leave free
    bool hasBlinking() const { return blinking; }

   private:
    struct RowState {                              // all that a row's looks depend on
        qint64 number = std::numeric_limits<qint64>::min();
        quint64 changed = 0;
        std::pair<int, int> selected = {}, linked = {};
        int cursor = -1;
        CursorShape shape = {};
        bool hasKeyboard = false, blinkedOff = false, hasBlinking = false;
        bool operator==(const RowState&) const = default;
    };
    struct Colours { QRgb text, ground, line; };

    RowState stateOf(const Emulator&, const Extras&, int y) const;
    void paintRow(const Emulator&, int y, int row, RowState&);
    void paintText(const Screen&, Cell, const Look&, Colours, int x, int y, int columns);
    void paintLines(const Look&, Colours, int x, int y, int width);
    void paintCursor(QRgb, const RowState&, int x, int y, int width);
    Colours coloursOf(const Emulator&, const Look&) const;
    void fill(int x, int y, int width, int height, QRgb);
    quint32* pixels(int x, int y) { return bits + qsizetype(y) * across + x; }

    std::shared_ptr<Tiles> tiles;
    QImage image;
    quint32* bits = nullptr;                       // of the image, while it is painted
    qsizetype across = 0;
    std::vector<RowState> painted;
    quint64 coloured = 0;
    bool blinking = false;
};

}  // namespace qorv
