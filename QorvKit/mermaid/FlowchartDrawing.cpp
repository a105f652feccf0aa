/*
 * Draws a flowchart that has already been read. Styles are resolved and texts measured when the
 * painter is made, because the layout needs the sizes of nodes, titles and link labels before it
 * can place them. The result of the layout is then drawn in layers. Nodes, links and subgraphs
 * keep their positions in the chart's vectors throughout, so one index finds the same item in the
 * chart, the painter's lists, the graph and the layout.
 */
#include "mermaid/Flowchart.h"
#include "mermaid/GraphParts.h"

namespace qorv::Mermaid::Flowchart {

namespace {

// All lengths are multiples of the text's size, but for strokes.
class Painter {
   public:
    // The chart is held by reference and must outlive the painter.
    Painter(const Chart& chart, const Fonts& fonts) : chart(chart), unit(fonts.size) {
        for (const Node& node : chart.nodes) {
            styles.push_back(resolvedStyle(node.classes, node.style, chart.classes));
            // Bold goes to `fonts.block` as a flag, but italics have to be put into the label
            // itself. Both can change the width, so the style must be known before the text is
            // measured.
            const bool isItalic = styles.back().italic.value_or(false), isBold = styles.back().bold.value_or(false);
            labels.push_back(fonts.block(isItalic ? italicized(node.label) : node.label, unit, 12.5 * unit, isBold));
        }
        for (const Link& link : chart.links) linkLabels.push_back(lineLabel(link.label, fonts));
        ClassDefinitions named = chart.classes;
        named.remove("default");                   // is for nodes alone
        for (const Subgraph& subgraph : chart.subgraphs) {
            looks.push_back(clusterLook(resolvedStyle(subgraph.classes, subgraph.style, named)));
            titles.push_back(fonts.block(subgraph.title, unit, 18.75 * unit));
        }
    }

    Drawing draw() {
        const Layered::Graph graph = this->graph();
        // The drawing helpers read `layout`, so it has to be set before they run.
        layout = Layered::layOut(graph);
        // Later parts lie over earlier ones. Outer subgraphs come first so that they do not cover
        // the inner, and link labels come last so that no line runs through them.
        for (int i : outermostFirst(graph.clusters)) drawCluster(drawing, layout.clusters[size_t(i)], looks[size_t(i)], unit);
        for (size_t i = 0; i < chart.links.size(); i++) drawLink(i);
        for (size_t i = 0; i < titles.size(); i++)
            drawClusterTitle(drawing, titles[i], layout.clusters[i], looks[i], layout.edges, unit);
        for (size_t i = 0; i < chart.nodes.size(); i++) drawNodeAt(i);
        for (size_t i = 0; i < chart.links.size(); i++) drawLabel(i);
        return std::move(drawing);
    }

   private:
    // Subgraph numbers serve as cluster numbers unchanged, since both vectors have the same order.
    // The spacing grows with the text: a size of 16 puts 48 between nodes and 19.2 between edges.
    Layered::Graph graph() const {
        Layered::Graph graph{.direction = chart.direction,
                             .spacing = {.nodes = 3 * unit, .ranks = 3 * unit, .edges = 1.2 * unit, .loop = 1.35 * unit},
                             .nodes = {}, .edges = {}, .clusters = {}};
        for (size_t i = 0; i < chart.nodes.size(); i++) {
            const QSizeF label(labels[i].width, labels[i].height);
            graph.nodes.push_back({boxSize(chart.nodes[i].shape, label, unit), chart.nodes[i].subgraph});
        }
        for (size_t i = 0; i < chart.subgraphs.size(); i++) {
            // This names the six members of `Subgraph` in their order, so a member added there
            // must be added here too.
            const auto& [id, label, parent, direction, classes, style] = chart.subgraphs[i];
            graph.clusters.push_back({parent, direction, {titles[i].width, titles[i].height}, 0.9 * unit});
        }
        for (size_t i = 0; i < chart.links.size(); i++) {
            const Link& link = chart.links[i];
            Layered::Edge edge{link.from, link.to, link.length};
            // A link without text sets no label size and so asks for no room.
            if (!linkLabels[i].isEmpty()) edge.label = lineLabelSize(linkLabels[i], unit);
            graph.edges.push_back(edge);
        }
        return graph;
    }

    NodeBox nodeBox(int index) const { return {chart.nodes[size_t(index)].shape, layout.nodes[size_t(index)]}; }

    // A link to a subgraph ends at its rectangle, and one to a node at the outline of its shape,
    // so that a line meets the slanted side of a rhombus and not the box around it.
    Points outline(const Layered::End& end) const {
        return end.kind == Layered::End::cluster ? corners(layout.clusters[size_t(end.index)]) : nodeBox(end.index).outline(unit);
    }

    // An invisible link still takes part in the layout; here it is left out together with its
    // label. A line also needs at least two points.
    bool isDrawn(size_t link) const {
        return chart.links[link].stroke != Stroke::invisible && layout.edges[link].points.size() >= 2;
    }

    void drawLink(size_t i) {
        if (!isDrawn(i)) return;
        const Link& link = chart.links[i];
        const std::vector<double> dash = link.stroke == Stroke::dotted ? std::vector<double>{3, 3} : std::vector<double>();
        // The link's own style goes before what its kind implies: a thick link is 3 wide and the
        // others 1.3, unless a style sets a width. Dashes follow the same rule.
        const Line line{link.style.stroke.value_or(MermaidRole::edge),
                        link.style.strokeWidth.value_or(link.stroke == Stroke::thick ? 3 : 1.3), link.style.dash.value_or(dash)};
        drawing.edge(clipped(layout.edges[i].points, outline(link.from), outline(link.to)), link.ends, line, 0.6 * unit);
    }

    void drawNodeAt(size_t i) {
        const Look look = lookOf(styles[i], MermaidRole::nodeFill, MermaidRole::nodeStroke);
        const NodeBox box = nodeBox(int(i));
        drawNode(drawing, box, look, unit);
        drawing.centered(labels[i], box.labelCenter(), look.text.value_or(MermaidRole::text));
    }

    void drawLabel(size_t i) {
        const std::optional<QPointF>& center = layout.edges[i].label;
        if (!isDrawn(i) || !center) return;
        drawLineLabel(drawing, linkLabels[i], *center, chart.links[i].style.color.value_or(MermaidRole::text), unit);
    }

    const Chart& chart;
    const double unit;
    std::vector<Style> styles;                     // of the nodes
    std::vector<Block> labels, linkLabels, titles;
    std::vector<Look> looks;                       // of the subgraphs
    Layered::Layout layout;
    Drawing drawing;
};

}  // namespace

Drawing draw(const Chart& chart, const Fonts& fonts) { return Painter(chart, fonts).draw(); }

}  // namespace qorv::Mermaid::Flowchart
