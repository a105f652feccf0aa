/*
 * Draws a pie with its percentages and a legend to the right of it. The painter sorts its own copy
 * of the slices by value, and the index in that order picks the colour of both wedge and legend
 * row, so the two must go through the same list. The wedges are drawn first and collect the
 * percentages on their way; these are written afterwards, or later wedges would cover them.
 */
#include "mermaid/Pie.h"

#include "platform/text/numbers.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qorv::Mermaid::Pie {

namespace {

constexpr double wholeTurn = 2 * std::numbers::pi;
constexpr double leastShown = 0.03;                // of the whole: a smaller slice has no room for its percentage

// On the unit circle. As y grows downwards, growing angles run clockwise and a quarter turn back
// from 0 is the top.
QPointF at(double angle) { return {std::cos(angle), std::sin(angle)}; }

// The arc is made of cubic curves of at most a quarter turn each, as longer ones would stray from
// the circle. A slice of 0.4 of the whole needs 1.6 quarters, so it gets two pieces of 72 degrees.
// At least one piece keeps the division by `pieces` valid for an empty arc.
MermaidPath wedge(QPointF center, double radius, double start, double end) {
    MermaidPath path{{{MermaidStep::move, center}, {MermaidStep::line, center + radius * at(start)}}};
    const int pieces = std::max(1, int(std::ceil((end - start) / (wholeTurn / 4))));
    // `bend` is the distance of the control points from the ends of a piece, along the tangent:
    // about 0.55 of the radius for a quarter turn.
    const double step = (end - start) / pieces, bend = 4.0 / 3 * std::tan(step / 4) * radius;
    for (int i = 0; i < pieces; i++) {
        const double from = start + i * step, to = from + step;
        const auto ahead = [](double angle) { return QPointF(-std::sin(angle), std::cos(angle)); };
        path.steps.push_back({MermaidStep::curve, center + radius * at(to), center + radius * at(from) + bend * ahead(from),
                              center + radius * at(to) - bend * ahead(to)});
    }
    path.steps.push_back({MermaidStep::close});
    return path;
}

class Painter {
   public:
    Painter(const Chart& chart, const Fonts& fonts)
        : showsValues(chart.showsValues), fonts(fonts), unit(fonts.size), slices(chart.slices) {
        // Stable, so that slices of equal value stay in the order of the text.
        std::stable_sort(slices.begin(), slices.end(), [](const Slice& a, const Slice& b) { return a.value > b.value; });
    }

    Drawing draw() {
        drawWedges();
        drawPercentages();
        drawLegend();
        return std::move(drawing);
    }

   private:
    // Clockwise from the top, the largest first.
    void drawWedges() {
        double largest = slices.empty() ? 0 : slices[0].value, total = 0;
        for (const Slice& slice : slices) total += slice.value / largest;      // a sum of the values could leave the range
        // Without slices, or with zeros alone, there is only an empty circle. This must come
        // before `total` is used: zeros make it 0 / 0.
        if (largest <= 0) return drawing.add(MermaidEllipse{center, radius, radius}, {}, {MermaidRole::grid, 1});
        double start = -wholeTurn / 4;
        for (size_t i = 0; i < slices.size(); i++) {
            const double part = slices[i].value / largest / total, end = start + wholeTurn * part;
            // Zero slices get no wedge, but they keep their row in the legend.
            if (part <= 0) continue;
            const MermaidPaint fill(MermaidRole::series, int(i));
            // A wedge of the whole turn would show a seam from the centre to the top.
            if (part >= 0.9999) drawing.add(MermaidEllipse{center, radius, radius}, fill);
            else drawing.add(wedge(center, radius, start, end), fill, {MermaidRole::background, 1.5});
            if (part >= leastShown)
                percentages.push_back({center + 0.7 * radius * at((start + end) / 2), fixed(100 * part, 0) + u'%'});
            start = end;
        }
    }

    void drawPercentages() {
        std::vector<QRectF> taken;
        for (const auto& [place, text] : percentages) {
            const Block block = fonts.block(plainLabel(text), 0.9 * unit);
            const QSizeF size(block.width + 0.3 * unit, block.height);
            const QRectF box(place - QPointF(size.width(), size.height()) / 2, size);
            // The larger slices come first, so where two percentages would overlap, the smaller
            // slice goes without.
            if (std::any_of(taken.begin(), taken.end(), [&](const QRectF& other) { return other.intersects(box); })) continue;
            taken.push_back(box);
            drawing.centered(block, place, MermaidRole::text);
        }
    }

    void drawLegend() {
        std::vector<Block> rows;
        const auto heightOf = [&](const Block& row) { return std::max(1.6 * unit, row.height) + 0.25 * unit; };
        double height = 0;
        for (const Slice& slice : slices) {
            const QString value = showsValues ? " [" + shortest(slice.value) + "]" : QString();
            rows.push_back(fonts.block(parseLabel(slice.label + value), unit, 18 * unit));
            height += heightOf(rows.back());
        }
        const double swatch = 0.95 * unit, x = 2 * radius + 2.2 * unit;
        // Centres the legend on the pie. Three rows of 1.85 units are 5.55 high and begin at 7.5 -
        // 2.775 = 4.725 units; a legend higher than the pie begins at a negative y.
        double y = radius - height / 2;
        for (size_t i = 0; i < rows.size(); i++) {
            const double middle = y + heightOf(rows[i]) / 2;
            drawing.add(MermaidBox{{x, middle - swatch / 2, swatch, swatch}, 2}, {MermaidRole::series, int(i)});
            drawing.text(rows[i], x + swatch + 0.5 * unit, middle - rows[i].height / 2, MermaidAlign::start, MermaidRole::text);
            y += heightOf(rows[i]);
        }
    }

    const bool showsValues;
    const Fonts& fonts;
    const double unit;
    // Members are initialized in the order of their declaration, so `unit`, `radius` and `center`
    // must stay in this order.
    const double radius = 7.5 * unit;
    const QPointF center = QPointF(radius, radius);
    std::vector<Slice> slices;
    std::vector<std::pair<QPointF, QString>> percentages;
    Drawing drawing;
};

}  // namespace

Drawing draw(const Chart& chart, const Fonts& fonts) {
    Drawing drawing = Painter(chart, fonts).draw();
    drawing.ownTitle = chart.title;
    return drawing;
}

}  // namespace qorv::Mermaid::Pie
