/*
 * Keeps real Qt widgets, and the surfaces of floating layers, in step with the tree of elements. A
 * node makes its widget when its element is first remembered, hidden and as a child of the host.
 * arrange() then walks the laid-out tree, gives such widgets their geometry, mask and visibility
 * and lists them; stack() raises a list into its order. Surfaces pass their events and painting on
 * to the element they stand for. The element's memory ends the widget: it is put out first and
 * deleted later.
 */
#include "view/hosted.h"

#include "view/losttext.h"

#include <QPaintEvent>
#include <QSignalBlocker>

namespace qorv::view {

void putOut(QWidget& widget, QWidget& host) {
    if (widget.isHidden()) return;
    // The window knows its focus widget even while it is inactive. It may also be a child of the
    // widget, such as the line edit in a spin box.
    auto* focused = host.window()->focusWidget();
    if (focused && (focused == &widget || widget.isAncestorOf(focused))) {
        const bool isWritten = canBeWrittenIn(*focused);
        host.setFocus(Qt::OtherFocusReason);
        if (isWritten) keepTypingFrom(host);
    }
    widget.hide();
}

// ---------------------------------------------------------------------------------------------------- Widgets of Qt

namespace {

struct WidgetMemory : Memory {
    WidgetMemory(Element& holder, QWidget* widget) : widget(widget) {
        // arrange() enters only branches marked here. An ancestor that is already marked ends the
        // walk, since whoever marked it went on to the root.
        for (auto* e = &holder; e && !e->holdsWidgets; e = e->parent) e->holdsWidgets = true;
    }
    // The element may go while a handler of this very widget is running, hence deleteLater(). If
    // Qt has deleted the widget before, the pointer is null and nothing is left to do.
    ~WidgetMemory() override {
        if (!widget) return;
        widget->blockSignals(true);                // editingFinished would still reach the component that is going
        putOut(*widget, *widget->parentWidget());
        widget->deleteLater();
    }
    QPointer<QWidget> widget;
};

class HostedNode : public Node {
   public:
    explicit HostedNode(detail::HostedWidget hosted) : hosted(std::move(hosted)) {}

    struct Kept : WidgetMemory {
        Kept(Element& e, QWidget* widget) : WidgetMemory(e, widget), reader([&e] { e.tree.rebuildLater(e); }) {}
        Reader reader;
    };
    bool continues(const Node& older) const override {
        return *hosted.type == *static_cast<const HostedNode&>(older).hosted.type;
    }
    std::unique_ptr<Memory> remember(Element& e) const override {
        auto& host = e.tree.surroundings->widget();
        QWidget* widget = hosted.make();
        widget->hide();                            // until it has a place
        widget->setParent(&host);
        widget->installEventFilter(&host);
        return std::make_unique<Kept>(e, widget);
    }
    void update(Element& e, const Node*) const override {
        auto& kept = e.remembered<Kept>();
        if (!hosted.update || !kept.widget) return;
        QSignalBlocker quiet(kept.widget);         // what it is given is no edit of the user
        // The reader notes what is read in here; when that changes, the element comes back through
        // rebuild().
        kept.reader.track([&] { hosted.update(*kept.widget); });
    }
    void rebuild(Element& e) const override {
        update(e, this);
        e.changed();
    }
    QSizeF size(Element& e, Proposal offer) const override {
        // Each side is decided by itself: offered 200 wide and natural in height, a widget with a
        // hint of 120 by 24 becomes 200 by 24.
        if (offer.w != natural && offer.h != natural) return {offer.w, offer.h};
        auto* widget = e.remembered<Kept>().widget.data();
        QSizeF own = !widget ? QSizeF(0, 0) : hosted.naturalSize ? hosted.naturalSize(*widget) : QSizeF(widget->sizeHint());
        return {offer.w == natural ? own.width() : offer.w, offer.h == natural ? own.height() : offer.h};
    }
    QWidget* widget(const Element& e) const override { return e.remembered<Kept>().widget; }

   private:
    detail::HostedWidget hosted;
};

// ---------------------------------------------------------------------------------------------------- Floating layers

class FloatingNode : public Wrapper {
   public:
    using Wrapper::Wrapper;
    std::unique_ptr<Memory> remember(Element& e) const override {
        return std::make_unique<WidgetMemory>(e, new Surface(static_cast<Host&>(e.tree.surroundings->widget()), e));
    }
    bool floats() const override { return true; }
    QWidget* widget(const Element& e) const override { return e.remembered<WidgetMemory>().widget; }
};

}  // namespace

Surface::Surface(Host& host, Element& element) : QWidget(&host), host(host), element(element.handle()) {
    setMouseTracking(true);
    setAcceptDrops(true);
    setAttribute(Qt::WA_NoSystemBackground);
    hide();
}

bool Surface::event(QEvent* event) {
    return (*element && host.pointerEvent(event, *element, pos())) || QWidget::event(event);
}

void Surface::paintEvent(QPaintEvent* event) {
    if (!*element) return;
    QPainter painter(this);
    (*element)->paintSurface({painter, (*element)->origin() - pos(), event->rect()});
}

// ---------------------------------------------------------------------------------------------------- Places and order

void Host::arrange(Element& e, QPointF origin, QRectF seen, bool shown, Widgets& usual, Widgets& topmost) {
    auto& node = e.node();
    auto& order = node.isTopmost ? topmost : usual;
    shown &= e.placed && !node.hides;
    origin += e.at + e.shift;
    QRectF frame(origin, e.size);
    if (node.clips()) seen &= frame;
    if (node.keepsTab && shown) shownCards.push_back(e.handle());

    if (auto* widget = node.widget(e)) {
        if (node.floats()) {
            frame = e.ink.translated(origin) & QRectF(rect());
            seen = QRectF(rect());                 // what floats is not cut off by what it floats out of
            widget->setAttribute(Qt::WA_TransparentForMouseEvents, node.letsClicksThrough);
        }
        QPoint corner = frame.topLeft().toPoint(), end = frame.bottomRight().toPoint();
        // The edges are rounded, not the size, so neighbours still meet: from 10.4 to 30.6 becomes
        // 10 to 31, and the next one starts at 31. A floating layer instead covers every pixel it
        // touches.
        QRect place = node.floats() ? frame.toAlignedRect() : QRect(corner, QSize(end.x() - corner.x(), end.y() - corner.y()));
        if (shown && !place.isEmpty()) {
            if (widget->geometry() != place) {
                widget->setGeometry(place);
                if (node.floats()) widget->update();       // Qt moves the old picture along; the views in it may stand elsewhere
            }
            QRect part = (seen.toAlignedRect() & place).translated(-place.topLeft());
            // An empty region would mean no mask at all, so a widget that is wholly cut off gets
            // one pixel outside itself. It stays visible to Qt and keeps the keyboard, as when it
            // is scrolled away.
            QRegion mask = part == widget->rect() ? QRegion() : part.isEmpty() ? QRegion(-1, -1, 1, 1) : QRegion(part);
            if (widget->mask() != mask) mask.isEmpty() ? widget->clearMask() : widget->setMask(mask);
            widget->setVisible(true);
        } else {
            putOut(*widget, *this);
        }
        // Hidden widgets are listed too, so showing or hiding one does not change the order and
        // stack() has nothing to do.
        order.emplace_back(widget);
    }
    for (auto* child : e.inOrder()) {
        if (child->holdsWidgets) arrange(*child, origin, seen, shown, order, topmost);
    }
    // Branches without a place are still walked, with `shown` false, so that the widgets in them
    // are put out.
    for (auto& child : e.children) {
        if (child && !child->placed && child->holdsWidgets) arrange(*child, origin, seen, false, order, topmost);
    }
}

void Host::stack(const Widgets& order) {
    if (order == stacking) return;
    stacking = order;
    for (auto& widget : stacking) widget->raise();
}

// ---------------------------------------------------------------------------------------------------- Vocabulary

View detail::hostedView(HostedWidget hosted) { return View(new HostedNode(std::move(hosted))); }
View Floating(View view) { return wrap<FloatingNode>(std::move(view)); }

}  // namespace qorv::view
