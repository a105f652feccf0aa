/*
 * Lays out, draws and writes out formulas and checks the result in numbers, pixels and markup. The
 * layout tests share a helper that parses a source and typesets it at size 1, so measures are in
 * em, with y growing downward from the baseline. Recorded measures come from a text file whose
 * formulas the MathML test reads as well. Besides these there are tests of single typesetting
 * rules, of speed and of random input.
 */
#include "math/MathML.h"
#include "math/MathParser.h"
#include "math/MathRender.h"
#include "math/MathTypesetter.h"
#include "support/application.h"
#include "support/effort.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QXmlStreamReader>

#include <random>

namespace qorv {
namespace {

MathLayout laidOut(const QString& source, bool isDisplay = true) {
    test::application();                               // brings the fonts
    return MathTypesetter::layout(MathParser::parse(source, isDisplay), isDisplay, 1);
}

// Where a character of a formula stands: on which baseline and from where, in em.
MathGlyphRun runOf(const MathLayout& layout, QStringView text) {
    // Compares the whole text of a run, so a letter is found only if it was set as a run of its
    // own; the first match wins. The result is a copy, so callers may pass a temporary layout.
    for (const auto& item : layout.items)
        if (const auto* run = std::get_if<MathGlyphRun>(&item); run && run->text == text) return *run;
    ADD_FAILURE() << "no " << text.toString().toStdString();
    return {};
}

struct SheetLine { QString measures, formula; };
std::vector<SheetLine> sheet() {
    QFile file(QORV_SOURCE_FOLDER "/tests/math/sheet.txt");
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    std::vector<SheetLine> lines;
    // Everything behind the first tab belongs to the formula, further tabs included. If the file
    // can't be opened, the list stays empty and the failure recorded above is what the tests
    // report.
    for (const QString& line : QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts))
        lines.push_back({line.section('\t', 0, 0), line.section('\t', 1)});
    return lines;
}

// Formulas of all kinds with their width, ascent and descent in em. Whoever changes the typesetter on purpose looks at them
// (`render sheet.tex`) and takes over what is printed here.
TEST(MathLayout, KeepsItsMeasures) {
    for (const auto& [measures, formula] : sheet()) {
        const MathLayout layout = laidOut(formula);
        // Compared as text with three places, so a tiny change may pass unseen: 1.2341 and 1.2344
        // both give 1.234.
        const QString found =
            QString("%1 %2 %3").arg(layout.width, 0, 'f', 3).arg(layout.ascent, 0, 'f', 3).arg(layout.descent, 0, 'f', 3);
        EXPECT_EQ(found, measures) << "\n" << (found + '\t' + formula).toStdString();
    }
}

TEST(MathLayout, FollowsTheRulesOfTheTrade) {
    const auto fraction = laidOut("\\frac{a}{bcd}");
    const auto& line = std::get<MathRule>(fraction.items.back());
    EXPECT_NEAR(line.rect.center().y(), -0.258, 1e-6);                         // at the height of a minus sign
    const auto num = runOf(fraction, u"𝑎"), den = runOf(fraction, u"𝑏");
    EXPECT_LT(num.at.y(), line.rect.top());
    EXPECT_GT(den.at.y(), line.rect.bottom());
    EXPECT_GT(num.at.x(), den.at.x());

    // A sign between two things has its spaces; one that belongs to the thing behind it has none.
    EXPECT_NEAR(laidOut("a-b").width - laidOut("a{-}b").width, 8.0 / 18, 1e-6);
    // Behind an opening parenthesis the minus belongs to the b, so braces around it change
    // nothing, while between a and b above it had 4/18 em on either side.
    EXPECT_NEAR(laidOut("(-b)").width, laidOut("({-}b)").width, 1e-6);
    EXPECT_NEAR(laidOut("x^{a-b}").width, laidOut("x^{a{-}b}").width, 1e-6);
    EXPECT_NEAR(laidOut("a\\,=b").width - laidOut("a=b").width, 3.0 / 18, 1e-6);

    // Scripts never touch; the index of a letter with an accent hangs as deep as that of the letter.
    const auto scripts = laidOut("x_{\\frac ab}^{\\frac cd}");
    EXPECT_GT(scripts.ascent + scripts.descent, 1.5);
    EXPECT_EQ(runOf(laidOut("\\hat{y}_i"), u"𝑖").at.y(), runOf(laidOut("y_i"), u"𝑖").at.y());
    EXPECT_LT(runOf(laidOut("\\frac{a}{x^2}"), u"2").at.y() - runOf(laidOut("\\frac{a}{x^2}"), u"𝑥").at.y(), -0.25);

    // Limits stand above and below only where there is room for them.
    EXPECT_GT(laidOut("\\sum_{i}^n").ascent, laidOut("\\sum_{i}^n", false).ascent + 0.3);
    EXPECT_GT(laidOut("\\sum_{i}^n", false).width, laidOut("\\sum", false).width);

    const auto tagged = laidOut("x\\tag{1}");
    ASSERT_TRUE(tagged.tag);
    EXPECT_EQ(tagged.width, laidOut("x").width);
    EXPECT_TRUE(laidOut("\\phantom{x^2}").items.empty());
    EXPECT_EQ(laidOut("").width, 0);
}

TEST(MathLayout, GrowsDelimitersWithTheirContent) {
    for (const QString& body : {"x", "\\frac{a}{b}", "\\begin{matrix}1\\\\2\\\\3\\\\4\\end{matrix}"}) {
        const auto inner = laidOut(body), fenced = laidOut("\\left(" + body + "\\middle|" + body + "\\right)");
        // Delimiters grow evenly around the axis, 0.258 em above the baseline, so the side that
        // reaches further from it counts. With an ascent of 1 and a descent of 0.1, half is
        // max(0.742, 0.358) = 0.742, and the fence has to be at least 2 * 0.742 * 0.9 = 1.336 em
        // high.
        const double half = std::max(inner.ascent - 0.258, inner.descent + 0.258);
        EXPECT_GE(fenced.ascent + fenced.descent, 2 * half * 0.9) << body.toStdString();
    }
    // Both heads of an arrow are filled, also where they overlap the shaft.
    for (const auto& item : laidOut("\\Bigg\\Updownarrow").items) {
        const auto& arrow = std::get<MathOutline>(item);
        const QRectF box = arrow.path.boundingRect();
        // QPainterPath fills by the odd-even rule unless set otherwise, so a part covered twice
        // would count as outside. The points lie 0.15 em inside either tip and in the middle.
        for (const double y : {box.top() + 0.15, box.center().y(), box.bottom() - 0.15})
            EXPECT_TRUE(arrow.path.contains({0.23, y})) << y;
    }
}

TEST(MathLayout, TakesNoLongerForHostileFormulas) {
    const test::Effort effort;
    const auto nested = [](int count, const QString& open, const QString& close) {
        return open.repeated(count) + 'x' + close.repeated(count);
    };
    laidOut(nested(49, "\\left( a \\middle| ", "\\right)"));
    laidOut(nested(49, "\\frac{1}{", "}"));
    laidOut(QString("x").repeated(20'000));
    // None of these brackets is closed. A search for the ] from each of them to the end of the
    // source would take about 20,000 * 30,000 steps, 600 million.
    laidOut("a" + QString("\\\\[").repeated(20'000));
    laidOut("\\begin{array}{" + QString("c|").repeated(20'000) + "}a\\end{array}");
    EXPECT_LT(effort.seconds(), 3);

    std::mt19937 random(5);
    const QStringList pieces = {
        "{", "}", "{x}", "^", "_", "'", "x", "12", "\\frac", "\\sqrt", "[", "]", "\\left(", "\\right)", "\\middle|",
        "\\sum", "\\int", "\\hat", "\\text{a $b$}", "&", "\\\\", "\\begin{matrix}", "\\end{matrix}", "\\begin{aligned}",
        "\\end{aligned}", "\\hline", "\\color{red}", "\\limits", "\\not", "\\big|", "\\overbrace", "\\displaystyle",
        "\\boxed", "中", "+", "=", "\\binom", "\\tag", "$", "\\,", "\\foo", "\\sin"};
    int good = 0;
    for (int round = 0; round < 20'000; round++) {
        QString source;
        // One to nine pieces, as i starts at 0 to 8 and runs down to 0. The space behind each
        // keeps a command from merging with letters that follow, as in \sum x.
        for (int i = int(random() % 9); i >= 0; i--) source += pieces[random() % pieces.size()] + ' ';
        try {
            const MathLayout layout = laidOut(source);
            EXPECT_TRUE(std::isfinite(layout.width + layout.ascent + layout.descent)) << source.toStdString();
            MathML::write(source, true);
            good++;
        } catch (const MathError& error) {
            // A refused formula is fine as long as the error points into the source. An exception
            // of another type would fail the test.
            EXPECT_TRUE(0 <= error.range.from && error.range.from <= error.range.to && error.range.to <= source.size())
                << source.toStdString();
        }
    }
    // Without this, a parser that refused nearly everything would pass.
    EXPECT_GT(good, 1000);
}

TEST(MathRender, DrawsWhereItIsTold) {
    test::application();
    const MathRender formula = MathRender::make("\\frac{a}{b} \\sqrt x", false, 20);
    QImage image(200, 100, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    formula.draw({50, 30}, Qt::black, painter);
    painter.end();
    QRect ink;
    for (int y = 0; y < image.height(); y++)
        for (int x = 0; x < image.width(); x++)
            if (qAlpha(image.pixel(x, y)) > 60) ink |= QRect(x, y, 1, 1);
    // The given point is the top left corner of the formula, and toAlignedRect rounds its box
    // outward to whole pixels. One more pixel is allowed for smoothed edges.
    const QRect box = QRectF({50, 30}, formula.size).toAlignedRect();
    EXPECT_TRUE(box.adjusted(-1, -1, 1, 1).contains(ink));
    EXPECT_GT(ink.width(), box.width() - 6);
}

TEST(MathML, IsWellFormedForTheWholeSheet) {
    for (const auto& [measures, formula] : sheet()) {
        // The appended < and & would break the XML if they were written unescaped.
        QXmlStreamReader xml(MathML::write(formula + " < \\&", true));
        while (!xml.atEnd()) xml.readNext();
        EXPECT_FALSE(xml.hasError()) << formula.toStdString() << ": " << xml.errorString().toStdString();
    }
}

TEST(MathML, SaysWhatBrowsersDoNotKnow) {
    const auto body = [](const QString& source, bool isDisplay = false) {
        // Cuts out what stands between the first mrow tag and the annotation. Later mrow tags are
        // kept, which the fraction with b+c below needs.
        return MathML::write(source, isDisplay).section("<mrow>", 1).section("</mrow><annotation", 0, 0);
    };
    const struct { QString source, markup; } cases[] = {
        {"x=-y", "<mi>x</mi><mo>=</mo><mo form=\"prefix\">−</mo><mi>y</mi>"},
        {"n\\log n", "<mi>n</mi><mspace width=\"0.1667em\"/><mi>log</mi><mo>&#x2061;</mo><mspace width=\"0.1667em\"/><mi>n</mi>"},
        {"\\sin(x)", "<mi>sin</mi><mo>&#x2061;</mo><mo stretchy=\"false\">(</mo><mi>x</mi><mo stretchy=\"false\">)</mo>"},
        {"\\Gamma\\mathbf{x}3.14", "<mi mathvariant=\"normal\">Γ</mi><mi>𝐱</mi><mn>3.14</mn>"},
        {"\\frac{a}{b+c}", "<mfrac><mi>a</mi><mrow><mi>b</mi><mo>+</mo><mi>c</mi></mrow></mfrac>"},
        {"\\sum_i", "<msub><mo>∑</mo><mi>i</mi></msub>"},
        {"\\text{ a }\\!", "<mtext>\u00a0a\u00a0</mtext><mspace width=\"-0.1667em\"/>"},
    };
    for (const auto& one : cases) EXPECT_EQ(body(one.source), one.markup) << one.source.toStdString();
    EXPECT_EQ(body("\\sum_i", true), "<munder><mo movablelimits=\"false\">∑</mo><mi>i</mi></munder>");
    EXPECT_TRUE(MathML::write("x \\tag{1}", true)
                    .endsWith("<span class=\"math-tag\"><math "
                              "xmlns=\"http://www.w3.org/1998/Math/MathML\"><mrow><mtext>(</mtext><mtext>1</mtext><mtext>)</"
                              "mtext></mrow></math></span></span>"));
}

}  // namespace
}  // namespace qorv
