/*
 * Tests how diagram texts are read and drawn, and what is said of texts that cannot be. Some tests
 * go through `render` with the even measure and look at the error thrown or at the finished
 * shapes. Others split a text with `prepared` and hand its lines to the reader of one kind, so
 * that the model can be checked without a layout. Expected errors hold the exact message and a
 * line counted from 1, so rewording a message in a reader means changing it here too.
 */
#include "measure.h"
#include "mermaid/ClassDiagram.h"
#include "mermaid/ErDiagram.h"
#include "mermaid/Flowchart.h"
#include "mermaid/Mermaid.h"
#include "mermaid/Pie.h"
#include "mermaid/Sequence.h"
#include "mermaid/StateDiagram.h"

#include <gmock/gmock.h>

namespace qorv {

// GoogleTest finds this through the namespace of its argument, so it has to stand beside
// `MermaidError` and not inside `Mermaid`. A failed comparison then shows, for example, 6:
// unexpected `!`, without the kind of error.
void PrintTo(const MermaidError& error, std::ostream* out) { *out << error.line << ": " << error.text.toStdString(); }

namespace Mermaid {

namespace {

// Goes the whole way through `render`, so faults found after reading are caught as well. Other
// exceptions pass through and fail the test.
MermaidError errorOf(const QString& text) {
    try {
        render(text, evenMeasure, 10);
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

TEST(Diagram, LeavesDirectivesOutButCountsTheirLines) {
    EXPECT_EQ(errorOf("%%{\n  init: { 'theme': 'base' }\n}%%\ngraph TD\nA --> B\nA ! B"), at(6, "unexpected `!`"));
    EXPECT_EQ(errorOf("%%{ init: {} }%% graph TD\nA ! B"), at(2, "unexpected `!`"));
}

// As people write them who know the language from elsewhere.
TEST(Diagram, TakesWhatIsCommonlyWritten) {
    // Each text stands with the lines of text it should draw, in the order of the shapes, as the
    // lists are compared whole. Names of participants come twice, while `:::hot` and `style` leave
    // no text.
    const std::pair<QString, QStringList> cases[] = {
        {"graph LR\nA--yes-->B\nB -.maybe.-> C", {"A", "B", "C", "yes", "maybe"}},
        {"erDiagram\nA o{--|| B:::hot : has", {"A", "B", "has"}},
        {"stateDiagram-v2\nIdle: Waiting\nstate Idle {\na --> b\n}", {"Waiting", "a", "b"}},
        {"sequenceDiagram\nparticipant web-x\nparticipant web\nweb-x->>web: call", {"call", "web-x", "web-x", "web", "web"}},
        {"pie title : Pets\n'Dogs' : 3", {"100%", "Dogs", "Pets"}},
        {"graph\nA\nB\nstyle A,B fill:red", {"A", "B"}},
        {"erDiagram\nA\nB\nstyle A,B fill:red", {"A", "B"}},
    };
    for (const auto& [text, shown] : cases) {
        SCOPED_TRACE(text.toStdString());
        QStringList texts;
        for (const MermaidShape& shape : render(text, evenMeasure, 10).shapes) {
            const auto* one = std::get_if<MermaidText>(&shape.geometry);
            if (!one) continue;
            texts += one->lines;
        }
        EXPECT_EQ(texts, shown);
    }
}

TEST(StateDrawing, PutsNotesBesideTheirStateWhereTheChartRunsDown) {
    const MermaidDiagram diagram =
        render("stateDiagram-v2\nA --> B\nB --> C\nnote left of B: left\nnote right of B: right", evenMeasure, 10);
    QMap<QString, QPointF> places;
    for (const MermaidShape& shape : diagram.shapes) {
        if (const auto* text = std::get_if<MermaidText>(&shape.geometry)) places[text->lines[0]] = {text->x, text->y};
    }
    EXPECT_LT(places["left"].x(), places["B"].x());
    EXPECT_GT(places["right"].x(), places["B"].x());
    EXPECT_LT(places["A"].y(), places["left"].y());
    EXPECT_LT(places["right"].y(), places["C"].y());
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

// The body starts on the line of the keyword: `LR` there gives the direction, a leading line break
// gives none, and a statement may follow at once. Nothing is laid out, so tests see the model just
// as it was read.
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
    // Length counts from the shortest form. A plain line has 1 at `---` and 2 at `----`; an arrow
    // has 1 at `-->` and 2 at `--->`, since its head takes the place of a dash. Dotted links grow
    // by their dots, so `-..->` has 2.
    const Case cases[] = {
        {"-->", normal, none, arrow, 1},
        {"--->", normal, none, arrow, 2},
        {"---", normal, none, none, 1},
        {"----", normal, none, none, 2},
        {"==>", thick, none, arrow, 1},
        {"===", thick, none, none, 1},
        {"-.->", dotted, none, arrow, 1},
        {"-..->", dotted, none, arrow, 2},
        {"-.-", dotted, none, none, 1},
        {"~~~", invisible, none, none, 1},
        {"--o", normal, none, circle, 1},
        {"--x", normal, none, Marker::cross, 1},
        {"<-->", normal, arrow, arrow, 1},
        {"o--o", normal, circle, circle, 1},
        {"x==x", thick, Marker::cross, Marker::cross, 1},
        {"<-.->", dotted, arrow, arrow, 1},
        {"-- yes -->", normal, none, arrow, 1},
        {"== yes ==>", thick, none, arrow, 1},
        {"-. yes .->", dotted, none, arrow, 1},
        {"-->|yes|", normal, none, arrow, 1},
        {"e1@-->", normal, none, arrow, 1},
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.text.toStdString());
        const Flowchart::Chart read = chart("LR\nA " + one.text + " B");
        ASSERT_EQ(read.links.size(), 1u);
        const Flowchart::Link& link = read.links[0];
        EXPECT_EQ(link.stroke, one.stroke);
        EXPECT_EQ(link.ends, (Ends{one.start, one.end}));
        EXPECT_EQ(link.length, one.length);
        // A label is expected just where the text holds `yes`, so the id in `e1@-->` must not end
        // up in it.
        EXPECT_EQ(link.label, one.text.contains("yes") ? plainLabel(u"yes") : Label());
    }
    // Inside quotes a `|` belongs to the label and does not close it.
    EXPECT_EQ(chart("LR\nA -->| \"yes | no\" | B").links[0].label, plainLabel(u"yes | no"));
}

TEST(FlowchartReader, KnowsAllShapes) {
    using enum NodeShape;
    // Both ends of the brackets count: `[/x/]` and `[/x\]` differ in the last stroke alone. Quotes
    // and the spaces around them are dropped, and `@{ }` without a shape gives `rect`.
    const std::pair<QString, NodeShape> cases[] = {{"[x]", rect},
                                                   {"(x)", NodeShape::round},
                                                   {"([x])", stadium},
                                                   {"[[x]]", subroutine},
                                                   {"[(x)]", cylinder},
                                                   {"((x))", circle},
                                                   {"(((x)))", doubleCircle},
                                                   {">x]", asymmetric},
                                                   {"{x}", rhombus},
                                                   {"{{x}}", hexagon},
                                                   {"[/x/]", leanRight},
                                                   {"[\\x\\]", leanLeft},
                                                   {"[/x\\]", trapezoid},
                                                   {"[\\x/]", invTrapezoid},
                                                   {"[\"x\"]", rect},
                                                   {"( \"x\" )", NodeShape::round},
                                                   {"@{ shape: diam, label: \"x\" }", rhombus},
                                                   {"@{ label: x }", rect}};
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
    // Nodes are numbered as they are first named: A 0, B 1, C 2, D 3. The right group is run
    // through for A, then for B. E stands behind the `;` and is a fifth node without a link.
    EXPECT_EQ(ends, (std::vector<std::pair<int, int>>{{0, 2}, {0, 3}, {1, 2}, {1, 3}}));
    EXPECT_EQ(read.nodes.size(), 5u);
}

TEST(FlowchartReader, PutsNodesIntoTheInnermostSubgraphThatNamesThem) {
    // `one` is the id of a subgraph, so the link, `class`, `:::` and `style` must find that and
    // not make a node.
    const Flowchart::Chart read = chart(
        "LR\nsubgraph one [\"First one\"]\nA\nsubgraph Two words\ndirection RL\nA & B\nend\nend\nC --> one\n"
        "class A,one hot\none:::cold\nstyle one fill:none\nstyle New stroke:red\nclassDef hot fill:#f00");
    ASSERT_EQ(read.subgraphs.size(), 2u);
    EXPECT_EQ(read.subgraphs[0].title, plainLabel(u"First one"));
    EXPECT_EQ(read.subgraphs[1].id, "subGraph1");
    EXPECT_EQ(read.subgraphs[1].parent, 0);
    EXPECT_EQ(read.subgraphs[1].direction, Layered::Direction::left);
    QStringList nodes;
    for (const Flowchart::Node& node : read.nodes) nodes.append(node.id + QString::number(node.subgraph));
    // The number behind each id is the index of its subgraph, -1 for none. A is named in `one`
    // first, then in the inner subgraph, so it ends up in 1. `style New` makes a node by itself.
    EXPECT_EQ(nodes, (QStringList{"A1", "B1", "C-1", "New-1"}));
    EXPECT_EQ(read.links[0].to, (Layered::End{Layered::End::cluster, 0}));
    EXPECT_EQ(read.subgraphs[0].classes, (QStringList{"hot", "cold"}));
    EXPECT_EQ(read.direction, Layered::Direction::right);
}

TEST(FlowchartReader, StylesLinksByTheirNumber) {
    // Links are numbered from 0 as they are written, so the chain gives 0 to 2. The numbered line
    // wins over the default for 0 and 2, link 1 keeps red, and 9 matches no link without being an
    // error.
    const Flowchart::Chart read = chart("\nA --> B --> C --> D\nlinkStyle default stroke:red\nlinkStyle 0,2,9 stroke:blue");
    const auto stroke = [&](size_t i) { return *read.links[i].style.stroke; };
    EXPECT_EQ(stroke(0), MermaidPaint::rgb(0x0000ff));
    EXPECT_EQ(stroke(1), MermaidPaint::rgb(0xff0000));
    EXPECT_EQ(stroke(2), MermaidPaint::rgb(0x0000ff));
}

TEST(Diagram, NamesTheLineOfEachFaultInOtherKinds) {
    const std::pair<QString, MermaidError> cases[] = {
        {"classDiagram\nclass A {\n+int x\n", at(2, "this class's `{` is never closed")},
        {"classDiagram\nA ---> B", at(2, "expected a class, found `-> B`")},
        {"classDiagram\nA B", at(2, "unknown statement `A B`")},
        {"classDiagram\nclass A;", at(2, "unexpected `;` after the class")},
        {"classDiagram\nA:::hot --> B", at(2, "unexpected `--> B` after the class")},
        {"classDiagram\ndirection", at(2, "unknown direction ``")},
        {"stateDiagram-v2\nstate X <<loop>>", at(2, "unknown kind of state `<<loop>>`")},
        {"stateDiagram-v2\n--", at(2, "`--` outside a composite state")},
        {"stateDiagram-v2\nnote left of A\nx", at(2, "this note has no `end note`")},
        {"stateDiagram-v2\n--> B", at(2, "expected a state on each side of `-->` in `--> B`")},
        {"stateDiagram-v2\nstate \"x\"", at(2, "expected `as` and an id after the label")},
        {"erDiagram\nA ||--|| B", at(2, "expected `:` and a label after `B`")},
        {"erDiagram\nA -- B : x", at(2, "expected a cardinality like `||` or `}o` after `A`")},
        {"erDiagram\nA {\nint\n}", at(3, "expected a name after the type `int`")},
        {"erDiagram\nA {\nint x", at(2, "this entity's `{` is never closed")},
        {"sequenceDiagram\nalt x\nA->>B: y", at(2, "block without `end`")},
        {"sequenceDiagram\nend", at(2, "`end` without a block")},
        {"sequenceDiagram\nbox x\nelse", at(3, "`else` outside a block")},
        {"sequenceDiagram\nnote left of A,B: x", at(2, "a note stands by one participant, or over one or two")},
        {"sequenceDiagram\nA is here", at(2, "unknown statement `A is here`")},
        {"sequenceDiagram\nA->>()B: x", at(2, "connections to the middle of a lifeline, `()`, are not supported")},
        {"gantt\nA : 3d", at(2, "the first task needs a start")},
        {"gantt\nA : a, 2024-01-01, 1d\nB : after zz, 1d", at(3, "no task called `zz`")},
        {"gantt\nA : a, after b, 1d\nB : b, after a, 1d", at(2, "this task waits on tasks that wait on it")},
        {"gantt\nA : tomorrow, 1d", at(2, "`tomorrow` is not a date")},
        {"gantt\nA : 2024-01-01, 9999999y", at(2, "this task ends too far away")},
        {"gantt\ntickInterval 1 day", at(2, "unknown tick interval `1 day`")},
        {"pie\nDogs : 3", at(2, "expected a quoted label, found `Dogs : 3`")},
        {"pie\n'A' : ten", at(2, "`ten` is not a number")},
        {"pie\n'A' : -1", at(2, "a slice cannot be negative")},
    };
    for (const auto& [text, error] : cases) {
        SCOPED_TRACE(text.toStdString());
        EXPECT_EQ(errorOf(text), error);
    }
}

TEST(ClassReader, KnowsMembersAndRelations) {
    const ClassDiagram::Diagram read = ClassDiagram::read(prepared(uR"(classDiagram
A "1" *--o "0..*" B : has
class A["Long [name]"]:::hot {
  <<interface>>
  +List~int~ items$
  #run(Map~K,V~ all, int b)* List~List~int~~
  ~inner()
}
Foo--Bar
A : int late
namespace N["Title"] {
  class C~T~
}
namespace N {
  class D
})")
                                                              .lines);
    // The relation names A first and so makes it class 0; the `class` block and the later `A : int
    // late` add to it.
    const ClassDiagram::Class& a = read.classes[0];
    using Member = ClassDiagram::Member;
    EXPECT_EQ(a.label, "Long [name]");
    EXPECT_EQ(a.annotations, QStringList("interface"));
    // The first flag is for a closing `*`, the second for a closing `$`. Neither sign stays in the
    // text.
    EXPECT_EQ(a.attributes, (std::vector<Member>{{"+List<int> items", false, true}, {"int late"}}));
    // The return type moves behind a colon. Pairs of `~` turn into angle brackets, nested ones
    // too, but the leading `~` of `~inner()` is kept as it is.
    EXPECT_EQ(a.methods, (std::vector<Member>{{"#run(Map<K,V> all, int b) : List<List<int>>", true, false}, {"~inner()"}}));
    EXPECT_EQ(read.relations[0].ends, (Ends{Marker::diamond, Marker::hollowDiamond}));
    EXPECT_EQ(read.relations[0].fromCount + read.relations[0].toCount, "10..*");
    EXPECT_EQ(read.relations[1].ends, Ends());
    ASSERT_EQ(read.namespaces.size(), 1u);         // the second one goes on with it
    EXPECT_EQ(read.namespaces[0].title, "Title");
    EXPECT_EQ(read.classes.back().space, 0);
}

TEST(ErReader, KnowsTablesAndCardinalities) {
    const ErDiagram::Model read = ErDiagram::read(prepared(uR"(erDiagram
"Line Item"[Order line]:::hot { int qty PK, fk "count" List~int~ all }
A one or more optionally to zero or one B : 'has many'
CUSTOMER||--o{ORDER:places)").lines);
    EXPECT_EQ(read.entities[0].name, "Order line");
    // Both attributes stand on one line: behind the comment `count` the next type begins. Keys are
    // brought to upper case, so `fk` becomes `FK`.
    EXPECT_EQ(read.entities[0].attributes,
              (std::vector<ErDiagram::Attribute>{{"int", "qty", {"PK", "FK"}, "count"}, {"List<int>", "all", {}, {}}}));
    EXPECT_EQ(read.relationships[0].ends, (Ends{Marker::oneOrMore, Marker::zeroOrOne}));
    EXPECT_FALSE(read.relationships[0].isIdentifying);
    EXPECT_EQ(read.relationships[0].label, "has many");
    EXPECT_EQ(read.relationships[1].ends, (Ends{Marker::one, Marker::zeroOrMore}));
}

TEST(ErDrawing, KeepsTheEndsOfLinesApart) {
    EXPECT_EQ(ErDiagram::spread({}, 0, 10, 1), std::vector<double>());
    // Three places 1.5 apart around their middle, 1.2, would start at -0.3. That is below the
    // lower bound, so they start at 0.9 and go on by 1.5.
    EXPECT_THAT(ErDiagram::spread({1.0, 1.2, 1.4}, 0.9, 9.1, 1.5),
                testing::Pointwise(testing::DoubleNear(1e-9), {0.9, 2.4, 3.9}));
    // Two gaps of 1.5 need 3, but the range has 2, so the gap shrinks to 1 and both bounds are
    // used.
    EXPECT_THAT(ErDiagram::spread({5, 5, 5}, 0, 2, 1.5), testing::Pointwise(testing::DoubleNear(1e-9), {0.0, 1.0, 2.0}));
    // An upper bound below the lower one leaves no room, so both places fall on the middle, (3 +
    // 1) / 2 = 2.
    EXPECT_EQ(ErDiagram::spread({5, 6}, 3, 1, 1.5), (std::vector<double>{2, 2}));
}

TEST(StateReader, GivesEachCompositeItsOwnStartAndItsRegions) {
    const StateDiagram::Chart read = StateDiagram::read(prepared(uR"(stateDiagram-v2
[*] --> S
state S {
  [*] --> A
  --
  [*] --> B
}
note1 --> S
note left of S : a note
S --> [*])").lines);
    std::map<QString, int> scopes;
    int starts = 0;
    for (const StateDiagram::State& state : read.states) {
        scopes[state.label] = state.scope;
        // Adds 1 for a start: one outside S and one in each region make 3, while `S --> [*]` adds
        // none.
        starts += state.kind == StateDiagram::Kind::start;
    }
    EXPECT_EQ(starts, 3);
    // S itself is composite 0, and the two regions that `--` parts are 1 and 2, so A and B have
    // their region as scope, not S.
    ASSERT_EQ(read.composites.size(), 3u);
    EXPECT_EQ(scopes["A"], 1);
    EXPECT_EQ(scopes["B"], 2);
    EXPECT_EQ(read.composites[2].parent, 0);
    EXPECT_EQ(scopes.count("note1") + scopes.count("a note"), 2u);             // a state may be called as notes once were
}

TEST(SequenceReader, KnowsMessagesAndTheirMarks) {
    // A `;` ends a statement, but not as part of `&amp;` or `#35;`, which give `&` and `#`.
    const Sequence::Chart read = Sequence::read(prepared(uR"(sequenceDiagram
participant S@{ "type": "database", "alias": "Store" }
participant W@{ "type": "boundary" } as Web
A->>+B: Tom &amp; Jerry; B--x-A: #35;1
A<<-->>B
box rgb(1, 2, 3) Team
actor A
end)").lines);
    QStringList names;
    for (const Sequence::Participant& participant : read.participants) names.append(participant.label.lines[0][0].text);
    EXPECT_EQ(names, (QStringList{"Store", "Web", "A", "B"}));
    // `+` and `-` add an event right behind their message: 0, 2 and 4 are messages, 1 and 3
    // activations. The box adds none.
    ASSERT_EQ(read.events.size(), 5u);
    EXPECT_EQ(std::get<Sequence::Message>(read.events[0]).text, plainLabel(u"Tom & Jerry"));
    EXPECT_EQ(std::get<Sequence::Activation>(read.events[1]).participant, 3);
    EXPECT_EQ(std::get<Sequence::Message>(read.events[2]).ends, (Ends{Marker::none, Marker::cross}));
    EXPECT_EQ(std::get<Sequence::Message>(read.events[2]).text, plainLabel(u"#1"));
    EXPECT_FALSE(std::get<Sequence::Activation>(read.events[3]).begins);
    EXPECT_EQ(std::get<Sequence::Message>(read.events[4]).ends, (Ends{Marker::arrow, Marker::arrow}));
    EXPECT_EQ(read.groups[0].fill, MermaidPaint::rgb(0x010203));
    // A, participant 2, was named before the box and still joins it; `actor` there turns it into
    // an actor.
    EXPECT_EQ(read.groups[0].members, std::vector{2});
    EXPECT_TRUE(read.participants[2].isActor);
}

TEST(PieReader, KeepsTheFirstValueOfALabel) {
    // The second value of A is dropped, neither added to the first nor put in its place.
    // `showData` and the title may share the first line.
    const Pie::Chart read = Pie::read(prepared(u"pie showData title Pets\n'A' : 1\n'A' : 5\n\"B\": 2.5").lines);
    EXPECT_EQ(read.title, "Pets");
    EXPECT_TRUE(read.showsValues);
    EXPECT_EQ(read.slices, (std::vector<Pie::Slice>{{"A", 1}, {"B", 2.5}}));
}

// Short texts can ask for endless work.
TEST(Diagram, RefusesWhatIsTooLarge) {
    // A0 to A999 on both sides of one arrow ask for a million links in a single line.
    QString many = "A0";
    for (int i = 1; i < 1000; i++) many += " & A" + QString::number(i);
    QString nodes = "graph\n", nested = "graph\n", random = "graph\n";
    for (int i = 0; i < 5001; i++) nodes += QString("N%1\n").arg(i);
    for (int i = 0; i < 10'000; i++) nested += "subgraph x\n";
    // The remainders give at most 2011 different nodes, fewer than are refused above. The largest
    // product, 8999 * 104729, is about 942 million and fits an `int`.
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
