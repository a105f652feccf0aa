/*
 * Measures, searches and paints lines that the typesetter has set; a `TextLine` holds no more than
 * a shared pointer to the result. Where `PixelGrid::below` finds a grid, painting goes by way of a
 * picture that is trimmed to its ink, cached and copied to whole device pixels; elsewhere the
 * glyphs are drawn straight to the painter. Both ways end in `paintLine`, which puts down
 * backgrounds, then glyphs, then the bands in front of them. Places in a line count from the
 * baseline's start and are multiplied by the scale on their way into a picture.
 */
#include "platform/drawing/faces.h"
#include "platform/drawing/pixels.h"
#include "platform/drawing/typesetter.h"
#include "platform/text/numbers.h"

#include <QGlyphRun>
#include <QPaintEngine>

#include <climits>

namespace qorv {

namespace {

// No picture is kept of wider lines: it would take megabytes, of which only a part is seen.
constexpr int widestPicture = 4096;

// `line` is the id that the typesetter gives out, so text, font and spans need not be compared
// here. The place on the screen is not part of the key, so a line that scrolls finds its picture
// again.
struct PictureKey {
    quint64 line;
    QRgb color;
    double scale;
    bool operator==(const PictureKey&) const = default;
};
size_t qHash(const PictureKey& key, size_t seed = 0) { return qHashMulti(seed, key.line, key.color, key.scale); }

using LinePictures = PictureCache<PictureKey, 48>; // enough for a large window at ratio 2

// What the glyphs of a line may cover, in device pixels from the baseline's start.
struct Margins {
    // With `beside` 3.2, width 100, `above` 12 and `below` 4 at scale 2, the columns run from -8
    // to 208, the baseline lies at row 25 and the height is 34. The extra pixel on each side
    // leaves room for smoothed edges.
    int from, to, top, height;
    Margins(const TypesetLine& line, double scale) {
        const int beside = 1 + toInt(std::ceil(line.beside * scale));
        from = -beside;
        to = beside + toInt(std::ceil(line.width * scale));
        top = 1 + toInt(std::ceil(line.above * scale));
        height = top + 1 + toInt(std::ceil(line.below * scale));
    }
};

// Both ends are rounded, not the start and the width, so bands that meet at one place still meet
// after rounding. Thin lines keep at least one pixel at small scales. A band without a colour
// takes that of the text.
void paintBands(QPainter& painter, const TypesetLine& line, QPointF start, double scale, const QColor& color, bool behind) {
    for (const Band& band : line.bands) {
        if (band.behind != behind) continue;
        const double left = rounded(band.from * scale), right = rounded(band.to * scale), top = rounded(band.top * scale);
        const double height = std::max(1.0, rounded(band.height * scale));
        painter.fillRect(QRectF(left, top, right - left, height).translated(start), band.color.isValid() ? band.color : color);
    }
}

// `from` and `to` limit the painter's columns that can be seen.
void paintLine(QPainter& painter, const TypesetLine& line, QPointF start, double scale, const QColor& color, double from,
               double to) {
    paintBands(painter, line, start, scale, color, true);
    for (const GlyphGroup& group : line.groups) {
        // Glyphs can reach beyond their places, so a group is skipped only when it lies twice the
        // font size outside the visible columns. Reading the first and last place relies on groups
        // never being empty, which the typesetter ensures.
        const double room = 2 * group.size * scale;
        const double left = start.x() + group.places.front().x() * scale, right = start.x() + group.places.back().x() * scale;
        // In text that runs to the left the first place may be the rightmost, hence the minimum
        // and maximum.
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

// For painting without a limit: `paintLine` then skips no group.
constexpr double everywhere = 1e9;

// The columns `from` to `to` of the line, counted in device pixels from the baseline's start.
QImage paintedPart(const TypesetLine& line, const Margins& margins, double scale, const QColor& color, int from, int to) {
    // Column `from` of the line becomes column 0 of the picture, and the baseline lies
    // `margins.top` rows down.
    QImage picture = emptyPicture({to - from, margins.height});
    QPainter painter(&picture);
    paintLine(painter, line, QPointF(-from, margins.top), scale, color, 0, to - from);
    return picture;
}

// The part of a picture that is not empty; its offset tells where that lay. A third of a line of code has no ink, and what is
// copied for every frame has to come from main memory.
QImage trimmed(const QImage& picture) {
    // Walks along a row with step 1, or down a column with a step of one whole row.
    const auto isEmpty = [](const QRgb* from, const QRgb* to, int step) {
        for (; from < to; from += step) {
            if (*from) return false;
        }
        return true;
    };
    const auto row = [&](int y) { return reinterpret_cast<const QRgb*>(picture.constScanLine(y)); };
    // Rows may be padded at their end, so the step from row to row comes from the bytes, not from
    // the width.
    const int width = picture.width(), height = picture.height(), across = int(picture.bytesPerLine() / sizeof(QRgb));
    // Rows go first, so that the columns are searched only between the first and the last row with
    // ink.
    int top = 0, bottom = height, left = 0, right = width;
    while (top < bottom && isEmpty(row(top), row(top) + width, 1)) top++;
    while (top < bottom && isEmpty(row(bottom - 1), row(bottom - 1) + width, 1)) bottom--;
    while (left < right && isEmpty(row(top) + left, row(top) + left + (bottom - top) * across, across)) left++;
    while (left < right && isEmpty(row(top) + right - 1, row(top) + right - 1 + (bottom - top) * across, across)) right--;
    QImage ink = picture.copy(left, top, right - left, bottom - top);
    ink.setOffset({left, top});
    return ink;
}

// Always by way of a picture: on an opaque ground Qt would blend the glyphs differently.
void drawColumns(QPainter& painter, const PixelGrid& grid, const TypesetLine& line, QPointF baseline, const QColor& color,
                 int from, int to) {
    const Margins margins(line, grid.scale);
    const QPoint start = grid.at(baseline), corner(start.x(), start.y() - margins.top);
    // This also turns the INT_MIN and INT_MAX of `draw` into the true extent, before they are used
    // in sums that would overflow.
    from = std::max(from, margins.from);
    to = std::min(to, margins.to);
    if (margins.to - margins.from <= widestPicture) {
        // The whole line is painted even when a few columns are wanted, so later parts in the same
        // colour are found in the cache.
        const QImage ink = perThread<LinePictures>().find(PictureKey{line.id, color.rgba(), grid.scale}, [&] {
            return trimmed(paintedPart(line, margins, grid.scale, color, margins.from, margins.to));
        });
        // Counted in the untrimmed picture, where the line's first column is 0. The ink's offset
        // is taken off again for the source of the copy.
        const QRect wanted = QRect(from - margins.from, 0, to - from, margins.height) & QRect(ink.offset(), ink.size());
        if (wanted.isEmpty()) return;
        return grid.copy(painter, corner + QPoint(margins.from, 0) + wanted.topLeft(), ink, wanted.translated(-ink.offset()));
    }
    // Limits a wide line to the columns of the device. With a start at -5000 and a device 1000
    // pixels wide, columns 5000 to 6000 are painted, and afresh each time.
    from = std::max(from, -start.x());
    to = std::min(to, painter.paintEngine()->paintDevice()->width() - start.x());
    if (from < to) grid.copy(painter, corner + QPoint(from, 0), paintedPart(line, margins, grid.scale, color, from, to));
}

}  // namespace

TextLine::TextLine() : line(std::make_shared<TypesetLine>()) {}
TextLine::TextLine(QStringView text, const Font& font, std::vector<Span> spans, Shaping shaping)
    : line(typeset(text, font, spans, shaping)) {}

qsizetype TextLine::length() const { return qsizetype(line->edges.size()) - 1; }
double TextLine::width() const { return line->width; }
double TextLine::ascent() const { return line->ascent; }
double TextLine::descent() const { return line->descent; }

// Glyph boxes come at the shaping size and are scaled to that of their group. Spaces have empty
// boxes and are left out, so they do not widen the result.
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

// An index outside the text gives the place of its nearer end.
double TextLine::x(qsizetype index) const { return line->edges[std::clamp<qsizetype>(index, 0, length())]; }

// In text that runs both ways all edges are compared, and the first of equally near ones wins.
// Otherwise the search is binary: with edges 0, 8, 8, 16 and x = 11, `after` is index 3, `before`
// goes back to index 1, and 1 wins since 3 is less than 5.
qsizetype TextLine::index(double x) const {
    const auto& edges = line->edges;
    const auto nearest = [&](auto from, auto to) {
        return std::min_element(from, to, [&](double a, double b) { return std::abs(a - x) < std::abs(b - x); }) - edges.begin();
    };
    if (!line->ascending) return nearest(edges.begin(), edges.end());
    // The last edge equals the width, so after this check `lower_bound` always finds an edge.
    if (x >= line->width) return length();
    // The units inside a character share the place of its start, which comes first.
    const auto after = std::lower_bound(edges.begin(), edges.end(), x);
    if (after == edges.begin()) return 0;
    const auto before = std::lower_bound(edges.begin(), after, *(after - 1));
    return x - *before <= *after - x ? before - edges.begin() : after - edges.begin();
}

bool TextLine::runsBothWays() const { return !line->ascending; }
std::vector<Stretch> TextLine::stretches(TextRange range) const { return line->stretchesOf(range); }

void TextLine::draw(QPainter& painter, QPointF baseline, const QColor& color) const {
    if (length() == 0) return;
    if (const auto grid = PixelGrid::below(painter)) {
        drawColumns(painter, *grid, *line, baseline, color, INT_MIN, INT_MAX);
    } else {
        // `paintLine` changes the pen, which the caller gets back by this.
        painter.save();
        paintLine(painter, *line, baseline, 1, color, -everywhere, everywhere);
        painter.restore();
    }
}

void TextLine::drawPart(QPainter& painter, QPointF baseline, const QColor& color, qsizetype from, qsizetype to) const {
    // Drawing it whole keeps the ink that hangs over at both ends, which a limit at the edges
    // would cut off.
    if (from <= 0 && to >= length()) return draw(painter, baseline, color);
    // The braces choose the overload that returns values; with two plain arguments the names would
    // refer to temporaries that are gone by the next line.
    const auto [left, right] = std::minmax({x(from), x(to)});          // as values
    if (from >= to || left == right) return;
    if (const auto grid = PixelGrid::below(painter)) {
        // Parts that meet at an index round the same place, so they share a border and no column
        // is painted twice.
        drawColumns(painter, *grid, *line, baseline, color, toInt(rounded(left * grid->scale)),
                    toInt(rounded(right * grid->scale)));
    } else {
        painter.save();
        // The line is painted whole and clipped, so a glyph that crosses the border appears in
        // both parts, each showing its own side.
        painter.setClipRect(QRectF(baseline.x() + left, baseline.y() - line->above, right - left, line->above + line->below),
                            Qt::IntersectClip);
        paintLine(painter, *line, baseline, 1, color, -everywhere, everywhere);
        painter.restore();
    }
}

// Sets the line in full by way of the cache, so drawing the same text later in that font can find
// it there.
double widthOf(QStringView text, const Font& font) { return typeset(text, font, {}, {})->width; }

}  // namespace qorv
