// The font files behind `Font`; for the files of this layer that shape text.

#pragma once

#include "platform/drawing/fonts.h"

#include <QRawFont>
#include <QTextLayout>

#include <array>
#include <optional>

namespace qorv {

// Text is shaped at this size, without hinting, and scaled to the one that is wanted: widths are then proportional.
inline constexpr double shapingSize = 100;

struct Face {                                      // one family, weight and slant
    QFont font;                                    // at the shaping size
    QRawFont raw;                                  // its main family alone
    FontSizes sizes;                               // of a font of one pixel
    double space = 0;                              // the width of a space in it
    struct Sign {
        quint32 glyph = 0;
        double width = 0;                          // in a font of one pixel
    };
    static bool isSign(QChar c) { return c >= u' ' && c <= u'~'; }
    const Sign& sign(QChar c) const {
        auto& known = signs[c.unicode() - u' '];
        return known ? *known : *(known = readSign(c));
    }

   private:
    Sign readSign(QChar) const;
    mutable std::array<std::optional<Sign>, 95> signs;             // each read when it is first needed: that is slow
};
const Face& faceOf(const Font&);                   // of the calling thread; stays until it ends

// For a layout in such a font: from left to right, in fractions of a pixel, each character as it is written.
void prepareLayout(QTextLayout&, const Face&, QTextOption::WrapMode);

// A font at any exact size. Making one is slow for colour emoji, so they are kept.
QRawFont resized(const QRawFont& shaped, double size);

}  // namespace qorv
