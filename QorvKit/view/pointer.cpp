/*
 * Turns pointer events of a window into calls of the handlers that hang on nodes as traits. An
 * event looks for the innermost element at its point and then goes outwards to one with the
 * fitting trait. `press` starts a state that `move` may turn into a drag and that `release` or
 * `cancel` ends; hovering stands still meanwhile. Elements are kept between events as plain
 * pointers, so `forget` has to be called before one of them goes. Handlers may change the tree,
 * which is why they run as copies and why state is often updated before a call and read again
 * after it.
 */
#include "view/pointer.h"

#include "platform/input/drag.h"
#include "platform/tasks/mainthread.h"

#include <QMimeData>
#include <QPixmap>

namespace qorv::view {

namespace {

struct ClickTrait : PointerTraitOf<ClickTrait> {
    explicit ClickTrait(std::function<void(Click)> fn) : fn(std::move(fn)) {}
    // With an empty function the view counts as having no handler, and the click goes to one
    // further out.
    bool isThere() const override { return bool(fn); }
    std::function<void(Click)> fn;
};
struct HoverTrait : PointerTraitOf<HoverTrait> {
    explicit HoverTrait(std::function<void(bool)> fn) : fn(std::move(fn)) {}
    std::function<void(bool)> fn;
};
struct PressTrait : PointerTraitOf<PressTrait> {
    explicit PressTrait(std::function<void(bool)> fn) : fn(std::move(fn)) {}
    std::function<void(bool)> fn;
};
struct DragTrait : PointerTraitOf<DragTrait> {
    DragTrait(DragHandler handler, DragOptions options) : run(std::move(handler.run)), options(std::move(options)) {}
    // Its answer decides whether the drag goes on; false refuses it, see `tellDrag`.
    std::function<bool(const Drag&)> run;
    DragOptions options;
};
struct MenuTrait : PointerTraitOf<MenuTrait> {
    explicit MenuTrait(std::function<Menu(QPointF)> fn) : fn(std::move(fn)) {}
    std::function<Menu(QPointF)> fn;
};
struct TipTrait : PointerTraitOf<TipTrait> {
    explicit TipTrait(QString text) : text(std::move(text)) {}
    // An empty text does not hide the tip of a view around it.
    bool isThere() const override { return !text.isEmpty(); }
    QString text;
};
struct CursorTrait : PointerTraitOf<CursorTrait> {
    explicit CursorTrait(Cursor cursor) : cursor(cursor) {}
    Cursor cursor;
};
struct DropTrait : PointerTraitOf<DropTrait> {
    explicit DropTrait(DropTarget target) : target(std::move(target)) {}
    DropTarget target;
};
struct DragsOutTrait : PointerTraitOf<DragsOutTrait> {
    explicit DragsOutTrait(std::function<DragSource()> fn) : fn(std::move(fn)) {}
    std::function<DragSource()> fn;
};
// Not a pointer trait, so it does not make its view a target for the pointer.
struct ExitTrait : TraitOf<ExitTrait> {
    explicit ExitTrait(Action fn) : fn(std::move(fn)) {}
    Action fn;
};

// A view with a handler is met by the pointer even if it paints nothing.
bool hasHandler(const Node& node) {
    for (auto* t = node.traits.get(); t; t = t->next.get()) {
        auto* handler = dynamic_cast<const PointerTrait*>(t);
        if (handler && handler->isThere()) return true;
    }
    return false;
}

template <class T>
const T* handlerOf(const Element* e) {
    auto* trait = e->node().trait<T>();
    return trait && trait->isThere() ? trait : nullptr;
}
// The first on the way out that has one.
template <class T>
Element* outwards(Element* e) {
    while (e && !handlerOf<T>(e)) e = e->parent;
    return e;
}

// `point` is in the element.
Element* find(Element& e, QPointF point) {
    if (!e.placed || e.node().hides || e.node().letsClicksThrough || !e.reach.contains(point)) return nullptr;
    auto inner = e.inOrder();
    // Backwards through the order, so that of overlapping children the last one is asked first.
    for (auto child = inner.rbegin(); child != inner.rend(); ++child) {
        // What floats has a surface of its own and is searched when that surface is given to
        // `hit`.
        if ((*child)->node().floats()) continue;
        // The shift counts, so a sliding view is hit where it is seen: with the child at (10, 5)
        // and a shift of (-4, 0), the point (30, 20) becomes (24, 15).
        if (auto* found = find(**child, point - (*child)->at - (*child)->shift)) return found;
    }
    // An element that is neither solid nor has a handler is no target, and the search goes on
    // behind it.
    return e.bounds().contains(point) && (e.node().isSolid(e) || hasHandler(e.node())) ? &e : nullptr;
}

// Outside of an event there are no modifiers to report.
Mods currentMods() { return currentEvent() ? currentEvent()->mods : Mods(); }

}  // namespace

bool isClickable(const Element& e) { return handlerOf<ClickTrait>(&e); }

bool isDisabled(const Element& element) {
    // One disabled view disables all inside it, so the whole way out is checked.
    for (auto* e = &element; e; e = e->parent) {
        if (e->node().disables) return true;
    }
    return false;
}

QString toolTipOf(const Element& e) {
    auto* tip = handlerOf<TipTrait>(&e);
    return tip ? tip->text : QString();
}

Element* Pointer::hit(QPointF point, Element* surface) const {
    // `point` is in window coordinates; without a surface the search begins at the root.
    Element* from = surface ? surface : tree.root.get();
    return from ? find(*from, point - from->origin()) : nullptr;       // none: a handler has ended the window
}

// ---------------------------------------------------------------------------------------------------- Clicks and drags

void Pointer::press(QPointF point, Element* on, int clicks) {
    Tree::Handling handling(tree);
    // While `isDown` is still false this brings hovering up to date, before the press freezes it.
    move(point, on);
    pressed = hit(point, on);
    if (pressed) pressed->known = true;
    pressedAt = point;
    count = clicks;
    isDown = true;
    refused = false;
    // Comes last, because `heldAt` reads `pressed` and `refused`.
    hold(heldAt(point, on));
}

void Pointer::move(QPointF point, Element* on) {
    Tree::Handling handling(tree);
    place = point;
    surface = on;
    if (on) on->known = true;
    inside = true;
    if (target) dragLeft();                        // the program that dragged files here has ended without a word
    if (!isDown) return look();
    // Once a drag was refused, no other is tried until the next press.
    if (!drag && !refused) beginDrag(point);
    else if (drag) tellDrag(Drag::Moved, point);
    // When a drag has begun `heldAt` gives none, so the pressed look ends here.
    hold(heldAt(point, on));
}

void Pointer::release(QPointF point, Element* on) {
    Tree::Handling handling(tree);
    isDown = false;
    hold(nullptr);
    // Cleared before any handler runs, so that none finds the old press still going on.
    auto* from = std::exchange(pressed, nullptr);
    if (drag) {
        tellDrag(Drag::Ended, point);
        drag = nullptr;
    } else if (from) {
        // A view that was left for its neighbour during the click gets none, but the view around both does. One that has itself
        // moved away, such as a row of a list that is being updated, was meant all the same.
        auto* to = outwards<ClickTrait>(point == pressedAt ? from : hit(point, on));
        while (to && !isInside(*from, *to)) to = outwards<ClickTrait>(to->parent);
        // A disabled view swallows the click; it is not passed on to a view further out.
        if (to && !isDisabled(*to)) {
            call(handlerOf<ClickTrait>(to)->fn, Click{.count = count, .mods = currentMods(), .place = point - to->origin()});
        }
    }
    // Hovering was frozen during the press and now catches up with the pointer.
    look();
}

void Pointer::cancel() {
    Tree::Handling handling(tree);
    isDown = false;
    pressed = nullptr;
    hold(nullptr);
    if (!drag) return;
    // There is no point in this event, so the last known place is told.
    tellDrag(Drag::Cancelled, place);
    drag = nullptr;
}

void Pointer::beginDrag(QPointF point) {
    double moved = QLineF(pressedAt, point).length();
    // From the inside outwards. If the inner view wants 10 units and the one around it 4, a move
    // of 5 starts the outer drag.
    for (auto* e = pressed; e && !isDisabled(*e); e = e->parent) {
        if (auto* handler = handlerOf<DragTrait>(e); handler && moved >= handler->options.least) {
            drag = e;
            drag->known = true;
            if (handler->options.scrolls) {
                scrolled = pressed;
                while (scrolled && !scrolled->node().scrolls()) scrolled = scrolled->parent;
                if (scrolled) scrolled->known = true;
                // A pointer at rest sends no moves, so a timer has to keep the scrolling going.
                scrolling = every(std::chrono::milliseconds(16), {}, [this] { scrollAlong(); });
            }
            // This first call may already refuse the drag.
            return tellDrag(Drag::Moved, point);
        }
        auto* source = handlerOf<DragsOutTrait>(e);
        if (!source || moved < DragOptions().least) continue;
        // Set before the handler is called, so the source is asked once for each press.
        refused = true;
        hold(nullptr);
        DragSource dragged = call(source->fn);
        // With nothing to drag `pressed` stays, and the release can still be a click.
        if (dragged.paths.isEmpty()) return;
        pressed = nullptr;                         // the desktop has the pointer now, and no release will come
        isDown = false;
        return beginFileDrag(widget, dragged.paths, dragged.list, dragged.icons, {});
    }
}

// The pointer rests near the edge of a scroll view: what is dragged has come to another place in it all the same.
void Pointer::scrollAlong() {
    Tree::Handling handling(tree);
    // Nothing else stops the timer when a drag ends; it finds out at its next tick.
    if (!drag) return scrolling.stop();
    double zone = len(24), step = len(8);
    for (auto* e = scrolled; e; e = e->parent) {
        QRectF frame = e->frameInWindow();
        // With a zone of 24 and a frame from 100 to 400, a pointer at 110 scrolls by `step`, one
        // at 390 by `-step`, and one at 200 not at all.
        double up = place.y() < frame.top() + zone ? step : place.y() > frame.bottom() - zone ? -step : 0;
        // A scroll view that cannot go further answers false, and the one around it gets its turn.
        if (up == 0 || !e->node().scroll(*e, {0, up})) continue;
        tree.turn();                               // only now does the view under the pointer stand elsewhere
        // The turn may have removed the dragged element, and `forget` then cleared `drag`.
        if (drag) tellDrag(Drag::Moved, place);
        return;
    }
}

void Pointer::tellDrag(Drag::State state, QPointF point) {
    // Looked up at each call, since the element may have a new description by now, even one
    // without this trait.
    auto* trait = drag->node().trait<DragTrait>();
    if (!trait) return;
    QPointF origin = trait->options.space.isEmpty() ? drag->origin() : originOfSpace(*drag, trait->options.space);
    // Both points use the present origin, so their difference is the way of the pointer even if
    // the view itself has moved meanwhile.
    Drag now{.state = state, .start = pressedAt - origin, .place = point - origin};
    if (call(trait->run, now)) return;
    // A refusal ends the drag, but not the press: `pressed` stays, and the release can still be a
    // click.
    refused = true;
    drag = nullptr;
}

Element* Pointer::heldAt(QPointF point, Element* on) const {
    // Dragging and pressing exclude each other: no view looks pressed during a drag or after a
    // refused one.
    auto* e = pressed && !drag && !refused ? outwards<PressTrait>(pressed) : nullptr;
    auto* under = e && !isDisabled(*pressed) ? hit(point, on) : nullptr;
    // Held only while the pointer is inside. Leaving the view lets it go, coming back before the
    // release holds it again.
    return under && isInside(*under, *e) ? e : nullptr;
}

void Pointer::hold(Element* now) {
    if (now == held) return;
    const auto tell = [](Element* e, bool on) {
        if (auto* trait = e ? e->node().trait<PressTrait>() : nullptr) call(trait->fn, on);
    };
    // `held` is changed before the old view hears of it, so a handler that leads back here finds
    // the new state.
    tell(std::exchange(held, now), false);
    if (held) held->known = true;
    // Reads `held` again, because the first call may have removed the new element, and `forget`
    // then cleared it.
    tell(held, true);
}

// ---------------------------------------------------------------------------------------------------- Hovering

void Pointer::leave() {
    Tree::Handling handling(tree);
    inside = false;
    // During a press hovering stays, even when the pointer leaves the window.
    if (!isDown) hover({});
}

void Pointer::look() {
    if (isDown) return;                            // hovering stays as it was until the press ends
    auto* under = inside ? hit(place, surface) : nullptr;
    std::vector<Element*> now;
    // Hovering is not exclusive: a button and the row around it are both collected, the inner one
    // first.
    for (auto* e = outwards<HoverTrait>(under); e; e = outwards<HoverTrait>(e->parent)) {
        if (!isDisabled(*e)) now.push_back(e);
    }
    // A move within the same views calls no handler.
    if (now != hovered) hover(std::move(now));
    if (inside) showCursor(under);
}

void Pointer::hover(std::vector<Element*> now) {
    Tree::Handling handling(tree);
    // Only differences are told: from button and row to the row alone, the button hears false and
    // the row nothing.
    auto before = std::exchange(hovered, std::move(now));
    auto tell = [](Element* e, bool on) {
        if (auto* trait = e->node().trait<HoverTrait>()) call(trait->fn, on);
    };
    for (auto* e : before) {
        if (std::ranges::find(hovered, e) == hovered.end()) tell(e, false);
    }
    // Walks a copy, as a handler may lead to `forget`, which erases from `hovered`.
    for (auto* e : std::vector(hovered)) {
        e->known = true;
        if (std::ranges::find(before, e) == before.end()) tell(e, true);
    }
}

void Pointer::showCursor(Element* under) {
    auto* e = outwards<CursorTrait>(under);
    // A view without a cursor of its own takes that of the nearest view around it, else the arrow.
    if (widget) setCursor(widget, e ? handlerOf<CursorTrait>(e)->cursor : Cursor::Arrow);
}

void Pointer::forget(Element& element) {
    // Must come first: the handler hangs on the element, and the loop below clears `drag`.
    if (drag == &element) tellDrag(Drag::Cancelled, place);
    std::erase(hovered, &element);
    // Each element pointer that is kept between events has to be in this list, or it would outlive
    // its element. Those in `hovered` are erased above.
    for (auto** each : {&surface, &pressed, &held, &drag, &scrolled, &target, &dropped}) {
        if (*each == &element) *each = nullptr;
    }
}

// ---------------------------------------------------------------------------------------------------- Others

bool Pointer::wheel(QPointF point, Element* on, QPointF distance) {
    Tree::Handling handling(tree);
    for (auto* e = hit(point, on); e; e = e->parent) {
        // The innermost view that can still scroll takes the wheel; one that cannot passes it
        // outwards.
        if (e->node().scroll(*e, distance)) return true;
    }
    return false;
}

void Pointer::contextMenu(QPointF point, Element* on) {
    Tree::Handling handling(tree);
    for (auto* e = outwards<MenuTrait>(hit(point, on)); e; e = outwards<MenuTrait>(e->parent)) {
        Menu menu = call(handlerOf<MenuTrait>(e)->fn, point - e->origin());
        // An empty menu counts as no answer, and the next handler further out is asked.
        if (menu.empty()) continue;
        // The component that made it stands around the view with the handler: what is said of `Row{}` sits on the row itself,
        // and rows of a list go when it scrolls.
        auto* maker = e->parent ? e->parent->component() : nullptr;
        return popUp(std::move(menu), widget, point, [this, maker = (maker ? maker : e)->handle()] {
            // Due changes are made first, so that the answer tells whether the maker is there now,
            // not before them.
            tree.turnIfDue();
            return *maker != nullptr;
        });
    }
}

QString Pointer::toolTip(QPointF point, Element* on) const {
    auto* e = outwards<TipTrait>(hit(point, on));
    return e ? handlerOf<TipTrait>(e)->text : QString();
}

bool Pointer::exit(Element* from) {
    Tree::Handling handling(tree);
    for (auto* e = from; e; e = e->parent) {
        auto* trait = e->node().trait<ExitTrait>();
        // The nearest handler that is not empty takes the exit, and no other hears of it.
        if (!trait || !trait->fn) continue;
        call(trait->fn);
        return true;
    }
    return false;
}

// ---------------------------------------------------------------------------------------------------- Files in

namespace {

// Copies what is needed out of `data`, so the result can be used after the drop event is over.
Drop dropOf(const QMimeData* data, QPointF place) {
    // Rows are taken from the record: the addresses in the drop may lead elsewhere.
    if (auto& rows = RowDrag::active()) return {.files = rows->paths, .list = rows->list, .place = place};
    return {.files = droppedFiles(data), .place = place};
}

}  // namespace

bool Pointer::dragOver(QPointF point, Element* on, const QMimeData* data) {
    Tree::Handling handling(tree);
    Element* accepts = nullptr;
    for (auto* e = outwards<DropTrait>(hit(point, on)); e && !accepts; e = outwards<DropTrait>(e->parent)) {
        // Without an `over` any drop is accepted. One that refuses leaves the drop to a target
        // further out, which gets the place in its own coordinates.
        auto over = handlerOf<DropTrait>(e)->target.over;
        if (!isDisabled(*e) && (!over || over(dropOf(data, point - e->origin())))) accepts = e;
    }
    // The old target is told before the new one is set, because `dragLeft` clears `target`.
    if (accepts != target) dragLeft();
    target = accepts;
    if (target) target->known = true;
    return target;
}

void Pointer::dragLeft() {
    // Cleared before the call, so `left` is called once for each time a target is left.
    auto* before = std::exchange(target, nullptr);
    auto* trait = before ? before->node().trait<DropTrait>() : nullptr;
    if (trait && trait->target.left) call(trait->target.left);
}

bool Pointer::drop(QPointF point, Element* on, const QMimeData* data) {
    // Asks again at the very point of the drop, as the last `dragOver` may have been elsewhere.
    if (!dragOver(point, on, data)) return false;
    // Kept apart from `target`, which `dragLeft` clears below. `forget` clears it if the element
    // goes before the posted call runs, and then nothing is performed.
    dropped = target;
    // Needed for the place in the drop, and has to be read while `target` is still set.
    QPointF origin = target->origin();
    dragLeft();
    // The other program waits until we have returned.
    onMain([this, window = widget, drop = dropOf(data, point - origin)] {
        // Without the window neither the tree nor `dropped` is touched.
        if (window) tree.turnIfDue();
        auto* e = window ? std::exchange(dropped, nullptr) : nullptr;
        if (!e) return;
        Tree::Handling handling(tree);
        // The turn may have given the element a new description, so the handler is taken from the
        // present one.
        if (auto* trait = e->node().trait<DropTrait>()) call(trait->target.perform, drop);
    });
    return true;
}

// ---------------------------------------------------------------------------------------------------- Vocabulary

View Component::onClick(this View self, std::function<void(Click)> fn) {
    return with<ClickTrait>(std::move(self), std::move(fn));
}
View Component::onClick(this View self, Action fn) {
    // An empty action has to stay an empty function. Wrapped in the lambda below it would count as
    // a handler, take the click and then fail when called.
    if (!fn) return std::move(self).onClick(std::function<void(Click)>());
    return std::move(self).onClick([fn = std::move(fn)](Click) { fn(); });
}
View Component::onHover(this View self, std::function<void(bool)> fn) { return with<HoverTrait>(std::move(self), std::move(fn)); }
View Component::onHover(this View self, Binding<bool> hovering) {
    return std::move(self).onHover([hovering = std::move(hovering)](bool on) { hovering.set(on); });
}
View Component::onPress(this View self, std::function<void(bool)> fn) { return with<PressTrait>(std::move(self), std::move(fn)); }
View Component::onDrag(this View self, DragHandler fn, DragOptions options) {
    return with<DragTrait>(std::move(self), std::move(fn), std::move(options));
}
View Component::contextMenu(this View self, std::function<Menu(QPointF)> fn) {
    return with<MenuTrait>(std::move(self), std::move(fn));
}
View Component::contextMenu(this View self, std::function<Menu()> fn) {
    // The place is dropped here, so both forms end in the same trait.
    return std::move(self).contextMenu([fn = std::move(fn)](QPointF) { return fn(); });
}
View Component::toolTip(this View self, const QString& text) { return with<TipTrait>(std::move(self), text); }
View Component::cursor(this View self, Cursor cursor) { return with<CursorTrait>(std::move(self), cursor); }
View Component::dropTarget(this View self, DropTarget target) { return with<DropTrait>(std::move(self), std::move(target)); }
View Component::dragsOut(this View self, std::function<DragSource()> fn) {
    return with<DragsOutTrait>(std::move(self), std::move(fn));
}
View Component::onExit(this View self, Action fn) { return with<ExitTrait>(std::move(self), std::move(fn)); }

View Component::keepsTab(this View self) {
    if (self) Node::changeable(self).keepsTab = true;
    return self;
}
View Component::clickThrough(this View self, bool on) {
    if (self) Node::changeable(self).letsClicksThrough = on;
    return self;
}
View Component::disabled(this View self, bool disabled, double opacity) {
    if (self) Node::changeable(self).disables = disabled;
    // While enabled the opacity is set to 1 instead of being left out, so both states make the
    // same calls. Only a parameter of 1 skips it.
    return opacity == 1 ? std::move(self) : std::move(self).opacity(disabled ? opacity : 1);
}

}  // namespace qorv::view
