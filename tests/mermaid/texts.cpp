/*
 * Feeds label markup, style text and small drawings into the library and compares what comes out
 * with literal values. Label cases go through parseLabel, and the line-breaking ones on through
 * Fonts::block with a measure that makes a letter 6 wide, so the expected breaks can be worked out
 * by hand. Drawings are checked by the geometry of their shapes, the finished SVG by its exact
 * text, so even a changed order of attributes fails. The tests share no state.
 */
#include "measure.h"
#include "mermaid/DiagramLabel.h"
#include "mermaid/DiagramStyle.h"
#include "mermaid/Drawing.h"

#include <gmock/gmock.h>

namespace qorv::Mermaid {

namespace {

// Each line with its runs: *bold*, /italic/
QString shown(const Label& label) {
    QStringList lines;
    for (const LabelLine& line : label.lines) {
        QString text;
        for (const Span& span : line) {
            const QString marks = QString(span.bold ? "*" : "") + (span.italic ? "/" : "");
            text += marks + span.text + marks;
        }
        lines.append(text);
    }
    // An empty line leaves nothing between two bars, as in "A||B". No lines and one empty line
    // both give "".
    return lines.join('|');
}

TEST(Label, ReadsItsMarkup) {
    // Closing the inner of two nested <b> does not end the bold, and x and y come out as one run:
    // two runs would read "*x**y*". A "<" with a later ">" counts as a tag and vanishes, which
    // leaves the two blanks in "x  z". References that name no character stay as typed, such as
    // D800, half of a surrogate pair. Between backquotes Markdown holds, where <b> is plain text.
    const std::pair<QString, QString> cases[] = {{"", ""},
                                                 {"  \n ", ""},
                                                 {"A<br/>B", "A|B"},
                                                 {"A<BR />B", "A|B"},
                                                 {"A\\nB\nC", "A|B|C"},
                                                 {"A<br><br>B", "A||B"},
                                                 {"<b>bold</b> plain", "*bold* plain"},
                                                 {"<b>one<br>two</b>", "*one*|*two*"},
                                                 {"</b>x", "x"},
                                                 {"<b><b>x</b>y", "*xy*"},
                                                 {"<strong><em>x</em></strong>", "*/x*/"},
                                                 {"a < b", "a < b"},
                                                 {"a <span>b</span> c", "a b c"},
                                                 {"x < y > z", "x  z"},
                                                 {"<b><<include>></b> <i>x", "*<<include>>* /x/"},
                                                 {"#quot;&quot;&#34;&#x22;#34;", "\"\"\"\"\""},
                                                 {"&bogus; &; C# ;", "&bogus; &; C# ;"},
                                                 {"&#xD800;", "&#xD800;"},
                                                 {"#128512;", "😀"},
                                                 {"fa:fa-car Car", "Car"},
                                                 {"A fa:fa-car B", "A B"},
                                                 {"`**bold** and _it_`", "*bold* and /it/"},
                                                 {"`snake_case <b>`", "snake_case <b>"},
                                                 {"`", "`"}};
    for (const auto& [text, label] : cases) {
        SCOPED_TRACE(text.toStdString());
        EXPECT_EQ(shown(parseLabel(text)), label);
    }
}

TEST(Label, BreaksIntoLinesOfAboutTheSameLength) {
    const Fonts fonts(evenMeasure, 10);            // a letter is 6 wide
    // Besides returning the text, this checks the width of the lines in each call, with half a
    // unit of slack.
    const auto lines = [&](const QString& text, double width) {
        QStringList result;
        for (const BlockLine& line : fonts.block(parseLabel(text), 10, width).lines) {
            QString all;
            for (const auto& run : line.runs) all += run.span.text;
            result.append(all);
            EXPECT_LE(line.width, width + 0.5);
        }
        return result.join('|');
    };
    // 13 characters are exactly 78 wide, so a line that just fits is not broken.
    EXPECT_EQ(lines("one two three", 78), "one two three");
    // Filling the first line would put 14 characters (84) there and leave "dddd" alone. Two lines
    // of 9 are wanted instead.
    EXPECT_EQ(lines("aaaa bbbb cccc dddd", 90), "aaaa bbbb|cccc dddd");
    EXPECT_EQ(lines("synchronisation index", 100), "synchronisation|index");
    EXPECT_EQ(lines("汉字可以在任意处换行", 36), "汉字可以在|任意处换行");
    // The comma and the closing bracket may not begin a line, nor the opening bracket end one.
    EXPECT_EQ(lines("汉字换行，汉字（换行）", 30), "汉字换|行，汉字|（换行）");
    // The blank at the break belongs to the bold run and is dropped there too.
    EXPECT_EQ(lines("<b>Note: </b>text", 40), "Note:|text");
    // A path without blanks breaks after a slash and before a capital inside a word.
    EXPECT_EQ(lines("com/example/ApplicationSettings", 90), "com/example/|Application|Settings");
    // An emoji is two QChars, and a break between them would leave two broken halves.
    EXPECT_EQ(lines("😀😀😀😀", 26), "😀😀|😀😀");
}

TEST(Style, ReadsColorsAndLengths) {
    // Both semicolons and commas separate declarations, but the commas inside brackets must not.
    const Style style = parseStyle(
        u"FILL: rgb(10, 20, 30) !important; stroke:#abcd,stroke-width:4px,stroke-dasharray: 5px 3,font-weight:700,color:hsl(120, "
        u"100%, 50%)");
    EXPECT_EQ(style.fill, MermaidPaint::rgb(0x0a141e));
    // Each of the four digits is doubled, and the last pair is the opacity.
    EXPECT_EQ(style.stroke, MermaidPaint::rgba(0xaabbccdd));
    EXPECT_EQ(style.strokeWidth, 4);
    EXPECT_EQ(style.dash, (std::vector<double>{5, 3}));
    EXPECT_EQ(style.bold, true);
    EXPECT_EQ(style.color, MermaidPaint::rgb(0x00ff00));
    // What the text doesn't mention stays unset, which differs from false.
    EXPECT_EQ(style.italic, std::nullopt);

    // The unreadable second value also takes away the red set before it.
    EXPECT_EQ(parseStyle(u"fill:red,fill:nonsense"), Style());
    EXPECT_EQ(parseStyle(u"stroke-width:-1px,stroke-width:2 px"), Style());
    EXPECT_EQ(parseStyle(u"stroke-dasharray: 0").dash, std::vector<double>());
    EXPECT_EQ(parseStyle(u"stroke-width:1e300px").strokeWidth, 1000);          // no picture has room for it
    // Half of 255 is 127.5, which rounds up to 0x80.
    EXPECT_EQ(parsePaint(u"rgb(255 0 0 / 50%)"), MermaidPaint::rgba(0xff000080));
    // A negative hue turns backwards: -120 is the same as 240, blue.
    EXPECT_EQ(parsePaint(u"hsl(-120, 100%, 50%)"), MermaidPaint::rgb(0x0000ff));
    // Transparent is a paint of its own, unlike the nullopt for text that can't be read.
    EXPECT_EQ(parsePaint(u"Transparent"), MermaidPaint());
    EXPECT_EQ(parsePaint(u"Aquamarine"), MermaidPaint::rgb(0x7fffd4));
    EXPECT_EQ(parsePaint(u"rebeccapurple"), MermaidPaint::rgb(0x663399));
    for (QStringView wrong : {u"#ab", u"#ggg", u"# abc", u"rgb(255,0)", u"aquamarin", u""})
        EXPECT_EQ(parsePaint(wrong), std::nullopt);
}

TEST(Drawing, PutsMarkersAtTheTipOfTheLine) {
    Drawing drawing;
    drawing.edge({{0, 0}, {0, 100}}, {Marker::none, Marker::arrow}, {MermaidRole::edge, 1.25}, 10);
    ASSERT_EQ(drawing.shapes.size(), 2u);
    // The arrow reaches from 90 to its tip at 100. The line ends at 91, one unit inside it, so no
    // gap shows and the line doesn't stick out at the tip.
    EXPECT_EQ(std::get<MermaidPath>(drawing.shapes[0].geometry).steps.back().to, QPointF(0, 91));
    EXPECT_EQ(std::get<MermaidPolygon>(drawing.shapes[1].geometry).points,
              (std::vector<QPointF>{{0, 100}, {-4.2, 90}, {4.2, 90}}));
}

TEST(Drawing, ClipsLinesAtOutlines) {
    const QRectF left(0, 0, 40, 20), right(100, 0, 40, 20);
    EXPECT_EQ(clipped({{20, 10}, {120, 10}}, corners(left), corners(right)), (Points{{40, 10}, {100, 10}}));
    EXPECT_EQ(clipped({{50, 10}, {60, 10}}, corners(left), corners(right)), (Points{{50, 10}, {60, 10}}));
    // Taking 10 from a line of 5 would turn it round. A stub of 0.5 stays and keeps its direction.
    EXPECT_EQ(shortened({{0, 0}, {0, 5}}, 0, 10), (Points{{0, 0}, {0, 0.5}}));
}

TEST(Svg, WritesEachShape) {
    const MermaidTheme theme{{0xffffffff, 0x112233ff}, {}};
    MermaidDiagram diagram{100, 50, {}};
    diagram.shapes = {
        {MermaidBox{{1, 2, 100, 4}, 3}, MermaidPaint::rgba(0xff000080), MermaidRole::text, 1.005, {4, 2.5}},
        {MermaidPath{{{MermaidStep::move, {0, 0}}, {MermaidStep::curve, {3, 3}, {1, 1}, {2, 2}}, {MermaidStep::close}}}, {}},
        {MermaidText{{"a<b", " c\t"}, 10, 10, {20, 0}, MermaidAlign::middle, 14, 20, true}, MermaidRole::text}};
    EXPECT_EQ(
        diagram.svg(theme),
        "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"100\" height=\"50\" viewBox=\"0 0 100 50\" "
        "font-family=\"system-ui, -apple-system, 'Segoe UI', Roboto, sans-serif\">"
        "<rect x=\"1\" y=\"2\" width=\"100\" height=\"4\" rx=\"2\" fill=\"#ff0000\" fill-opacity=\"0.5\" stroke=\"#112233\" "
        "stroke-width=\"1\" stroke-dasharray=\"4 2.5\"/>"
        "<path d=\"M0 0C1 1 2 2 3 3Z\" fill=\"none\" stroke=\"none\"/>"
        "<text font-size=\"14\" text-anchor=\"middle\" dominant-baseline=\"central\" fill=\"#112233\" font-weight=\"bold\" "
        "style=\"white-space:pre\"><tspan x=\"10\" y=\"20\" dominant-baseline=\"central\" "
        "textLength=\"20\" lengthAdjust=\"spacingAndGlyphs\">a&lt;b</tspan>"
        "<tspan x=\"10\" y=\"40\" dominant-baseline=\"central\"> c</tspan></text></svg>");
}

// Light text on a light band, or dark on dark, cannot be read: such a colour comes nearer to the background.
TEST(Paint, StaysReadableBehindTexts) {
    const MermaidTheme light{{0xffffffff, 0x000000ff}, {}}, dark{{0x000000ff, 0xffffffff}, {}};
    // The paint is made before a theme is known, and color() adapts it: aqua stays as it is on the
    // light background and darkens on the dark one.
    const MermaidPaint aqua = MermaidPaint::rgb(0x00ffff), behind = aqua.behindText();
    EXPECT_EQ(behind.color(light), 0x00ffffffu);
    EXPECT_LT(brightness(*behind.color(dark)), 115);
    EXPECT_GT(brightness(*MermaidPaint::rgb(0x000080).behindText().color(light)), 140);
    EXPECT_EQ(MermaidPaint(MermaidRole::text).behindText().color(dark), 0xffffffffu);
}

}  // namespace
}  // namespace qorv::Mermaid
