// Colours, filled shapes, borders and shadows. All of them fall on whole device pixels, and what is drawn again and again is
// copied from pictures: a path fill costs ten times as much.

#pragma once

#include <QColor>
#include <QPainter>
#include <QPainterPath>
#include <QPen>
#include <QRectF>

#include <vector>

namespace qorv {

QColor colorFromRgba(quint32 value);               // 0xRRGGBBAA, not Qt's order
quint32 rgbaFromColor(const QColor&);
QColor blended(const QColor& color, const QColor& over);       // opaque result
QColor faded(QColor color, double opacity);        // a translucent colour becomes more so

struct Tone {                                      // the appearance picks one when a view is built
    QColor light, dark;
    const QColor& in(bool darkAppearance) const { return darkAppearance ? dark : light; }
    bool operator==(const Tone&) const = default;
};
namespace tones {
extern const Tone orange, yellow, red, green, blue, grey;
}

// The outline of a box: `Shape::Capsule`, or simply a radius.
struct Shape {
    enum Kind {
        Rectangle,
        Rounded,                                   // continuous corners: the curve begins 1.28 radii before the corner
        Capsule,                                   // half circles at the shorter sides
        Ellipse,                                   // a circle in a square box
    };
    Kind kind = Rectangle;
    double radius = 0;

    Shape(Kind kind = Rectangle) : kind(kind) {}
    Shape(double radius) : kind(radius > 0 ? Rounded : Rectangle), radius(radius) {}
    bool operator==(const Shape&) const = default;
};
QPainterPath outline(const QRectF&, const Shape&); // radii never exceed half the shorter side

void fillShape(QPainter&, const QRectF&, const Shape&, const QColor&);
void drawBorder(QPainter&, const QRectF&, const Shape&, const QColor&, double width = 1);     // wholly inside the box

struct Shadow {
    QColor color;
    double blur = 0;                               // the deviation of the blur: it reaches three times as far
    QPointF offset = {};
    bool operator==(const Shadow&) const = default;
};
// Of a box that is painted over it: the middle, which a large box hides, is left out.
void drawShadow(QPainter&, const QRectF& box, const Shape&, const Shadow&);
QRectF shadowBounds(const QRectF& box, const Shadow&);

QPainterPath newPath();                            // fills by the winding rule
// Flat caps, mitred joins with limit 10. Dashes are lengths in pixels; those too fine to be seen are drawn solid.
QPen pen(const QColor&, double width, const std::vector<double>& dashes = {});

// Both edges on whole device pixels and at least one apart, so that neighbours never show a seam.
QRectF snapped(const QPainter&, const QRectF&);

}  // namespace qorv
