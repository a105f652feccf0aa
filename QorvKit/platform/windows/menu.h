// Menus are plain data, built at the click that opens them, so that tests can read them without a window.

#pragma once

#include "platform/input/keys.h"

#include <QPointF>
#include <QPointer>
#include <QString>

#include <functional>
#include <memory>
#include <vector>

class QWidget;

namespace qorv {

class Window;

struct MenuItem {
    QString title;                                 // shown literally, whatever it holds
    std::function<void()> run = {};                // called after the menu has closed
    std::function<bool()> enabled = {};            // none: always
    bool checked = false, destructive = false;
    QString keys = {};                             // only shown; see shownKeys
    std::vector<MenuItem> items = {};              // not empty: a submenu
    QChar letter = {};                             // with Alt opens it from the menu bar

    static MenuItem separator();
    bool isSeparator() const;
};
using Menu = std::vector<MenuItem>;
void append(Menu&, const Menu& items);

// Returns at once. An empty menu does not open; leading, trailing and double separators vanish.
//
// What is chosen runs only while `over` lives and `isWanted` says so, if it is given: the menu's maker may have gone since.
// So items capture what they need as it is, `this` of a widget or of a component included.
void popUp(Menu, QWidget* over, QPointF at, std::function<bool()> isWanted = {});         // `at` in `over`
void popUpWhereAsked(Menu);                        // at the pointer, or below the view whose key has asked for it

// For a menu that has to wait for its contents: remembers place and window of the pointer's last event. `popUp` does nothing
// when the window has lost the keyboard meanwhile, or when its user has pressed a key or clicked: the menu would take what
// is typed.
class MenuPlace {
   public:
    MenuPlace();
    void popUp(Menu) const;

   private:
    QPointer<Window> window;
    QPointF pos;
    double pressedAt = 0;                          // when the user last did something there
};

bool openMenu(Window&, const Chord&);              // Alt with a menu's letter, F10 for the first one

Menu windowItems();                                // for the Window menu: the open windows, the key one checked

// The menu bar of a window. `build` gives its menus; it is asked again whenever one opens, so titles, states and keys are
// always those of the moment. Keys work without an entry here.
class MainMenu {
   public:
    MainMenu(Window&, std::function<Menu()> build);
    ~MainMenu();
    MainMenu(const MainMenu&) = delete;
    MainMenu& operator=(const MainMenu&) = delete;
    void rebuild();                                // when the menus themselves have changed: their number or titles

   private:
    struct Inside;
    std::shared_ptr<Inside> inside;
};

}  // namespace qorv
