/*
 * Turns the text of a diagram into a finished drawing. The text is prepared once, its keyword
 * picks a row of a static table, and that row reads the lines and draws what was read. Title and
 * frame come afterwards, in the same way for all kinds.
 */
#include "mermaid/Mermaid.h"

#include "mermaid/ClassDiagram.h"
#include "mermaid/ErDiagram.h"
#include "mermaid/Flowchart.h"
#include "mermaid/Gantt.h"
#include "mermaid/Pie.h"
#include "mermaid/Sequence.h"
#include "mermaid/StateDiagram.h"

#include <algorithm>
#include <functional>

namespace qorv::Mermaid {

namespace {

struct DiagramKind {
    QStringList keywords;
    std::function<Drawing(const DiagramText&, const Fonts&)> draw;
};

// Takes the reader and the drawer as template arguments, so that each pair becomes a plain
// function that fits `DiagramKind::draw`.
template <auto read, auto draw>
Drawing drawn(const DiagramText& text, const Fonts& fonts) {
    return draw(read(text.lines), fonts);
}
Drawing drawnGantt(const DiagramText& text, const Fonts& fonts) {
    Gantt::Chart chart = Gantt::read(text.lines);
    // `|=` keeps a compactness that the chart's own lines asked for.
    chart.isCompact |= text.isCompact;
    return Gantt::draw(chart, fonts);
}

const std::vector<DiagramKind>& kinds() {
    static const std::vector<DiagramKind> all = {
        {{"flowchart", "graph", "flowchart-elk"}, drawn<Flowchart::read, Flowchart::draw>},
        {{"sequenceDiagram"}, drawn<Sequence::read, Sequence::draw>},
        {{"pie"}, drawn<Pie::read, Pie::draw>},
        {{"gantt"}, drawnGantt},
        {{"classDiagram", "classDiagram-v2"}, drawn<ClassDiagram::read, ClassDiagram::draw>},
        {{"stateDiagram", "stateDiagram-v2"}, drawn<StateDiagram::read, StateDiagram::draw>},
        {{"erDiagram"}, drawn<ErDiagram::read, ErDiagram::draw>},
    };
    return all;
}

}  // namespace

MermaidDiagram render(const QString& text, const MermaidTextMeasure& measure, double fontSize) {
    const DiagramText diagram = prepared(text);
    // Lines without a keyword pass this check and end below as unsupported, with an empty text.
    if (diagram.keyword.isEmpty() && diagram.lines.isEmpty()) fail("empty diagram", 1);
    const auto kind =
        std::find_if(kinds().begin(), kinds().end(), [&](const DiagramKind& k) { return k.keywords.contains(diagram.keyword); });
    if (kind == kinds().end()) throw MermaidError{MermaidError::unsupported, diagram.keyword, diagram.headerLine};
    const Fonts fonts(measure, fontSize);
    try {
        Drawing drawing = kind->draw(diagram, fonts);
        // A title that the drawing brings itself wins. This has to happen before `framed`, which
        // uses the drawing up.
        drawing.title(drawing.ownTitle ? drawing.ownTitle : diagram.title, fonts);
        return std::move(drawing).framed();
    } catch (const Layered::TooLarge&) {
        // The layout's exception names no line here, so the header's line stands for the whole
        // diagram.
        fail("the diagram is too large", diagram.headerLine);
    }
}

}  // namespace qorv::Mermaid
