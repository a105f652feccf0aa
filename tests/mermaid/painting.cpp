/*
 * Checks that a figure looks the same painted whole, painted as a moved part, and painted again
 * once background work is done. A long flowchart is rendered, painted into images at twice the
 * pixel density, and compared by the largest difference in grey. The part is painted before events
 * run, so that it can be held against the later painting.
 */
#include "mermaid/Mermaid.h"
#include "mermaid/MermaidRender.h"
#include "platform/tasks/background.h"
#include "support/application.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QImage>
#include <QPainter>

namespace qorv {
namespace {

// At first it is painted shape by shape, only as far as it can be seen; later from a picture that a worker has made.
TEST(DiagramFigure, LooksTheSameEachTime) {
    test::application();
    QString steps = "flowchart TD\n";
    for (int i = 0; i < 30; i++) steps += QString("a%1([Step %1]) -->|goes on| a%2([Step %2])\n").arg(i).arg(i + 1);
    const Figure figure = MermaidRender::figure(Mermaid::render(steps, MermaidRender::measure(), 14));
    const auto painted = [&](QSize size, QPoint at) {
        QImage image(size * 2, QImage::Format_RGB32);
        image.setDevicePixelRatio(2);
        image.fill(Qt::white);
        QPainter painter(&image);
        painter.translate(at);
        figure.paint(painter, {Qt::black, Qt::gray, Qt::white, Qt::blue, false});
        return image;
    };
    const auto difference = [](const QImage& one, const QImage& other) {
        int most = 0;
        for (int y = 0; y < one.height(); y++) {
            for (int x = 0; x < one.width(); x++)
                most = std::max(most, std::abs(qGray(one.pixel(x, y)) - qGray(other.pixel(x, y))));
        }
        return most;
    };
    // Moving by -500 at ratio 2 skips 1000 pixel rows, so the part matches rows 1000 to 1599 of
    // the whole.
    const QImage all = painted({200, 1500}, {}), part = painted({200, 300}, {0, -500});
    EXPECT_GT(difference(part, QImage(part.size(), part.format())), 100);
    EXPECT_LE(difference(part, all.copy(0, 1000, 400, 600)), 3);
    QElapsedTimer time;
    time.start();
    // Events run at least once, then until no background call is left or 20 seconds are over.
    do QCoreApplication::processEvents();
    while (backgroundCalls() > 0 && time.elapsed() < 20'000);
    EXPECT_LE(difference(painted({200, 300}, {0, -500}), part), 3);
}

}  // namespace
}  // namespace qorv
