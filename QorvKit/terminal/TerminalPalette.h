// The colours of a terminal.

#pragma once

#include <QColor>

#include <array>

namespace qorv {

// Colours are 0xAARRGGBB; only the selection is translucent, with alpha 64 of 255.
struct TerminalPalette {
    QRgb background = 0xFFFFFFFF, foreground = 0xFF000000, cursor = 0xFF000000;
    QColor selection = QColor(0, 0, 0, 64);
    // Indexed by ANSI colour number, 0 to 7 normal and 8 to 15 bright, so 9 is 0xFFFF0000.
    std::array<QRgb, 16> ansi = {0xFF000000, 0xFFCD0000, 0xFF00CD00, 0xFFCDCD00, 0xFF0000EE, 0xFFCD00CD, 0xFF00CDCD, 0xFFE5E5E5,
                                 0xFF7F7F7F, 0xFFFF0000, 0xFF00FF00, 0xFFFFFF00, 0xFF5C5CFF, 0xFFFF00FF, 0xFF00FFFF, 0xFFFFFFFF};
    bool operator==(const TerminalPalette&) const = default;
};

}  // namespace qorv
