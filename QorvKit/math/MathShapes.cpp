/*
 * Draws the outlines of growing math signs from a few numbers. The public functions divide the
 * lengths they get by em, build a path in ems with y growing downward, and hand it to scaled(),
 * which multiplies path, width, height and stroke by em again. Several signs are built facing one
 * way and mirrored for the other. Nothing is kept between calls, so a result depends on the
 * arguments alone.
 */
#include "math/MathShapes.h"

#include "platform/drawing/shapes.h"

#include <numbers>

// All numbers are parts of an em, unless they are named otherwise.

namespace qorv::MathShapes {

namespace {

using Points = std::vector<QPointF>;

// Needs at least one point, as front() of an empty vector is undefined.
void addPolygon(QPainterPath& path, const Points& points) {
    path.moveTo(points.front());
    for (size_t i = 1; i < points.size(); i++) path.lineTo(points[i]);
    path.closeSubpath();
}

QPainterPath polygon(const Points& points) {
    QPainterPath path = newPath();
    addPolygon(path, points);
    return path;
}

void addBar(QPainterPath& path, double left, double right, double top, double bottom) {
    addPolygon(path, {{left, top}, {right, top}, {right, bottom}, {left, bottom}});
}

// Maps x to width - x, so a sign's left and right margins change places too: with width 0.4, a
// point at 0.1 goes to 0.3.
QPainterPath mirrored(const QPainterPath& path, double width) { return QTransform(-1, 0, 0, 1, width, 0).map(path); }

Shape scaled(const QPainterPath& path, double width, double height, double em, double stroke = 0) {
    return {QTransform::fromScale(em, em).map(path), width * em, height * em, stroke * em};
}

// Stretches up to a limit as the sign grows.
struct Growth {
    double excess;
    // The limit comes first, then the starting value. For the thickness of a parenthesis, (0.13,
    // 0.082, 0.0135) gives 0.082 at no excess, 0.109 at an excess of 2, and stays at 0.13 from
    // about 3.56 on.
    double operator()(double most, double least, double rate) const { return std::min(most, least + rate * excess); }
};

QPainterPath parenthesis(double tall, Growth grown, double& width) {
    const double thin = 0.06, left = grown(0.1, 0.045, 0.019), thick = grown(0.13, 0.082, 0.0135),
                 reach = grown(0.62, 0.28, 0.075);
    const double end = reach + left - thin;
    // A cubic curve whose ends share one x and whose controls share another has its middle at (end
    // + 3 * control) / 4. Solving that for the control puts the outer edge on left and the inner
    // one on left + thick at half height. At no excess, end is 0.265 and outer about -0.028, and
    // (0.265 - 0.085) / 4 = 0.045, which is left.
    const double outer = (4 * left - end) / 3, inner = (4 * (left + thick) - (end + thin)) / 3;
    QPainterPath path = newPath();
    path.moveTo(end, 0);
    path.cubicTo(outer, 0.3 * tall, outer, 0.7 * tall, end, tall);
    path.lineTo(end + thin, tall);
    path.cubicTo(inner, 0.7 * tall, inner, 0.3 * tall, end + thin, 0);
    path.closeSubpath();
    width = reach + left + 0.03;
    return path;
}

QPainterPath bracket(double tall, Growth grown, bool hasTop, bool hasBottom, double& width) {
    const double a = grown(0.15, 0.09, 0.017), b = grown(0.34, 0.21, 0.037), thin = grown(0.07, 0.056, 0.004),
                 thick = grown(0.115, 0.079, 0.0115);
    // The outline runs clockwise from the upper left corner. An end without a hook gets just the
    // stem's corner and stays flush.
    Points points = {{a, 0}};
    if (hasTop) points.insert(points.end(), {{a + b, 0}, {a + b, thin}, {a + thick, thin}});
    else points.push_back({a + thick, 0});
    if (hasBottom) points.insert(points.end(), {{a + thick, tall - thin}, {a + b, tall - thin}, {a + b, tall}});
    else points.push_back({a + thick, tall});
    points.push_back({a, tall});
    width = a + b + 0.05;
    return polygon(points);
}

// "{" with its cusp at x = 0.
QPainterPath uprightBrace(double tall, double depth, double stroke, double tip) {
    // g is the height of each of the four bends. Two of them share each half of the brace, so a
    // quarter of tall is the most that keeps them apart. With tall 1 and depth 0.257 it is 0.55 *
    // 0.257, about 0.141.
    const double g = std::min(0.25 * tall, 0.55 * depth), outer = depth / 2 - stroke / 2, inner = depth / 2 + stroke / 2;
    const double middle = tall / 2, d = outer + 0.45 * (depth - outer), q = inner + (depth - inner) / 2,
                 c = std::max(0.0, g - tip);
    QPainterPath path = newPath();
    // The contour goes down the outer edge through the cusp to the lower tip, then back up the
    // inner edge. It meets the cusp twice, so the stroke narrows to a point there.
    path.moveTo(depth, 0);
    path.cubicTo(d, 0, outer, 0.45 * g, outer, g);
    path.lineTo(outer, middle - g);
    path.cubicTo(outer, middle - 0.45 * g, outer / 2, middle, 0, middle);
    path.cubicTo(outer / 2, middle, outer, middle + 0.45 * g, outer, middle + g);
    path.lineTo(outer, tall - g);
    path.cubicTo(outer, tall - 0.45 * g, d, tall, depth, tall);
    path.lineTo(depth, tall - tip);
    path.cubicTo(q, tall - tip, inner, tall - tip - c / 2, inner, tall - g);
    path.lineTo(inner, middle + g);
    path.cubicTo(inner, middle + 0.35 * g, 0.6 * stroke, middle, 0, middle);
    path.cubicTo(0.6 * stroke, middle, inner, middle - 0.35 * g, inner, middle - g);
    path.lineTo(inner, g);
    path.cubicTo(inner, tip + c / 2, q, tip, depth, tip);
    path.closeSubpath();
    return path;
}

QPainterPath arrow(double tall, bool isDouble, bool hasTop, bool hasBottom, double& width) {
    width = isDouble ? 0.66 : 0.52;
    const double wing = isDouble ? 0.6 : 0.46, middle = width / 2, hidden = 0.132;
    QPainterPath path = newPath();
    // A shaft starts 0.132 inside the head, so its square end is covered. The two shafts of a
    // double arrow reach 0.125 from the middle, and at that height the head already reaches 0.162
    // to each side.
    for (const double left : isDouble ? std::vector{0.205, 0.405} : std::vector{0.235})
        addBar(path, left, left + 0.05, hasTop ? hidden : 0, hasBottom ? tall - hidden : tall);
    // The lower head turns the same way round as the shaft; else the winding rule leaves a hole where both overlap.
    if (hasTop) addPolygon(path, {{middle, 0}, {wing, 0.22}, {middle, 0.1584}, {0.06, 0.22}});
    if (hasBottom) addPolygon(path, {{0.06, tall - 0.22}, {middle, tall - 0.1584}, {wing, tall - 0.22}, {middle, tall}});
    return path;
}

}  // namespace

// Returns nothing for a text that is not a single UTF-16 unit or has no case below, and the caller
// then uses the glyph. The measures start to grow once the sign is taller than 0.93 em.
std::optional<Shape> delimiter(const QString& text, double height, double em) {
    const double tall = height / em;
    const Growth grown{std::max(0.0, tall - 0.93)};
    double width = 0;
    QPainterPath path = newPath();
    const bool isRight = text.size() == 1 && QStringView(u")]⌉⌋}⟩\\").contains(text[0]);
    switch (text.size() == 1 ? text[0].unicode() : 0) {
        case '(':
        case ')': path = parenthesis(tall, grown, width); break;
        case '[':
        case ']': path = bracket(tall, grown, true, true, width); break;
        case u'⌈':
        case u'⌉': path = bracket(tall, grown, true, false, width); break;
        case u'⌊':
        case u'⌋': path = bracket(tall, grown, false, true, width); break;
        case '{':
        case '}': {
            const double left = grown(0.07, 0.025, 0.012), depth = grown(0.45, 0.257, 0.049);
            path = uprightBrace(tall, depth, grown(0.12, 0.074, 0.014), 0.035).translated(left, 0);
            width = left + depth + 0.045;
            break;
        }
        case u'⟨':
        case u'⟩': {
            const double a = grown(0.08, 0.04, 0.012), d = grown(0.62, 0.259, 0.107), thick = 0.062;
            path = polygon(
                {{a + d - thick, 0}, {a + d, 0}, {a + thick, tall / 2}, {a + d, tall}, {a + d - thick, tall}, {a, tall / 2}});
            width = a + d + 0.04;
            break;
        }
        case '|':
            addBar(path, 0.1, 0.157, 0, tall);
            width = 0.257;
            break;
        case u'‖':
            addBar(path, 0.1, 0.157, 0, tall);
            addBar(path, 0.277, 0.334, 0, tall);
            width = 0.434;
            break;
        case '/':
        case '\\':
            // The lean is 0.36 of the height, so the slant stays the same and the width has no
            // limit: at tall 2 it is 0.915, with 0.06 free on both sides.
            path = polygon({{0.06, tall}, {0.135, tall}, {0.36 * tall + 0.135, 0}, {0.36 * tall + 0.06, 0}});
            width = 0.36 * tall + 0.195;
            break;
        case u'↑': path = arrow(tall, false, true, false, width); break;
        case u'↓': path = arrow(tall, false, false, true, width); break;
        case u'↕': path = arrow(tall, false, true, true, width); break;
        case u'⇑': path = arrow(tall, true, true, false, width); break;
        case u'⇓': path = arrow(tall, true, false, true, width); break;
        case u'⇕': path = arrow(tall, true, true, true, width); break;
        default: return {};
    }
    return scaled(isRight ? mirrored(path, width) : path, width, tall, em);
}

// The lower points are measured up from tall, so a taller root mainly gets a longer right stroke.
// The width rises from 0.8 at 1.08 em to its limit of 1.06 at 2.12 em.
Shape radical(double height, double em) {
    const double tall = height / em, width = std::min(1.06, 0.8 + 0.25 * std::max(0.0, tall - 1.08));
    // Where the thick stroke meets the inner edge of the long one.
    const QPointF hook(0.17, tall - 0.54), foot(0.42, tall), top(width - 0.055, 0), bottom(0.365, tall);
    QPointF inner;
    // A crossing beyond the ends of the segments counts as well, so only parallel lines fall back
    // to the foot. At tall 1.08 and width 0.8 the lines cross at about (0.389, 1.013).
    if (QLineF(hook, foot).intersects(QLineF(top, bottom), &inner) == QLineF::NoIntersection) inner = foot;
    const auto path = polygon({{0, tall - 0.395},
                               {0.02, tall - 0.445},
                               hook,
                               inner,
                               top,
                               {width, 0},
                               {width, 0.068},
                               foot,
                               {0.33, tall},
                               {0.11, tall - 0.47}});
    return scaled(path, width, tall, em);
}

Integral integral(int signs, bool hasRing, double height, double em) {
    // A line along the middle of the sign, with half its thickness at both ends of each piece; y in parts of the height.
    struct Piece { QPointF points[4]; double from, to; };
    // Each piece starts at the point and half thickness where the one before it ends, so whoever
    // moves an end has to move the next beginning too. Only y is scaled with the height, so a
    // taller sign does not get wider.
    static const Piece pieces[] = {
        {{{0.86, 0.0743}, {0.86, 0.0338}, {0.79, 0.0135}, {0.7, 0.0135}}, 0.08, 0.022},
        {{{0.7, 0.0135}, {0.61, 0.0135}, {0.55, 0.0991}, {0.53, 0.2027}}, 0.022, 0.054},
        {{{0.53, 0.2027}, {0.513, 0.3018}, {0.437, 0.6982}, {0.42, 0.7973}}, 0.054, 0.054},
        {{{0.42, 0.7973}, {0.4, 0.9009}, {0.34, 0.9865}, {0.25, 0.9865}}, 0.054, 0.022},
        {{{0.25, 0.9865}, {0.16, 0.9865}, {0.09, 0.9662}, {0.09, 0.9257}}, 0.022, 0.08}};
    constexpr int last = 4, stem = 2;
    const double tall = height / em;
    struct Sample { QPointF at, along, across; double half; };
    std::vector<Sample> samples;
    for (int piece = 0; piece <= last; piece++) {
        const int steps = piece == stem ? 4 : 12;
        // The first point of a later piece is the last of the one before and is skipped. That
        // makes 13 + 12 + 4 + 12 + 12 = 53 samples without a repeated point.
        for (int step = piece == 0 ? 0 : 1; step <= steps; step++) {
            const double t = double(step) / steps, u = 1 - t;
            QPointF p[4];
            for (int i = 0; i < 4; i++) p[i] = {pieces[piece].points[i].x(), pieces[piece].points[i].y() * tall};
            const QPointF at = u * u * u * p[0] + 3 * u * u * t * p[1] + 3 * u * t * t * p[2] + t * t * t * p[3];
            const QPointF slope = 3 * (u * u * (p[1] - p[0]) + 2 * u * t * (p[2] - p[1]) + t * t * (p[3] - p[2]));
            // The lower bound keeps the division finite where the slope vanishes.
            const QPointF along = slope / std::max(1e-6, std::hypot(slope.x(), slope.y()));
            // Near the two tips the thickness changes quickly, which gives a compact knob: halfway
            // through the first piece it is already down from 0.08 to about 0.032. The last piece
            // does the same in reverse, and those between ease in and out.
            const double eased = piece == 0 ? 1 - std::pow(u, 2.5) : piece == last ? std::pow(t, 2.5) : t * t * (3 - 2 * t);
            const double bulge = piece == stem ? 0.004 * std::sin(std::numbers::pi * t) : 0;
            samples.push_back({at,
                               along,
                               {-along.y(), along.x()},
                               pieces[piece].from + eased * (pieces[piece].to - pieces[piece].from) + bulge});
        }
    }
    Points outline;
    for (const auto& sample : samples) outline.push_back(sample.at + sample.half * sample.across);
    // Seven points round off an end in a half turn. Steps 0 and 8 are left out because the two
    // sides already have those points. The condition on i stops a walk in either direction, so the
    // beginning can go from 7 down to 1 and close the contour.
    const auto cap = [&](const Sample& end, double direction, int from, int step) {
        for (int i = from; i >= 1 && i <= 7; i += step) {
            const double angle = i * std::numbers::pi / 8;
            outline.push_back(end.at + end.half * (direction * std::sin(angle) * end.along + std::cos(angle) * end.across));
        }
    };
    cap(samples.back(), 1, 1, 1);
    for (auto sample = samples.rbegin(); sample != samples.rend(); ++sample)
        outline.push_back(sample->at - sample->half * sample->across);
    cap(samples.front(), -1, 7, -1);

    constexpr double apart = 0.4;
    QPainterPath path = newPath();
    for (int i = 0; i < signs; i++) {
        Points moved = outline;
        for (QPointF& point : moved) point.rx() += apart * i;
        addPolygon(path, moved);
    }
    Integral result{scaled(path, 1 + apart * (signs - 1), tall, em), 0.42 * em, {}};
    if (hasRing) {
        QPainterPath ring = newPath();
        // The middle of a single stem is at 0.475, halfway between 0.42 and 0.53, and each further
        // sign moves the common middle by half of 0.4.
        ring.addEllipse(QPointF(0.475 + 0.2 * (signs - 1), tall / 2), 0.2 * signs, 0.2);
        // The sign's width is already multiplied by em and scaled() does so again, so it is
        // divided back first.
        result.ring = scaled(ring, result.sign.width / em, tall, em, 0.045);
    }
    return result;
}

Shape overArrow(bool pointsRight, double covered, double em) {
    // accented() gives its box the same least width of 0.5 em; the two have to change together.
    const double width = std::max(covered / em, 0.5);
    const auto path = polygon({{0, -0.145},
                               {width - 0.11, -0.145},
                               {width - 0.2, -0.24},
                               {width, -0.12},
                               {width - 0.2, 0},
                               {width - 0.11, -0.095},
                               {0, -0.095}});
    return scaled(pointsRight ? path : mirrored(path, width), width, 0.24, em);
}

Shape brace(bool isAbove, double covered, double em) {
    const double width = covered / em, depth = std::min(0.4, 0.02 * width + 0.2);
    QPainterPath path = uprightBrace(width, depth, 0.07, 0.03);
    // The transform below swaps x and y, so the cusp at x = 0 becomes the top. For a brace
    // underneath it is first moved to x = depth and ends up at the bottom.
    if (!isAbove) path = mirrored(path, depth);
    return scaled(QTransform(0, 1, 1, 0, 0, 0).map(path), width, depth, em);   // laid down
}

Shape accent(MathAccent kind, double covered, double em) {
    const double cover = covered / em;
    QPainterPath path = newPath();
    switch (kind) {
        case MathAccent::hat:
        case MathAccent::wideHat: {
            const bool isWide = kind == MathAccent::wideHat;
            // The wide hat keeps a height of 0.14 up to a width of 1 and stops growing at 0.28,
            // from a width of 4.5.
            const double width = isWide ? std::max(cover, 0.3) : 0.3,
                         height = isWide ? std::min(0.28, std::max(0.14, 0.1 + 0.04 * width)) : 0.13;
            path =
                polygon({{0, 0}, {width / 2, -height}, {width, 0}, {width - 0.055, 0}, {width / 2, 0.0825 - height}, {0.055, 0}});
            return scaled(path, width, height, em);
        }
        case MathAccent::check:
            path = polygon({{0, -0.13}, {0.055, -0.13}, {0.15, -0.0825}, {0.245, -0.13}, {0.3, -0.13}, {0.15, 0}});
            return scaled(path, 0.3, 0.13, em);
        case MathAccent::tilde:
        case MathAccent::wideTilde: {
            const bool isWide = kind == MathAccent::wideTilde;
            const double width = isWide ? std::max(cover, 0.33) : 0.33,
                         height = isWide ? std::min(0.24, std::max(0.13, 0.1 + 0.035 * width)) : 0.13;
            path.moveTo(0.0225, -0.4 * height - 0.0045);
            path.cubicTo(0.3 * width, -2.4 * height + 0.0855, 0.7 * width, 1.4 * height - 0.0855, width - 0.0225,
                         -0.6 * height + 0.0045);
            return scaled(path, width, height, em, 0.045);
        }
        case MathAccent::acute:
        case MathAccent::grave:
            path = polygon({{0, -0.01}, {0.04, 0}, {0.2, -0.14}, {0.125, -0.17}});
            return scaled(kind == MathAccent::acute ? path : mirrored(path, 0.2), 0.2, 0.17, em);
        case MathAccent::dot:
        case MathAccent::ddot:
            path.addEllipse(QPointF(0.058, -0.058), 0.058, 0.058);
            if (kind == MathAccent::ddot) path.addEllipse(QPointF(0.278, -0.058), 0.058, 0.058);
            return scaled(path, kind == MathAccent::ddot ? 0.336 : 0.116, 0.116, em);
        case MathAccent::breve:
            path.moveTo(0.0225, -0.11);
            path.cubicTo(0.0225, -0.011, 0.07, 0.017, 0.14, -0.0225);
            path.cubicTo(0.21, 0.017, 0.2575, -0.011, 0.2575, -0.11);
            return scaled(path, 0.28, 0.11, em, 0.045);
        case MathAccent::bar: return scaled(polygon({{0, -0.05}, {0.32, -0.05}, {0.32, 0}, {0, 0}}), 0.32, 0.05, em);
        case MathAccent::vec:
            path = polygon(
                {{0, -0.1075}, {0.3085, -0.1075}, {0.25, -0.17}, {0.38, -0.085}, {0.25, 0}, {0.3085, -0.0625}, {0, -0.0625}});
            return scaled(path, 0.38, 0.17, em);
        default:
            // A ring drawn with a pen: the radius of 0.08 and half the stroke of 0.038 make 0.099,
            // and twice that is the width.
            path.addEllipse(QPointF(0.099, -0.099), 0.08, 0.08);
            return scaled(path, 0.198, 0.198, em, 0.038);
    }
}

}  // namespace qorv::MathShapes
