// All windows together: which has the keyboard, and whether the program is in front. For `window` only.

#pragma once

#include "platform/input/input.h"
#include "platform/tasks/observe.h"

#include <QObject>
#include <QPointer>

#include <unordered_map>
#include <vector>

class QWidget;

namespace qorv {

class Window;

class Desk : public QObject {
   public:
    Desk();
    void add(Window*);
    void remove(Window*);
    void shown(Window*);
    void update();                                 // works everything out again and tells what has changed
    void checkFocus();

    bool isActive() const;
    bool isHidden() const;
    Window* keyWindow() const;

    std::vector<Window*> windows;                  // in the order they were made
    Signal<> activityChanged;
    double movedByUser = 0;                        // see `keyboardMovedByUser`
    EventMonitor clicks;

   protected:
    bool eventFilter(QObject*, QEvent*) override;

   private:
    void focusMoved();

    std::vector<Window*> byUse;                    // the last that had the keyboard first
    std::unordered_map<Window*, QPointer<QWidget>> focused;              // as it was last told
    bool everActive = false;                       // without a window manager nobody ever tells us that we are
    bool toldActive = false, toldHidden = false;
};
Desk& desk();

}  // namespace qorv
