// Charts as people write them. To look at one: build/tools/render tests/mermaid/charts/cloud.mmd /tmp/cloud.png

#include "measure.h"
#include "mermaid/Mermaid.h"
#include "mermaid/Outlines.h"
#include "platform/files/files.h"
#include "platform/text/text.h"

#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <map>

namespace qorv::Mermaid {

namespace {

// y is the top of the text, and x is its left edge, centre or right edge, as align says: middle
// with x = 50 and a width of 20 starts at 40.
QRectF boxOf(const MermaidText& text) {
    const double left = text.align == MermaidAlign::start    ? text.x
                        : text.align == MermaidAlign::middle ? text.x - text.width() / 2
                                                             : text.x - text.width();
    return {left, text.y, text.width(), text.lineHeight * double(text.lines.size())};
}

MermaidDiagram drawn(const std::string& name) {
    const auto source = files::read(QString(QORV_SOURCE_FOLDER "/tests/mermaid/charts/") + name.c_str(), 1 << 20);
    return render(decode(source.bytes), evenMeasure, 14);
}

class Chart : public testing::TestWithParam<std::string> {};

TEST_P(Chart, CanBeReadEverywhere) {
    const MermaidDiagram chart = drawn(GetParam());
    const QRectF page(0, 0, chart.width, chart.height);
    std::vector<const MermaidText*> texts;
    for (const MermaidShape& shape : chart.shapes) {
        const auto* text = std::get_if<MermaidText>(&shape.geometry);
        if (!text) continue;
        EXPECT_TRUE(page.contains(boxOf(*text))) << text->lines.join(' ').toStdString();
        for (const MermaidText* other : texts) {
            // The box shrinks by half a unit on each side, so texts that merely touch pass. Each
            // text is compared with those before it, which covers each pair once.
            EXPECT_FALSE(boxOf(*text).adjusted(0.5, 0.5, -0.5, -0.5).intersects(boxOf(*other)))
                << text->lines.join(' ').toStdString() << " over " << other->lines.join(' ').toStdString();
        }
        texts.push_back(text);
    }
    // Keeps a chart that lost its texts from passing for want of anything to compare.
    EXPECT_GT(texts.size(), 5u);
    EXPECT_EQ(chart, drawn(GetParam()));
}

// ---- how well lines are laid: a change of the layout that makes charts worse shows here

std::vector<Points> linesOf(const MermaidDiagram& diagram) {
    // A connecting line is recognized by its steps: the second is a straight piece and the third a
    // curve. Other shapes, and paths with fewer than three steps, are passed over. Just the end
    // point of each step is kept, which makes a curve a chord.
    std::vector<Points> lines;
    for (const MermaidShape& shape : diagram.shapes) {
        const auto* path = std::get_if<MermaidPath>(&shape.geometry);
        const auto isKind = [&](size_t i, MermaidStep::Kind kind) {
            return path && i < path->steps.size() && path->steps[i].kind == kind;
        };
        if (!isKind(1, MermaidStep::line) || !isKind(2, MermaidStep::curve)) continue;
        Points& line = lines.emplace_back();
        for (const MermaidStep& step : path->steps) line.push_back(step.to);
    }
    return lines;
}

// Each pair of points has to lie on different sides of the other line. For (0,0)-(2,2) and
// (0,2)-(2,0) the sides are 4 and -4, then -4 and 4, so both products are -16. With a shared end
// point or a point on the other line a product is 0, and nothing counts.
bool cross(QPointF a, QPointF b, QPointF c, QPointF d) {
    const auto side = [](QPointF from, QPointF to, QPointF p) {
        return (to.x() - from.x()) * (p.y() - from.y()) - (to.y() - from.y()) * (p.x() - from.x());
    };
    return side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
}

int crossings(const std::vector<Points>& lines) {
    int count = 0;
    for (size_t one = 0; one < lines.size(); one++) {
        // Stops before one, so each pair counts once and a line isn't compared with itself.
        for (size_t other = 0; other < one; other++) {
            for (size_t i = 1; i < lines[one].size(); i++) {
                for (size_t k = 1; k < lines[other].size(); k++) {
                    count += cross(lines[one][i - 1], lines[one][i], lines[other][k - 1], lines[other][k]);
                }
            }
        }
    }
    return count;
}

double length(const std::vector<Points>& lines) {
    double sum = 0;
    for (const Points& line : lines) {
        for (size_t i = 1; i < line.size(); i++) sum += std::hypot(line[i].x() - line[i - 1].x(), line[i].y() - line[i - 1].y());
    }
    return sum;
}

TEST(Charts, HaveShortLinesThatCrossLittle) {
    struct Measured {
        std::string chart;
        int crossings;
        double length;
    };
    const Measured before[] = {{"bank", 0, 409},     {"chinese", 0, 799},    {"cloud", 1, 2202},     {"connection", 0, 1572},
                               {"keyboard", 0, 963}, {"layers", 1, 2302},    {"namespaces", 0, 687}, {"pipeline", 0, 3263},
                               {"schema", 1, 3095},  {"shapes", 0, 948},     {"stages", 0, 1958}};
    // Fewer crossings pass, but the length has to stay within 5% both ways: bank, at 409, from
    // 388.55 to 429.45. A layout that makes lines much shorter thus needs new numbers here.
    for (const auto& [chart, mostCrossings, usualLength] : before) {
        SCOPED_TRACE(chart);
        const std::vector<Points> lines = linesOf(drawn(chart + ".mmd"));
        EXPECT_LE(crossings(lines), mostCrossings);
        EXPECT_NEAR(length(lines), usualLength, 0.05 * usualLength);
    }
}

// They have no ground of their own that would hide a line.
TEST(Charts, CountsOfRelationsStandBesideAllLines) {
    const MermaidDiagram chart = drawn("relations.mmd");
    const std::vector<Points> lines = linesOf(chart);
    int counts = 0;
    for (const MermaidShape& shape : chart.shapes) {
        const auto* text = std::get_if<MermaidText>(&shape.geometry);
        // Counts are told from other texts by their paint; the total at the end makes sure that
        // this still finds them.
        if (!text || shape.fill != MermaidPaint(MermaidRole::secondaryText)) continue;
        counts++;
        for (const Points& line : lines)
            for (size_t i = 1; i < line.size(); i++)
                EXPECT_FALSE(touches(line[i - 1], line[i], boxOf(*text))) << text->lines.join(' ').toStdString();
    }
    EXPECT_EQ(counts, 9);
}

TEST(Charts, LinesPassNotes) {
    const MermaidDiagram chart = drawn("notes.mmd");
    int notes = 0;
    for (const MermaidShape& shape : chart.shapes) {
        const auto* box = std::get_if<MermaidBox>(&shape.geometry);
        if (!box || shape.fill != MermaidPaint(MermaidRole::noteFill)) continue;
        notes++;
        for (const Points& line : linesOf(chart))
            for (size_t i = 1; i < line.size(); i++) EXPECT_FALSE(touches(line[i - 1], line[i], box->rect));
    }
    EXPECT_EQ(notes, 2);
}

std::vector<std::string> charts() {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(QORV_SOURCE_FOLDER "/tests/mermaid/charts")) {
        names.push_back(entry.path().filename());
    }
    // The order of a directory iterator is unspecified; sorting gives the tests a stable one. A
    // chart added to the folder becomes a test without any change here.
    std::sort(names.begin(), names.end());
    return names;
}

// googletest takes letters, digits and underscores in a name, so the part before the first dot is
// used: cloud.mmd gives cloud. That part has to be unique in the folder.
INSTANTIATE_TEST_SUITE_P(Mermaid, Chart, testing::ValuesIn(charts()), [](const auto& info) {
    return info.param.substr(0, info.param.find('.'));
});

}  // namespace
}  // namespace qorv::Mermaid
