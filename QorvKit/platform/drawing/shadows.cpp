/*
 * Draws blurred shadows from cached pictures. drawShadow rounds the box to device pixels, shortens
 * it where its sides are straight, and finds or makes the picture for that key; shadowPicture
 * blurs a mask of the shape and colours it. The picture is then copied in slices, the middle ones
 * stretched to the real size. Picture, slices and starting point must all use the same reach, or
 * the shadow shifts against its box.
 */
#include "platform/drawing/pixels.h"
#include "platform/drawing/shapes.h"
#include "platform/text/numbers.h"

namespace qorv {

namespace {

// Three passes of a moving average come close to a Gaussian.
int averagedPixels(double deviation) { return toInt(rounded((std::sqrt(4 * deviation * deviation + 1) - 1) / 2)); }
int reachOf(double deviation) { return 3 * averagedPixels(deviation); }

struct ShadowKey {
    QSize size;                                    // all of them in device pixels
    Shape shape;
    double blur;
    QRgb color;
    bool operator==(const ShadowKey&) const = default;
};
size_t qHash(const ShadowKey& key, size_t seed = 0) {
    return qHashMulti(seed, key.size, int(key.shape.kind), key.shape.radius, key.blur, key.color);
}
using ShadowPictures = PictureCache<ShadowKey, 16>;

// Averages `count` values, `step` apart, each with its neighbours up to `radius` away.
void average(quint8* first, int count, qsizetype step, int radius, std::vector<quint8>& copy) {
    // The window slides: each step adds the value that enters and drops the one that leaves, so
    // the cost does not grow with the radius. The copy is needed because results overwrite the
    // values still to be dropped. Places beyond the ends count as 0, since the divisor stays the
    // full width.
    for (int i = 0; i < count; i++) copy[i] = first[i * step];
    const int width = 2 * radius + 1;
    int sum = 0;
    for (int i = 0; i < std::min(radius, count); i++) sum += copy[i];
    for (int i = 0; i < count; i++) {
        if (i + radius < count) sum += copy[i + radius];
        if (i - radius - 1 >= 0) sum -= copy[i - radius - 1];
        first[i * step] = quint8((sum + width / 2) / width);
    }
}

QImage shadowPicture(const ShadowKey& key) {
    const int reach = reachOf(key.blur), radius = averagedPixels(key.blur);
    QImage mask(key.size + QSize(2 * reach, 2 * reach), QImage::Format_Alpha8);
    mask.fill(0);
    {
        // This painter ends with its block, before the mask's bytes are changed directly.
        QPainter painter(&mask);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.fillPath(outline(QRectF(QPointF(reach, reach), QSizeF(key.size)), key.shape), Qt::black);
    }
    std::vector<quint8> copy(std::max(mask.width(), mask.height()));
    for (int pass = 0; pass < 3; pass++) {
        for (int y = 0; y < mask.height(); y++) average(mask.scanLine(y), mask.width(), 1, radius, copy);
        for (int x = 0; x < mask.width(); x++) average(mask.bits() + x, mask.height(), mask.bytesPerLine(), radius, copy);
    }
    QImage picture = emptyPicture(mask.size());
    QPainter painter(&picture);
    painter.drawImage(0, 0, mask);
    // Replaces the mask's black by the colour, in proportion to the blurred coverage.
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(picture.rect(), QColor::fromRgba(key.color));
    return picture;
}

struct Slice {
    int from, length, to, shownLength;
};

// A side that was shortened to `drawn` is shown as its two ends and the middle pixel between them, stretched.
std::vector<Slice> slices(int drawn, int shown) {
    if (drawn == shown) return {{0, drawn, 0, drawn}};
    // A picture 47 wide shown at 212 gives two ends of 23 and pixel 23 stretched over 212 - 46 =
    // 166. The length has to be odd for a single middle pixel, as 2 * corner + 1 + 2 * reach is.
    const int end = drawn / 2;
    return {{0, end, 0, end}, {end, 1, end, shown - 2 * end}, {drawn - end, end, shown - end, end}};
}

}  // namespace

QRectF shadowBounds(const QRectF& box, const Shadow& shadow) {
    // drawShadow rounds its reach after scaling the blur, so the two can differ a little; the 3
    // gives room for that. A blur of 2 reaches 6, so the bounds grow by 9.
    const double reach = reachOf(shadow.blur) + 3;
    return box.translated(shadow.offset).adjusted(-reach, -reach, reach, reach);
}

void drawShadow(QPainter& painter, const QRectF& box, const Shape& shape, const Shadow& shadow) {
    const auto grid = PixelGrid::below(painter);
    if (!grid || box.isEmpty() || shadow.color.alpha() == 0) return;
    const QRect pixels = grid->at(box.translated(shadow.offset));
    const double blur = shadow.blur * grid->scale;
    Shape scaled = shape;
    scaled.radius = shape.radius * grid->scale;

    // Beyond its corners every row and column looks the same, so one picture serves all larger boxes.
    const int reach = reachOf(blur), corner = reach + toInt(std::ceil(1.28 * scaled.radius));
    const bool hasStraightSides = shape.kind == Shape::Rectangle || shape.kind == Shape::Rounded;
    // What remains is both corners, each with its curve and the reach of the blur, and one pixel
    // between them. Radius 8 and reach 6 give a corner of 6 + 11 = 17, so the shape is at most 35
    // wide. Capsules and ellipses curve according to their whole size and cannot be shortened.
    const QSize drawn = hasStraightSides ? pixels.size().boundedTo({2 * corner + 1, 2 * corner + 1}) : pixels.size();
    const ShadowKey key{drawn, scaled, blur, shadow.color.rgba()};
    const QImage picture = perThread<ShadowPictures>().find(key, [&] { return shadowPicture(key); });

    const QPoint start = pixels.topLeft() - QPoint(reach, reach);
    const auto columns = slices(picture.width(), pixels.width() + 2 * reach);
    const auto rows = slices(picture.height(), pixels.height() + 2 * reach);
    InPixels inPixels(painter, *grid);
    for (const Slice& row : rows) {
        for (const Slice& column : columns) {
            const bool isHidden = row.length == 1 && column.length == 1 && rows.size() == 3 && columns.size() == 3;
            if (isHidden) continue;
            painter.drawImage(QRect(start.x() + column.to, start.y() + row.to, column.shownLength, row.shownLength), picture,
                              QRect(column.from, row.from, column.length, row.length));
        }
    }
}

}  // namespace qorv
