#include "platform/windows/menu.h"

#include "platform/drawing/fonts.h"
#include "platform/input/input.h"
#include "platform/tasks/mainthread.h"
#include "platform/text/shown.h"
#include "platform/text/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/style.h"
#include "platform/windows/window.h"

#include <QActionGroup>
#include <QApplication>
#include <QContextMenuEvent>
#include <QCursor>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QWindow>

namespace qorv {

namespace {

// Qt takes "&" for a mnemonic and a tab for the column of keys, and makes a menu as wide as its longest title: a branch may have
// thousands of letters.
QString literal(const QString& title) {
    constexpr qsizetype most = 160;
    QString text = withoutTurns(title);
    if (text.size() > most) text = firstCharacters(text, most / 2) + u'…' + lastCharacters(text, most / 2);
    for (QChar& c : text) {
        if (c == u'\t' || c == u'\n' || c == u'\r') c = u' ';
    }
    return text.replace(u'&', QStringLiteral("&&"));
}

using Condition = std::function<bool()>;

void fillMenu(QMenu& menu, const Menu& items, const Condition& isWanted) {
    QString titles;                                // branches and files among them
    bool separate = false;                         // never first, last or twice
    for (auto& item : items) {
        if (item.isSeparator()) {
            separate = !menu.isEmpty();
            continue;
        }
        if (std::exchange(separate, false)) menu.addSeparator();
        titles += item.title;
        QString title = literal(item.title);
        if (!item.keys.isEmpty()) title += u'\t' + literal(item.keys);
        auto* action = new QAction(title, &menu);
        menu.addAction(action);
        action->setEnabled(!item.enabled || item.enabled());
        action->setCheckable(item.checked);
        action->setChecked(item.checked);
        markDestructive(*action, item.destructive);
        if (!item.items.empty()) {
            auto* submenu = new QMenu(&menu);
            fillMenu(*submenu, item.items, isWanted);
            action->setMenu(submenu);
        } else if (item.run) {
            // After the menu has closed, and from a copy: it may take the menu's owner away.
            QObject::connect(action, &QAction::triggered, action, [run = item.run, isWanted] {
                onMain([run, isWanted] { if (isWanted()) run(); });
            });
        }
    }
    menu.setFont(widgetFont(font(pt(13)), titles));
}

void popUpAt(const Menu& items, QWidget* over, QPoint global, const Condition& isWanted) {
    auto* menu = new QMenu(over);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    fillMenu(*menu, items, isWanted);
    if (menu->isEmpty()) return delete menu;
    menu->popup(global);
}

}  // namespace

// Escape in a menu leads back to where the keyboard was, not into the bar. Qt does that with the next Escape, which also keeps
// the other menus from opening as soon as the pointer is above them.
static void leave(QMenuBar& bar) {
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, {});
    static_cast<QObject&>(bar).event(&escape);     // ours alone: nobody has pressed a key
}

// Underlined in its title, else behind it: 文件(F).
static QString withLetter(QString title, QChar letter) {
    title = literal(std::move(title));
    if (letter.isNull()) return title;
    const qsizetype at = title.indexOf(letter, 0, Qt::CaseInsensitive);
    return at < 0 ? title + QStringLiteral("(&") + letter + u')' : title.insert(at, u'&');
}

MenuItem MenuItem::separator() { return {.title = {}}; }

bool MenuItem::isSeparator() const { return title.isEmpty() && !run && items.empty(); }

void append(Menu& menu, const Menu& items) { menu.insert(menu.end(), items.begin(), items.end()); }

void popUp(Menu menu, QWidget* over, QPointF at, Condition isWanted) {
    // The view may be gone before its menu is, so that belongs to the window.
    popUpAt(menu, over->window(), over->mapToGlobal(at).toPoint(), [over = QPointer(over), isWanted = std::move(isWanted)] {
        return over && (!isWanted || isWanted());
    });
}

static PointerPlace askedPlace() {
    constexpr QPoint below(0, 4);
    const auto* asking = currentEvent();
    Window* window = asking && asking->type == InputEvent::KeyDown ? asking->window : nullptr;
    QWidget* focused = focusedView(window);
    if (!focused) return lastPointerPlace();
    const QRect shown = focused->inputMethodQuery(Qt::ImCursorRectangle).toRect();
    return {window, focused->mapTo(window, shown.bottomLeft() + below)};
}

void popUpWhereAsked(Menu menu) {
    const auto place = askedPlace();
    if (place.window) return popUp(std::move(menu), place.window, place.pos);
    if (auto* window = keyWindow()) popUp(std::move(menu), window, window->mapFromGlobal(QPointF(QCursor::pos())));
}

MenuPlace::MenuPlace() {
    const auto asked = askedPlace();
    window = asked.window;
    pos = asked.pos;
    if (window) pressedAt = window->pressedAt;
}

void MenuPlace::popUp(Menu menu) const {
    if (!window || window != keyWindow() || !appActive() || window->pressedAt > pressedAt) return;
    qorv::popUp(std::move(menu), window, pos);
}

// As Qt does it for the Menu key, which many keyboards lack.
static bool openMenuOfView(const Window& window) {
    QContextMenuEvent asks(QContextMenuEvent::Keyboard, {}, {});
    return focusedView(&window) && QCoreApplication::sendEvent(window.windowHandle(), &asks);
}

// Qt's own letters never work here: its question for shortcuts is answered by our filter.
bool openMenu(Window& window, const Chord& pressed) {
    if (pressed == Chord{functionKeyString(10), Mod::Shift}) return openMenuOfView(window);
    auto* bar = window.findChild<QMenuBar*>({}, Qt::FindDirectChildrenOnly);
    if (!bar || !bar->isVisible()) return false;
    for (QAction* menu : bar->actions()) {
        const QString letter = QKeySequence::mnemonic(menu->text()).toString().section(u'+', -1).toLower();
        const bool isMeant = pressed == Chord{functionKeyString(10), {}} ||
                             (pressed.mods == Mod::Option && pressed.key == letter);
        if (!isMeant) continue;
        bar->setActiveAction(menu);
        return true;
    }
    return false;
}

Menu windowItems() {
    Menu items;
    for (Window* window : windows()) {
        if (!window->isVisible()) continue;
        items.push_back({.title = window->windowTitle(),
                         .run = [window = QPointer(window)] { if (window) window->bringForward(); },
                         .checked = window == keyWindow()});
    }
    return items;
}

struct MainMenu::Inside {
    QPointer<Window> window;
    std::function<Menu()> build;
    QPointer<QMenuBar> bar;
};

MainMenu::MainMenu(Window& window, std::function<Menu()> build)
    : inside(std::make_shared<Inside>(Inside{&window, std::move(build), new QMenuBar(&window)})) {
    inside->bar->setNativeMenuBar(false);
    rebuild();
    inside->bar->show();
    window.setMenuBar(inside->bar);
}

MainMenu::~MainMenu() {
    delete inside->bar;
    if (inside->window) inside->window->setMenuBar(nullptr);
}

void MainMenu::rebuild() {
    inside->bar->clear();
    Menu menus = inside->build();
    for (size_t i = 0; i < menus.size(); i++) {
        auto* menu = new QMenu(withLetter(menus[i].title, menus[i].letter), inside->bar);
        inside->bar->addMenu(menu);
        QObject::connect(menu, &QMenu::aboutToShow, menu, [weak = std::weak_ptr(inside), menu, i] {
            auto bar = weak.lock();
            Menu now = bar ? bar->build() : Menu();
            menu->clear();
            if (i < now.size()) fillMenu(*menu, now[i].items, [weak] { return !weak.expired(); });
        });
        QObject::connect(menu, &QMenu::aboutToHide, inside->bar, [bar = inside->bar] {
            onMain([bar] { if (bar && bar->hasFocus() && !QApplication::activePopupWidget()) leave(*bar); });
        });
    }
}

}  // namespace qorv
