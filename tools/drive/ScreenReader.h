// Asks the application about all that it has ever been told of, as a screen reader does at moments of its own: also just before a
// view goes for good. The answers are read by nobody.

#pragma once

#include "platform/tasks/timers.h"

#include <QAccessible>
#include <QObject>

#include <set>

namespace qorv::drive {

class ScreenReader : public QObject {
   public:
    ScreenReader();                                // once the application object exists

   protected:
    bool eventFilter(QObject*, QEvent*) override;

   private:
    void askAll();
    void ask(QAccessibleInterface*, int depth);

    std::set<QAccessible::Id> known;
    bool isAsking = false;
    Timer timer;
};

}  // namespace qorv::drive
