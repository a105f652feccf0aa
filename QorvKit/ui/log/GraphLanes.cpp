#include "ui/log/GraphLanes.h"

#include "platform/text/numbers.h"
#include "themes/ChromeColors.h"

#include <map>

namespace qorv {

using namespace view;
using Way = GraphRow::Segment::Span;

double GraphLanes::laneWidth() { return len(14); }

int GraphLanes::inAQuarterOf(double width, int lanes) {
    if (lanes <= 0) return 1;
    return std::min(lanes, std::max(2, int((width * 0.25 - 6) / laneWidth())));
}

static double centerOf(int lane, double inset) { return (lane + 0.5) * GraphLanes::laneWidth() + inset + 3; }

static bool isHead(const Commit& commit) {
    return std::ranges::any_of(commit.refs, [](const QString& ref) { return ref == "HEAD" || ref.startsWith("HEAD -> "); });
}

View GraphLanes::body() {
    auto& c = chrome();
    const auto draw = [=, *this, palette = c.lanes, inside = fill.isValid() ? fill : c.window](QPainter& painter, QSizeF size) {
        const double width = std::min(laneWidth() * lanes + 6 + inset, size.width());
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.save();
        painter.setClipRect(QRectF(0, 0, width, size.height()), Qt::IntersectClip);
        drawLines(painter, size.height(), palette);
        painter.restore();
        // Of a lane that is not shown at least the dot is, clear of the last line.
        const double middle = row.column < lanes ? centerOf(row.column, inset) : width - 2.5;
        drawDot(painter, {middle, rounded(size.height() / 2)}, palette[row.color % palette.size()], inside);
        painter.restore();
    };
    View drawing = Drawing(draw);
    if (!menu) return drawing;
    return drawing.contextMenu([this](QPointF place) { return menu(refLabelsAt(place, chips)); });
}

// All lines of a colour are one path; later colours lie above earlier ones.
void GraphLanes::drawLines(QPainter& painter, double height, const QList<QColor>& palette) const {
    const double middle = rounded(height / 2);
    std::map<int, QPainterPath> paths;
    for (const auto& [span, from, to, color] : row.segments) {
        const QPointF begin(centerOf(from, inset), span == Way::outOfNode ? middle : 0);
        const QPointF end(centerOf(span == Way::through ? from : to, inset), span == Way::intoNode ? middle : height);
        const QPointF bend(0, (end.y() - begin.y()) * 0.6);
        QPainterPath& path = paths[color];
        path.moveTo(begin);
        if (begin.x() == end.x()) path.lineTo(end);
        else path.cubicTo(begin + bend, end - bend, end);
    }
    for (const auto& [color, path] : paths) {
        painter.strokePath(path, QPen(palette[color % palette.size()], 1.6, Qt::SolidLine, Qt::RoundCap));
    }
}

void GraphLanes::drawDot(QPainter& painter, QPointF center, const QColor& color, const QColor& inside) const {
    const auto circle = [&](double diameter, const QColor& filled, double line) {
        painter.setBrush(filled);
        painter.setPen(line > 0 ? QPen(color, line) : QPen(Qt::NoPen));
        painter.drawEllipse(center, diameter / 2, diameter / 2);
    };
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
