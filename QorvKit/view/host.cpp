#include "view/host.h"

#include "platform/input/drag.h"
#include "platform/input/input.h"
#include "platform/windows/focus.h"
#include "view/access.h"
#include "view/focus.h"
#include "view/hosted.h"
#include "view/losttext.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QDropEvent>
#include <QHelpEvent>
#include <QMouseEvent>
#include <QNativeGestureEvent>
#include <QPaintEvent>
#include <QToolTip>
#include <QWheelEvent>

namespace qorv::view {

namespace {

const auto turnEvent = QEvent::Type(QEvent::registerEventType());

// Qt takes anything like <b> for markup, and breaks even short lines of it.
QString literalTip(const QString& text) {
    if (text.isEmpty()) return text;
    bool isShort = std::ranges::all_of(text.split('\n'), [](const QString& line) { return line.size() <= 80; });
    return QStringLiteral("<p style='white-space:%1'>").arg(isShort ? "pre" : "pre-wrap") + text.toHtmlEscaped() + "</p>";
}

}  // namespace

Host::Host(const View& view, QWidget* parent) : QWidget(parent) {
    offerToAssistiveTools();
    setMouseTracking(true);
    setAcceptDrops(true);
    views = std::make_shared<Tree>(*this, view, size());
    hand = std::make_shared<Pointer>(*views, *this);
    input = beforeInput().listen([this] { std::shared_ptr(views)->turnIfDue(); });
}

Host::~Host() { views->end(); }

void Host::setView(const View& view) { views->show(view); }

QSize Host::sizeHint() const {
    auto* view = views->root->only();
    QSizeF size = view ? view->measure({}) : QSizeF(0, 0);
    return {int(std::ceil(size.width())), int(std::ceil(size.height()))};
}

void Host::settle() {
    auto keep = views;
    for (int i = 0; i < 100 && !keep->isSettled(); i++) keep->turn();
}

Element* Host::elementOf(const QWidget* widget) const {
    while (widget && widget != this && widget->parentWidget() != this) widget = widget->parentWidget();
    if (!widget || widget == this) return nullptr;
    auto find = [&](auto& find, Element& e) -> Element* {
        if (e.node().widget(e) == widget) return &e;
        for (auto& child : e.children) {
            if (auto* found = child ? find(find, *child) : nullptr) return found;
        }
        return nullptr;
    };
    return views->root ? find(find, *views->root) : nullptr;
}

// ---------------------------------------------------------------------------------------------------- For the tree

void Host::wantTurn() {
    if (!std::exchange(turnPosted, true)) QCoreApplication::postEvent(this, new QEvent(turnEvent));
}

void Host::repaint(Element* surface, const QRectF& part) {
    auto* target = surface ? surface->node().widget(*surface) : this;
    if (target) target->update(part.toAlignedRect().translated(surface ? -target->pos() : QPoint()));
}

void Host::laidOut() {
    const QPointer hadKeyboard = window()->focusWidget();
    Widgets order, topmost;
    shownCards.clear();
    arrange(*views->root, {}, rect(), true, order, topmost);
    order.insert(order.end(), topmost.begin(), topmost.end());
    stack(order);
    noteCards(hadKeyboard);
}

void Host::turned() {
    if (!hand) return;                             // still being made
    hand->look();
    const bool isNew = hasNewCard;
    followCards();
    leaveMessage();
    for (const auto& [view, take] : std::exchange(takers, {})) {
        const bool isCovered = view && isNew && isInCard(*view) == false;      // in this very turn
        if (view && !isCovered) take();
    }
    comeHome();
    tellAssistiveTools(*this);
}

void Host::afterTurn(QWidget& view, const Action& take) {
    takers.emplace_back(&view, take);
    wantTurn();
}

void Host::removed(Element& element) {
    if (hand) hand->forget(element);
}

// ---------------------------------------------------------------------------------------------------- Events

bool Host::event(QEvent* event) {
    auto keep = std::pair(views, hand);
    if (event->type() == turnEvent) {
        turnPosted = false;
        keep.first->turn();
        return true;
    }
    if (event->type() == QEvent::WindowDeactivate) hand->cancel();
    const bool comesOrGoes = event->type() == QEvent::WindowActivate || event->type() == QEvent::WindowDeactivate;
    if (comesOrGoes) wantTurn();                   // assistive tools follow the window in front
    // Taken out of its window, it goes a turn later; what its views read may be gone before.
    if (event->type() == QEvent::ParentChange && !parentWidget()) keep.first->end();
    return pointerEvent(event, nullptr, {}) || QWidget::event(event);
}

bool Host::pointerEvent(QEvent* event, Element* surface, QPointF origin) {
    auto keep = std::pair(views, hand);
    auto at = [&](QPointF place) {
        place += origin;
        if (surface && !hand->isPressed() && !hand->hit(place, surface)) surface = nullptr;       // the shadow of a layer
        return place;
    };
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick: {
            auto& mouse = static_cast<QMouseEvent&>(*event);
            if (mouse.button() != Qt::LeftButton) return false;
            int clicks = currentEvent() ? currentEvent()->clicks : event->type() == QEvent::MouseButtonDblClick ? 2 : 1;
            QPointF place = at(mouse.position());
            hand->press(place, surface, clicks);
            return true;
        }
        case QEvent::MouseMove: {
            QPointF place = at(static_cast<QMouseEvent&>(*event).position());
            hand->move(place, surface);
            return true;
        }
        case QEvent::MouseButtonRelease: {
            auto& mouse = static_cast<QMouseEvent&>(*event);
            if (mouse.button() != Qt::LeftButton) return false;
            QPointF place = at(mouse.position());
            hand->release(place, surface);
            return true;
        }
        case QEvent::Leave: hand->leave(); return false;
        case QEvent::Wheel: {
            auto& wheel = static_cast<QWheelEvent&>(*event);
            auto* input = currentEvent();
            if (input && input->type == InputEvent::Pinch) return false;           // only texts are zoomed
            QPointF place = at(wheel.position());
            QPointF distance = QPointF(wheel.angleDelta()) / 120 * pointsOfNotch;
            if (input && input->type == InputEvent::Wheel) distance = input->wheel * (input->precise ? 1 : pointsOfNotch);
            wheel.setAccepted(hand->wheel(place, surface, distance));
            return true;
        }
        case QEvent::ToolTip: {
            auto& help = static_cast<QHelpEvent&>(*event);
            QPointF place = at(help.pos());
            const QString tip = hand->toolTip(place, surface);
            QToolTip::setFont(widgetFont(qorv::font(pt(13)), tip));
            QToolTip::showText(help.globalPos(), literalTip(tip), this);
            return true;
        }
        case QEvent::ContextMenu: {
            auto& menu = static_cast<QContextMenuEvent&>(*event);
            QPointF place = at(menu.pos());
            // The event comes through our own widget; the list that asks for it may lie in a layer above.
            auto* asking = menu.reason() == QContextMenuEvent::Keyboard ? elementOf(window()->focusWidget()) : nullptr;
            hand->contextMenu(place, asking ? asking->surface() : surface);
            return true;
        }
        case QEvent::DragEnter:
        case QEvent::DragMove: {
            auto& drop = static_cast<QDragMoveEvent&>(*event);
            QPointF place = at(drop.position());
            bool accepted = hand->dragOver(place, surface, drop.mimeData());
            // Entering is always accepted: nobody would tell us of the moves that follow.
            if (accepted || event->type() == QEvent::DragEnter) takeCopy(drop);
            else drop.ignore();
            return true;
        }
        case QEvent::DragLeave: hand->dragLeft(); return true;
        case QEvent::Drop: {
            auto& drop = static_cast<QDropEvent&>(*event);
            QPointF place = at(drop.position());
            if (hand->drop(place, surface, drop.mimeData())) takeCopy(drop);
            return true;
        }
        default: return false;
    }
}

// Over a real widget no view hears of the pointer any more: without this the last one met would stay lit.
bool Host::eventFilter(QObject* object, QEvent* event) {
    auto* widget = static_cast<QWidget*>(object);
    if (event->type() == QEvent::Enter) {
        hand->move(widget->mapTo(this, static_cast<QEnterEvent*>(event)->position().toPoint()), nullptr);
    } else if (event->type() == QEvent::FocusIn) {
        auto reason = static_cast<QFocusEvent*>(event)->reason();
        if (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason) reveal(*widget);
    }
    return false;
}

// Tab has led to a widget that its scroll view may not show.
void Host::reveal(const QWidget& widget) {
    auto* shown = elementOf(&widget);
    double around = len(20);                       // what belongs to it, such as the button whose keys it takes
    for (auto* e = shown ? shown->parent : nullptr; e; e = e->parent) {
        if (!e->node().clips()) continue;
        QRectF inner = shown->frameInWindow().adjusted(-around, -around, around, around), frame = e->frameInWindow();
        double x = std::max(0.0, frame.left() - inner.left()) - std::max(0.0, inner.right() - frame.right());
        double y = std::max(0.0, frame.top() - inner.top()) - std::max(0.0, inner.bottom() - frame.bottom());
        if (x != 0 || y != 0) e->node().scroll(*e, {x, y});
    }
}

void Host::keyPressEvent(QKeyEvent* event) {
    auto keep = std::pair(views, hand);
    const bool isPlain = !(event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    bool used = event->key() == Qt::Key_F6 && isPlain && focusNext(!(event->modifiers() & Qt::ShiftModifier), true);
    if (event->key() == Qt::Key_Escape) {
        if (hand->isDragging()) {
            hand->cancel();
            used = true;
        } else {
            auto* focused = window()->focusWidget();
            const bool startsAtCard = focused == this && !cards.empty() && *cards.back().element;
            used = hand->exit(startsAtCard ? *cards.back().element : elementOf(focused));
        }
    }
    event->setAccepted(used || (isPlain && turnPage(event->key())));
}

namespace {

Element* largestScrolling(Element& around) {
    if (!around.isShown()) return nullptr;
    if (around.node().scrolls()) return &around;
    const auto area = [](const Element* e) { return e ? e->size.width() * e->size.height() : 0; };
    Element* found = nullptr;
    for (auto& child : around.children) {
        auto* inside = child ? largestScrolling(*child) : nullptr;
        if (area(inside) > area(found)) found = inside;
    }
    return found;
}

}  // namespace

// What is only read has no list or text that would take these keys: the keymap, a page of the settings, licences.
bool Host::turnPage(int key) {
    if (cards.empty() && !isForNobody()) return false;
    auto* read = largestScrolling(cards.empty() || !*cards.back().element ? *views->root : **cards.back().element);
    if (!read) return false;
    const double page = std::max(0.0, read->size.height() - len(24)), end = 1e9;
    switch (key) {
        case Qt::Key_PageUp: return read->node().scroll(*read, {0, page});
        case Qt::Key_PageDown: return read->node().scroll(*read, {0, -page});
        case Qt::Key_Home: return read->node().scroll(*read, {0, end});
        case Qt::Key_End: return read->node().scroll(*read, {0, -end});
        default: return false;
    }
}

// ---------------------------------------------------------------------------------------------------- The keyboard

namespace {

// Itself or the first one inside: a text stands in what scrolls it.
QWidget* stopIn(QWidget* widget) {
    if (!widget || !widget->isVisible() || !widget->isEnabled()) return nullptr;
    if (widget->focusPolicy() & Qt::TabFocus) return widget;
    for (auto* child : widget->children()) {
        if (!child->isWidgetType()) continue;
        if (auto* stop = stopIn(static_cast<QWidget*>(child))) return stop;
    }
    return nullptr;
}

// A list, a text or a message: what F6 stops at.
bool isPlace(const QWidget* stop) {
    return !dynamic_cast<const KeysOfPainted*>(stop) || !stop->objectName().isEmpty() || isMessage(*stop);
}

constexpr int itsUsersPlace = 5;                   // where the user was before a popup that has closed

// How well a view suits to get the keyboard when nobody has it: best the window's main list, then the files, then another list or
// a text that can be read. A button or a field gets it only where there is nothing else.
int fitness(const QWidget& stop) {
    const bool isOurPlace = isPlace(&stop) && !isMessage(stop) && dynamic_cast<const KeyView*>(&stop);
    switch (homeOf(stop)) {
        case Home::First: return 4;
        case Home::Spare: return 3;
        case Home::None: return isOurPlace ? 2 : 0;
        case Home::Empty: return 1;
    }
    return 0;
}

}  // namespace

bool Host::focusNextPrevChild(bool next) { return focusNext(next, false); }

std::vector<QWidget*> Host::stops(const Element& around) const {
    std::vector<QWidget*> found;
    for (auto& widget : stacking) {
        auto* stop = stopIn(widget);
        if (stop && isInside(*elementOf(widget), around)) found.push_back(stop);
    }
    return found;
}

bool Host::focusNext(bool next, bool leaps) {
    auto* focused = window()->focusWidget();
    auto found = stops(cards.empty() || !*cards.back().element ? *views->root : **cards.back().element);
    if (leaps) {
        std::erase_if(found, [&](QWidget* stop) { return stop != focused && !isPlace(stop); });
        for (auto& widget : stacking) {            // a card has none of its own
            const bool isThere = widget && widget->isVisible() && isMessage(*widget);
            if (isThere && std::ranges::find(found, widget.data()) == found.end()) found.push_back(widget);
        }
    }
    if (found.empty()) return true;
    auto now =
        std::ranges::find_if(found, [&](QWidget* stop) { return stop == focused || (focused && stop->isAncestorOf(focused)); });
    size_t count = found.size(), index = size_t(now - found.begin());
    size_t other = now == found.end() ? (next ? 0 : count - 1) : (index + (next ? 1 : count - 1)) % count;
    if (isMessage(*found[other]) && found[other] != focused) beforeMessage = focused;
    found[other]->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

std::optional<bool> Host::isInCard(const QWidget& widget) const {
    auto* element = elementOf(&widget);
    const auto card = cards.empty() ? nullptr : *cards.back().element;
    return element && card && !isMessage(widget) ? std::optional(isInside(*element, *card)) : std::nullopt;
}

bool Host::isIn(const QWidget* widget, const Card& card) const {
    const auto* element = widget && *card.element ? elementOf(widget) : nullptr;
    return element && isInside(*element, **card.element);
}

// Notes which popups have opened and closed, and who gets the keyboard back from each. `focused` had it before the views in a new
// popup could take it.
void Host::noteCards(QPointer<QWidget> focused) {
    while (!cards.empty() && std::ranges::find(shownCards, cards.back().element) == shownCards.end()) {
        const Card& gone = goneCards.emplace_back(std::move(cards.back()));
        cards.pop_back();
        if (!focused || focused == this || !focused->isVisible() || isIn(focused, gone)) focused = gone.before;
    }
    for (auto& element : shownCards) {
        if (std::ranges::find(cards, element, &Card::element) != cards.end()) continue;
        cards.push_back({element, focused});
        hasNewCard = true;
    }
}

void Host::followCards() {
    for (const Card& gone : std::exchange(goneCards, {})) {
        const auto* now = window()->focusWidget();
        if ((!isForNobody() && !isIn(now, gone)) || !gone.before || !gone.before->isVisible()) continue;
        const bool typesOn = now && isKeptFromTyping(*now);
        typesOn ? inherit(*gone.before, itsUsersPlace) : giveFocus(gone.before);
    }
    if (std::exchange(hasNewCard, false) && !cards.empty() && !isIn(window()->focusWidget(), cards.back())) giveFocus(this);
}

bool Host::keepsKeyboard(const QWidget& view) const {
    const QWidget* owner = window()->focusWidget();
    for (auto card = cards.rbegin();; ++card) {
        if (owner && (owner == &view || view.isAncestorOf(owner))) return true;
        if (card == cards.rend() || (owner && owner != this && !isIn(owner, *card))) return false;
        owner = card->before;
    }
}

void Host::leaveMessage() {
    if (!beforeMessage || !isForNobody()) return;
    if (beforeMessage->isVisible()) giveFocus(beforeMessage);
    beforeMessage.clear();
}

bool Host::isForNobody() const {
    auto* focused = window()->focusWidget();
    return !focused || focused == this || !focused->isVisible();
}

// Finds a view for the keyboard when nobody has it: its region was hidden, its list has gone, or the window has just opened. When
// a better one appears before any key was pressed, it goes on to that one. But it stays with a list that only becomes empty, and
// while somebody types on for a text that has gone (losttext.h).
void Host::comeHome() {
    auto* now = window()->focusWidget();
    const bool isFree = isForNobody();
    if (!cards.empty() || (!isFree && (!hasUnasked(*now) || isTypedOn(*now)))) return;
    QWidget* home = nullptr;
    for (auto& widget : stacking) {
        auto* stop = stopIn(widget);
        if (stop && (!home || fitness(*stop) > fitness(*home))) home = stop;
    }
    if (!home || (!isFree && fitness(*home) <= std::max(fitness(*now), fitnessAtHome))) return;
    inherit(*home, fitness(*home));
}

// Keys that are still typed for a text that has gone must not go into the next view either.
void Host::inherit(QWidget& heir, int fitness) {
    fitnessAtHome = fitness;
    const auto* now = window()->focusWidget();
    const bool typesOn = now && isKeptFromTyping(*now);
    takeUnasked(heir);
    if (typesOn) keepTypingFrom(heir);
}

void Host::resizeEvent(QResizeEvent*) {
    auto keep = views;
    keep->resize(size());
    keep->turn();                                  // now: the window is painted next
}

// Else Qt gives the keyboard to the first field or list when the window comes to the front.
void Host::showEvent(QShowEvent*) {
    if (!window()->focusWidget()) setFocus(Qt::OtherFocusReason);
    comeHome();
}

void Host::hideEvent(QHideEvent*) { views->motions.finish(); }

void Host::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    views->paint(painter, event->region());
}

}  // namespace qorv::view
