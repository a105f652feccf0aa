/*
 * Paints filled shapes and borders, and supplies the paths and pens for them. fillShape and
 * drawBorder both lead to drawShape, which has three ways: painting in the painter's own units
 * where there is no pixel grid, painting in device pixels for large shapes and opaque rectangles,
 * and copying a cached picture for the rest. Sizes, radii and line widths are scaled to device
 * pixels before the last two.
 */
#include "platform/drawing/shapes.h"

#include "platform/drawing/pixels.h"
#include "platform/text/numbers.h"

namespace qorv {

namespace {

// Larger ones are filled as paths: their pictures would not be seen often enough to pay.
constexpr int largestPicture = 6400;

struct ShapeKey {
    QSize size;                                    // all of them in device pixels
    Shape shape;
    double line;                                   // 0: filled
    QRgb color;
    bool operator==(const ShapeKey&) const = default;
};
size_t qHash(const ShapeKey& key, size_t seed = 0) {
    return qHashMulti(seed, key.size, int(key.shape.kind), key.shape.radius, key.line, key.color);
}
using ShapePictures = PictureCache<ShapeKey, 8>;

void paintShape(QPainter& painter, const QRectF& rect, const Shape& shape, double line, const QColor& color) {
    painter.setRenderHint(QPainter::Antialiasing);
    if (line == 0) {
        painter.fillPath(outline(rect, shape), color);
        return;
    }
    const double half = line / 2;
    Shape moved = shape;
    moved.radius = std::max(0.0, shape.radius - half);
    painter.strokePath(outline(rect.adjusted(half, half, -half, -half), moved), pen(color, line));
}

// `line` 0 fills the shape.
void drawShape(QPainter& painter, const QRectF& rect, const Shape& shape, double line, const QColor& color) {
    if (rect.isEmpty() || color.alpha() == 0) return;
    const auto grid = PixelGrid::below(painter);
    if (!grid) {
        // paintShape leaves smoothing switched on, so the painter's state is put back afterwards.
        painter.save();
        paintShape(painter, rect, shape, line, color);
        painter.restore();
        return;
    }
    QRect pixels = grid->at(rect);
    // Rounding may leave no width at all: from 10.1 to 10.3 both edges fall on 10, and one pixel
    // is still shown.
    pixels.setSize(pixels.size().expandedTo({1, 1}));
    // Borders are whole pixels thick: 1.3 at scale 2 becomes 3, and 0.1 becomes 1. The 0 has to
    // stay 0, since it means filled.
    const double thickness = line > 0 ? std::max(1.0, rounded(line * grid->scale)) : 0;
    Shape scaled = shape;
    scaled.radius = shape.radius * grid->scale;
    const bool isPlain = shape.kind == Shape::Rectangle && line == 0;
    if (qint64(pixels.width()) * pixels.height() > largestPicture || (isPlain && color.alpha() == 255)) {
        InPixels inPixels(painter, *grid);
        if (isPlain) return painter.fillRect(pixels, color);
        const bool wasSmooth = painter.testRenderHint(QPainter::Antialiasing);
        paintShape(painter, pixels, scaled, thickness, color);
        painter.setRenderHint(QPainter::Antialiasing, wasSmooth);
        return;
    }
    // The place is not part of the key, so equal shapes in different places share one picture.
    const ShapeKey key{pixels.size(), scaled, thickness, color.rgba()};
    grid->copy(painter, pixels.topLeft(), perThread<ShapePictures>().find(key, [&] {
        QImage picture = emptyPicture(key.size);
        QPainter inside(&picture);
        paintShape(inside, picture.rect(), scaled, thickness, color);
        return picture;
    }));
}

// One cubic for each corner, from `reach` before it to `reach` after it, through the middle of the arc with this radius.
QPainterPath roundedOutline(const QRectF& box, double radius) {
    const double reach = std::min({1.28 * radius, box.width() / 2, box.height() / 2});
    const double middle = radius * (1 - M_SQRT1_2);
    // The middle of a cubic lies (reach + 3 * pull) / 8 from the corner along each side; this
    // solves for the pull that puts it on the arc. Radius 10 has its middle at 2.93 and reach
    // 12.8, so pull is 3.54. In a box of 20 x 20 the reach is only 10 and pull 4.48, which is
    // nearly a circle.
    const double pull = std::max(0.0, (8 * middle - reach) / 3);
    QPainterPath path = newPath();
    const auto corner = [&](QPointF at, QPointF in, QPointF out) {
        path.lineTo(at - in * reach);
        path.cubicTo(at - in * pull, at + out * pull, at + out * reach);
    };
    path.moveTo(box.left() + reach, box.top());
    corner(box.topRight(), {1, 0}, {0, 1});
    corner(box.bottomRight(), {0, 1}, {-1, 0});
    corner(box.bottomLeft(), {-1, 0}, {0, -1});
    corner(box.topLeft(), {0, -1}, {1, 0});
    path.closeSubpath();
    return path;
}

}  // namespace

QPainterPath newPath() {
    QPainterPath path;
    // With Qt's default rule, parts of a path that overlap could become holes.
    path.setFillRule(Qt::WindingFill);
    return path;
}

QPen pen(const QColor& color, double width, const std::vector<double>& dashes) {
    if (!(width > 0)) return Qt::NoPen;            // Qt would draw a line of one pixel
    QPen result(color, width, Qt::SolidLine, Qt::FlatCap, Qt::SvgMiterJoin);
    result.setMiterLimit(10);
    double sum = 0;
    bool valid = !dashes.empty();
    for (double dash : dashes) {
        valid = valid && dash >= 0 && std::isfinite(dash);
        sum += dash;
    }
    if (!valid || sum < 0.5) return result;        // a hostile diagram would have us paint millions of them
    QList<qreal> pattern;
    // Qt wants an even number of entries, measured in pen widths, so an odd list is run through
    // twice. Dashes 6, 2, 4 at width 2 become 3, 1, 2, 3, 1, 2.
    for (size_t i = 0; i < dashes.size() * (1 + dashes.size() % 2); i++) pattern.append(dashes[i % dashes.size()] / width);
    result.setDashPattern(pattern);
    return result;
}

QPainterPath outline(const QRectF& box, const Shape& shape) {
    const double shorter = std::min(box.width(), box.height());
    QPainterPath path = newPath();
    switch (shape.kind) {
        case Shape::Rectangle: path.addRect(box); break;
        // The inner max matters when paintShape has moved the edges of a thin box past each other:
        // std::clamp is undefined when its upper bound is below the lower.
        case Shape::Rounded: return roundedOutline(box, std::clamp(shape.radius, 0.0, std::max(0.0, shorter / 2)));
        case Shape::Capsule: path.addRoundedRect(box, shorter / 2, shorter / 2); break;
        case Shape::Ellipse: path.addEllipse(box); break;
    }
    return path;
}

void fillShape(QPainter& painter, const QRectF& box, const Shape& shape, const QColor& color) {
    drawShape(painter, box, shape, 0, color);
}

void drawBorder(QPainter& painter, const QRectF& box, const Shape& shape, const QColor& color, double width) {
    if (width > 0) drawShape(painter, box, shape, width, color);
}

QRectF snapped(const QPainter& painter, const QRectF& rect) {
    const auto grid = PixelGrid::below(painter);
    if (!grid) return rect;
    const QRect pixels = grid->at(rect);
    // Back in the painter's units, at least one pixel large: at scale 2 and origin 0, a width from
    // 0.3 to 0.4 becomes 0.5 to 1.
    return {(QPointF(pixels.topLeft()) - grid->origin) / grid->scale,
            QSizeF(pixels.size().expandedTo({1, 1})) / grid->scale};
}

}  // namespace qorv
