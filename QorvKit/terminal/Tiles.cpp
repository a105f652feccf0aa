/*
 * Draws characters into small pictures and keeps them for reuse. Tiles::of() gives views with the
 * same font and scale one shared set, whose constructor fixes the cell's measures. tile() looks a
 * character up and calls draw() when it is missing; draw() picks a font that has the sign, fits it
 * to its columns and sorts the result into blank, mask or picture. A reference from tile() may not
 * outlast the next call that adds a tile, or makeRoom().
 */
#include "terminal/Tiles.h"

#include "platform/drawing/pixels.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

namespace qorv {

namespace {

constexpr qsizetype most = 32 << 20;               // bytes

Font styled(Font font, int style) {
    if (style & Tiles::Bold) font.weight = Weight::Bold;
    font.italic = style & Tiles::Italic;
    return font;
}

// The chosen font where it has the sign. Programs colour ticks, crosses and arrows, so others come from fonts for text; coloured
// pictures are only for what is one by itself or asks to be. The interface's own font has letters in the place of private signs.
Font withSign(const QString& text, Font font) {
    const std::u32string signs = scalars(text);
    if (signs.empty() || signs[0] < 0x80) return font;
    // U+2714, a tick, is no picture by itself and goes to the text fonts; followed by U+FE0F it
    // asks to be one.
    const bool isPicture = u_hasBinaryProperty(UChar32(signs[0]), UCHAR_EMOJI_PRESENTATION) || text.contains(QChar(0xFE0F));
    if (!isPicture && covers(font, signs[0])) return font;
    static const QStringList pictures = {"Noto Color Emoji"};
    static const QStringList others = {"JetBrains Mono", "DejaVu Sans Mono", "Symbols Nerd Font Mono", "Noto Sans Symbols",
                                       "Noto Sans Symbols2", "Noto Sans Math", "DejaVu Sans", "D050000L"};
    // The first family that is there and has the sign wins. If none does, the chosen font stays.
    // The first code point decides for the whole cluster.
    for (const QString& family : isPicture ? pictures : others) {
        const auto found = fontForFamily(family, font.size);
        if (!found || !covers(*found, signs[0])) continue;
        font.family = family;
        break;
    }
    return font;
}

bool joinsItsNeighbours(const QString& text) { return text.size() == 1 && text[0] >= QChar(0x2500) && text[0] <= QChar(0x259F); }

// The old line-drawing set has lines at five heights. Fonts know only the middle one; this is how far the others are from it, in
// parts of a row.
double heightOfLine(const QString& text) {
    constexpr double heights[] = {-0.4, -0.2, 0.2, 0.4};
    const int line = text.size() == 1 ? text[0].unicode() - 0x23BA : -1;
    return line >= 0 && line < 4 ? heights[line] : 0;
}

// Lines and blocks must reach the edges of their cell, whatever the font's measures are.
QTransform stretched(const Font& font, QSizeF cell, double baseline) {
    QRectF across = TextLine(u"─", font).ink(), down = TextLine(u"│", font).ink();
    // Without ink the scales below would divide by zero.
    if (across.width() <= 0 || down.height() <= 0) return {};
    QTransform transform;
    if (across.left() > 0 || across.right() < cell.width()) {
        // The later call acts on points first: ink from 1 to 7 in a cell 8 wide is moved to 0 to
        // 6, then scaled by 8/6 to reach 0 to 8. Both measured lines give one transform for all
        // such signs, so that corners still meet them.
        transform.scale(cell.width() / across.width(), 1);
        transform.translate(-across.left(), 0);
    }
    if (down.top() > -baseline || down.bottom() < cell.height() - baseline) {
        transform *= QTransform::fromScale(1, cell.height() / down.height());
        transform *= QTransform::fromTranslate(0, -baseline - down.top() * cell.height() / down.height());
    }
    return transform;
}

Tile::Kind kindOf(const std::vector<quint32>& pixels) {
    Tile::Kind kind = Tile::Blank;
    for (quint32 pixel : pixels) {
        // White that is premultiplied has four equal bytes, such as 0x80808080 at half cover.
        // Opaque red, 0xFFFF0000, has not, so the tile keeps its own colours.
        if (pixel != (pixel & 0xFF) * 0x01010101) return Tile::Picture;
        if (pixel) kind = Tile::Mask;
    }
    return kind;
}

}  // namespace

std::shared_ptr<Tiles> Tiles::of(const Font& font, double ratio) {
    // The list holds weak pointers, so a set goes when its last user does, and its entry at the
    // next call.
    struct Known { Font font; double ratio; std::weak_ptr<Tiles> tiles; };
    static std::vector<Known> known;
    std::erase_if(known, [](const Known& one) { return one.tiles.expired(); });
    for (const Known& one : known) {
        if (one.font == font && one.ratio == ratio) return one.tiles.lock();
    }
    auto tiles = std::make_shared<Tiles>(font, ratio);
    known.push_back({font, ratio, tiles});
    return tiles;
}

Tiles::Tiles(const Font& font, double ratio) : font(font), ratio(ratio) {
    const FontSizes sizes = measure(font);
    size = {std::max(1, toInt(rounded(widthOf(u"0", font) * ratio))),
            std::max(1, toInt(std::ceil(sizes.height() * ratio - 0.01)))};
    baseline = toInt(rounded(sizes.ascent * ratio));
    stroke = std::max(1, toInt(rounded(font.size * ratio / 14)));
    // Held back so that the whole stroke stays inside the cell.
    line = std::min(size.height() - stroke, baseline + std::max(stroke, toInt(rounded(sizes.descent * ratio / 3))));
}

const Tile& Tiles::tile(char32_t c, int columns, int style) {
    auto make = [&] { return draw(QString::fromUcs4(&c, 1), columns, style); };
    if (c < 128) {
        // Four styles lie side by side: bold "A" is 65 * 4 + 1 = 261. The key leaves out the
        // columns, so a character has to come with the same number each time. These tiles are
        // neither counted nor forgotten.
        auto& known = ascii[c * 4 + style];
        if (!known) known = make();
        return *known;
    }
    quint32 key = c << 2 | quint32(style);
    auto known = others.find(key);
    if (known == others.end()) {
        known = others.insert(key, make());
        taken += qsizetype(known->pixels.size()) * 4;
    }
    return *known;
}

const Tile& Tiles::tile(const QString& text, int columns, int style) {
    // The style goes along as a last character, which keeps bold and plain apart.
    QString key = text + QChar(style);
    auto known = clusters.find(key);
    if (known == clusters.end()) {
        known = clusters.insert(key, draw(text, columns, style));
        taken += qsizetype(known->pixels.size()) * 4;
    }
    return *known;
}

void Tiles::makeRoom() {
    if (taken < most) return;
    others.clear();
    clusters.clear();
    taken = 0;
}

Tile Tiles::draw(const QString& character, int columns, int style) const {
    const double raised = heightOfLine(character);
    const QString text = raised == 0 ? character : QStringLiteral("─");
    const Shaping shaping{.ligatures = false};
    Font face = withSign(text, styled(font, style));
    const QSizeF room(size.width() * columns / ratio, size.height() / ratio);
    TextLine drawn(text, face, {}, shaping);
    // Signs of a foreign font may be far wider than their columns.
    if (drawn.width() > 1.2 * room.width()) {
        face.size *= room.width() / drawn.width();
        drawn = TextLine(text, face, {}, shaping);
    }

    // An odd width gets one clear column more: 13 becomes 14, 16 stays.
    QImage picture = emptyPicture({(size.width() * columns + 1) & ~1, size.height()});
    {
        QPainter painter(&picture);
        painter.scale(ratio, ratio);
        QPointF start((room.width() - drawn.width()) / 2, baseline / ratio);
        if (joinsItsNeighbours(text)) {
            painter.translate(0, start.y() + raised * room.height());
            painter.setTransform(stretched(face, room, start.y()), true);
            start = {};
        } else if (columns == 1 && std::abs(start.x()) * ratio < 1) {
            start.setX(0);                         // letters keep the places that the font gives them
        }
        // White makes each byte equal to the cover, which is what kindOf() looks for.
        drawn.draw(painter, start, Qt::white);
    }
    Tile tile{.stride = picture.width()};
    auto* pixels = reinterpret_cast<const quint32*>(picture.constBits());
    tile.pixels.assign(pixels, pixels + qsizetype(picture.width()) * picture.height());
    tile.kind = kindOf(tile.pixels);
    if (tile.kind == Tile::Blank) tile.pixels.clear();
    return tile;
}

}  // namespace qorv
