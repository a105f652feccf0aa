/*
 * Draws a project's icon, or else its first letter on a gradient that a hash of the name picks
 * from a fixed palette, and a similar tile for a symbol.
 */
#include "ui/controls/ProjectAvatar.h"

#include "platform/text/text.h"
#include "themes/ChromeColors.h"

#include <array>

namespace qorv {

using namespace view;

qint64 stableStringHash(const QString& text) {
    quint64 hash = 5381;
    // The cast keeps bytes above 127 positive where char is signed; the unsigned hash wraps on
    // overflow, which longer names rely on.
    for (char byte : text.toUtf8()) hash = hash * 33 + quint8(byte);
    return qint64(hash);
}

Gradient avatarColors(const QString& name) {
    static constexpr std::array<std::pair<QRgb, QRgb>, 8> palette{{
        {0x5B8DEF, 0x3A5FD9}, {0x34C8A0, 0x1E9E84}, {0xF2994A, 0xE5683B}, {0xB57BEE, 0x8B55D6},
        {0xEF6F8E, 0xD9456E}, {0x4FC3E8, 0x2D95D1}, {0xE6B93D, 0xD9952A}, {0x7ED06F, 0x4DAE4E},
    }};
    qint64 hash = stableStringHash(name);
    quint64 magnitude = hash < 0 ? 0 - quint64(hash) : quint64(hash);    // the smallest number has no positive one
    // For "a" the hash is 5381 * 33 + 97 = 177670, and modulo 8 that is 6, the seventh pair.
    // Reordering or extending the palette recolours names.
    auto [from, to] = palette[magnitude % palette.size()];
    return {.from = QColor(from), .to = QColor(to)};
}

View ProjectAvatar::body() {
    double side = len(size);
    if (icon) return Picture(*icon).frame({side, side}).clip(side * 0.22);
    QString letter = name.isEmpty() ? QStringLiteral("?") : upper(firstCharacters(name, 1));
    return Fill(avatarColors(name), size * 0.28).frame({side, side})
        .overlay(Text(letter).font(pt(size * 0.5), Bold, Design::Rounded).color(Qt::white).lines(1).label({}));
}

View ProjectTile(const QString& symbol, double size, double symbolSize) {
    double side = len(size);
    return Symbol(symbol, pt(symbolSize), Medium).color(chrome().textSecondary)
        .frame({side, side}).background(chrome().chip, side * 0.28);
}

}  // namespace qorv
