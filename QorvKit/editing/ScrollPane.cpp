/*
 * Moves the scroll origin of a view and shows the bar that leads to a neighbouring file. Changes
 * of position go through `moveTo`, which also places the bar and tells the owner. `wheelEvent`
 * hands input to `overscroll` if the owner has set `onOverscroll`, and `apply` turns the outcome
 * into a bar or a jump to the neighbour. While a hint is shown `hintTicker` keeps asking
 * `overscroll`, since the bar must fill and shrink without input. `glideTicker` animates the
 * position and is stopped by the next scroll or wheel event.
 */
#include "editing/ScrollPane.h"

#include "editing/TextEditor.h"
#include "platform/drawing/fonts.h"
#include "platform/drawing/shapes.h"
#include "platform/testing/fakes.h"
#include "platform/text/numbers.h"
#include "themes/ChromeColors.h"
#include "themes/ThemeLibrary.h"

#include <QPainter>
#include <QWheelEvent>

#include <cmath>

namespace qorv {

namespace {

using namespace std::chrono_literals;
using Edge = OverscrollStep::Edge;

constexpr double pointsOfNotch = 60;
constexpr double glideSeconds = 0.16, longestGlide = 2400;     // farther away it starts so much before its end
constexpr double barHeight = 34;

int directionOf(Edge edge) { return edge == Edge::bottom ? 1 : -1; }

// Unlike `std::clamp` this makes 0 of what is no number.
double within(double value, double most) { return std::max(0.0, std::min(value, most)); }

}  // namespace

// ---------------------------------------------------------------------------------------------------- The hint

class ScrollPane::Bar : public QWidget {
   public:
    explicit Bar(QWidget* parent) : QWidget(parent) {
        // The bar lies over the view, which must go on getting the mouse.
        setAttribute(Qt::WA_TransparentForMouseEvents);
        hide();
    }
    std::optional<OverscrollStep::Hint> hint;

   protected:
    void paintEvent(QPaintEvent*) override {
        if (!hint) return;
        QPainter painter(this);
        painter.setOpacity(hint->opacity);
        const auto& colors = ThemeLibrary::shared().chrome.peek();
        const bool isBelow = hint->edge == Edge::bottom;
        painter.fillRect(rect(), colors.panel);
        painter.fillRect(rect(), faded(colors.accent, 0.25));
        // Fills from the edge of the pane inwards: upwards for the next file, downwards for the
        // one before.
        const double filled = hint->progress * height();
        painter.fillRect(QRectF(0, isBelow ? height() - filled : 0, width(), filled), faded(colors.accent, 1 / 3.0));

        const Font face = qorv::font(11, Weight::Medium);
        // 32 less than the width, so that a centred name keeps 16 free at either side.
        const QString text = cut((isBelow ? u"↓  "_qs : u"↑  "_qs) + hint->neighbour, face, width() - 32, Cut::Middle);
        const TextLine line(text, face);
        // The second number is the baseline: with a height of 34, ascent 10 and descent 3 it is
        // 20.5, and the line reaches from 10.5 to 23.5, around the middle at 17.
        line.draw(painter, {(width() - line.width()) / 2, (height() + line.ascent() - line.descent()) / 2},
                  faded(colors.textPrimary, hint->shown));
    }
};

std::optional<QString> ScrollPane::neighbour(Edge edge) const {
    // Without a name `overscroll` shows no bar and never triggers.
    return neighbourFile ? neighbourFile(directionOf(edge)) : std::nullopt;
}

void ScrollPane::apply(const OverscrollStep::Outcome& outcome) {
    setOverscrollHint(outcome.trigger ? std::nullopt : outcome.hint);
    if (!outcome.trigger) return;
    // Ends any pull before the owner hears of it, because `onOverscroll` may put another content
    // in place.
    scrollToY(*outcome.trigger == Edge::bottom ? farthestY() : 0, false);
    if (onOverscroll) onOverscroll(directionOf(*outcome.trigger));
}

void ScrollPane::setOverscrollHint(const std::optional<OverscrollStep::Hint>& hint) {
    // Ticks often bring the same hint again; they must neither repaint nor raise the bar.
    if (hint == overscrollHint) return;
    overscrollHint = bar->hint = hint;
    bar->setVisible(hint.has_value());
    bar->raise();
    if (!hint) {
        hintTicker.stop();
        return;
    }
    placeBar();
    bar->update();
    // A running ticker is left alone, as this is also called from within its own tick.
    if (!hintTicker.running()) hintTicker = every(16ms, 0ms, [this] { apply(overscroll.tick(seconds(), place())); });
}

void ScrollPane::placeBar() {
    if (!overscrollHint) return;
    const bool isBelow = overscrollHint->edge == Edge::bottom;
    const double beyond = isBelow ? place().offset - place().most : -place().offset;
    // At least as tall as the gap that a pull has opened: half in and 25.2 points beyond the end
    // gives max(17, 25.2), so 26. Within the content `beyond` is negative or 0 and does not count.
    const int tall = std::min(height(), toInt(std::ceil(std::max(barHeight * overscrollHint->shown, beyond))));
    bar->setGeometry(0, isBelow ? height() - tall : 0, width(), tall);
}

// ---------------------------------------------------------------------------------------------------- Layout

ScrollPane::ScrollPane(QWidget* parent) : QWidget(parent), bar(new Bar(this)) {}

void ScrollPane::restart(bool keepPosition) {
    glideTicker.stop();
    overscroll.forget();
    // `forget` does not touch the bar, so it has to be taken away here.
    setOverscrollHint({});
    syncContentSize();
    moveTo(keepPosition ? inContent(origin()) : QPointF());
}

// Whoever opens a terminal below the line that he works on still sees that line.
void ScrollPane::resizeEvent(QResizeEvent*) {
    const auto showsCaret = [this] {
        if (!editor().editorSelection()) return false;
        const QRectF caret = editor().caretRect();
        return caret.top() >= 0 && caret.bottom() <= view()->height();
    };
    // Must be asked before `setGeometry`, while the view still has its old height.
    const bool showedCaret = showsCaret();
    view()->setGeometry(rect());
    syncContentSize();
    // Only a caret that the new size has hidden is brought back; one that was scrolled out of
    // sight before stays there.
    if (showedCaret && !showsCaret()) editor().revealCaret();
    placeBar();
}

void ScrollPane::syncContentSize() {
    content = contentSize(size());
    // Also ends a pull, since a place beyond the ends is not in the content.
    const QPointF kept = inContent(origin());
    if (kept != origin()) moveTo(kept);
}

double ScrollPane::endShare() const {
    // `last` is one screenful, or all there is to scroll if that is less. With 1500 of content in
    // a height of 500, `end` is 1000 and `last` 500, so at 750 half of it has come up. Where all
    // fits the answer is 0.
    const double end = farthestY(), last = std::min(end, double(height()));
    return last > 0 ? std::clamp(1 - (end - origin().y()) / last, 0.0, 1.0) : 0;
}

// From 200 with the end at 1000, a share of 0.25 leads to 400.
void ScrollPane::goTowardsEnd(double share) { scrollToY(std::lerp(origin().y(), farthestY(), share), false); }

double ScrollPane::farthestX() const { return std::max(content.width() - width(), 0.0); }
double ScrollPane::farthestY() const { return std::max(content.height() - height(), 0.0); }

QPointF ScrollPane::inContent(QPointF wanted) const {
    return {within(wanted.x(), farthestX()), within(wanted.y(), farthestY())};
}

// The offset is not taken back into the content: below 0 or above `most` it tells how far a pull
// has gone.
OverscrollStep::Place ScrollPane::place() const { return {origin().y(), farthestY()}; }

// ---------------------------------------------------------------------------------------------------- Moving

void ScrollPane::moveTo(QPointF next) {
    // Takes any position, also one beyond the ends, so callers that want it inside use `inContent`
    // first. The owner is not told when nothing moves.
    if (next == origin()) return;
    setOrigin(next);
    placeBar();
    if (onScrolled) onScrolled();
}

void ScrollPane::scrollToY(double y, bool animated) {
    glideTicker.stop();
    const double from = origin().y(), to = within(y, farthestY());
    if (!animated || !isVisible() || !fakes().animation || std::abs(to - from) <= 1) return moveTo({origin().x(), to});
    // A long way is cut short at its start: from 0 to 10000 the glide begins at 7600.
    glide(std::clamp(from, to - longestGlide, to + longestGlide), to);
}

void ScrollPane::glide(double from, double to) {
    glideTicker = every(8ms, 0ms, [this, from, to, start = seconds()] {
        // Fast at first, then ever slower: after half the time seven eighths of the way are done.
        // `part` stops at 1, so the last step lands on `to`.
        const double part = std::min(1.0, (seconds() - start) / glideSeconds);
        if (part == 1) glideTicker.stop();
        // x is read anew at each step, so the glide moves only y.
        moveTo({origin().x(), from + (to - from) * (1 - std::pow(1 - part, 3))});
    });
}

void ScrollPane::scrollToX(double x) {
    glideTicker.stop();
    moveTo(inContent({x, origin().y()}));
}

void ScrollPane::scrollBy(QPointF delta) {
    glideTicker.stop();
    moveTo(inContent(origin() + delta));
}

// ---------------------------------------------------------------------------------------------------- Wheel and touchpad

// Beyond the ends the content follows the fingers ever less.
QPointF ScrollPane::pulled(QPointF delta) const {
    const QPointF free = origin() + delta, end = inContent(free);
    const double beyond = free.y() - end.y();
    // How far an earlier pull has already gone. Only what this event adds to it is damped.
    const double before = origin().y() - within(origin().y(), farthestY());
    if (beyond == 0) return end;
    // The first 30 points beyond an end move the content by 20. At 60 beyond, another 30 are
    // divided by 3 and move it by 10, to 70.
    return {end.x(), end.y() + before + (beyond - before) / (1.5 + std::abs(before) / 40)};
}

bool ScrollPane::event(QEvent* event) {
    const auto* input = currentEvent();
    const bool isPinch = input && input->type == InputEvent::Pinch;
    // A pinch may also arrive as a wheel event. It is taken here, before `QWidget::event` would
    // pass it to `wheelEvent` and scroll.
    if (!isPinch || (event->type() != QEvent::NativeGesture && event->type() != QEvent::Wheel)) return QWidget::event(event);
    magnify(input->pinch);
    event->accept();
    return true;
}

void ScrollPane::wheelEvent(QWheelEvent* event) {
    event->accept();
    glideTicker.stop();
    if (onUserScroll) onUserScroll();
    const auto* input = currentEvent();
    const bool isReal = input && input->type == InputEvent::Wheel;
    // Precise input is in points already. Otherwise a notch counts 60, and Qt's own events give
    // 120 for each: an angle of -240 becomes -120, which moves the content on by 120.
    const QPointF turned = isReal ? input->wheel * (input->precise ? 1 : pointsOfNotch)
                                  : QPointF(event->angleDelta()) / 120 * pointsOfNotch;
    const auto neighbourAt = [this](Edge edge) { return neighbour(edge); };
    const double now = seconds();

    // Input without phase or momentum is a plain wheel. It stops at the ends and is never pulled
    // past them.
    if (!isReal || (input->phase == Phase::None && !input->momentum)) {
        const auto scroll = [&] { moveTo(inContent(origin() - turned)); };
        // `place()` is read before `scroll` runs, and `step` relies on that.
        return onOverscroll ? apply(overscroll.step(scroll, neighbourAt, turned.x(), turned.y(), now, place())) : scroll();
    }
    const bool hasEnded = input->phase == Phase::Ended;
    const auto pull = [&] {
        moveTo(pulled(-turned));
        const auto reached = place();
        // Fingers that let go beyond an end leave the content to glide back. `reached` is still
        // the place before that.
        if (hasEnded && origin() != inContent(origin())) {
            glide(reached.offset, within(reached.offset, reached.most));
        }
        return reached;
    };
    using Gesture = OverscrollStep::Gesture;
    const auto stage = input->phase == Phase::Began ? Gesture::began : hasEnded ? Gesture::ended : Gesture::moved;
    const Gesture gesture{stage, input->momentum};
    if (onOverscroll) {
        apply(overscroll.pull(pull, neighbourAt, gesture, now));
    } else {
        // Without `onOverscroll` the content can still be pulled and comes back, but no bar
        // appears.
        pull();
    }
}

}  // namespace qorv
