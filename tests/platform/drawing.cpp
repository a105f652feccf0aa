/*
 * Draws symbols, shapes, shadows and lines into images in memory and judges the pixels, without
 * any stored pictures to compare with. Symbols are recognised by differing from what an unknown
 * name yields, both for the names in the resource list and for those written in the source code.
 * The shape tests look for seams, paint outside the given rectangle and joints in stretched
 * shadows. The painter is ended before an image is copied or returned.
 */
#include "platform/drawing/shapes.h"
#include "platform/drawing/symbols.h"

#include "support/application.h"

#include <gtest/gtest.h>

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

using namespace qorv;

namespace {

QByteArray source(const QString& path) {
    QFile file(path);
    // EXPECT rather than ASSERT, since a function that returns a value cannot use ASSERT. After a
    // failure an empty array comes back.
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    return file.readAll();
}

// Goes by alpha alone, so it suits only images with an alpha channel: an RGB32 image counts as
// full even when it is all black or white.
bool isEmpty(const QImage& image) {
    for (int y = 0; y < image.height(); y++) {
        for (int x = 0; x < image.width(); x++) {
            if (qAlpha(image.pixel(x, y)) > 0) return false;
        }
    }
    return true;
}

TEST(Symbols, EveryListedOneHasADrawing) {
    test::application();
    // An unknown name still gives a visible picture, as the last line of this test confirms. Being
    // non-empty therefore proves nothing, and each image must also differ from this one.
    const QImage unknown = symbolImage("no.such.symbol", 16, Weight::Regular, Qt::black);
    int drawn = 0;
    for (const QByteArray& line : source(QORV_SOURCE_FOLDER "/resources/symbols.txt").split('\n')) {
        if (line.startsWith('#')) continue;
        for (const QString& entry : QString(line).split(' ', Qt::SkipEmptyParts)) {
            // An entry may carry more after an equals sign; only the part before it is the name.
            const QString name = entry.section('=', 0, 0);
            const QImage image = symbolImage(name, 16, Weight::Semibold, Qt::black);
            EXPECT_TRUE(!isEmpty(image) && image != unknown) << name.toStdString();
            drawn++;
        }
    }
    // Without this an unreadable or empty list would check nothing and pass.
    EXPECT_GT(drawn, 100);
    EXPECT_FALSE(isEmpty(unknown));
}

TEST(Symbols, TheCodeNamesOnlyKnownOnes) {
    test::application();
    const QImage unknown = symbolImage("no.such.symbol", 16, Weight::Regular, Qt::black);
    // Finds a quoted name that comes first or after plain arguments: drawSymbol(painter, "star")
    // yields star. An earlier argument with brackets or quotes of its own ends the match, and
    // names put together at run time are not seen.
    static const QRegularExpression use(R"re(\b(?:Symbol|drawSymbol|symbolImage)\((?:[^"();]*,\s*)?"([^"]+)")re");
    QDirIterator files(QORV_SOURCE_FOLDER "/QorvKit", {"*.cpp", "*.h"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        for (auto uses = use.globalMatch(source(path)); uses.hasNext();) {
            const QString name = uses.next().captured(1);
            EXPECT_NE(symbolImage(name, 16, Weight::Regular, Qt::black), unknown)
                << name.toStdString() << " in " << path.toStdString();
        }
    }
}

TEST(Colors, ComeFromRedGreenBlueAlpha) {
    // Alpha is the lowest byte here, whereas QRgb keeps it in the highest.
    EXPECT_EQ(colorFromRgba(0x11223380), QColor(0x11, 0x22, 0x33, 0x80));
    EXPECT_EQ(rgbaFromColor(QColor(0x11, 0x22, 0x33, 0x80)), 0x11223380u);
    EXPECT_EQ(blended(QColor(255, 0, 0, 0), QColor(10, 20, 30)).rgba(), QColor(10, 20, 30).rgba());
    EXPECT_EQ(blended(QColor(1, 2, 3), QColor(10, 20, 30)).rgba(), QColor(1, 2, 3).rgba());
    // 51 of 255 is a fifth, so white over black gives 51 in each channel, and the result is
    // opaque.
    EXPECT_EQ(blended(QColor(255, 255, 255, 51), Qt::black).rgba(), QColor(51, 51, 51).rgba());
}

// Translucent rows side by side: a gap or an overlap would show as a line.
TEST(Shapes, NeighboursShowNoSeam) {
    for (double ratio : {1.0, 1.25, 2.0}) {
        QImage image(QSize(40, 200) * ratio, QImage::Format_RGB32);
        image.setDevicePixelRatio(ratio);
        image.fill(Qt::white);
        QPainter painter(&image);
        painter.translate(0.3, 0.4);
        for (int row = 0; row < 20; row++) {
            // Rows of 7.37 on a shifted painter have edges between pixels at each ratio. If
            // neighbours did not share the same rounded edge, a lighter gap or a darker overlap
            // would add a third colour to the white and the one blue counted below.
            fillShape(painter, {0, 5 + row * 7.37, 40, 7.37}, Shape::Rectangle, QColor(0, 0, 255, 90));
        }
        painter.end();
        QList<QRgb> colors;
        for (int y = 0; y < image.height(); y++) {
            if (const QRgb color = image.pixel(20, y); !colors.contains(color)) colors.append(color);
        }
        EXPECT_EQ(colors.size(), 2) << ratio;
    }
}

TEST(Shapes, BordersStayInside) {
    for (const Shape& shape : {Shape(Shape::Rectangle), Shape(6.0), Shape(Shape::Capsule), Shape(Shape::Ellipse)}) {
        QImage image(60, 40, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        drawBorder(painter, {10, 10, 40, 20}, shape, Qt::black, 3);
        painter.end();
        // The middle of the top edge belongs to all four shapes, even the ellipse. It must be
        // painted, the centre must stay clear, and the strips above, left and right of the
        // rectangle must stay untouched.
        EXPECT_GT(qAlpha(image.pixel(30, 10)), 200);
        EXPECT_EQ(qAlpha(image.pixel(30, 20)), 0);
        EXPECT_TRUE(isEmpty(image.copy(0, 0, 60, 10)) && isEmpty(image.copy(0, 0, 10, 40)) && isEmpty(image.copy(50, 0, 10, 40)));
    }
}

// A large shadow is put together from a small picture; it must look like one that was blurred whole.
TEST(Shapes, StretchedShadowsAreWhole) {
    const auto shadowAt = [](double width, QRect part) {
        QImage image(700, 160, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        drawShadow(painter, {50, 50, width, 60}, 8.0, {Qt::black, 10});
        painter.end();
        return image.copy(part);
    };
    const QRect leftEnd(0, 0, 100, 160);
    // The left end must not depend on the width, so a narrow and a wide shadow agree there.
    EXPECT_EQ(shadowAt(90, leftEnd), shadowAt(600, leftEnd));
    const QImage middle = shadowAt(600, {150, 0, 400, 160});
    // The stretched part has to be the same in both halves; a joint or a gradient would make them
    // differ.
    EXPECT_EQ(middle.copy(0, 0, 200, 160), middle.copy(200, 0, 200, 160));
    EXPECT_FALSE(isEmpty(middle));
}

TEST(Pens, SharpCornersHaveNoSpikes) {
    QImage image(40, 80, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setPen(pen(Qt::black, 2));
    // The line turns back on itself with 1 pixel of sideways movement in 35. A full pointed join
    // of this width would reach about 70 pixels past the corner, but 4 pixels below it must
    // already be white.
    painter.drawPolyline(QPolygonF{QPointF(20, 5), QPointF(20, 40), QPointF(21, 5)});
    EXPECT_EQ(image.pixelColor(20, 38), Qt::black);
    EXPECT_EQ(image.pixelColor(20, 44), Qt::white);
}

TEST(Pens, HostileDashesAreDrawnSolid) {
    EXPECT_EQ(pen(Qt::black, 1, {0.001, 0.001}).style(), Qt::SolidLine);
    EXPECT_EQ(pen(Qt::black, 1, {4, -1}).style(), Qt::SolidLine);
    // Qt counts dashes in pen widths, so 4 becomes 2 at width 2, and a single entry is doubled to
    // make a pair of dash and gap.
    EXPECT_EQ(pen(Qt::black, 2, {4}).dashPattern(), (QList<qreal>{2, 2}));
    // Qt itself would draw a pen of width 0 as a line one pixel thin.
    EXPECT_EQ(pen(Qt::black, 0).style(), Qt::NoPen);
}

}  // namespace
