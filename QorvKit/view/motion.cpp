/*
 * Moves numbers of elements towards their targets along curves computed from the time that has
 * passed. `animate` puts an Animation into `changing`; `join` hands it to `next`, `beginRound`
 * makes it `now`, and until `endTurn` the changes of that turn begin entries in `moving`. A ticker
 * shows new values until that list is empty. The entries share the Animation, and its `done` is
 * sent off when the last holder lets go.
 */
#include "view/motion.h"

#include "platform/testing/fakes.h"
#include "view/tree.h"

#include <QPointer>

#include <numbers>

namespace qorv::view {

namespace {

std::shared_ptr<Animation> changing;               // while `animate` runs its change

constexpr auto frame = std::chrono::milliseconds(8);
constexpr double longest = 3;                      // seconds: a spring without damping would swing for ever
constexpr double rise = 8;                         // how far below its place a rising view begins

// The picture of a view that is gone, above all that stood below it.
class Ghost : public QWidget {
   public:
    Ghost(QWidget& parent, const QRect& place, QImage picture) : QWidget(&parent), picture(std::move(picture)) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setAttribute(Qt::WA_NoSystemBackground);
        setGeometry(place);
        // A child made after its parent was shown stays hidden until it is shown itself.
        show();
    }
    void setOpacity(double to) {
        opacity = to;
        update();
    }

   protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setOpacity(opacity);
        painter.drawImage(QPointF(0, 0), picture);
    }

   private:
    QImage picture;
    double opacity = 1;
};

// `corner` is the top left of the picture in the host: with (100, 40), a widget at (120, 50) is
// drawn at (20, 10).
void drawWidgetsInside(const Element& e, QPainter& painter, QPoint corner) {
    for (auto& child : e.children) {
        if (!child || !child->placed) continue;
        if (auto* widget = child->node().widget(*child); widget && !widget->isHidden()) {
            widget->render(&painter, widget->pos() - corner, {}, QWidget::DrawChildren);
        }
        drawWidgetsInside(*child, painter, corner);
    }
}

struct TransitionTrait : TraitOf<TransitionTrait> {
    explicit TransitionTrait(Transition transition) : transition(transition) {}
    void updated(Element& e, const Trait* older) const override {
        // A rebuilt description comes with an older trait, so a view that is already there does
        // not fade in again.
        if (!older) e.tree.motions.enter(e, transition);
    }
    Transition transition;
};

}  // namespace

Animation::~Animation() {
    // Posted instead of called, since the last holder may go while `moving` is being erased from,
    // and `done` may begin new movements.
    if (done) onMain(std::move(done));
}

// ---------------------------------------------------------------------------------------------------- Curves

double Motions::Moving::at(double time) const {
    auto& motion = animation->motion;
    double t = time - began;
    if (!motion.spring) {
        // Slows down towards the end. From 100 to 200 in 0.4 s the distance is -100; after 0.2 s
        // `left` is 0.5, and the value 200 - 12.5 = 187.5.
        double left = std::clamp(1 - t / motion.seconds, 0.0, 1.0);
        return target + distance * left * left * left;
    }
    double pull = 2 * std::numbers::pi / motion.response, damping = std::min(motion.damping, 1.0);
    // `push` is chosen so that the curve leaves its start with exactly `speed`.
    double fading = std::exp(-damping * pull * t), push = speed + damping * pull * distance;
    // At full damping `swing` would be 0 and the last line would divide by it.
    if (damping == 1) return target + fading * (distance + push * t);
    double swing = pull * std::sqrt(1 - damping * damping);
    return target + fading * (distance * std::cos(swing * t) + push / swing * std::sin(swing * t));
}

bool Motions::Moving::isOver(double time) const {
    auto& motion = animation->motion;
    double t = time - began;
    // A spring that reaches `longest` is over whatever its `seconds` say, as the minimum is never
    // above `longest`.
    if (!motion.spring || t >= longest) return t >= std::min(motion.seconds, longest);
    double pull = 2 * std::numbers::pi / motion.response;
    bool isShare = number == Number::Opacity || number == Number::Presence;
    // An estimate of how far it can still be from the target, with the swinging left out. A length
    // with distance 100 and no speed ends once the exponential falls below 0.001; shares run from
    // 0 to 1 and need a finer limit.
    double reach = std::exp(-motion.damping * pull * t) * (std::abs(distance) + std::abs(speed) / pull);
    return reach < (isShare ? 0.004 : 0.1);
}

// ---------------------------------------------------------------------------------------------------- Turns

void Motions::join() {
    if (changing) next = changing;
}

void Motions::beginRound() {
    // Without a `next` the old `now` stays, so further rounds of a turn are animated too.
    if (next) now = std::exchange(next, nullptr);
    // With `now` empty, changes take effect at once.
    if (!fakes().animation || !tree.surroundings->widget().isVisible()) now.reset();
}

void Motions::endTurn() { now.reset(); }

double Motions::shown(const Element& e, Number number, double target) const {
    for (auto& one : moving) {
        if (one.element == &e && one.number == number) return one.at(seconds());
    }
    return target;
}

void Motions::start(Element* e, Number number, double from, double to, std::function<void(double)> show) {
    double time = seconds(), speed = 0;
    // Pictures have no element and so never replace each other's movements.
    auto before = std::ranges::find_if(moving, [&](auto& one) { return e && one.element == e && one.number == number; });
    if (before != moving.end()) {                  // it turns towards the new target without a jerk
        // Measured from the old curve over a millisecond, which must happen before that entry is
        // erased.
        speed = (before->at(time + 0.001) - before->at(time)) / 0.001;
        moving.erase(before);
    }
    if (e) e->known = true;
    // The distance is start minus target, so the curve gives `from` at time 0 and shrinks to `to`.
    moving.push_back({e, number, now, to, from - to, speed, time, std::move(show)});
    if (!ticker.running()) ticker = every(frame, {}, [this] { step(); });
}

void Motions::change(Element& e, Number number, double before, double after) {
    if (before == after || (!now && moving.empty())) return;
    if (now) {
        // Begins at what is on the screen. A width on its way from 100 to 200 that is at 150 when
        // it is set to 120 runs from 150.
        return start(&e, number, shown(e, number, before), after, [&e, number](double) {
            number == Number::Opacity ? e.repaint() : e.changed();
        });
    }
    // Outside an animated turn a running movement would hide the new value, so it is dropped.
    std::erase_if(moving, [&](auto& one) { return one.element == &e && one.number == number; });
}

void Motions::slide(Element& e, QPointF from) {
    // Moved from x 10 to 50, the shift becomes -40 and the view still shows at 10. Adding keeps
    // what is left of an earlier slide.
    e.shift += from - e.at;
    start(&e, Number::ShiftX, e.shift.x(), 0, [&e](double value) {
        e.shift.setX(value);
        e.parent->changed();
    });
    lower(e, e.shift.y());
}

void Motions::lower(Element& e, double from) {
    e.shift.setY(from);
    start(&e, Number::ShiftY, from, 0, [&e](double value) {
        e.shift.setY(value);
        e.parent->changed();
    });
}

void Motions::enter(Element& e, Transition transition) {
    if (!now || transition == Transition::None) return;
    // Set before the first step, or the view could be painted once in full.
    e.opacity = 0;
    start(&e, Number::Presence, 0, 1, [&e](double value) {
        e.opacity = value;
        e.repaint();
    });
    if (transition == Transition::Rise) lower(e, rise);
}

void Motions::leave(Element& e) {
    auto* trait = now ? e.node().trait<TransitionTrait>() : nullptr;
    if (!trait || trait->transition == Transition::None || !e.isShown()) return;
    auto& host = tree.surroundings->widget();
    // Only what shows inside the host is pictured, rounded outwards to whole pixels.
    QRect place = e.ink.translated(e.origin()).toAlignedRect() & host.rect();
    if (place.isEmpty()) return;

    // A picture, since real widgets cannot fade, and what the views show may be gone already.
    double ratio = host.devicePixelRatioF();
    // Sized in device pixels: 200 by 50 at ratio 2 gives 400 by 100, while the painter goes on in
    // the units of the views.
    QImage picture(place.size() * ratio, QImage::Format_ARGB32_Premultiplied);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    e.paintSurface({painter, e.origin() - place.topLeft(), QRectF({}, place.size())});
    drawWidgetsInside(e, painter, place.topLeft());
    // The painter must let go of the picture before it is moved away.
    painter.end();

    // Both movements hold the ghost through their functions; when the last is dropped, it
    // vanishes.
    auto ghost = std::shared_ptr<Ghost>(new Ghost(host, place, std::move(picture)), [](Ghost* ghost) {
        ghost->hide();
        ghost->deleteLater();
    });
    // Starts at the present opacity, so a view that leaves while fading in does not flash.
    start(nullptr, Number::Presence, e.opacity, 0, [ghost](double value) { ghost->setOpacity(value); });
    if (trait->transition != Transition::Rise) return;
    start(nullptr, Number::ShiftY, 0, rise, [ghost, place](double value) { ghost->move(place.x(), place.y() + qRound(value)); });
}

void Motions::step() {
    double time = seconds();
    std::vector<std::pair<std::function<void(double)>, double>> shown;     // showing may start or end others
    for (auto& one : moving) shown.emplace_back(one.show, one.isOver(time) ? one.target : one.at(time));
    // Erased before anything is shown, so that what the functions start stays in the list.
    std::erase_if(moving, [&](auto& one) { return one.isOver(time); });
    for (auto& [show, value] : shown) show(value);
    if (moving.empty()) ticker.stop();
}

void Motions::finish() {
    // The list is emptied first, so functions that start or end movements do not disturb the loop.
    for (auto& one : std::exchange(moving, {})) one.show(one.target);
    ticker.stop();
}

void Motions::forget(const Element& e) {
    // The functions hold references to the element, so they must go before it does.
    std::erase_if(moving, [&](auto& one) { return one.element == &e; });
}

// ---------------------------------------------------------------------------------------------------- Vocabulary

View Component::transition(this View self, Transition transition) { return with<TransitionTrait>(std::move(self), transition); }

void animate(const Motion& motion, const std::function<void()>& change, Action done) {
    // Calls may be nested: the inner change gets its own animation, then the outer one is put
    // back. If nothing joined, `done` is sent off at the end.
    auto outer = std::exchange(changing, std::make_shared<Animation>(motion, std::move(done)));
    change();
    changing = std::move(outer);
}
void animate(const std::function<void()>& change) { animate({}, change); }

}  // namespace qorv::view
