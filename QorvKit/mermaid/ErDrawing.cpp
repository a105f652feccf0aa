/*
 * Draws the tables of a model and the lines between them. The painter first measures tables and
 * labels, then has the graph laid out, puts the ends of the lines in place, and only then adds
 * shapes: lines, tables over them, and labels on top. Tables, styles and laid-out nodes share the
 * index of their entity; labels and laid-out edges share that of their relationship. `layout` is
 * filled by `layOut` and its routes are rewritten by `routeLines`, so the order of these steps is
 * fixed. A painter draws once, since its drawing is moved out at the end.
 */
#include "mermaid/ErDiagram.h"
#include "mermaid/GraphParts.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace qorv::Mermaid::ErDiagram {

namespace {

// Lengths and offsets only, with no place yet. The column offsets count from the left edge of the
// box and hold for all rows; `rowHeights` runs parallel to `rows`. `layOut` may still enlarge the
// size and the header.
struct Table {                                     // of an entity
    Block name;
    std::vector<std::array<Block, 4>> rows;        // type, name, keys, comment
    std::array<double, 4> columns = {};            // their left edges
    std::vector<double> rowHeights;
    double headerHeight = 0;
    QSizeF size;
};

// Called with `isSideways` it gives the position in the direction in which the diagram runs, and
// with its opposite the position along the side of a table where lines meet it.
double along(QPointF point, bool horizontal) { return horizontal ? point.x() : point.y(); }

class Painter {
   public:
    // Keeps references, so model and fonts must outlive the painter. The lengths derived from
    // `unit` are set before this body runs.
    Painter(const Model& model, const Fonts& fonts)
        : model(model), fonts(fonts), unit(fonts.size),
          isSideways(model.direction == Direction::left || model.direction == Direction::right) {
        for (const Entity& entity : model.entities) {
            styles.push_back(resolvedStyle(entity.classes, entity.style, model.classes));
            tables.push_back(table(entity, styles.back()));
        }
        for (const Relationship& relationship : model.relationships) labels.push_back(lineLabel(relationship.label, fonts));
    }

    Drawing draw() {
        layOut();
        routeLines();
        for (size_t i = 0; i < labels.size(); i++) drawLine(i);
        for (size_t i = 0; i < tables.size(); i++) drawTable(i);
        for (size_t i = 0; i < labels.size(); i++) {
            if (layout.edges[i].label) drawLineLabel(drawing, labels[i], *layout.edges[i].label, MermaidRole::text, unit);
        }
        return std::move(drawing);
    }

   private:
    // ---- tables

    Table table(const Entity& entity, const Style& style) const {
        const double padding = 0.7 * unit, gap = 1.1 * unit;
        Table table;
        table.name = fonts.block(plainLabel(entity.name), unit, {}, style.bold.value_or(true));
        std::array<double, 4> widths = {};
        double rowsHeight = 0;
        for (const Attribute& attribute : entity.attributes) {
            const Label comment = attribute.comment.isEmpty() ? Label() : Label{{{{attribute.comment, false, true}}}};
            const auto& cells = table.rows.emplace_back(std::array{
                fonts.block(plainLabel(attribute.type), 0.92 * unit), fonts.block(plainLabel(attribute.name), 0.92 * unit),
                fonts.block(plainLabel(attribute.keys.join(", ")), 0.85 * unit), fonts.block(comment, 0.85 * unit, 16 * unit)});
            // The row is as high as its tallest cell, but never below 0.92 units, plus 0.45 units
            // of air.
            double height = 0.92 * unit;
            for (size_t c = 0; c < cells.size(); c++) {
                widths[c] = std::max(widths[c], cells[c].width);
                height = std::max(height, cells[c].height);
            }
            table.rowHeights.push_back(height + 0.45 * unit);
            rowsHeight += table.rowHeights.back();
        }
        // With a unit of 10 the padding is 7 and the gap 11. Widths of 30, 40, 0 and 50 give
        // columns at 7, 48, 99 and 99, and a right edge of 99 + 50 + 7 = 156. `right` is kept
        // apart from `x`, so that no gap follows the last column in use.
        double right = 0, x = padding;
        for (size_t c = 0; c < widths.size(); c++) {
            table.columns[c] = x;
            if (widths[c] == 0) continue;          // an empty column takes no room
            right = x + widths[c] + padding;
            x += widths[c] + gap;
        }
        table.headerHeight = table.name.height + (table.rows.empty() ? 1.3 : 0.9) * unit;
        // The widest of name, columns and a least width of 5 units decides.
        table.size = {std::max({table.name.width + 2 * unit, right, 5 * unit}), table.headerHeight + rowsHeight};
        return table;
    }

    // ---- places

    bool isLoop(size_t i) const { return model.relationships[i].from == model.relationships[i].to; }

    // Tables stand further apart than other boxes: a line leaves them upright, and must clear the labels of its neighbours.
    // The lines at a side of a table stand apart, so a table with many is made longer; that may move the others, and their lines.
    void layOut() {
        Layered::Graph graph{.direction = model.direction,
                             .spacing = {.nodes = 2.5 * unit, .ranks = 6.25 * unit, .edges = 1.2 * unit, .loop = loopReach},
                             .nodes = {}, .edges = {}, .clusters = {}};
        // Nodes and edges are added in the order of the model; the indices used in the rest of the
        // class rest on that.
        for (const Table& table : tables) graph.nodes.push_back({table.size});
        for (size_t i = 0; i < labels.size(); i++) {
            Layered::Edge edge{{Layered::End::node, model.relationships[i].from},
                               {Layered::End::node, model.relationships[i].to}};
            if (!labels[i].isEmpty()) edge.label = lineLabelSize(labels[i], unit);
            graph.edges.push_back(edge);
        }
        for (int pass = 0; pass < 3; pass++) {
            // Before the first layout there are no places, so that pass takes each line to run
            // forward. Later passes count again with the real places and stop as soon as no table
            // has to grow. Sizes never shrink between passes, and the limit of three ends the case
            // in which growth keeps turning lines round.
            if (!widen(graph, pass == 0) && pass > 0) break;
            layout = Layered::layOut(graph);
        }
        for (size_t i = 0; i < tables.size(); i++) {
            Table& table = tables[i];
            // A table without rows is all header, so the added height goes there and the name
            // stays in the middle. With rows, the added height is left empty below them.
            if (table.rows.empty()) table.headerHeight += graph.nodes[i].size.height() - table.size.height();
            table.size = graph.nodes[i].size;
        }
    }

    bool widen(Layered::Graph& graph, bool isFirst) const {
        std::vector<std::array<int, 2>> ends(tables.size());       // on the side towards the start, and on the other one
        for (size_t i = 0; i < labels.size(); i++) {
            if (isLoop(i)) continue;
            const size_t from = size_t(model.relationships[i].from), to = size_t(model.relationships[i].to);
            const bool runsForward =
                isFirst || along(layout.nodes[from].center(), isSideways) < along(layout.nodes[to].center(), isSideways);
            // Index 1 is the side towards the end of the diagram. A line that runs forward leaves
            // `from` there and enters `to` at index 0; one that runs backward does the opposite.
            ends[from][runsForward]++;
            ends[to][!runsForward]++;
        }
        bool changes = false;
        for (size_t i = 0; i < tables.size(); i++) {
            const int count = std::max(ends[i][0], ends[i][1]);
            // With a unit of 10 the gap is 15 and the inset 9, so four lines on one side need 3 *
            // 15 + 2 * 9 = 63, and a table 50 wide is widened. Only the fuller side counts, as
            // both have the same length.
            const double needed = count == 0 ? 0 : (count - 1) * endGap + 2 * endInset;
            QSizeF& size = graph.nodes[i].size;
            const double length = isSideways ? size.height() : size.width();
            // Half a point too little is accepted, as it is not worth another layout; `spread`
            // copes with it.
            if (needed <= length + 0.5) continue;
            isSideways ? size.setHeight(needed) : size.setWidth(needed);
            changes = true;
        }
        return changes;
    }

    // ---- lines

    struct Port {                                  // where a line meets a table
        QPointF point, outward;
    };

    void routeLines() {
        std::vector<int> loops(tables.size(), 0);
        for (size_t i = 0; i < labels.size(); i++) {
            const auto [from, to] = std::pair(model.relationships[i].from, model.relationships[i].to);
            // A reference, so that the new route replaces the one in `layout`, from which
            // `attachEnds` and `drawLine` read it.
            Points& route = layout.edges[i].points;
            if (isLoop(i)) {
                route = loop(layout.nodes[size_t(from)], loops[size_t(from)]++);
            } else {
                const auto outline = [&](int table) { return roundedCorners(layout.nodes[size_t(table)], 0.3 * unit); };
                route = clipped(route, outline(from), outline(to));
            }
        }
        // Needs all routes clipped, because the ends at one side of a table are placed together.
        attachEnds();
    }

    Points loop(const QRectF& box, int index) const {
        const double half = (isSideways ? box.width() : box.height()) / 2;
        // Loops at one table are nested: each further one is wider and reaches further out. With a
        // unit of 10 and a box 60 high, the first leaves 8 above the middle and returns 8 below,
        // and reaches 29.75 out; the second has 15 and 59.5. The clamp keeps the ends off the
        // rounded corners; on a small box it can bring several loops to the same place.
        const double aside = std::clamp((0.8 + 0.7 * index) * unit, 0.0, std::max(0.0, half - 0.3 * unit - 1));
        // Always beyond the stub, so that the points below keep going outwards.
        const double reach = std::max((index + 1) * loopReach, stub + 1);
        const QPointF middle = isSideways ? QPointF(box.center().x(), box.bottom()) : QPointF(box.right(), box.center().y());
        const QPointF out = isSideways ? QPointF(0, 1) : QPointF(1, 0), side = isSideways ? QPointF(aside, 0) : QPointF(0, aside);
        Points route;
        for (double distance : {0.0, 0.75 * stub, stub, reach}) route.push_back(middle - side + distance * out);
        for (double distance : {reach, stub, 0.75 * stub, 0.0}) route.push_back(middle + side + distance * out);
        return route;
    }

    struct Attached {                              // an end of a line at a side of a table
        size_t line;
        bool isStart;
        double wanted;
    };

    void attachEnds() {
        std::vector<std::array<std::vector<Attached>, 2>> sides(tables.size());    // towards the start, and the other one
        for (size_t i = 0; i < labels.size(); i++) {
            const Points& route = layout.edges[i].points;
            if (isLoop(i) || route.size() < 2) continue;
            const size_t from = size_t(model.relationships[i].from), to = size_t(model.relationships[i].to);
            const double start = along(layout.nodes[from].center(), isSideways),
                         end = along(layout.nodes[to].center(), isSideways);
            // The wanted place is that of the next point of the route, so that a line which
            // already leaves straight can stay where it is.
            sides[from][start < end].push_back({i, true, along(route[1], !isSideways)});
            sides[to][end < start].push_back({i, false, along(route[route.size() - 2], !isSideways)});
        }
        std::vector<std::array<Port, 2>> ports(labels.size());
        for (size_t table = 0; table < tables.size(); table++) {
            for (bool isFar : {false, true}) placeEnds(layout.nodes[table], isFar, sides[table][isFar], ports);
        }
        for (size_t i = 0; i < labels.size(); i++) {
            // Ports are ready only after both tables of a line were handled, hence a loop of its
            // own. Index 0 is the start of the line and 1 its end; loops have their ends already
            // and are left out.
            if (!isLoop(i) && layout.edges[i].points.size() >= 2) join(layout.edges[i], ports[i][0], ports[i][1]);
        }
    }

    void placeEnds(const QRectF& box, bool isFar, std::vector<Attached>& ends, std::vector<std::array<Port, 2>>& ports) const {
        // `spread` needs ascending places. Sorting the ends by where their lines go also keeps
        // neighbours from crossing at the table; equal ones stay in the order of the model.
        std::stable_sort(ends.begin(), ends.end(), [](const Attached& a, const Attached& b) { return a.wanted < b.wanted; });
        std::vector<double> wanted;
        for (const Attached& end : ends) wanted.push_back(end.wanted);
        const double first = isSideways ? box.top() : box.left(), last = isSideways ? box.bottom() : box.right();
        const std::vector<double> places = spread(wanted, first + endInset, last - endInset, endGap);
        const double across = isSideways ? (isFar ? box.right() : box.left()) : (isFar ? box.bottom() : box.top());
        const double outward = isFar ? 1 : -1;
        for (size_t k = 0; k < ends.size(); k++) {
            ports[ends[k].line][ends[k].isStart ? 0 : 1] =
                isSideways ? Port{{across, places[k]}, {outward, 0}} : Port{{places[k], across}, {0, outward}};
        }
    }

    // Out of both tables at a right angle, and in between as it was.
    void join(Layered::Route& route, const Port& start, const Port& end) const {
        // The first and last point are left out, since the ports take their place. This needs a
        // route of at least two points.
        Points inner(route.points.begin() + 1, route.points.end() - 1);
        // A point nearer than the end of the stub, or behind the table's side, would make the line
        // turn back. With a unit of 10 the limit is 22.75, so a point 20 away is dropped and one
        // 25 away stays. The point of the label stays even when it is near, because the label is
        // drawn there. Without a label the distance is set to that of (1, 1), which is above 0.5,
        // so no point passes for one.
        const auto isTooNear = [&](QPointF point, const Port& port) {
            const QPointF toLabel = route.label ? point - *route.label : QPointF(1, 1);
            const bool isLabel = std::hypot(toLabel.x(), toLabel.y()) < 0.5;
            return !isLabel && QPointF::dotProduct(point - port.point, port.outward) <= stub + 1;
        };
        while (!inner.empty() && isTooNear(inner.front(), start)) inner.erase(inner.begin());
        while (!inner.empty() && isTooNear(inner.back(), end)) inner.pop_back();
        Points points;
        // Three points in one straight line, because the smoothed path only passes near its
        // points: its first curve depends on the first three and so stays straight under the
        // marker.
        for (double distance : {0.0, 0.75 * stub, stub}) points.push_back(start.point + distance * start.outward);
        points.insert(points.end(), inner.begin(), inner.end());
        for (double distance : {stub, 0.75 * stub, 0.0}) points.push_back(end.point + distance * end.outward);
        route.points = points;
    }

    // ---- shapes

    void drawLine(size_t i) {
        const Relationship& relationship = model.relationships[i];
        const std::vector<double> dash = relationship.isIdentifying ? std::vector<double>() : std::vector<double>{5, 3.5};
        drawing.edge(layout.edges[i].points, relationship.ends, {MermaidRole::edge, 1.3, dash}, 0.75 * unit);
    }

    void drawTable(size_t i) {
        const Table& table = tables[i];
        const QRectF& box = layout.nodes[i];
        const auto [fill, outline, text] = lookOf(styles[i], MermaidRole::nodeFill, MermaidRole::nodeStroke);
        // A text colour of the author's or one chosen for the fill applies to the whole table;
        // only without one do the details get the paler role.
        const MermaidPaint color = text.value_or(MermaidRole::text), detail = text.value_or(MermaidRole::secondaryText);
        drawing.add(MermaidBox{box, 0.3 * unit}, fill, outline);
        drawing.centered(table.name, {box.center().x(), box.top() + table.headerHeight / 2}, color);
        if (table.rows.empty()) return;

        double y = box.top() + table.headerHeight;
        drawing.stroke({{box.left(), y}, {box.right(), y}}, {outline.paint, outline.width});
        for (size_t row = 0; row < table.rows.size(); row++) {
            const double height = table.rowHeights[row];
            if (row % 2 == 1) {
                // Half of the outline lies inside the box, so the stripe is narrower by that much
                // on each side and does not paint over it.
                drawing.add(MermaidBox{{box.left() + outline.width / 2, y, box.width() - outline.width, height}},
                            MermaidRole::stripe);
            }
            for (size_t c = 0; c < table.columns.size(); c++) {
                const Block& cell = table.rows[row][c];
                drawing.text(cell, box.left() + table.columns[c], y + (height - cell.height) / 2, MermaidAlign::start,
                             c == 1 ? color : detail);
            }
            y += height;
        }
    }

    const Model& model;
    const Fonts& fonts;
    const double unit;
    const bool isSideways;
    const double loopReach = 2.975 * unit;
    // The longest marker reaches 2.44 sizes back. Its size is 0.75 units times about 1.006 for a
    // line of width 1.3, so it ends 1.84 units from the table and fits on the stub.
    const double stub = 2.175 * unit;              // the straight part of a line at a table, under its marker
    // A crow's foot is about 0.98 units wide, so at this gap two neighbours do not touch, and the
    // inset keeps half a foot clear of the corner's 0.3 units.
    const double endGap = 1.5 * unit, endInset = 0.9 * unit;
    std::vector<Style> styles;                     // of the entities
    std::vector<Table> tables;
    std::vector<Block> labels;
    Layered::Layout layout;
    Drawing drawing;
};

}  // namespace

// Expects ascending places. Three at 10 with a gap of 15 in the range 0 to 100 are pushed apart to
// 10, 25 and 40, moved back by 15 to keep their mean, and then shifted by 5 into the range: 0, 15,
// 30.
std::vector<double> spread(std::vector<double> places, double from, double to, double gap) {
    if (places.empty()) return places;
    // A side without any room gets all its lines in the middle.
    if (from >= to) return std::vector<double>(places.size(), (from + to) / 2);
    const auto mean = [&] { return std::accumulate(places.begin(), places.end(), 0.0) / double(places.size()); };
    for (double& place : places) place = std::clamp(place, from, to);
    const double before = mean();
    for (size_t i = 1; i < places.size(); i++) places[i] = std::max(places[i], places[i - 1] + gap);
    const double moved = mean() - before;
    for (double& place : places) place -= moved;

    // When the gaps do not fit, they give way: five places in a range of 40 come to stand 10
    // apart, from end to end. A single place has no extent and cannot get here, so the division is
    // never by zero.
    if (places.back() - places.front() > to - from) {
        for (size_t i = 0; i < places.size(); i++) places[i] = from + double(i) * (to - from) / double(places.size() - 1);
        return places;
    }
    // The places fit by now, so at most one of the two terms differs from zero.
    const double shift = std::max(from - places.front(), 0.0) + std::min(to - places.back(), 0.0);
    for (double& place : places) place += shift;
    return places;
}

Drawing draw(const Model& model, const Fonts& fonts) { return Painter(model, fonts).draw(); }

}  // namespace qorv::Mermaid::ErDiagram
