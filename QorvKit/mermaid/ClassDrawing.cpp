/*
 * Turns a diagram into boxes, lines and texts with fixed places. The constructor measures classes,
 * notes, titles and labels first, since the layout needs their sizes. draw() hands these sizes to
 * Layered::layOut as a graph and paints with the positions it gets back. Classes and notes share
 * one list of nodes, relations and the lines of notes share one list of edges, and only their
 * order ties them to the diagram again. Occupied rectangles gather in `taken` on the way, so that
 * the counts at the ends of relations, drawn last, can look for a free place.
 */
#include "mermaid/ClassDiagram.h"
#include "mermaid/GraphParts.h"

#include <algorithm>
#include <cmath>

namespace qorv::Mermaid::ClassDiagram {

namespace {

struct MemberLine {
    Block text;
    bool isUnderlined = false;
};

struct Compartment {
    std::vector<MemberLine> lines;
    double height = 0;
};

struct Box {                                       // of a class
    std::vector<Block> header;                     // annotations, then the name
    double headerHeight = 0;
    std::vector<Compartment> compartments;         // attributes and methods, or nothing
    QSizeF size;
};

// Good for one drawing: draw() moves its result out. The diagram and the fonts are held by
// reference and must outlive the painter.
class Painter {
   public:
    Painter(const Diagram& diagram, const Fonts& fonts) : diagram(diagram), fonts(fonts), unit(fonts.size) {
        for (const Class& one : diagram.classes) {
            // The style comes before the box, because bold and italic change how wide the name is.
            // drawClass() takes its colors from the same entry.
            styles.push_back(resolvedStyle(one.classes, one.style, diagram.styles));
            boxes.push_back(box(one, styles.back()));
        }
        for (const Note& note : diagram.notes) notes.push_back(fonts.block(parseLabel(note.text), 0.92 * unit, 15 * unit));
        for (const Namespace& space : diagram.namespaces)
            titles.push_back(fonts.block(plainLabel(space.title), unit, 18.75 * unit));
        for (const Relation& relation : diagram.relations) labels.push_back(lineLabel(relation.label, fonts));
    }

    Drawing draw() {
        const Layered::Graph graph = this->graph();
        layout = Layered::layOut(graph);
        // Starts with the rectangles of classes and notes; titles, labels and counts are added as
        // they are drawn.
        taken = layout.nodes;
        const Look space = clusterLook();
        // Outer namespaces go first, or their fill would be painted over the inner ones.
        for (int c : outermostFirst(graph.clusters)) drawCluster(drawing, layout.clusters[size_t(c)], space, unit);
        for (size_t i = 0; i < layout.edges.size(); i++) drawEdge(i, graph.edges[i]);
        for (size_t c = 0; c < titles.size(); c++)
            taken.push_back(drawClusterTitle(drawing, titles[c], layout.clusters[c], space, layout.edges, unit));
        for (size_t i = 0; i < boxes.size(); i++) drawClass(i);
        for (size_t i = 0; i < notes.size(); i++) drawNote(drawing, notes[i], layout.nodes[boxes.size() + i]);
        for (size_t i = 0; i < labels.size(); i++) {
            // A relation without a label can still have been given room for its counts, see
            // labelRoom(); there is nothing to draw then.
            if (!layout.edges[i].label || labels[i].isEmpty()) continue;
            const QSizeF size = lineLabelSize(labels[i], unit);
            drawLineLabel(drawing, labels[i], *layout.edges[i].label, MermaidRole::text, unit);
            taken.push_back(QRectF(*layout.edges[i].label - QPointF(size.width(), size.height()) / 2, size));
        }
        // Must come last, when `taken` holds the nodes, titles and labels that the counts have to
        // avoid.
        for (const Count& count : counts) drawCount(count);
        return std::move(drawing);
    }

   private:
    // ---- sizes

    Compartment compartment(const std::vector<Member>& members) const {
        Compartment result;
        for (const Member& member : members) {
            const Label label{{{{member.text, false, member.isAbstract}}}};
            result.lines.push_back({fonts.block(label, unit), member.isStatic});
            result.height += result.lines.back().text.height;
        }
        // 0.7 units are the space around the lines, half of it above them as drawClass() assumes.
        // An empty compartment would get just that, so it is raised to 0.8.
        result.height = std::max(result.height + 0.7 * unit, 0.8 * unit);
        return result;
    }

    Box box(const Class& one, const Style& style) const {
        Box box;
        for (const QString& annotation : one.annotations) {
            box.header.push_back(fonts.block(plainLabel("«" + annotation + "»"), 0.85 * unit));
        }
        // With the label "List" and the generic "int" the name reads "List<int>".
        const Label name = plainLabel(one.generic.isEmpty() ? one.label : one.label + "<" + angleGenerics(one.generic) + ">");
        // The name is bold unless the style says otherwise, and italic only if the style asks for
        // it.
        box.header.push_back(
            fonts.block(style.italic.value_or(false) ? italicized(name) : name, unit, {}, style.bold.value_or(true)));
        // If a class has members of one kind only, it still gets both compartments, the other one
        // empty. Without members it is just a header.
        if (!one.attributes.empty() || !one.methods.empty())
            box.compartments = {compartment(one.attributes), compartment(one.methods)};

        double width = 0;
        // Half of this is the space above the first line in drawClass(), the other half stays
        // below the last one.
        box.headerHeight = 0.9 * unit;
        for (const Block& line : box.header) {
            box.headerHeight += line.height;
            width = std::max(width, line.width);
        }
        double height = box.headerHeight;
        for (const Compartment& part : box.compartments) {
            height += part.height;
            for (const MemberLine& line : part.lines) width = std::max(width, line.text.width);
        }
        // 0.8 units stay free on either side, as drawClass() insets the members by that much. With
        // a unit of 16, a widest line of 40 needs 65.6, so the minimum of 80 applies.
        box.size = {std::max(5 * unit, width + 1.6 * unit), height};
        return box;
    }

    // The order is a contract with draw() and drawEdge(): node i is class i, and the notes follow;
    // edge i is relation i, and the lines of notes follow; cluster i is namespace i.
    Layered::Graph graph() const {
        Layered::Graph graph{.direction = diagram.direction,
                             .spacing = {.nodes = 2.5 * unit, .ranks = 2.6 * unit, .edges = 1.2 * unit, .loop = 2.2 * unit},
                             .nodes = {},
                             .edges = {},
                             .clusters = {}};
        for (size_t i = 0; i < boxes.size(); i++) graph.nodes.push_back({boxes[i].size, diagram.classes[i].space});
        for (size_t i = 0; i < titles.size(); i++) {
            graph.clusters.push_back({diagram.namespaces[i].parent, {}, {titles[i].width, titles[i].height}, 0.9 * unit});
        }
        for (size_t i = 0; i < labels.size(); i++) {
            const Relation& relation = diagram.relations[i];
            Layered::Edge edge{{Layered::End::node, relation.from}, {Layered::End::node, relation.to}};
            edge.label = labelRoom(relation, labels[i]);
            graph.edges.push_back(edge);
        }
        for (size_t i = 0; i < notes.size(); i++) {
            const int about = diagram.notes[i].about;
            // The note's own node is added just below, so the present number of nodes is its
            // index. Swapping the two steps would tie the line to the wrong node.
            if (about >= 0) graph.edges.push_back({{Layered::End::node, int(graph.nodes.size())}, {Layered::End::node, about}});
            graph.nodes.push_back({{notes[i].width + 1.4 * unit, notes[i].height + unit}});
        }
        return graph;
    }

    Block countBlock(const QString& text) const { return fonts.block(plainLabel(text), 0.85 * unit); }

    // Counts at both ends of a line stand between its label and the boxes, so they need a longer line.
    std::optional<QSizeF> labelRoom(const Relation& relation, const Block& label) const {
        // Width and height are those on the page. Along the line means height for a diagram that
        // runs up or down, and width for one that runs sideways.
        QSizeF size = label.isEmpty() ? QSizeF(0, 0) : lineLabelSize(label, unit);
        const bool isSideways = diagram.direction == Direction::left || diagram.direction == Direction::right;
        double longest = 0, widest = 0;            // along the line, and beside it
        for (const QString& count : {relation.fromCount, relation.toCount}) {
            if (relation.from == relation.to) break;           // there they stand around the loop
            const Block block = countBlock(count);
            longest = std::max(longest, isSideways ? block.width : block.height);
            widest = std::max(widest, isSideways ? block.height : block.width);
        }
        // Doubled, as there may be a count at either end. With a unit of 16 and counts 15 high in
        // a downward diagram, this adds 2 * (15 - 8) = 14 to the height.
        const double more = longest > 0 ? std::max(0.0, 2 * (longest - 0.5 * unit)) : 0;
        size += isSideways ? QSizeF(more, 0) : QSizeF(0, more);
        // Across the line the label and the counts don't add up, since they stand at different
        // places along it; the wider one decides.
        if (widest > 0) size = size.expandedTo(isSideways ? QSizeF(0, widest + 0.7 * unit) : QSizeF(widest + 0.7 * unit, 0));
        // Null means that both sides are 0; the edge then asks for no room at all.
        return size.isNull() ? std::nullopt : std::optional(size);
    }

    // ---- lines

    void drawEdge(size_t i, const Layered::Edge& edge) {
        const auto outline = [&](const Layered::End& end) { return roundedCorners(layout.nodes[size_t(end.index)], 0.3 * unit); };
        const Points route = clipped(layout.edges[i].points, outline(edge.from), outline(edge.to));
        // Nothing is left between the two outlines. Besides, the counts below need two points to
        // know the line's direction.
        if (route.size() < 2) return;
        // Lines of notes belong here too: isCrossed() keeps counts off them as well.
        lines.push_back(route);
        // Edges after the relations lead from notes to their classes: dashed, without heads or
        // counts.
        if (i >= diagram.relations.size()) return drawing.edge(route, {}, {MermaidRole::edge, 1.3, {4, 3}}, 0.6 * unit);
        const Relation& relation = diagram.relations[i];
        const std::vector<double> dash = relation.isDashed ? std::vector<double>{5, 3.5} : std::vector<double>();
        drawing.edge(route, relation.ends, {MermaidRole::edge, 1.3, dash}, 0.6 * unit);
        addCount(relation.fromCount, route[0], route[1]);
        // Taken backwards, so that the way leads from the box into the line at this end too.
        addCount(relation.toCount, route.back(), route[route.size() - 2]);
    }

    struct Count {
        Block text;
        QPointF end, way;
    };

    void addCount(const QString& text, QPointF end, QPointF next) {
        if (!text.isEmpty()) counts.push_back({countBlock(text), end, direction(end, next)});
    }

    // Beside the line, near its end, where nothing else stands.
    void drawCount(const Count& count) {
        const auto& [text, end, way] = count;
        const double dx = std::abs(way.x()), dy = std::abs(way.y());
        // Half of the text's extent in the direction of the line, and half of it across plus a
        // gap. For a line straight down and a text 10 wide and 16 high, with a unit of 16, that is
        // 8 along and 5.6 + 5 = 10.6 across.
        const double along = (dx * text.width + dy * text.height) / 2,
                     across = 0.35 * unit + (dy * text.width + dx * text.height) / 2;
        std::vector<QRectF> candidates;
        // The order is the preference: close beside the line before farther off, then near the end
        // before farther along, then one side before the other. That makes 20 places.
        for (double beside : {across, across + unit}) {
            for (double distance : {0.5 * unit, 1.5 * unit, 2.5 * unit, 3.5 * unit, 4.5 * unit}) {
                for (double side : {beside, -beside}) {
                    const QPointF center = end + (distance + along) * way + side * QPointF(-way.y(), way.x());
                    candidates.push_back({center.x() - text.width / 2, center.y() - text.height / 2, text.width, text.height});
                }
            }
        }
        const auto isFree = [&](const QRectF& candidate) {
            return std::none_of(taken.begin(), taken.end(), [&](const QRectF& other) { return other.intersects(candidate); });
        };
        const auto isClear = [&](const QRectF& candidate) { return isFree(candidate) && !isCrossed(candidate); };
        auto found = std::ranges::find_if(candidates, isClear);
        // Crossing a line is the lesser evil compared to covering a box or a text. If even that
        // fails, the first place is used, so a count is never dropped.
        if (found == candidates.end()) found = std::ranges::find_if(candidates, isFree);
        const QRectF place = found == candidates.end() ? candidates[0] : *found;
        drawing.text(text, place.center().x(), place.top(), MermaidAlign::middle, MermaidRole::secondaryText);
        // Later counts must keep clear of this one.
        taken.push_back(place);
    }

    bool isCrossed(const QRectF& place) const {
        constexpr size_t mostCompared = 4'000'000;
        // Bounds the work in huge diagrams: 2001 lines with 2000 counts are already past it.
        // Counts then avoid only the rectangles in `taken`, and may stand on lines.
        if (lines.size() * counts.size() > mostCompared) return false;
        return std::ranges::any_of(lines, [&](const Points& line) {
            for (size_t i = 1; i < line.size(); i++)
                if (touches(line[i - 1], line[i], place)) return true;
            return false;
        });
    }

    // ---- boxes

    void drawClass(size_t i) {
        // The offsets below must agree with the heights and widths that box() and compartment()
        // added up, or the text leaves its place.
        const Box& box = boxes[i];
        const QRectF& rect = layout.nodes[i];
        const auto [fill, outline, text] = lookOf(styles[i], MermaidRole::nodeFill, MermaidRole::nodeStroke);
        const MermaidPaint color = text.value_or(MermaidRole::text);
        drawing.add(MermaidBox{rect, 0.3 * unit}, fill, outline);

        double y = rect.top() + 0.45 * unit;
        for (const Block& line : box.header) {
            drawing.text(line, rect.center().x(), y, MermaidAlign::middle, color);
            y += line.height;
        }
        // Starts from the measured header rather than from `y`, which lacks the space below the
        // last line.
        double top = rect.top() + box.headerHeight;
        for (const Compartment& part : box.compartments) {
            // Each compartment has its line on top, so a class without members shows none.
            drawing.stroke({{rect.left(), top}, {rect.right(), top}}, {outline.paint, outline.width});
            y = top + 0.35 * unit;
            for (const MemberLine& line : part.lines) {
                drawing.text(line.text, rect.left() + 0.8 * unit, y, MermaidAlign::start, color, line.isUnderlined);
                y += line.text.height;
            }
            top += part.height;
        }
    }

    const Diagram& diagram;
    const Fonts& fonts;
    const double unit;
    // This and `boxes` run parallel to the diagram's classes; `notes`, `titles` and `labels` do so
    // to its notes, namespaces and relations.
    std::vector<Style> styles;                     // of the classes
    std::vector<Box> boxes;
    std::vector<Block> notes, titles, labels;
    Layered::Layout layout;
    std::vector<QRectF> taken;                     // where no count may stand
    std::vector<Points> lines;
    std::vector<Count> counts;
    Drawing drawing;
};

}  // namespace

Drawing draw(const Diagram& diagram, const Fonts& fonts) { return Painter(diagram, fonts).draw(); }

}  // namespace qorv::Mermaid::ClassDiagram
