#include "platform/windows/window.h"

#include "platform/files/prefs.h"
#include "platform/processes/ownvariables.h"
#include "platform/windows/desk.h"
#include "platform/windows/dispatch.h"
#include "platform/windows/workspace.h"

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

// What the desktop draws around a window comes on top of its size, and is not known before the window is shown.
constexpr QSize decoration(8, 40);

QSize fitting(QSize size, const QRect& area) { return size.boundedTo(area.size() - decoration); }

QRect centred(QSize size, const QRect& area) {
    QRect frame({}, fitting(size, area) + decoration);
    frame.moveCenter(area.center());
    return {frame.topLeft(), frame.size() - decoration};
}

// People who enlarge everything may have a screen that is smaller than what the window asks for: its lower end would lie outside.
QSize leastFitting(QSize size) {
    for (const QScreen* screen : QGuiApplication::screens()) size = fitting(size, screen->availableGeometry());
    return size;
}

constexpr int grip = 80;                            // as much of a title bar as people need to grab it

bool canBeGrabbed(const QRect& frame) {
    const QRect title(frame.topLeft(), QSize(frame.width(), decoration.height()));
    return std::ranges::any_of(QGuiApplication::screens(), [&](const QScreen* screen) {
        const QRect seen = screen->availableGeometry() & title;
        return seen.width() >= grip && !seen.isEmpty();
    });
}

// No larger than the screen that shows most of it, with its title bar where it can be grabbed; centred where no screen does. One
// that comes from a larger screen moves inside: nobody has put its end outside.
QRect reachable(const QRect& frame) {
    const auto shown = [&](const QScreen* screen) {
        const QSize seen = (screen->availableGeometry() & frame).size();
        return seen.isEmpty() ? 0 : seen.width() * seen.height();
    };
    const auto screens = QGuiApplication::screens();
    const QScreen* best = *std::ranges::max_element(screens, {}, shown);
    if (shown(best) == 0) return centred(frame.size(), QGuiApplication::primaryScreen()->availableGeometry());
    const QRect area = best->availableGeometry();
    const QSize size = fitting(frame.size(), area);
    const bool isTooLarge = size != frame.size();
    const int aside = isTooLarge ? 0 : size.width() - grip, below = isTooLarge ? 0 : size.height();
    const int right = area.right() + 1 - size.width(), bottom = area.bottom() + 1 - decoration.height() - size.height();
    const int left = std::clamp(frame.left(), area.left() - aside, std::max(area.left(), right) + aside);
    const int top = std::clamp(frame.top(), area.top(), std::max(area.top(), bottom + below));
    return {QPoint(left, top), size};
}

// Some desktops let a window be dragged beyond the upper edge by a bar further down in it.
void comeBack(Window& window) {
    const QRect frame(window.pos(), window.size());
    if (window.windowState() != Qt::WindowNoState || canBeGrabbed(frame)) return;
    const QRect seen = reachable(frame);
    window.resize(seen.size());
    window.move(seen.topLeft());
}

// 28 points right and down of the last one and of all that stand there already, moved back where it would leave the work area.
QRect besideLast(QSize size, const Window& last) {
    const QRect area = last.screen()->availableGeometry();
    const auto isTaken = [](QPoint place) {
        return std::ranges::any_of(windows(),
                                   [&](const Window* window) { return window->isVisible() && window->pos() == place; });
    };
    QRect frame(last.pos(), fitting(size, area));
    do {
        frame.translate(28, 28);
    } while (isTaken(frame.topLeft()));
    frame.moveLeft(std::max(area.left(), std::min(frame.left(), area.right() + 1 - frame.width() - decoration.width())));
    frame.moveTop(std::max(area.top(), std::min(frame.top(), area.bottom() + 1 - frame.height() - decoration.height())));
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
    setMinimumSize(leastFitting(inside->options.leastSize.toSize()));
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
    if (kept && kept->size() >= 4) {
        frame = reachable({kept->at(0).toInt(), kept->at(1).toInt(), kept->at(2).toInt(), kept->at(3).toInt()});
    } else if (Window* last = keyWindow(); last && !last->isMinimized() && !last->isFullScreen()) {
        frame = besideLast(size, *last);
    }
    resize(frame.size());
    move(frame.topLeft());
    if (kept && kept->at(4).toBool()) setWindowState(Qt::WindowMaximized);
}

void Window::keepFrame() {
    if (!isVisible() || windowState() & (Qt::WindowMinimized | Qt::WindowFullScreen) || inside->options.name.isEmpty()) return;
    const QRect inner = isMaximized() ? normalGeometry() : geometry();   // what a maximised one goes back to
    const QPoint corner = inner.topLeft() - (geometry().topLeft() - pos());
    preferences().set(frameKey(inside->options.name),
                      QJsonArray{corner.x(), corner.y(), inner.width(), inner.height(), isMaximized()});
}

bool Window::event(QEvent* event) {
    bool used = QWidget::event(event);
    switch (event->type()) {
        case QEvent::Resize:
        case QEvent::LayoutRequest: arrange(); [[fallthrough]];
        case QEvent::Move: keepFrame(); break;
        case QEvent::Show: desk().shown(this); break;
        case QEvent::WindowStateChange: keepFrame(); [[fallthrough]];
        case QEvent::Hide: desk().update(); break;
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
    const bool isThere = isVisible();              // a new one comes up where the user is
    setWindowState(windowState() & ~Qt::WindowMinimized);
    if (isThere) comeBack(*this);
    show();
    raise();
    std::lock_guard lock(ownVariables());          // Qt takes the token away, too
    useActivationToken(std::exchange(activationToken, {}));
    activateWindow();
    qunsetenv("XDG_ACTIVATION_TOKEN");
    if (isThere) goToWorkspaceOf(*this);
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

}  // namespace qorv
