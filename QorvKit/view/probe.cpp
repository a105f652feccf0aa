/*
 * Sends Qt events straight to a host and finds elements in its tree by the words they show. Mouse
 * actions run through `mouse`, which remembers the pressed widget in `grabbing` until the release
 * and sets the fake current event while handlers run. Actions end in settle(), so a find() or
 * texts() that follows walks the rebuilt tree. A Found keeps a bare pointer into that tree, so
 * find it again once an action may have removed its element.
 */
#include "view/probe.h"

#include "platform/testing/fakes.h"
#include "view/access.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWheelEvent>

namespace qorv::view {

namespace {

// A label hides the text: a view that has both is found by its label alone.
QString wordOf(const Element& e) {
    QString label = labelOf(e);
    return label.isEmpty() ? e.node().text(e) : label;
}

}  // namespace

Probe::Probe(const View& view, QSizeF size) : widget(std::make_unique<Host>(view)) { resize(size); }
Probe::~Probe() = default;

void Probe::settle() { widget->settle(); }

void Probe::resize(QSizeF size) {
    widget->resize(size.toSize());
    widget->tree().resize(widget->size());         // nobody tells a hidden widget
    settle();
}

// ---------------------------------------------------------------------------------------------------- Finding

QStringList Probe::texts() const {
    QStringList words;
    eachVisible(*widget->tree().root, [&](const Element& e) {
        if (QString word = wordOf(e); !word.isEmpty()) words.append(word);
        return true;
    });
    return words;
}

bool Probe::has(const QString& text) const { return texts().contains(text); }

Probe::Found Probe::find(const QString& text, int index) {
    Element* found = nullptr;
    eachVisible(*widget->tree().root, [&](Element& e) {
        // The order of the tests matters: `index` counts down at matches alone, and a later match
        // can't replace the first. With index 1 and two equal texts, the first lowers it to 0 and
        // the second is taken.
        if (!found && wordOf(e) == text && index-- == 0) found = &e;
        return !found;
    });
    if (!found) qWarning("\"%s\" is not to be seen among: %s", qPrintable(text), qPrintable(texts().join(" | ")));
    return Found(*this, found);
}

QString Probe::Found::text() const { return element ? textInside(*element) : QString(); }
QRectF Probe::Found::frame() const { return element ? element->frameInWindow() : QRectF(); }
// Goes through the middle of the frame like a real click, so a view lying on top there gets it
// instead.
void Probe::Found::click(Qt::KeyboardModifiers modifiers, int count) const {
    if (element) probe.click(frame().center(), modifiers, count);
}
void Probe::Found::hover() const {
    if (element) probe.hover(frame().center());
}
void Probe::Found::drag(QPointF distance) const {
    if (element) probe.drag(frame().center(), frame().center() + distance);
}

// ---------------------------------------------------------------------------------------------------- Acting

void Probe::mouse(QEvent::Type type, QPointF at, Qt::MouseButton button, Qt::MouseButtons buttons,
                  Qt::KeyboardModifiers modifiers, int count) {
    // Real child widgets get the event themselves. If the one that took the press has been
    // destroyed since, the QPointer is null and the place decides again.
    QWidget* target = grabbing ? grabbing.data() : widget->childAt(at.toPoint());
    if (!target) target = widget.get();
    // Lives to the end of the method, so handlers and the rebuilding in settle() both see this
    // event; then the former one is back.
    QScopedValueRollback<std::optional<InputEvent>> event(
        fakes().currentEvent, InputEvent{.type = type == QEvent::MouseButtonPress ? InputEvent::MouseDown : InputEvent::MouseUp,
                                         .pos = at, .button = button, .mods = modsOf(modifiers), .clicks = count});
    QMouseEvent sent(type, target->mapFrom(widget.get(), at), widget->mapToGlobal(at), button, buttons, modifiers);
    QCoreApplication::sendEvent(target, &sent);
    grabbing = type == QEvent::MouseButtonPress ? target : type == QEvent::MouseButtonRelease ? nullptr : grabbing.data();
    settle();
}

void Probe::click(QPointF at, Qt::KeyboardModifiers modifiers, int count, Qt::MouseButton button) {
    for (int i = 1; i <= count; i++) {
        // The click number rises as it does for a person: a double click sends a pair with 1, then
        // a pair with 2.
        mouse(QEvent::MouseButtonPress, at, button, button, modifiers, i);
        mouse(QEvent::MouseButtonRelease, at, button, Qt::NoButton, modifiers, i);
    }
}

void Probe::hover(QPointF at) { mouse(QEvent::MouseMove, at, Qt::NoButton, Qt::NoButton, {}, 0); }
void Probe::press(QPointF at) { mouse(QEvent::MouseButtonPress, at, Qt::LeftButton, Qt::LeftButton, {}, 1); }
void Probe::move(QPointF at) { mouse(QEvent::MouseMove, at, Qt::NoButton, Qt::LeftButton, {}, 1); }
void Probe::release(QPointF at) { mouse(QEvent::MouseButtonRelease, at, Qt::LeftButton, Qt::NoButton, {}, 1); }

void Probe::drag(QPointF from, QPointF to) {
    press(from);
    // A stop halfway gives the drag one step before it arrives: from 0 to 40 it moves to 20, then
    // 40, and is let go there.
    move((from + to) / 2);
    move(to);
    release(to);
}

void Probe::leave() {
    QEvent event(QEvent::Leave);
    QCoreApplication::sendEvent(widget.get(), &event);
    settle();
}

void Probe::wheel(QPointF at, double notches) {
    QWidget* target = widget->childAt(at.toPoint());
    if (!target) target = widget.get();
    // Qt counts 120 for one notch of a wheel, so 1.5 notches give 180. The pixel distance stays
    // empty, as with a plain mouse.
    QWheelEvent event(target->mapFrom(widget.get(), at), widget->mapToGlobal(at), {}, {0, int(notches * 120)}, Qt::NoButton, {},
                      Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(target, &event);
    settle();
}

void Probe::press(Qt::Key key, Qt::KeyboardModifiers modifiers, const QString& text) {
    // Chosen once for both events: the release goes to the same widget even when the press moves
    // the focus.
    QWidget* target = widget->focusWidget() ? widget->focusWidget() : widget.get();
    for (auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent event(type, key, modifiers, text);
        QCoreApplication::sendEvent(target, &event);
    }
    settle();
}

QString Probe::toolTip(QPointF at) const {
    return widget->pointer().toolTip(at, widget->elementOf(widget->childAt(at.toPoint())));
}

// ---------------------------------------------------------------------------------------------------- Looking

QImage Probe::picture(double ratio) {
    settle();
    // Has size times ratio pixels but is painted in points: 60 x 20 at ratio 2 gives 120 x 40
    // pixels. It must be filled first, since a new QImage holds undefined pixels.
    QImage image((QSizeF(widget->size()) * ratio).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(ratio);
    image.fill(Qt::transparent);
    widget->render(&image);
    return image;
}

}  // namespace qorv::view
