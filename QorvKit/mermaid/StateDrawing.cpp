#include "mermaid/GraphParts.h"
#include "mermaid/StateDiagram.h"

#include <algorithm>

namespace qorv::Mermaid::StateDiagram {

namespace {

const std::vector<double> noteDash = {4, 3};

struct Content {                                   // of a state's box
    Block title;
    std::vector<Block> body;
    QSizeF size;
};

class Painter {
   public:
    Painter(const Chart& chart, const Fonts& fonts) : chart(chart), fonts(fonts), unit(fonts.size), radius(0.45 * fonts.size) {
        for (const State& state : chart.states) styles.push_back(resolvedStyle(state.classes, state.style, chart.classes));
        for (const Transition& transition : chart.transitions) labels.push_back(lineLabel(transition.label, fonts));
        for (const Composite& composite : chart.composites) titles.push_back(titleOf(composite));
    }

    Drawing draw() {
        const Layered::Graph graph = this->graph();
        layout = Layered::layOut(graph);
        for (int c : outermostFirst(graph.clusters)) drawComposite(size_t(c));
        for (size_t i = 0; i < layout.edges.size(); i++) drawLine(graph.edges[i], i);
        for (size_t c = 0; c < titles.size(); c++)
            drawClusterTitle(drawing, titles[c], layout.clusters[c], looks[c], layout.edges, unit);
        for (size_t i = 0; i < chart.states.size(); i++) {
            if (nodes[i] >= 0) drawState(i, layout.nodes[size_t(nodes[i])]);
        }
        for (size_t i = 0; i < labels.size(); i++) {
            if (layout.edges[i].label) drawLineLabel(drawing, labels[i], *layout.edges[i].label, MermaidRole::text, unit);
        }
        return std::move(drawing);
    }

   private:
    Block titleOf(const Composite& composite) {
        const Style style = composite.isRegion() ? Style() : styles[size_t(composite.state)];
        looks.push_back(clusterLook(style));
        return composite.isRegion()
                   ? Block()
                   : fonts.block(parseLabel(chart.states[size_t(composite.state)].label), unit, 18.75 * unit, true);
    }

    // ---- sizes

    Content contentOf(size_t i, Direction direction) const {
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
        // A state without a name of its own shows its first description in place of its id.
        QStringList texts = state.descriptions;
        if (texts.isEmpty() || state.label != state.id) texts.prepend(state.label);
        Content content{fonts.block(parseLabel(texts[0]), unit, 12.5 * unit, styles[i].bold.value_or(false)), {}, {}};
        double width = content.title.width, height = content.title.height + 1.2 * unit;
        for (const QString& text : texts.mid(1)) {
            const Block& block = content.body.emplace_back(fonts.block(parseLabel(text), 0.92 * unit, 12.5 * unit));
            width = std::max(width, block.width);
            height += block.height;
        }
        if (!content.body.empty()) height += 0.7 * unit;
        content.size = {std::max(width + 2 * unit, 4 * unit), height};
        return content;
    }

    Layered::Graph graph() {
        Layered::Graph graph{.direction = chart.direction,
                             .spacing = {.nodes = 2.5 * unit, .ranks = 2.6 * unit, .edges = 1.2 * unit, .loop = 1.2 * unit},
                             .nodes = {}, .edges = {}, .clusters = {}};
        for (size_t c = 0; c < chart.composites.size(); c++) {
            const Composite& composite = chart.composites[c];
            graph.clusters.push_back({composite.parent, composite.direction, {titles[c].width, titles[c].height},
                                      (composite.isRegion() ? 0.7 : 0.9) * unit});
        }
        for (size_t i = 0; i < chart.states.size(); i++) {
            const bool isNode = chart.states[i].composite < 0;
            nodes.push_back(isNode ? int(graph.nodes.size()) : -1);
            if (!isNode) continue;
            graph.nodes.push_back({{}, chart.states[i].scope});
            nodeStates.push_back(i);
        }
        for (size_t i = 0; i < chart.transitions.size(); i++) {
            Layered::Edge edge{end(chart.transitions[i].from), end(chart.transitions[i].to)};
            if (!labels[i].isEmpty()) edge.label = lineLabelSize(labels[i], unit);
            graph.edges.push_back(edge);
        }
        for (const auto& [note, state, isLeft] : chart.notes) {
            graph.edges.push_back({end(isLeft ? note : state), end(isLeft ? state : note), 1, 2});
        }

        const std::vector<Direction> directions = Layered::directionsInside(graph);
        for (size_t i = 0; i < chart.states.size(); i++) {
            const int scope = chart.states[i].scope;
            contents.push_back(contentOf(i, scope < 0 ? chart.direction : directions[size_t(scope)]));
            if (nodes[i] >= 0) graph.nodes[size_t(nodes[i])].size = contents[i].size;
        }
        return graph;
    }

    Layered::End end(int state) const {
        const int composite = chart.states[size_t(state)].composite;
        return composite >= 0 ? Layered::End{Layered::End::cluster, composite}
                              : Layered::End{Layered::End::node, nodes[size_t(state)]};
    }

    // ---- shapes

    static Points diamond(const QRectF& r) {
        return {{r.center().x(), r.top()}, {r.right(), r.center().y()}, {r.center().x(), r.bottom()}, {r.left(), r.center().y()}};
    }

    Points outline(const Layered::End& end) const {
        if (end.kind == Layered::End::cluster) return roundedCorners(layout.clusters[size_t(end.index)], radius);
        const QRectF& box = layout.nodes[size_t(end.index)];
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
            drawing.add(MermaidBox{box, radius}, {}, {MermaidRole::clusterStroke, 1, noteDash});
            return;
        }
        drawing.group(box, radius, looks[c].fill, looks[c].outline);
        const double y = box.top() + 0.8 * unit + titles[c].height;
        drawing.stroke({{box.left(), y}, {box.right(), y}}, {looks[c].outline.paint, 1});
    }

    void drawLine(const Layered::Edge& edge, size_t i) {
        const Points route = clipped(layout.edges[i].points, outline(edge.from), outline(edge.to));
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
        if (body.empty()) return drawing.centered(title, box.center(), color);
        drawing.text(title, box.center().x(), box.top() + 0.6 * unit, MermaidAlign::middle, color);
        double y = box.top() + 1.2 * unit + title.height;
        drawing.stroke({{box.left(), y}, {box.right(), y}}, {outline.paint, 1});
        y += 0.35 * unit;
        for (const Block& block : body) {
            drawing.text(block, box.left() + 0.8 * unit, y, MermaidAlign::start, color);
            y += block.height;
        }
    }

    const Chart& chart;
    const Fonts& fonts;
    const double unit, radius;
    std::vector<Style> styles;                     // of the states
    std::vector<Block> labels, titles;
    std::vector<Look> looks;                       // of the composites
    std::vector<Content> contents;
    std::vector<int> nodes;                        // of the states; none for a composite
    std::vector<size_t> nodeStates;                // and back
    Layered::Layout layout;
    Drawing drawing;
};

}  // namespace

Drawing draw(const Chart& chart, const Fonts& fonts) { return Painter(chart, fonts).draw(); }

}  // namespace qorv::Mermaid::StateDiagram
