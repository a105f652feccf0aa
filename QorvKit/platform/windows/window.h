// The program's windows, and whether the program is in front.

#pragma once

#include "platform/input/keys.h"
#include "platform/tasks/observe.h"

#include <QColor>
#include <QPointF>
#include <QPointer>
#include <QSizeF>
#include <QWidget>

#include <functional>
#include <memory>
#include <vector>

namespace qorv {

// Hosts one content widget, usually the host of a view tree, whose size it sets and never takes from it.
// Closing never destroys it: its owner does, after `closed`.
class Window : public QWidget {
   public:
    struct Options {
        QString name = {};                         // its frame is kept in the preferences under this name; empty: not kept
        QString title = {};
        QSizeF size = {1360, 840}, leastSize = {480, 320};
        QColor background = {};
    };
    explicit Window(Options);
    ~Window() override;

    void setContent(QWidget*);                     // becomes its owner; the old one goes one turn later
    QWidget* content() const;
    void setBackground(QColor);

    // Told on real changes only; timers and polls pause on them.
    Observed<bool> visible = false;                // shown and not minimised; merely covered counts as visible
    Observed<bool> active = false;                 // visible, and the program is the one in front
    Observed<bool> fullScreen = false;
    Observed<bool> key = false;                    // it is `keyWindow()`
    Signal<QWidget*> focusChanged;                 // its view with the keyboard, or none
    Signal<> pressed;                              // a key or a button, before anybody hears of it

    // When its user last did something in it, in `seconds()`. A held key and a double click are one
    // press, and what an input method composes is one too.
    double pressedAt = 0, pressedBefore = 0;
    void pressIsForLater() { pressedAt = pressedBefore; }      // the last one is kept for a view that is still to come

    std::function<bool()> mayClose;                // false refuses or delays; to delay, call `close` again later
    std::function<void()> closed;
    KeyCommands commands;                          // asked at every key that the focused view does not claim

    void bringForward();                           // restores, raises and activates
    void flash();                                  // asks for attention, only while the program is not in front
    void setFullScreen(bool);
    void toggleZoom();                             // on an exact double click on the header
    void startMove();                              // on a press on an empty part of the header

   protected:
    bool event(QEvent*) override;
    void closeEvent(QCloseEvent*) override;
    void paintEvent(QPaintEvent*) override;

   private:
    friend class MainMenu;
    void setMenuBar(QWidget*);
    void arrange();
    void restoreFrame();
    void keepFrame();
    struct Inside;
    std::unique_ptr<Inside> inside;
};

std::vector<Window*> windows();                    // in the order they were made
Window* windowOf(const QWidget* view);             // climbs from a dialog or popup to the window it belongs to
// The one with the keyboard, else the last that had it and still exists: menus and file panels take the activity away.
Window* keyWindow();

bool appActive();
bool appHidden();                                  // every window is minimised
Signal<>& appActivityChanged();                    // `appActive` or `appHidden` has

// The launcher's permission to take the focus, handed over by a second start; used by the next `bringForward`.
void setActivationToken(const QString&);

double pixelRatio(const QWidget* view);            // Qt tells no change: compare at each paint and drop cached pictures

}  // namespace qorv
