/*
 * Draws a state diagram in three steps: it measures texts and builds a graph of nodes, clusters
 * and edges, lets the layered layout place them, and paints the result. Plain states become nodes,
 * composites and their regions become clusters, and notes either widen the room of their state or
 * become nodes of their own. The steps share vectors that are matched by index: by state, by
 * composite, or by edge with the transitions first. They therefore depend on order, and a painter
 * serves for one drawing.
 */
#include "mermaid/GraphParts.h"
#include "mermaid/StateDiagram.h"

#include <algorithm>

namespace qorv::Mermaid::StateDiagram {

namespace {

// Marks the lines to notes and the borders of regions.
const std::vector<double> noteDash = {4, 3};

// The measured texts and outer size of a state. For a note the title holds its whole text; start,
// end, choice and fork have only a size.
struct Content {                                   // of a state's box
    Block title;
    std::vector<Block> body;
    QSizeF size;
};

// Keeps references to the chart and the fonts, which must outlive it. Lengths are multiples of
// unit, the size of the text, apart from stroke widths and dashes.
class Painter {
   public:
    Painter(const Chart& chart, const Fonts& fonts)
        : chart(chart), fonts(fonts), unit(fonts.size), radius(0.45 * fonts.size), noteGap(0.8 * fonts.size),
          beside(chart.states.size()) {
        // Styles come first, because titleOf reads those of the composites' states.
        for (const State& state : chart.states) styles.push_back(resolvedStyle(state.classes, state.style, chart.classes));
        for (const Transition& transition : chart.transitions) labels.push_back(lineLabel(transition.label, fonts));
        for (const Composite& composite : chart.composites) titles.push_back(titleOf(composite));
    }

    Drawing draw() {
        // Has to run before the layout, and only once, since it appends to contents and
        // nodeStates.
        const Layered::Graph graph = this->graph();
        layout = Layered::layOut(graph);
        // An outer composite painted later would cover those inside it.
        for (int c : outermostFirst(graph.clusters)) drawComposite(size_t(c));
        // Lines come before the states and labels, which are painted over them.
        for (size_t i = 0; i < layout.edges.size(); i++) drawLine(graph.edges[i], i);
        for (size_t c = 0; c < titles.size(); c++)
            drawClusterTitle(drawing, titles[c], layout.clusters[c], looks[c], layout.edges, unit);
        for (size_t i = 0; i < chart.states.size(); i++) {
            // Composites and notes beside a state have no node; the former are drawn already, the
            // latter follow with their state.
            if (nodes[i] >= 0) drawState(i, boxOf(i));
        }
        for (size_t i = 0; i < chart.states.size(); i++) drawNotesBeside(i);
        // The transitions are the first edges of the graph, so a label and its edge share an
        // index. The edges after them lead to notes and have no label.
        for (size_t i = 0; i < labels.size(); i++) {
            if (layout.edges[i].label) drawLineLabel(drawing, labels[i], *layout.edges[i].label, MermaidRole::text, unit);
        }
        return std::move(drawing);
    }

   private:
    // Also appends the composite's look, so it must be called once for each composite, in order,
    // to keep looks and titles in step. A region gets a default look and an empty title.
    Block titleOf(const Composite& composite) {
        const Style style = composite.isRegion() ? Style() : styles[size_t(composite.state)];
        looks.push_back(clusterLook(style));
        return composite.isRegion()
                   ? Block()
                   : fonts.block(labelOf(size_t(composite.state), textsOf(composite.state).join('\n')), unit, 18.75 * unit, true);
    }

    // A state without a name of its own shows its first description in place of its id.
    QStringList textsOf(int i) const {
        // With the id "s1" and the description "Waiting", a state without a label shows just
        // "Waiting"; with the label "Idle" it shows "Idle" and then "Waiting". The list has at
        // least one entry, which contentOf relies on.
        const State& state = chart.states[size_t(i)];
        return state.descriptions.isEmpty() || state.label != state.id ? QStringList(state.label) + state.descriptions
                                                                       : state.descriptions;
    }

    Label labelOf(size_t i, const QString& text) const {
        return styles[i].italic.value_or(false) ? italicized(parseLabel(text)) : parseLabel(text);
    }

    // ---- sizes

    Content contentOf(size_t i, Direction direction) const {
        // The direction matters only for a fork, whose bar lies across the flow: upright where the
        // chart runs sideways, flat where it runs up or down.
        const State& state = chart.states[i];
        const bool isSideways = direction == Direction::left || direction == Direction::right;
        switch (state.kind) {
            case Kind::start: return {{}, {}, QSizeF(1.05, 1.05) * unit};
            case Kind::end: return {{}, {}, QSizeF(1.2, 1.2) * unit};
            case Kind::choice: return {{}, {}, QSizeF(1.9, 1.9) * unit};
            case Kind::fork: return {{}, {}, (isSideways ? QSizeF(0.5, 4) : QSizeF(4, 0.5)) * unit};
            case Kind::note: {
                const Block text = fonts.block(parseLabel(state.label), 0.92 * unit, 15 * unit);
                return {text, {}, {text.width + 1.4 * unit, text.height + unit}};
            }
            case Kind::state: break;
        }
        const QStringList texts = textsOf(int(i));
        Content content{fonts.block(labelOf(i, texts[0]), unit, 12.5 * unit, styles[i].bold.value_or(false)), {}, {}};
        // The height counts 0.6 units above and below the title. With a unit of 10, a title of 30
        // by 12 gives a box of 50 by 24; one description 9 high makes that 24 + 9 + 7 = 40.
        // drawState must use the same distances.
        double width = content.title.width, height = content.title.height + 1.2 * unit;
        for (const QString& text : texts.mid(1)) {
            const Block& block = content.body.emplace_back(fonts.block(labelOf(i, text), 0.92 * unit, 12.5 * unit));
            width = std::max(width, block.width);
            height += block.height;
        }
        if (!content.body.empty()) height += 0.7 * unit;
        // Short names still get a box four units wide.
        content.size = {std::max(width + 2 * unit, 4 * unit), height};
        return content;
    }

    // Builds the graph in a fixed order: clusters, nodes, transitions, directions, sizes, notes.
    // The nodes start without a size, because the size of a fork needs the direction inside its
    // composite, and that is worked out from the graph.
    Layered::Graph graph() {
        Layered::Graph graph{.direction = chart.direction,
                             .spacing = {.nodes = 2.5 * unit, .ranks = 2.6 * unit, .edges = 1.2 * unit, .loop = 1.2 * unit},
                             .nodes = {}, .edges = {}, .clusters = {}};
        for (size_t c = 0; c < chart.composites.size(); c++) {
            const Composite& composite = chart.composites[c];
            graph.clusters.push_back({composite.parent, composite.direction, {titles[c].width, titles[c].height},
                                      (composite.isRegion() ? 0.7 : 0.9) * unit});
        }
        nodes.assign(chart.states.size(), -1);
        for (size_t i = 0; i < chart.states.size(); i++) {
            // A composite is a cluster already. Notes wait until it is known whether they need a
            // node.
            if (chart.states[i].composite < 0 && chart.states[i].kind != Kind::note) addNode(graph, i);
        }
        for (size_t i = 0; i < chart.transitions.size(); i++) {
            // end() looks up the node of a state, so the nodes must exist by now.
            Layered::Edge edge{end(chart.transitions[i].from), end(chart.transitions[i].to)};
            if (!labels[i].isEmpty()) edge.label = lineLabelSize(labels[i], unit);
            graph.edges.push_back(edge);
        }
        const std::vector<Direction> inside = Layered::directionsInside(graph);
        std::vector<Direction> directions;
        for (size_t i = 0; i < chart.states.size(); i++) {
            const int scope = chart.states[i].scope;
            // A state follows the direction of the composite it stands in, or that of the chart at
            // the top level.
            directions.push_back(scope < 0 ? chart.direction : inside[size_t(scope)]);
            contents.push_back(contentOf(i, directions[i]));
        }
        for (const Note& note : chart.notes) {
            // This comes after the transitions so that edges to notes stand behind them, which is
            // how drawLine tells the two apart.
            if (canStandBeside(note.state, directions[size_t(note.state)])) beside[size_t(note.state)].push_back(note);
            else placeInLine(graph, note, directions[size_t(note.state)]);
        }
        // Only now are the notes of each state known. Notes that became nodes get their size here
        // too.
        for (size_t i = 0; i < chart.states.size(); i++) {
            if (nodes[i] >= 0) graph.nodes[size_t(nodes[i])].size = sizeWithNotes(i);
        }
        return graph;
    }

    // Fills both maps, from state to node and back, which have to agree.
    void addNode(Layered::Graph& graph, size_t state) {
        nodes[state] = int(graph.nodes.size());
        graph.nodes.push_back({{}, chart.states[state].scope});
        nodeStates.push_back(state);
    }

    // ---- notes

    // Where the chart runs down, the layout only knows what stands above and below. So a state takes the room of its notes along.
    // Not with lines to itself, which would run around that room.
    bool canStandBeside(int state, Direction direction) const {
        // A composite has no node and so fails the first test; its notes are placed in line.
        const auto isLoop = [&](const Transition& one) { return one.from == state && one.to == state; };
        return nodes[size_t(state)] >= 0 && (direction == Direction::down || direction == Direction::up) &&
               std::none_of(chart.transitions.begin(), chart.transitions.end(), isLoop);
    }

    void placeInLine(Layered::Graph& graph, const Note& note, Direction direction) {
        addNode(graph, size_t(note.note));
        // The earlier end of an edge lies on the side the flow comes from. Running right, a left
        // note comes first; running left, it comes after the state, because later ranks lie
        // further left. Running up or down, a left note comes first as well.
        const bool isFirst = note.isLeft != (direction == Direction::left);
        graph.edges.push_back({end(isFirst ? note.note : note.state), end(isFirst ? note.state : note.note), 1, 2});
    }

    QSizeF sizeOfNotes(size_t state, bool isLeft) const {
        // Starts one gap below zero, so that gaps count only between notes: with a gap of 8, notes
        // of 20 and 30 give -8 + 28 + 38 = 58. Without notes the height stays negative and loses
        // against the state's own in sizeWithNotes.
        QSizeF size(0, -noteGap);
        for (const Note& note : beside[state]) {
            if (note.isLeft != isLeft) continue;
            const QSizeF& one = contents[size_t(note.note)].size;
            size = {std::max(size.width(), one.width()), size.height() + noteGap + one.height()};
        }
        return size;
    }

    // The state stays in the middle, where its lines lead.
    QSizeF sizeWithNotes(size_t i) const {
        const QSizeF own = contents[i].size;
        if (beside[i].empty()) return own;
        // Both sides get the width of the wider one, which keeps the state centred. With a gap of
        // 8, a state 50 wide and a note 60 wide on one side only, the room is 50 + 2 * (60 + 16) =
        // 202.
        const QSizeF left = sizeOfNotes(i, true), right = sizeOfNotes(i, false);
        return {own.width() + 2 * (std::max(left.width(), right.width()) + 2 * noteGap),
                std::max({own.height(), left.height(), right.height()})};
    }

    // The state's own box in the middle of its node, which may be wider for the notes. Needs the
    // layout and a state that has a node.
    QRectF boxOf(size_t state) const {
        const QSizeF size = contents[state].size;
        return {layout.nodes[size_t(nodes[state])].center() - QPointF(size.width(), size.height()) / 2, size};
    }

    void drawNotesBeside(size_t state) {
        for (const bool isLeft : {true, false}) {
            // A state without a node has no notes beside it, so the empty box goes unused.
            const QRectF box = nodes[state] >= 0 ? boxOf(state) : QRectF();
            // Centres the stack of notes on the middle of the state. A side without notes draws
            // nothing.
            double y = box.center().y() - sizeOfNotes(state, isLeft).height() / 2;
            for (const Note& note : beside[state]) {
                if (note.isLeft != isLeft) continue;
                const QSizeF size = contents[size_t(note.note)].size;
                const QRectF place({isLeft ? box.left() - 2 * noteGap - size.width() : box.right() + 2 * noteGap, y}, size);
                const QPointF from(isLeft ? place.right() : place.left(), place.center().y());
                const QPointF to(isLeft ? box.left() : box.right(), box.center().y());
                // From the middle of the note's inner side to the middle of the state's side.
                drawing.edge({from, to}, {}, {MermaidRole::edge, 1.3, noteDash}, 0.6 * unit);
                drawState(size_t(note.note), place);
                y += size.height() + noteGap;
            }
        }
    }

    // A transition to a composite ends at the border of its cluster, since it has no node.
    Layered::End end(int state) const {
        const int composite = chart.states[size_t(state)].composite;
        return composite >= 0 ? Layered::End{Layered::End::cluster, composite}
                              : Layered::End{Layered::End::node, nodes[size_t(state)]};
    }

    // ---- shapes

    static Points diamond(const QRectF& r) {
        return {{r.center().x(), r.top()}, {r.right(), r.center().y()}, {r.center().x(), r.bottom()}, {r.left(), r.center().y()}};
    }

    // The shape at which lines are cut off. It must match what drawState paints, or lines would
    // stop short of the shape or run into it. Forks and notes take the plain rectangle.
    Points outline(const Layered::End& end) const {
        if (end.kind == Layered::End::cluster) return roundedCorners(layout.clusters[size_t(end.index)], radius);
        const QRectF box = boxOf(nodeStates[size_t(end.index)]);
        switch (chart.states[nodeStates[size_t(end.index)]].kind) {
            case Kind::state: return roundedCorners(box, radius);
            case Kind::start:
            case Kind::end: return ellipsePoints(box.center(), box.width() / 2, box.height() / 2);
            case Kind::choice: return diamond(box);
            default: return corners(box);
        }
    }

    void drawComposite(size_t c) {
        const QRectF& box = layout.clusters[c];
        if (chart.composites[c].isRegion()) {
            // A region shows only a dashed border, without fill or title.
            drawing.add(MermaidBox{box, radius}, {}, {MermaidRole::clusterStroke, 1, noteDash});
            return;
        }
        drawing.group(box, radius, looks[c].fill, looks[c].outline);
        // The line below the title.
        const double y = box.top() + 0.8 * unit + titles[c].height;
        drawing.stroke({{box.left(), y}, {box.right(), y}}, {looks[c].outline.paint, 1});
    }

    // Notes stand on either side of a state: a line that would pass below one first leaves the room of both.
    Points pastNotes(Points route, const Layered::End& end) const {
        // The cluster test has to come first, as the index of a cluster means nothing in
        // nodeStates.
        if (end.kind == Layered::End::cluster || route.size() < 2 || beside[nodeStates[size_t(end.index)]].empty()) return route;
        const QRectF all = layout.nodes[size_t(end.index)], own = boxOf(nodeStates[size_t(end.index)]);
        const QPointF way = route[1] - route[0];
        const double edge = way.y() > 0 ? all.bottom() : all.top(), room = own.width() / 3;
        // How far sideways the line has moved when it reaches the edge of the room. From (0, 0)
        // towards (200, 100) with that edge at 40, it is 80. For a state 60 wide that exceeds 30,
        // so a bend at (20, 40), a third of the width, is put in. A nearly level line counts as 0,
        // which avoids dividing by almost nothing.
        const double aside = std::abs(way.y()) > 1 ? way.x() * (edge - route[0].y()) / way.y() : 0;
        if (std::abs(aside) > own.width() / 2)
            route.insert(route.begin() + 1, {route[0].x() + std::clamp(aside, -room, room), edge});
        return route;
    }

    void drawLine(const Layered::Edge& edge, size_t i) {
        // pastNotes works on the start of a route, so the route is turned around for its other end
        // and then back.
        Points route = pastNotes(layout.edges[i].points, edge.from);
        std::ranges::reverse(route);
        route = pastNotes(std::move(route), edge.to);
        std::ranges::reverse(route);
        // Cut at the state's own outline and not at the room with its notes, so that the line
        // reaches the state.
        route = clipped(std::move(route), outline(edge.from), outline(edge.to));
        const bool isTransition = i < chart.transitions.size();
        const Line line{MermaidRole::edge, 1.3, isTransition ? std::vector<double>() : noteDash};
        drawing.edge(route, {Marker::none, isTransition ? Marker::arrow : Marker::none}, line, 0.6 * unit);
    }

    void drawState(size_t i, const QRectF& box) {
        const auto [fill, outline, text] = lookOf(styles[i], MermaidRole::nodeFill, MermaidRole::nodeStroke);
        const double rx = box.width() / 2, ry = box.height() / 2;
        switch (chart.states[i].kind) {
            case Kind::start: return drawing.add(MermaidEllipse{box.center(), rx, ry}, MermaidRole::text);
            case Kind::end:
                // The ring is drawn in by half its stroke of 1.2, so that its outer edge stays
                // within the box.
                drawing.add(MermaidEllipse{box.center(), rx - 0.6, ry - 0.6}, MermaidRole::background, {MermaidRole::text, 1.2});
                return drawing.add(MermaidEllipse{box.center(), 0.6 * rx, 0.6 * ry}, MermaidRole::text);
            case Kind::fork: return drawing.add(MermaidBox{box, 0.12 * unit}, styles[i].fill.value_or(MermaidRole::text));
            case Kind::choice: return drawing.add(MermaidPolygon{diamond(box)}, fill, {outline.paint, 1});
            case Kind::note: return drawNote(drawing, contents[i].title, box);
            case Kind::state: break;
        }
        const auto& [title, body, size] = contents[i];
        const MermaidPaint color = text.value_or(MermaidRole::text);
        drawing.add(MermaidBox{box, radius}, fill, outline);
        // A state without further descriptions has its title in the middle and no divider.
        if (body.empty()) return drawing.centered(title, box.center(), color);
        drawing.text(title, box.center().x(), box.top() + 0.6 * unit, MermaidAlign::middle, color);
        // Follows the sums in contentOf: 0.6 units above and below the title, then the 0.7 for the
        // body, half above it and half left below.
        double y = box.top() + 1.2 * unit + title.height;
        drawing.stroke({{box.left(), y}, {box.right(), y}}, {outline.paint, 1});
        y += 0.35 * unit;
        for (const Block& block : body) {
            drawing.text(block, box.left() + 0.8 * unit, y, MermaidAlign::start, color);
            y += block.height;
        }
    }

    // The members up to noteGap are set in this order by the constructor, and the rest of the
    // painter relies on them.
    const Chart& chart;
    const Fonts& fonts;
    const double unit, radius, noteGap;
    std::vector<Style> styles;                     // of the states
    std::vector<Block> labels, titles;
    std::vector<Look> looks;                       // of the composites
    std::vector<Content> contents;
    // Only notes that share the room of their state; those with a node of their own are not in
    // here.
    std::vector<std::vector<Note>> beside;         // the states
    std::vector<int> nodes;                        // of the states; none for a composite, nor for a note beside its state
    std::vector<size_t> nodeStates;                // and back
    // Empty until draw() has run the layout; boxOf, outline and pastNotes read it.
    Layered::Layout layout;
    Drawing drawing;
};

}  // namespace

Drawing draw(const Chart& chart, const Fonts& fonts) { return Painter(chart, fonts).draw(); }

}  // namespace qorv::Mermaid::StateDiagram
