#include "mermaid/Flowchart.h"
#include "mermaid/Mermaid.h"

#include <gmock/gmock.h>

namespace qorv {

void PrintTo(const MermaidError& error, std::ostream* out) { *out << error.line << ": " << error.text.toStdString(); }

namespace Mermaid {

namespace {

const MermaidTextMeasure measure = {[](const QString& text, double size, bool) { return 0.6 * size * double(text.size()); },
                                    [](double size) { return 1.2 * size; }};

MermaidError errorOf(const QString& text) {
    try {
        render(text, measure, 10);
    } catch (const MermaidError& error) {
        return error;
    }
    return {MermaidError::unreadable, "no error", 0};
}

MermaidError at(int line, const QString& text) { return {MermaidError::unreadable, text, line}; }

TEST(Diagram, TellsWhereItCannotBeRead) {
    EXPECT_EQ(errorOf(""), at(1, "empty diagram"));
    EXPECT_EQ(errorOf("\n%% only a comment\n---\ntitle: x\n---\n"), (MermaidError{MermaidError::unsupported, "---", 3}));
    EXPECT_EQ(errorOf("Flowchart TD"), (MermaidError{MermaidError::unsupported, "Flowchart", 1}));
    EXPECT_EQ(errorOf("mindmap\n root"), (MermaidError{MermaidError::unsupported, "mindmap", 1}));
    // Lines of front matter and descriptions count too.
    EXPECT_EQ(errorOf("---\ntitle: A\n---\naccDescr {\n x\n}\ngraph TD\nA --> B\nA ! B"), at(9, "unexpected `!`"));
}

TEST(Diagram, NamesTheLineOfEachFaultInAFlowchart) {
    const std::pair<QString, MermaidError> cases[] = {
        {"graph\nA->B", at(2, "unexpected `-`")},
        {"graph\nA B", at(2, "unexpected `B`")},
        {"graph\nA -->", at(2, "expected a node, found the end")},
        {"graph\nA -->\nB", at(2, "expected a node, found the end of the line")},
        {"graph\nA -- yes -- B", at(2, "unclosed edge label")},
        {"graph\nA -. maybe B", at(2, "unclosed dotted edge label")},
        {"graph\nA -->|x", at(2, "unclosed `|` label")},
        {"graph\n\nA[x\nB]", at(3, "expected `]` before the end of the line")},
        {"graph\nA(x", at(2, "expected `)`")},
        {"graph\nA[\"x]", at(2, "unclosed quote")},
        {"graph\nA[\"x\")", at(2, "expected `]` after the label")},
        {"graph\nA@{ shape: x", at(2, "unclosed `@{`")},
        {"graph\nsubgraph x\nA\n", at(4, "subgraph without `end`")},
        {"graph\nend", at(2, "`end` without a subgraph")},
        {"graph\nA\ndirection XY\nB", at(3, "unknown direction `XY`")},
    };
    for (const auto& [text, error] : cases) {
        SCOPED_TRACE(text.toStdString());
        EXPECT_EQ(errorOf(text), error);
    }
}

Flowchart::Chart chart(const QString& body) { return Flowchart::read(prepared("flowchart " + body).lines); }

TEST(FlowchartReader, KnowsAllLinks) {
    struct Case {
        QString text;
        Flowchart::Stroke stroke;
        Marker start, end;
        int length;
    };
    using enum Marker;
    using enum Flowchart::Stroke;
    const Case cases[] = {
        {"-->", normal, none, arrow, 1},      {"--->", normal, none, arrow, 2},   {"---", normal, none, none, 1},
        {"----", normal, none, none, 2},      {"==>", thick, none, arrow, 1},     {"===", thick, none, none, 1},
        {"-.->", dotted, none, arrow, 1},     {"-..->", dotted, none, arrow, 2},  {"-.-", dotted, none, none, 1},
        {"~~~", invisible, none, none, 1},    {"--o", normal, none, circle, 1},   {"--x", normal, none, Marker::cross, 1},
        {"<-->", normal, arrow, arrow, 1},    {"o--o", normal, circle, circle, 1}, {"x==x", thick, Marker::cross, Marker::cross, 1},
        {"<-.->", dotted, arrow, arrow, 1},   {"-- yes -->", normal, none, arrow, 1}, {"== yes ==>", thick, none, arrow, 1},
        {"-. yes .->", dotted, none, arrow, 1}, {"-->|yes|", normal, none, arrow, 1}, {"e1@-->", normal, none, arrow, 1},
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.text.toStdString());
        const Flowchart::Chart read = chart("LR\nA " + one.text + " B");
        ASSERT_EQ(read.links.size(), 1u);
        const Flowchart::Link& link = read.links[0];
        EXPECT_EQ(link.stroke, one.stroke);
        EXPECT_EQ(link.ends, (Ends{one.start, one.end}));
        EXPECT_EQ(link.length, one.length);
        EXPECT_EQ(link.label, one.text.contains("yes") ? plainLabel(u"yes") : Label());
    }
}

TEST(FlowchartReader, KnowsAllShapes) {
    using enum NodeShape;
    const std::pair<QString, NodeShape> cases[] = {
        {"[x]", rect}, {"(x)", NodeShape::round}, {"([x])", stadium}, {"[[x]]", subroutine}, {"[(x)]", cylinder}, {"((x))", circle},
        {"(((x)))", doubleCircle}, {">x]", asymmetric}, {"{x}", rhombus}, {"{{x}}", hexagon}, {"[/x/]", leanRight},
        {"[\\x\\]", leanLeft}, {"[/x\\]", trapezoid}, {"[\\x/]", invTrapezoid}, {"[\"x\"]", rect}, {"( \"x\" )", NodeShape::round},
        {"@{ shape: diam, label: \"x\" }", rhombus}, {"@{ label: x }", rect}};
    for (const auto& [text, shape] : cases) {
        SCOPED_TRACE(text.toStdString());
        const Flowchart::Chart read = chart("TD\nA" + text + " --> B");
        EXPECT_EQ(read.nodes[0].shape, shape);
        EXPECT_EQ(read.nodes[0].label, plainLabel(u"x"));
    }
}

TEST(FlowchartReader, JoinsEachNodeOfAGroupWithEachOfTheNext) {
    const Flowchart::Chart read = chart("A & B --> C & D; E\n");
    std::vector<std::pair<int, int>> ends;
    for (const Flowchart::Link& link : read.links) ends.push_back({link.from.index, link.to.index});
    EXPECT_EQ(ends, (std::vector<std::pair<int, int>>{{0, 2}, {0, 3}, {1, 2}, {1, 3}}));
    EXPECT_EQ(read.nodes.size(), 5u);
}

TEST(FlowchartReader, PutsNodesIntoTheInnermostSubgraphThatNamesThem) {
    const Flowchart::Chart read = chart("LR\nsubgraph one [\"First one\"]\nA\nsubgraph Two words\ndirection RL\nA & B\nend\nend\nC --> one\n"
                                        "class A,one hot\nstyle one fill:none\nstyle New stroke:red\nclassDef hot fill:#f00");
    ASSERT_EQ(read.subgraphs.size(), 2u);
    EXPECT_EQ(read.subgraphs[0].title, plainLabel(u"First one"));
    EXPECT_EQ(read.subgraphs[1].id, "subGraph1");
    EXPECT_EQ(read.subgraphs[1].parent, 0);
    EXPECT_EQ(read.subgraphs[1].direction, Layered::Direction::left);
    QStringList nodes;
    for (const Flowchart::Node& node : read.nodes) nodes.append(node.id + QString::number(node.subgraph));
    EXPECT_EQ(nodes, (QStringList{"A1", "B1", "C-1", "New-1"}));
    EXPECT_EQ(read.links[0].to, (Layered::End{Layered::End::cluster, 0}));
    EXPECT_EQ(read.subgraphs[0].classes, QStringList("hot"));
    EXPECT_EQ(read.direction, Layered::Direction::right);
}

TEST(FlowchartReader, StylesLinksByTheirNumber) {
    const Flowchart::Chart read = chart("\nA --> B --> C --> D\nlinkStyle default stroke:red\nlinkStyle 0,2,9 stroke:blue");
    const auto stroke = [&](size_t i) { return *read.links[i].style.stroke; };
    EXPECT_EQ(stroke(0), MermaidPaint::rgb(0x0000ff));
    EXPECT_EQ(stroke(1), MermaidPaint::rgb(0xff0000));
    EXPECT_EQ(stroke(2), MermaidPaint::rgb(0x0000ff));
}

// Short texts can ask for endless work.
TEST(Diagram, RefusesWhatIsTooLarge) {
    QString many = "A0";
    for (int i = 1; i < 1000; i++) many += " & A" + QString::number(i);
    QString nodes = "graph\n", nested = "graph\n", random = "graph\n";
    for (int i = 0; i < 5001; i++) nodes += QString("N%1\n").arg(i);
    for (int i = 0; i < 10'000; i++) nested += "subgraph x\n";
    for (int i = 0; i < 9000; i++) random += QString("n%1 --> n%2\n").arg(i * 7919 % 2003).arg(i * 104'729 % 2011);
    EXPECT_EQ(errorOf("graph\n" + many + " --> " + many), at(2, "the diagram is too large"));
    EXPECT_EQ(errorOf("\ngraph\nA -" + QString(200'000, u'-') + "> B"), at(2, "the diagram is too large"));
    EXPECT_EQ(errorOf(nodes), at(5002, "the diagram is too large"));
    EXPECT_EQ(errorOf(nested), at(102, "the diagram is too large"));
    errorOf(random);                               // drawn or refused, but soon
}

}  // namespace
}  // namespace Mermaid
}  // namespace qorv
