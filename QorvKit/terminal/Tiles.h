// Pictures of single characters for one font at one size, each drawn once. A screen is put together from them, which is ten
// times faster than typesetting its lines.

#pragma once

#include "platform/drawing/fonts.h"

#include <QHash>
#include <QSize>

#include <array>
#include <memory>
#include <optional>

namespace qorv {

struct Tile {
    enum Kind { Blank, Mask, Picture } kind = Blank;         // a mask takes the text's colour, a picture has its own
    int stride = 0;                                // an even number of pixels
    std::vector<quint32> pixels = {};              // premultiplied
};

class Tiles {
   public:
    // Terminals of one font share theirs. `ratio`: device pixels for each pixel.
    static std::shared_ptr<Tiles> of(const Font&, double ratio);
    Tiles(const Font&, double ratio);

    // All in device pixels. A cell is a whole number of them, or the gaps between letters would differ.
    QSize cell() const { return size; }
    int underline() const { return line; }         // its top
    int thickness() const { return stroke; }

    enum Style { Plain = 0, Bold = 1, Italic = 2 };
    const Tile& tile(char32_t, int columns, int style);
    const Tile& tile(const QString&, int columns, int style);
    void makeRoom();                               // between two frames: forgets everything once it is too much

   private:
    Tile draw(const QString&, int columns, int style) const;

    Font font;
    double ratio;
    QSize size;
    int baseline, line, stroke;
    std::array<std::optional<Tile>, 4 * 128> ascii;
    QHash<quint32, Tile> others;
    QHash<QString, Tile> clusters;
    qsizetype taken = 0;                           // bytes
};

}  // namespace qorv
