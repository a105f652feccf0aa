#include "platform/faces.h"
#include "platform/numbers.h"
#include "platform/pixels.h"
#include "platform/typesetter.h"

#include <QGlyphRun>

namespace qorv {

namespace {

// Wider lines are drawn glyph by glyph: their pictures would be megabytes, of which only a part is seen.
constexpr double widestPicture = 4096;

struct PictureKey {
    quint64 line;
    QRgb color;
    double scale;
    bool operator==(const PictureKey&) const = default;
};
size_t qHash(const PictureKey& key, size_t seed = 0) { return qHashMulti(seed, key.line, key.color, key.scale); }

using LinePictures = PictureCache<PictureKey, 48>; // enough for a large window at ratio 2

// How the glyphs of a line lie in its picture: the baseline on a whole row, its start on a whole column.
struct Margins {
    int left, top;
    QSize size;
    Margins(const TypesetLine& line, double scale)
        : left(1 + toInt(std::ceil(line.beside * scale))),
          top(1 + toInt(std::ceil(line.above * scale))),
          size(2 * left + toInt(std::ceil(line.width * scale)), top + 1 + toInt(std::ceil(line.below * scale))) {}
};

void paintBands(QPainter& painter, const TypesetLine& line, QPointF start, double scale, const QColor& color, bool behind) {
    for (const Band& band : line.bands) {
        if (band.behind != behind) continue;
        const double left = rounded(band.from * scale), right = rounded(band.to * scale), top = rounded(band.top * scale);
        const double height = std::max(1.0, rounded(band.height * scale));
        painter.fillRect(QRectF(left, top, right - left, height).translated(start), band.color.isValid() ? band.color : color);
    }
}

// `from` and `to` limit the painter's columns that can be seen.
void paintLine(QPainter& painter, const TypesetLine& line, QPointF start, double scale, const QColor& color, double from, double to) {
    paintBands(painter, line, start, scale, color, true);
    for (const GlyphGroup& group : line.groups) {
        const double room = 2 * group.size * scale;
        const double left = start.x() + group.places.front().x() * scale, right = start.x() + group.places.back().x() * scale;
        if (std::max(left, right) + room < from || std::min(left, right) - room > to) continue;
        QList<QPointF> places = group.places;
        for (QPointF& place : places) place *= scale;
        QGlyphRun run;
        run.setRawFont(resized(group.font, group.size * scale));
        run.setGlyphIndexes(group.glyphs);
        run.setPositions(places);
        painter.setPen(group.color.isValid() ? group.color : color);
        painter.drawGlyphRun(start, run);
    }
    paintBands(painter, line, start, scale, color, false);
}

constexpr double everywhere = 1e9;

QImage pictureOf(const TypesetLine& line, double scale, const QColor& color) {
    return perThread<LinePictures>().find(PictureKey{line.id, color.rgba(), scale}, [&] {
        const Margins margins(line, scale);
        QImage picture = emptyPicture(margins.size);
        QPainter painter(&picture);
        paintLine(painter, line, QPointF(margins.left, margins.top), scale, color, -everywhere, everywhere);
        return picture;
    });
}

void paintDirectly(QPainter& painter, const TypesetLine& line, QPointF baseline, const QColor& color) {
    painter.save();
    if (const auto grid = PixelGrid::below(painter)) {
        const QPoint start = grid->at(baseline);
        const double width = painter.device()->width() * painter.device()->devicePixelRatioF();
        InPixels pixels(painter, *grid);
        paintLine(painter, line, start, grid->scale, color, 0, width);
    } else {
        paintLine(painter, line, baseline, 1, color, -everywhere, everywhere);
    }
    painter.restore();
}

}  // namespace

TextLine::TextLine() : line(typeset({}, Font{}, {}, {})) {}
TextLine::TextLine(QStringView text, const Font& font, std::vector<Span> spans, Shaping shaping)
    : line(typeset(text, font, spans, shaping)) {}

qsizetype TextLine::length() const { return qsizetype(line->edges.size()) - 1; }
double TextLine::width() const { return line->width; }
double TextLine::ascent() const { return line->ascent; }
double TextLine::descent() const { return line->descent; }

QRectF TextLine::ink() const {
    QRectF all;
    for (const GlyphGroup& group : line->groups) {
        const double scale = group.size / shapingSize;
        for (qsizetype i = 0; i < group.glyphs.size(); i++) {
            const QRectF box = group.font.boundingRect(group.glyphs[i]);
            if (!box.isEmpty()) all |= QRectF(group.places[i] + box.topLeft() * scale, box.size() * scale);
        }
    }
    return all;
}

double TextLine::x(qsizetype index) const { return line->edges[std::clamp<qsizetype>(index, 0, length())]; }

qsizetype TextLine::index(double x) const {
    const auto& edges = line->edges;
    const auto nearest = [&](auto from, auto to) {
        return std::min_element(from, to, [&](double a, double b) { return std::abs(a - x) < std::abs(b - x); }) - edges.begin();
    };
    if (!line->ascending) return nearest(edges.begin(), edges.end());
    if (x >= line->width) return length();
    // The units inside a character share the place of its start, which comes first.
    const auto after = std::lower_bound(edges.begin(), edges.end(), x);
    if (after == edges.begin()) return 0;
    const auto before = std::lower_bound(edges.begin(), after, *(after - 1));
    return x - *before <= *after - x ? before - edges.begin() : after - edges.begin();
}

void TextLine::draw(QPainter& painter, QPointF baseline, const QColor& color) const {
    if (length() == 0) return;
    const auto grid = PixelGrid::below(painter);
    if (!grid || line->width * grid->scale > widestPicture) return paintDirectly(painter, *line, baseline, color);
    const Margins margins(*line, grid->scale);
    grid->copy(painter, grid->at(baseline) - QPoint(margins.left, margins.top), pictureOf(*line, grid->scale, color));
}

void TextLine::drawPart(QPainter& painter, QPointF baseline, const QColor& color, qsizetype from, qsizetype to) const {
    if (from <= 0 && to >= length()) return draw(painter, baseline, color);
    const auto [left, right] = std::minmax(x(from), x(to));
    if (from >= to || left == right) return;
    const auto grid = PixelGrid::below(painter);
    if (!grid || line->width * grid->scale > widestPicture) {
        painter.save();
        painter.setClipRect(QRectF(baseline.x() + left, baseline.y() - line->above, right - left, line->above + line->below),
                            Qt::IntersectClip);
        paintDirectly(painter, *line, baseline, color);
        painter.restore();
        return;
    }
    const Margins margins(*line, grid->scale);
    const int start = toInt(rounded(left * grid->scale)), end = toInt(rounded(right * grid->scale));
    grid->copy(painter, grid->at(baseline) + QPoint(start, -margins.top), pictureOf(*line, grid->scale, color),
               {margins.left + start, 0, end - start, margins.size.height()});
}

QPainterPath TextLine::outline() const {
    QPainterPath all;
    all.setFillRule(Qt::WindingFill);
    for (const GlyphGroup& group : line->groups) {
        const double scale = group.size / shapingSize;
        for (qsizetype i = 0; i < group.glyphs.size(); i++) {
            const QTransform place(scale, 0, 0, scale, group.places[i].x(), group.places[i].y());
            all.addPath(place.map(group.font.pathForGlyph(group.glyphs[i])));
        }
    }
    return all;
}

double widthOf(QStringView text, const Font& font) { return typeset(text, font, {}, {})->width; }

}  // namespace qorv
