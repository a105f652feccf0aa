/*
 * Draws the lines of one graph row from a kept picture and its dot afresh on top. linesOf()
 * reduces the row's segments to what decides their look, and that becomes the key under which
 * copyLines() finds the picture or has drawLines() paint it. body() then adds the dot, whose shape
 * tells HEAD, merges and other commits apart. Lines and dot share centerOf() and the same rounded
 * middle, without which they would not meet.
 */
#include "ui/log/GraphLanes.h"

#include "platform/drawing/pixels.h"
#include "platform/text/numbers.h"
#include "themes/ChromeColors.h"

#include <map>

namespace qorv {

using namespace view;
using Way = GraphRow::Segment::Span;

double GraphLanes::laneWidth() { return len(14); }

int GraphLanes::inAQuarterOf(double width, int lanes) {
    if (lanes <= 0) return 1;
    // With a lane width of 14, a list 400 wide has room for int((100 - 6) / 14) = 6 lanes: of ten
    // it shows 6, of three all 3. A list 100 wide has room for one but still shows two, if there
    // are two.
    return std::min(lanes, std::max(2, int((width * 0.25 - 6) / laneWidth())));
}

static double centerOf(int lane, double inset) { return (lane + 0.5) * GraphLanes::laneWidth() + inset + 3; }

static bool isHead(const Commit& commit) {
    // Takes a bare "HEAD" as well as "HEAD -> main", but not a ref that just ends in HEAD, such as
    // "origin/HEAD".
    return std::ranges::any_of(commit.refs, [](const QString& ref) { return ref == "HEAD" || ref.startsWith("HEAD -> "); });
}

namespace {

// All that decides how the lines of a row look. Most rows of a history look like others, so their pictures are kept by this.
struct LinesKey {
    struct Line {
        Way span;
        int from, to;
        int layer;                                 // the lines of one are one path, later ones lie above
        QRgb color;
        bool operator==(const Line&) const = default;
    };
    QList<Line> lines;
    QSizeF size;
    double inset, scale;
    // Part of the key because drawLines() places the lanes by it; a picture made for another width
    // would not fit.
    double laneWidth = GraphLanes::laneWidth();
    bool operator==(const LinesKey&) const = default;
};

// Has to agree with the comparison: what is equal must hash the same. A new field that changes the
// picture belongs in the key, or rows would share a wrong one.
size_t qHash(const LinesKey& key, size_t seed = 0) {
    size_t hash = qHashMulti(seed, key.size.width(), key.size.height(), key.inset, key.scale, key.laneWidth);
    for (const auto& [span, from, to, layer, color] : key.lines) hash = qHashMulti(hash, int(span), from, to, layer, color);
    return hash;
}

QList<LinesKey::Line> linesOf(const GraphRow& row, const QList<QColor>& palette) {
    QList<int> colors;
    for (const auto& segment : row.segments) colors.append(segment.color);
    std::ranges::sort(colors);
    colors.erase(std::unique(colors.begin(), colors.end()), colors.end());
    QList<LinesKey::Line> lines;
    for (const auto& [span, from, to, color] : row.segments) {
        // The layer is the colour's rank within the row, not its number. With a palette of eight,
        // colours 1 and 2 give layers 0 and 1, and so do 9 and 10 with the same inks, so rows of
        // the same shape share one picture.
        lines.append({span, from, to, int(colors.indexOf(color)), palette[color % palette.size()].rgba()});
    }
    return lines;
}

void drawLines(QPainter& painter, const LinesKey& key) {
    const double middle = rounded(key.size.height() / 2);
    // The map is sorted by layer, which gives the order of painting below.
    std::map<int, std::pair<QRgb, QPainterPath>> layers;
    for (const auto& [span, from, to, layer, color] : key.lines) {
        // A line into the node runs from the top to the middle, one out of it from the middle to
        // the bottom. One that passes through takes the full height and stays in `from`, whatever
        // `to` says.
        const QPointF begin(centerOf(from, key.inset), span == Way::outOfNode ? middle : 0);
        const QPointF end(centerOf(span == Way::through ? from : to, key.inset),
                          span == Way::intoNode ? middle : key.size.height());
        // The curve's control points lie straight below its start and straight above its end, so
        // it meets the neighbouring rows upright, without a kink.
        const QPointF bend(0, (end.y() - begin.y()) * 0.6);
        auto& [ink, path] = layers[layer];
        ink = color;
        path.moveTo(begin);
        if (begin.x() == end.x()) path.lineTo(end);
        else path.cubicTo(begin + bend, end - bend, end);
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setClipRect(QRectF({}, key.size), Qt::IntersectClip);
    for (const auto& [layer, drawn] : layers) {
        painter.strokePath(drawn.second, QPen(QColor::fromRgba(drawn.first), 1.6, Qt::SolidLine, Qt::RoundCap));
    }
}

// Paints the lines from a kept picture: drawing strokes takes longer than all else in a list of commits, and each step through it
// paints every row.
void copyLines(QPainter& painter, LinesKey key) {
    const auto grid = PixelGrid::below(painter);
    // Without a pixel grid there is nothing to align a picture to, so the lines are drawn
    // directly, with the painter's state put back afterwards.
    if (!grid) {
        painter.save();
        drawLines(painter, key);
        return painter.restore();
    }
    key.scale = grid->scale;
    grid->copy(painter, grid->at(QPointF()), perThread<PictureCache<LinesKey, 4>>().find(key, [&] {
        const QSizeF pixels = key.size * key.scale;
        // Rounded up so that no part of a pixel is cut off: 34.5 at a scale of 1.5 is 51.75 and
        // gets 52 pixels.
        QImage picture = emptyPicture(QSize(int(std::ceil(pixels.width())), int(std::ceil(pixels.height()))));
        QPainter inside(&picture);
        inside.scale(key.scale, key.scale);
        drawLines(inside, key);
        return picture;
    }));
}

}  // namespace

View GraphLanes::body() {
    auto& c = chrome();
    // Colours and layers are worked out once here and copied into the drawing with the row, not
    // anew at each paint.
    const auto draw = [=, *this, palette = c.lanes, lines = linesOf(row, c.lanes),
                       inside = fill.isValid() ? fill : c.window](QPainter& painter, QSizeF size) {
        const double width = std::min(laneWidth() * lanes + 6 + inset, size.width());
        copyLines(painter, {.lines = lines, .size = {width, size.height()}, .inset = inset, .scale = 1});
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        // If the lane itself has no room, at least its dot is shown, clear of the last line.
        const double middle = row.column < lanes ? centerOf(row.column, inset) : width - 2.5;
        drawDot(painter, {middle, rounded(size.height() / 2)}, palette[row.color % palette.size()], inside);
        painter.restore();
    };
    View drawing = Drawing(draw);
    if (!menu) return drawing;
    return drawing.contextMenu([this](QPointF place) { return menu(refLabelsAt(place, chips)); });
}

void GraphLanes::drawDot(QPainter& painter, QPointF center, const QColor& color, const QColor& inside) const {
    const auto circle = [&](double diameter, const QColor& filled, double line) {
        painter.setBrush(filled);
        painter.setPen(line > 0 ? QPen(color, line) : QPen(Qt::NoPen));
        painter.drawEllipse(center, diameter / 2, diameter / 2);
    };
    // HEAD is asked first, so a merge at HEAD gets the ring with a dot in it and not the small
    // hollow circle.
    if (isHead(row.commit)) {
        circle(11, inside, 2);
        circle(5, color, 0);
    } else if (row.commit.parents.size() > 1) {
        circle(7, inside, 1.6);
    } else {
        circle(8, color, 0);
    }
}

}  // namespace qorv
