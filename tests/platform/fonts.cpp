/*
 * Checks how text is measured, shaped, drawn, cut and wrapped, largely by holding two results
 * against each other: a width against another width, or one drawing against a second one pixel by
 * pixel. Text becomes a TextLine from a font, spans and shaping options, and that line then
 * answers for places, indexes and visual stretches and draws itself whole or in part. The free
 * functions for cutting, wrapping and summing are held against widthOf or against such a line. The
 * fixture starts the application before each test.
 */
#include "platform/drawing/fonts.h"

#include "support/application.h"
#include "support/effort.h"

#include <QGlyphRun>
#include <QRawFont>
#include <QTextLayout>

#include <gtest/gtest.h>

#include <random>
#include <thread>

using namespace qorv;

namespace {

// Counted in UTF-16 units this has 26 places: "A" is 6, "V" is 7, "中" is 9, the joined emoji takes
// 12 to 16, the "e" with its accent 18 and 19, the flag 21 to 24. Tests below use such offsets as
// numbers, so a change here moves what they cut through.
const QString mixed = QString::fromUtf8("Größe AV 中文 👩‍💻 e\u0301 🇩🇪.");

// The picture is 400 by 40 in logical units, so a ratio of 1.5 gives 600 by 60 pixels. The ratio
// is set before the painter begins, which makes the painter take its coordinates in logical units.
// A new QImage holds undefined pixels, and two drawings could not be compared without the fill.
QImage drawn(const TextLine& line, double ratio = 1) {
    QImage image(QSize(400, 40) * ratio, QImage::Format_RGB32);
    image.setDevicePixelRatio(ratio);
    image.fill(Qt::white);
    QPainter painter(&image);
    line.draw(painter, {10, 25}, QColor(40, 40, 60));
    return image;
}

class Fonts : public testing::Test {
   protected:
    void SetUp() override { test::application(); }
};

TEST_F(Fonts, OnlyAnExactNameIsAFamily) {
    // Without the fonts themselves the checks below would fail for the wrong reason, so the test
    // stops here.
    ASSERT_EQ(missingFontFamilies(), QStringList());
    EXPECT_EQ(fontForFamily("JetBrains Mono", 12.5), (Font{.family = "JetBrains Mono", .size = 12.5}));
    // A name in other letter case is no match, and an unknown one gets no substitute family.
    for (const char* name : {"jetbrains mono", "Times New Roman", "No Such Font", ""}) {
        EXPECT_EQ(fontForFamily(name, 12), std::nullopt) << name;
    }
}

TEST_F(Fonts, MonospacedFamiliesAreListedOnceAndSorted) {
    const QStringList found = monospacedFontFamilies();
    EXPECT_TRUE(found.contains("JetBrains Mono"));
    EXPECT_TRUE(found.contains("DejaVu Sans Mono"));
    // A proportional family, the name of a single weight and an emoji font: none of them belongs
    // among the families.
    for (const char* other : {"Inter", "JetBrains Mono Light", "Noto Color Emoji"}) EXPECT_FALSE(found.contains(other)) << other;
    EXPECT_TRUE(std::is_sorted(found.begin(), found.end(), [](auto& a, auto& b) { return compareNames(a, b) < 0; }));
}

TEST_F(Fonts, WidthsFollowTheSizeExactly) {
    for (Weight weight : {Weight::Regular, Weight::Bold}) {
        // The width at size 100 gives the width per unit of size. Advances rounded to whole pixels
        // at 11.5 or 17.92 would miss this proportion by far more than 1e-9.
        const double unit = widthOf(mixed, font(100, weight)) / 100;
        for (double size : {11.5, 12.5, 17.92}) EXPECT_NEAR(widthOf(mixed, font(size, weight)) / size, unit, 1e-9) << size;
    }
}

TEST_F(Fonts, WorkersMeasureTheSame) {
    double there = 0;
    // The join comes before the value is read, so no lock is needed. The comparison is exact: both
    // threads have to arrive at the same double.
    std::thread([&] { there = widthOf(mixed, font(12.5)); }).join();
    EXPECT_EQ(there, widthOf(mixed, font(12.5)));
}

TEST_F(Fonts, PlacesAreEdgesOfCharacters) {
    const TextLine line(mixed, font(12.5));
    for (const TextRange& character : characters(mixed)) {
        const double start = line.x(character.at), end = line.x(character.end());
        EXPECT_LT(start, end);
        // A place inside a character has the x of its start. For the joined emoji, x(13) to x(16)
        // all equal x(12).
        for (qsizetype inside = character.at; inside < character.end(); inside++) EXPECT_EQ(line.x(inside), start) << inside;
        EXPECT_EQ(line.index(start), character.at);
        // An index is that of the nearer edge: at four tenths of a character its start, at six
        // tenths its end. For the emoji these are 12 and 17.
        EXPECT_EQ(line.index(start + (end - start) * 0.4), character.at);
        EXPECT_EQ(line.index(start + (end - start) * 0.6), character.end());
    }
    EXPECT_EQ(line.x(line.length()), line.width());
    // Points beyond either end are drawn in to the first and last place.
    EXPECT_EQ(line.index(-5), 0);
    EXPECT_EQ(line.index(1e6), mixed.size());
}

TEST_F(Fonts, CodeStandsInColumns) {
    const Font code = font(12.5, Weight::Regular, Design::Mono);
    const double column = widthOf(u"0", code);
    const Shaping shaping{.tabs = 4, .ligatures = false};
    const TextLine tabs(u"ab\tc\t\td", code, {}, shaping);
    // "c" is the character at 3. The tab after "ab" runs from column 2 to the next multiple of 4,
    // which is column 4.
    EXPECT_NEAR(tabs.x(3), 4 * column, 1e-6);
    // From behind "c" in column 5 the first tab leads to 8 and the second to 12, so two tabs in a
    // row are two steps.
    EXPECT_NEAR(tabs.x(6), 12 * column, 1e-6);
    const QString text = QString("if (a != b) -> ").repeated(300);
    const TextLine line(text, code, {}, shaping);
    // The repeated piece has 15 characters, and steps of 7 come to each place in it sooner or
    // later. The tolerance holds for a line of 4500 columns, so small errors per character must
    // not add up.
    for (qsizetype at = 0; at < text.size(); at += 7) ASSERT_NEAR(line.x(at), double(at) * column, 1e-3) << at;
}

// Plain ASCII takes a shorter way to the same places. One other character sends all the long one.
TEST_F(Fonts, CodeLooksTheSameWhateverStandsBesideIt) {
    const Shaping shaping{.tabs = 4, .ligatures = false};
    const QString code = "if (a != fi) { -> \"AVA\"; }  // To";
    for (const Font& used : {font(12, Weight::Regular, Design::Mono), font(12.5)}) {
        // The "é" stands last, so all places up to the end of the code can be compared. This local
        // name hides the constant of the same name above.
        const TextLine plain(code, used, {}, shaping), mixed(QString(code + u'é'), used, {}, shaping);
        for (qsizetype at = 0; at <= code.size(); at++) ASSERT_NEAR(plain.x(at), mixed.x(at), 0.01) << at;
        const auto part = [&](const TextLine& line) {
            QImage image(600, 40, QImage::Format_RGB32);
            image.fill(Qt::white);
            QPainter painter(&image);
            // Drawing ends before the "é", which would otherwise show in one of the pictures.
            line.drawPart(painter, {10, 25}, Qt::black, 0, code.size());
            return image;
        };
        EXPECT_EQ(part(plain), part(mixed));
    }
}

// Without ligatures, letters still join and an emoji is one picture.
TEST_F(Fonts, WhatNobodySeesTakesNoRoom) {
    const Font code{.family = "JetBrains Mono", .size = 13};
    const Shaping shaping{.ligatures = false};
    const double plain = TextLine(u"a = b;", code, {}, shaping).width();
    for (const char16_t hidden : {u'\u200B', u'\u200D', u'\u2060', u'\uFEFF', u'\u00AD'}) {
        // Sixty of them make a tiny width visible: 0.001 for each would add up to 0.06 and fail.
        EXPECT_NEAR(TextLine(QString("a =" + QString(60, hidden) + " b;"), code, {}, shaping).width(), plain, 0.01)
            << int(hidden);
    }
}

TEST_F(Fonts, CodeKeepsCharactersTogether) {
    const Shaping shaping{.ligatures = false};
    const Font code = font(12, Weight::Regular, Design::Mono);
    const auto widthOfCode = [&](const char* text) { return TextLine(QString::fromUtf8(text), code, {}, shaping).width(); };
    // Four people joined into a family, a thumb with a skin colour and a pair of flag letters are
    // several code points each, yet take the room of one emoji.
    for (const char* emoji : {"👨‍👩‍👧‍👦", "👍🏽", "🇩🇪"}) EXPECT_NEAR(widthOfCode(emoji), widthOfCode("👍"), 0.1) << emoji;
    const QString joined = u"سلام"_qs;
    // Joined Arabic letters have to look as they do with default shaping, so switching ligatures
    // off must leave joining alone.
    EXPECT_EQ(drawn(TextLine(joined, code, {}, shaping)), drawn(TextLine(joined, code)));

    const QString signs = "a != b -> c ";
    const TextLine plain(signs, code, {}, shaping);
    const auto part = [&](const TextLine& line) {
        QImage image(300, 40, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        line.drawPart(painter, {10, 25}, Qt::black, 0, signs.size());
        return image;
    };
    for (const char* other : {"👍🏽", "אב", "سلام"}) {
        const TextLine beside(signs + QString::fromUtf8(other), code, {}, shaping);
        // The neighbour lies outside the part drawn. A difference would mean that it changed how
        // the signs before it are shaped, for example by bringing a ligature back.
        EXPECT_EQ(part(plain), part(beside)) << other;
    }
}

TEST_F(Fonts, BracketsOpenTowardsWhatTheyHold) {
    const Font code = font(24, Weight::Regular, Design::Mono);
    const auto bulgesToTheRight = [&](const QString& text) {             // the second character, as ")" does
        const TextLine line(text, code, {}, {.ligatures = false});
        QImage image(30, 40, QImage::Format_Grayscale8);
        image.fill(Qt::white);
        QPainter painter(&image);
        // The origin is moved left by the place of the second character, so that its left edge
        // comes to 5 whatever stands before it.
        line.drawPart(painter, {5 - line.stretches({1, 1}).at(0).from, 25}, Qt::black, 1, 2);
        const auto inkIn = [&](int row) {
            // With one byte per pixel, the offset in the row is the column and the smallest value
            // is the darkest. The result is the first column from the left that has it.
            const uchar* line = image.constScanLine(row);
            return std::min_element(line, line + image.width()) - line;
        };
        return inkIn(17) > inkIn(9);               // in its middle and near its upper end
    };
    // In right-to-left text a bracket is mirrored, so "(" between Hebrew letters has the shape
    // that ")" has between Latin ones.
    for (const char* text : {"a)b", "א(ב", "س(س"}) EXPECT_TRUE(bulgesToTheRight(QString::fromUtf8(text))) << text;
    for (const char* text : {"a(b", "א)ב", "س)س"}) EXPECT_FALSE(bulgesToTheRight(QString::fromUtf8(text))) << text;
}

TEST_F(Fonts, PartsThatRunToTheLeftAreFound) {
    const Font code = font(12, Weight::Regular, Design::Mono);
    const QString text = u"ab אב 12 גדהו, x שת"_qs;
    const TextLine line(text, code, {}, {.ligatures = false});
    ASSERT_TRUE(line.runsBothWays());
    // Looks a character up by its first occurrence, so the characters asked for must be unique in
    // the text.
    const auto place = [&](QChar c) { return line.stretches({text.indexOf(c), 1}).at(0).from; };
    // The right-to-left run is reversed as a whole, while the number within it still reads "12".
    // The spaces and the comma are left out.
    const QString seen = u"abוהדג12באxתש"_qs;             // from left to right
    for (qsizetype i = 1; i < seen.size(); i++) EXPECT_LT(place(seen[i - 1]), place(seen[i])) << i;
    // The pieces lie side by side and cover the whole line, so they are joined into one.
    EXPECT_EQ(line.stretches({0, text.size()}).size(), 1);
    // The range holds "b", a space and the first two Hebrew letters. These letters stand at the
    // right end of their run, with the number and the later letters between them and "b".
    EXPECT_EQ(line.stretches({1, 4}).size(), 2) << "b and the first letter after it are apart";
}

// Lines are measured by adding up widths and drawn as Qt places them. Where that differs, a row would break in the wrong place.
TEST_F(Fonts, SummedPlacesAreThoseOfTheTypesetLine) {
    const Shaping shaping{.tabs = 4, .ligatures = false};
    // The fixed seed gives the same texts on each run, so a failure can be repeated.
    std::mt19937 random(7);
    const auto below = [&](size_t end) { return size_t(random() % end); };
    for (const Font& used :
         {font(12, Weight::Regular, Design::Mono), font(12.5), Font{.family = "DejaVu Sans Mono", .size = 13}}) {
        QString alone;
        // The bound is exclusive because a char16_t wraps to 0 after 0xFFFF, and a loop that
        // included it would never end.
        for (char16_t c = 1; c < 0xFFFF; c++) {
            // Gathers the characters that can be summed when they stand alone. They come in
            // ascending order, which makes near offsets near code points.
            if (summedPlaces(QStringView(&c, 1), used, shaping)) alone += QChar(c);
        }
        for (const QChar c : u"\taZé中，。「かー한！…“"_qs) EXPECT_TRUE(alone.contains(c)) << int(c.unicode());
        for (int i = 0; i < 1500; i++) {
            // Half of the characters are neighbours of each other, as in a real text, the others ASCII or anything.
            const size_t near = below(alone.size() - 60);
            QString text;
            // Each twentieth text, 75 of the 1500, may have up to 700 characters, the others up to
            // 60. The added 1 keeps a text from being empty.
            for (size_t left = 1 + below(i % 20 ? 60 : 700); left > 0; left--) {
                const size_t kind = below(4);
                text += kind == 0 ? alone[below(alone.size())] : kind == 1 ? alone[below(96)] : alone[near + below(60)];
            }
            const TextLine line(text, used, {}, shaping);
            const auto places = summedPlaces(text, used, shaping);
            // One place more than characters, as the last is the end of the line. This must hold
            // before the loop reads through places.
            ASSERT_TRUE(places && qsizetype(places->size()) == text.size() + 1) << text.toStdString();
            for (qsizetype at = 0; at <= text.size(); at++)
                ASSERT_NEAR((*places)[at], line.x(at), 1e-9) << at << text.toStdString();
        }
    }
    // The width of these is no sum over single UTF-16 units: marks, surrogate pairs, joined or
    // right-to-left letters, a variation selector, syllables made of parts. Giving no answer is
    // right here, a wrong sum is not.
    for (const char* text : {"e\u0301", "👍🏽", "𠀀", "سلام", "אב", "中\uFE00", "ｶﾞ", "\u1112\u1161"}) {
        EXPECT_FALSE(summedPlaces(QString::fromUtf8(text), font(12), shaping)) << text;
    }
    // Default shaping is asked for here, and the sum has to be refused even for plain ASCII.
    EXPECT_FALSE(summedPlaces(u"AV", font(12), {})) << "letters are kerned";
}

TEST_F(Fonts, TextIsShownAsItIsWritten) {
    // Fonts may show an "x" between digits as a multiplication sign. The two names would then look
    // the same.
    EXPECT_NE(drawn(TextLine(u"icon 1x2.png", font(13))), drawn(TextLine(u"icon 1×2.png", font(13))));
    const TextLine arrow(u"->", font(13));
    EXPECT_NEAR(arrow.width(), widthOf(u"-", font(13)) + widthOf(u">", font(13)), 1e-6);
    // In text fields as well, except where letters have to be joined.
    for (const QString text : {"->", "1x2", "4 x 4"}) {
        QTextLayout layout(text, widgetFont(font(50), text));
        layout.beginLayout();
        layout.createLine();
        layout.endLayout();
        const QRawFont own = QRawFont::fromFont(layout.font());
        // glyphIndexesForString maps characters to glyphs without shaping. Equal indexes therefore
        // mean that the layout has replaced no glyph.
        EXPECT_EQ(layout.glyphRuns().first().glyphIndexes(), own.glyphIndexesForString(text)) << text.toStdString();
    }
    // Arabic needs the font's substitutions to join its letters, so such text gets the plain
    // widget font, although it holds an arrow too.
    EXPECT_EQ(widgetFont(font(13), u"سلام ->"), widgetFont(font(13)));
}

// A text is one picture, whatever spans it is made of and in however many parts it is drawn.
TEST_F(Fonts, SpansAndPartsJoinWithoutATrace) {
    const QColor ink(40, 40, 60);
    for (double ratio : {1.0, 1.5, 2.0}) {
        const QImage whole = drawn(TextLine(mixed, font(12.5)), ratio);
        // Both spans break at awkward places: the first covers 2 to 6 and ends between "A" and
        // "V", the second covers 13 and 14, inside the joined emoji.
        const std::vector<Span> spans{{.at = 2, .length = 5, .colour = ink}, {.at = 13, .length = 2, .colour = ink}};
        EXPECT_EQ(drawn(TextLine(mixed, font(12.5), spans), ratio), whole);
        // The size is already in pixels, so it is not multiplied by the ratio again.
        QImage parts(whole.size(), QImage::Format_RGB32);
        parts.setDevicePixelRatio(ratio);
        parts.fill(Qt::white);
        QPainter painter(&parts);
        const TextLine line(mixed, font(12.5));
        for (auto [from, to] : {std::pair(0, 4), {4, 9}, {9, 11}, {11, int(mixed.size())}}) {
            line.drawPart(painter, {10, 25}, ink, from, to);
        }
        painter.end();
        EXPECT_EQ(parts, whole) << ratio;
    }
}

// Very long lines are drawn in another way, which must not show.
TEST_F(Fonts, LongLinesLookLikeShortOnes) {
    const QString start = "const auto short = first; // 中文 and some more text until the edge of the page";
    for (double ratio : {1.0, 2.0}) {
        // The start has to reach past the right edge of the picture by itself, otherwise the first
        // "m" would show in one drawing and not in the other.
        const TextLine longer(start + QString(2000, u'm'), font(12.5));
        EXPECT_EQ(drawn(longer, ratio), drawn(TextLine(start, font(12.5)), ratio)) << ratio;
    }
}

TEST_F(Fonts, CutTextFits) {
    const Font small = font(12.5);
    for (const QString& text : {mixed, QString("QorvKit/platform/drawing/typesetter.cpp"), QString("שלום עולם טקסט ארוך")}) {
        for (Cut where : {Cut::Head, Cut::Middle, Cut::Tail}) {
            // A width that fits exactly cuts nothing.
            EXPECT_EQ(cut(text, small, widthOf(text, small), where), text);
            qsizetype longest = 0;
            for (double width = 20; width < widthOf(text, small); width += 3.7) {
                const QString shown = cut(text, small, width, where);
                EXPECT_LE(widthOf(shown, small), width + 0.01);
                // The texts hold no ellipsis of their own, so the one counted is that of the cut.
                EXPECT_EQ(shown.count(u'…'), 1);
                // A cut between the halves of a surrogate pair would leave invalid text.
                EXPECT_TRUE(shown.isValidUtf16());
                // More room must not show less text, or a title would flicker while its column is
                // widened.
                EXPECT_GE(shown.size(), longest);
                longest = shown.size();
            }
        }
    }
    // Three units are too narrow even for the ellipsis, and nothing is shown.
    EXPECT_EQ(cut(u"abcdef", small, 3, Cut::Tail), "");
    EXPECT_EQ(cut(u"release-notes.txt", small, 70, Cut::Head).right(4), ".txt");
}

TEST_F(Fonts, AMegabyteIsCutAtOnce) {
    // 11 characters repeated 100,000 times make 1.1 million.
    const QString text = QString("0123456789 ").repeated(100'000);
    const test::Effort effort;
    EXPECT_TRUE(cut(text, font(13), 200, Cut::Middle).endsWith("9 "));
    EXPECT_LT(effort.seconds(), 0.2);
}

TEST_F(Fonts, WrappedLinesFitAndLoseNoWord) {
    const QString text = "The quick -> brown fox, 然后再跑回来看看这只懒狗 and incomprehensibilities.\r\n\r\nLast  ";
    const Font small = font(12.5);
    for (double width : {40.0, 90.0, 300.0}) {
        QString words;
        for (const TextRange& line : wrap(text, small, width)) {
            // The ranges point into the text, so no line may be wider than asked. At 40 the long
            // last word must be split to meet this.
            EXPECT_LE(widthOf(QStringView(text).sliced(line.at, line.length), small), width + 0.01);
            words += QStringView(text).sliced(line.at, line.length);
        }
        // Breaking may drop spaces and line ends, but nothing else and nothing twice, so both
        // sides are compared without them.
        EXPECT_EQ(words.remove(' '), QString(text).remove(' ').remove("\r\n"));
    }
    // With endless room, just the written line ends break: the sentence, the empty line and
    // "Last".
    EXPECT_EQ(wrap(text, small, std::numeric_limits<double>::infinity()).size(), 3u);
    const QString line = "one two three";
    EXPECT_EQ(wrap(line, small, widthOf(line, small)), (std::vector<TextRange>{{0, 13}}));
    // At most two lines are asked for. The second, from 4 with length 9, holds all that is left,
    // "two three", and the space at 3 belongs to neither.
    EXPECT_EQ(wrap(line, small, 30, 2), (std::vector<TextRange>{{0, 3}, {4, 9}}));
    // An empty line has length 0 at its own place, and a line end at the very end opens one more,
    // here at 5.
    EXPECT_EQ(wrap(u"a\n\nb\n", small, 100), (std::vector<TextRange>{{0, 1}, {2, 0}, {3, 1}, {5, 0}}));
}

}  // namespace
