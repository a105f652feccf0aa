/*
 * Shows a widget in a small tooltip window near the pointer until the user does something else.
 * `show` builds a new card around the content, places it, and starts listening for input and for
 * the program leaving the front; both lead to `hide`, which ends the listening and then tells the
 * owner. The card is a child of the window it floats over, so it may be destroyed with that
 * window, which is why it is held by a QPointer.
 */
#include "platform/windows/floatingcard.h"

#include "platform/input/input.h"
#include "platform/windows/window.h"

#include <QBitmap>
#include <QGuiApplication>
#include <QPointer>
#include <QScreen>

#include <QtGui/private/qtx11extras_p.h>

#include <algorithm>
#include <optional>

namespace qorv {

namespace {

QPointF placeBeside(QPointF pointer, QSizeF size, QRectF area) {
    double x = pointer.x() + 4, y = pointer.y() + 22;
    // Goes above the pointer when there is no room below. In an area of 1000 by 800, a card of 200
    // by 100 for a pointer at (900, 750) would end at 872, past 796, so y becomes 636; x is held
    // at 796.
    if (y + size.height() > area.bottom() - 4) y = pointer.y() - 14 - size.height();
    // The outer `max` wins: a card larger than the area keeps its left and top edges inside.
    return {std::max(area.left() + 4, std::min(x, area.right() - size.width() - 4)),
            std::max(area.top() + 4, std::min(y, area.bottom() - size.height() - 4))};
}

// Whether the desktop lets a window be seen through. What it does not draw is black otherwise.
bool isComposited() { return !QX11Info::isPlatformX11() || QX11Info::isCompositingManagerRunning(); }

QBitmap shapeOf(QWidget& content) {
    QPixmap drawn(content.size());
    drawn.fill(Qt::transparent);
    // Only the children are drawn, without the window's background, so the places they leave
    // transparent fall out of the mask.
    content.render(&drawn, {}, {}, QWidget::DrawChildren);
    return drawn.mask();
}

}  // namespace

struct FloatingCard::Inside {
    QPointer<QWidget> card;
    std::optional<EventMonitor> monitor;
    Listening activity;
};

FloatingCard::FloatingCard() : inside(std::make_unique<Inside>()) {}

FloatingCard::~FloatingCard() { delete inside->card; }

void FloatingCard::show(QWidget* content, Window& over, QPointF pointer) {
    // An earlier card goes with its content, and `hidden` is not called for it.
    delete inside->card;
    // A tooltip over its window: Wayland places only what belongs to another window.
    auto* card =
        new QWidget(&over, Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus | Qt::WindowTransparentForInput);
    inside->card = card;
    card->setAttribute(Qt::WA_ShowWithoutActivating);
    card->setAttribute(Qt::WA_TranslucentBackground);
    content->setParent(card);
    content->move(0, 0);
    // A change of parent hides a widget, so it has to be shown again.
    content->show();
    card->resize(content->size());
    if (!isComposited()) card->setMask(shapeOf(*content));
    QPointF global = over.mapToGlobal(pointer);
    QScreen* screen = QGuiApplication::screenAt(global.toPoint());
    card->move(placeBeside(global, card->size(), (screen ? screen : over.screen())->availableGeometry()).toPoint());
    card->show();

    inside->monitor.emplace(InputEvent::MouseDown | InputEvent::KeyDown | InputEvent::Wheel, [this](const InputEvent&) {
        hide();
        // The press, key or wheel still reaches whatever it was meant for.
        return false;
    });
    inside->activity = appActivityChanged().listen([this] {
        if (!appActive()) hide();
    });
}

void FloatingCard::hide() {
    if (!isShown()) return;
    inside->card->hide();
    // Deleted later, as this may run while an event is still being handled.
    inside->card->deleteLater();
    inside->card = nullptr;
    inside->monitor.reset();
    inside->activity = {};
    // Called last and from a copy, because the owner may replace `hidden` or destroy this object
    // in it.
    if (auto tell = hidden) tell();
}

bool FloatingCard::isShown() const { return inside->card; }

}  // namespace qorv
