/*
 * Draws a wheel of fading spokes that a task turns, and swaps content for it while loading lasts.
 * turn() advances `step`, and the drawing puts the brightest spoke there. Busy leaves the waiting
 * to IfItLasts.
 */
#include "ui/controls/Spinner.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/controls/IfItLasts.h"

#include <QPainter>

namespace qorv {

using namespace view;

constexpr int spokes = 8;

static void drawSpokes(QPainter& painter, double size, int first, const QColor& color) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(size / 2, size / 2);
    for (int i = 0; i < spokes; i++) {
        // Adding `spokes` keeps the value from going negative: with `first` 2, spoke 2 has age 0
        // and spoke 3 has (2 - 3 + 8) % 8 = 7, the faintest at 0.2.
        const int age = (first - i + spokes) % spokes;
        painter.setPen(QPen(faded(color, 1 - 0.8 * age / (spokes - 1)), size / 9, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(QPointF(0, -size * 0.24), QPointF(0, -size * 0.44));
        painter.rotate(360.0 / spokes);
    }
}

View Spinner::body() {
    auto draw = [this](QPainter& painter, QSizeF) {
        drawSpokes(painter, len(size), step, color.isValid() ? color : chrome().textSecondary);
    };
    return Drawing(draw).frame({len(size), len(size)}).label(say("Loading", "正在加载")).task("turn", [this] { return turn(); });
}

Task<> Spinner::turn() {
    while (true) {
        // Eight steps of 100 ms make a turn of about 0.8 s.
        co_await sleepFor(std::chrono::milliseconds(100));
        step = (step.peek() + 1) % spokes;
    }
}

View Busy::body() {
    // The content is made transparent rather than taken out, so it keeps its place in the stack
    // under the spinner.
    return IfItLasts{.what = isBusy ? what : QString(), .content = [content = content, size = size](bool spins) -> View {
        return ZStack({
            content ? content.opacity(spins ? 0 : 1) : nothing,
            spins ? Spinner{.size = size}.clickThrough() : nothing,
        });
    }};
}

}  // namespace qorv
