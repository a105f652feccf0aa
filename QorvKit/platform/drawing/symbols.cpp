/*
 * Draws symbols and the application's icon from SVG files embedded in the program. A symbol's
 * source is first adapted to the weight by replacing text in it, then rendered in black at the
 * wanted number of pixels and tinted, and the result is cached by name, size, weight and colour.
 * `drawSymbol` and `symbolImage` share that cache and differ in how they choose the size. The
 * application's icon is rendered anew at each call.
 */
#include "platform/drawing/symbols.h"

#include "platform/drawing/images.h"
#include "platform/drawing/pixels.h"
#include "platform/text/numbers.h"

#include <QFile>

static void loadDrawings() { Q_INIT_RESOURCE(drawings); }          // must stand outside of all namespaces

namespace qorv {

namespace {

// The static runs the registration once, before the first file is opened. A missing file gives an
// empty array, which `drawing` takes as an unknown name.
QByteArray embedded(const QString& name) {
    static const bool loaded = (loadDrawings(), true);
    QFile file(":/" + name);
    return loaded && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// Has the grid and the line width that `drawing` looks for, so it grows bolder like the symbols of
// the set.
const QByteArray unknownSymbol = R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16">
  <path fill="none" stroke="#000" stroke-width="1" d="M2 2h12v12H2z"/>
</svg>)";

// The set has one weight. The others get a line around every shape, in units of the 16 × 16 grid.
double addedWidth(Weight weight) {
    switch (weight) {
        case Weight::Light:
        case Weight::Regular: return 0;
        case Weight::Medium: return 0.2;
        case Weight::Semibold: return 0.4;
        case Weight::Bold: return 0.6;
        case Weight::Heavy: return 0.75;
    }
    return 0;
}

// The set's drawings are filled shapes, ours mostly lines of width 1. The grid grows by what is added, so nothing is cut off.
// Solid symbols stay as they are: a line around them would close what is cut out of them.
QByteArray drawing(const QString& name, Weight weight) {
    QByteArray svg = embedded("symbols/" + name + ".svg");
    if (svg.isEmpty()) svg = unknownSymbol;
    const double added = name.endsWith(".fill") ? 0 : addedWidth(weight);
    // Any opaque colour would do, since `picture` keeps only the coverage.
    if (added == 0) return svg.replace("\"currentColor\"", "\"#000\"");
    const auto number = [](double value) { return QByteArray::number(value, 'f', 2); };
    const QByteArray outline = "fill=\"#000\" stroke=\"#000\" stroke-linejoin=\"round\" stroke-width=\"" + number(added) + '"';
    svg.replace("fill=\"currentColor\"", outline);
    // Cannot hit the line just added around the filled shapes: its width is below 1 and written
    // with two decimals.
    svg.replace("stroke-width=\"1\"", "stroke-width=\"" + number(1 + added) + '"');
    // Half of the added line lies outside the shape. Semibold adds 0.4, so the box becomes "-0.20
    // -0.20 16.40 16.40".
    const QByteArray start = number(-added / 2), side = number(16 + added);
    return svg.replace("viewBox=\"0 0 16 16\"", "viewBox=\"" + start + ' ' + start + ' ' + side + ' ' + side + '"');
}

struct SymbolKey {
    QString name;
    int pixels;
    Weight weight;
    QRgb color;
    bool operator==(const SymbolKey&) const = default;
};
size_t qHash(const SymbolKey& key, size_t seed = 0) {
    return qHashMulti(seed, key.name, key.pixels, int(key.weight), key.color);
}
using SymbolPictures = PictureCache<SymbolKey, 8>;

QImage picture(const SymbolKey& key) {
    return perThread<SymbolPictures>().find(key, [&] {
        QImage drawn = drawOwnSvg(drawing(key.name, key.weight), {key.pixels, key.pixels});
        QPainter painter(&drawn);
        // Keeps the alpha of the drawing and takes the colour from the fill; a translucent colour
        // makes the symbol translucent too.
        painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
        painter.fillRect(drawn.rect(), QColor::fromRgba(key.color));
        return drawn;
    });
}

}  // namespace

void drawSymbol(QPainter& painter, const QRectF& box, const QString& name, Weight weight, const QColor& color) {
    const double side = std::min(box.width(), box.height());
    if (side <= 0) return;
    const auto grid = PixelGrid::below(painter);
    // A side of 16 at scale 1.5 gives 24 pixels. Without a grid the picture has twice the side, as
    // a reserve for the scaling below.
    const int pixels = std::max(1, toInt(rounded(side * (grid ? grid->scale : 2))));
    const QImage image = picture({name, pixels, weight, color.rgba()});
    if (grid) {
        // Half of the rounded picture in the painter's units, not half of `side`, so that rounding
        // does not shift the centre: 24 / 1.5 / 2 = 8.
        const double half = pixels / grid->scale / 2;
        grid->copy(painter, grid->at(box.center() - QPointF(half, half)), image);
    } else {
        painter.drawImage(QRectF(box.center() - QPointF(side, side) / 2, QSizeF(side, side)), image);
    }
}

QImage symbolImage(const QString& name, double size, Weight weight, const QColor& color, double ratio) {
    QImage image = picture({name, std::max(1, toInt(rounded(size * ratio))), weight, color.rgba()});
    // Changes this copy alone; the cached picture keeps its own ratio.
    image.setDevicePixelRatio(ratio);
    return image;
}

QImage applicationIcon(int pixels) { return drawOwnSvg(embedded("qorvel.svg"), {pixels, pixels}); }

QIcon applicationIcon() {
    QIcon icon;
    for (int pixels : {16, 24, 32, 48, 64, 128, 256}) icon.addPixmap(QPixmap::fromImage(applicationIcon(pixels)));
    return icon;
}

}  // namespace qorv
