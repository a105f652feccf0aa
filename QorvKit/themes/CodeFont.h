// The font of code: for the canvas with the measures of its lines, for panels as a plain font.

#pragma once

#include "platform/drawing/fonts.h"

#include <QString>

#include <optional>

namespace qorv {

struct CodeFont {
    CodeFont(const std::optional<QString>& family, double size);
    static Font makeFont(const std::optional<QString>& family, double size);     // a missing family gives the usual one

    Font font;
    double size;
    double lineHeight;
    double baseline;                               // from the top of the line
    double charWidth;
    bool operator==(const CodeFont& other) const { return size == other.size && font == other.font; }
};

// Code in panels, in the user's family; `size` is that at interface size 13. Read while a view is built, like `chrome()`.
Font codeTextFont(double size, Weight = Weight::Regular);

}  // namespace qorv
