#include "platform/windows/window.h"

#include "platform/files/prefs.h"
#include "platform/windows/desk.h"
#include "platform/windows/dispatch.h"

#include <QApplication>
#include <QCloseEvent>
#include <QImage>
#include <QMenuBar>
#include <QPainter>
#include <QScreen>
#include <QWindow>

#include <QtGui/private/qtx11extras_p.h>

#include <algorithm>

namespace qorv {

struct Window::Inside {
    Options options;
    QPointer<QWidget> content;
    QPointer<QWidget> menuBar;
};

namespace {

// A frame must leave something to grab on a screen that exists now.
bool isReachable(const QRect& frame) {
    return std::ranges::any_of(QGuiApplication::screens(), [&](QScreen* screen) {
        QRect seen = screen->availableGeometry() & frame;
        return seen.width() >= 80 && seen.height() >= 40;
    });
}

QRect centred(QSize size, const QRect& area) {
    QRect frame({}, size.boundedTo(area.size()));
    frame.moveCenter(area.center());
    return frame;
}

// 28 points right and down of the last one, moved back where it would leave the work area.
QRect besideLast(QSize size, const Window& last) {
    QRect area = last.screen()->availableGeometry();
    QRect frame(last.frameGeometry().topLeft() + QPoint(28, 28), size.boundedTo(area.size()));
    frame.moveLeft(std::max(area.left(), std::min(frame.left(), area.right() + 1 - frame.width())));
    frame.moveTop(std::max(area.top(), std::min(frame.top(), area.bottom() + 1 - frame.height())));
    return frame;
}

QByteArray activationToken;

// The desktop refuses the focus to a program that cannot show the launcher's permission. On X11 that is the moment of the click,
// at the end of the token.
void useActivationToken(const QByteArray& token) {
    if (token.isEmpty()) return;
    qputenv("XDG_ACTIVATION_TOKEN", token);
    qsizetype time = token.lastIndexOf("_TIME");
    if (time >= 0 && QX11Info::isPlatformX11()) QX11Info::setAppUserTime(token.mid(time + 5).toUInt());
}

QString frameKey(const QString& name) { return QStringLiteral("frame.") + name; }

}  // namespace

Window::Window(Options options) : inside(std::make_unique<Inside>(Inside{std::move(options), {}, {}})) {
    startInput();
    setObjectName(inside->options.name);
    setWindowTitle(inside->options.title);
    setMinimumSize(inside->options.leastSize.toSize());
    setFocusPolicy(Qt::NoFocus);
    restoreFrame();
    desk().add(this);
}

Window::~Window() {
    desk().remove(this);
    setContent(nullptr);
}

void Window::setContent(QWidget* content) {
    if (inside->content == content) return;
    if (QWidget* old = inside->content) {
        old->hide();
        old->setParent(nullptr);
        old->deleteLater();                        // its own code may be what replaces it
    }
    inside->content = content;
    if (!content) return;
    content->setParent(this);
    arrange();
    content->show();
}

QWidget* Window::content() const { return inside->content; }

void Window::setBackground(QColor color) {
    inside->options.background = color;
    update();
}

void Window::setMenuBar(QWidget* bar) {
    inside->menuBar = bar;
    arrange();
}

void Window::arrange() {
    int top = 0;
    if (QWidget* bar = inside->menuBar; bar && !bar->isHidden()) {
        top = bar->heightForWidth(width()) > 0 ? bar->heightForWidth(width()) : bar->sizeHint().height();
        bar->setGeometry(0, 0, width(), top);
    }
    if (inside->content) inside->content->setGeometry(0, top, width(), std::max(0, height() - top));
}

void Window::restoreFrame() {
    QSize size = inside->options.size.toSize();
    QRect area = QGuiApplication::primaryScreen()->availableGeometry();
    auto kept = inside->options.name.isEmpty() ? std::nullopt : preferences().list(frameKey(inside->options.name));
    QRect frame = centred(size, area);
    if (kept && kept->size() == 4) {
        frame = QRect(kept->at(0).toInt(), kept->at(1).toInt(), kept->at(2).toInt(), kept->at(3).toInt());
        if (!isReachable(frame)) frame = centred(frame.size(), area);
    } else if (Window* last = keyWindow(); last && !last->isMinimized() && !last->isFullScreen()) {
        frame = besideLast(size, *last);
    }
    resize(frame.size());
    move(frame.topLeft());
}

void Window::keepFrame() {
    bool ordinary = isVisible() && !(windowState() & (Qt::WindowMinimized | Qt::WindowMaximized | Qt::WindowFullScreen));
    if (!ordinary || inside->options.name.isEmpty()) return;
    preferences().set(frameKey(inside->options.name), QJsonArray{pos().x(), pos().y(), width(), height()});
}

bool Window::event(QEvent* event) {
    bool used = QWidget::event(event);
    switch (event->type()) {
        case QEvent::Resize:
        case QEvent::LayoutRequest: arrange(); [[fallthrough]];
        case QEvent::Move: keepFrame(); break;
        case QEvent::Show: desk().shown(this); break;
        case QEvent::Hide:
        case QEvent::WindowStateChange: desk().update(); break;
        default: break;
    }
    return used;
}

void Window::closeEvent(QCloseEvent* event) {
    auto may = mayClose;
    if (may && !may()) return event->ignore();
    event->accept();
    // The owner may destroy the window, so it hears when none of our code is running any more.
    QMetaObject::invokeMethod(this, [this] {
        if (auto tell = closed) tell();
    }, Qt::QueuedConnection);
}

void Window::paintEvent(QPaintEvent* event) {
    if (inside->options.background.isValid()) QPainter(this).fillRect(event->rect(), inside->options.background);
}

void Window::bringForward() {
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    useActivationToken(std::exchange(activationToken, {}));
    activateWindow();
    qunsetenv("XDG_ACTIVATION_TOKEN");
}

void Window::flash() {
    if (!appActive()) QApplication::alert(this);
}

void Window::setFullScreen(bool full) {
    setWindowState(full ? windowState() | Qt::WindowFullScreen : windowState() & ~Qt::WindowFullScreen);
}

void Window::toggleZoom() { setWindowState(windowState() ^ Qt::WindowMaximized); }

void Window::startMove() {
    if (windowHandle()) windowHandle()->startSystemMove();
}

Window* windowOf(const QWidget* view) {
    while (view) {
        if (auto* window = dynamic_cast<const Window*>(view)) return const_cast<Window*>(window);
        view = view->parentWidget();
    }
    return nullptr;
}

void setActivationToken(const QString& token) { activationToken = token.toUtf8(); }

double pixelRatio(const QWidget* view) { return view->devicePixelRatioF(); }

QImage snapshot(QWidget* view) {
    if (view->width() <= 1 && view->height() <= 1) return {};
    return view->grab().toImage();
}

}  // namespace qorv
