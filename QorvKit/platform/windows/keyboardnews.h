// Tells a view when it gets its window's keyboard and when another one has it. Of Qt's events alone it would miss what happens
// while the window is inactive. A menu or another window in front takes nothing away; who is hidden has no keyboard. A view
// that gets it back from a popup still counts as having it, if `lends` says so.

#pragma once

#include "platform/tasks/observe.h"

#include <QObject>

#include <functional>

class QWidget;

namespace qorv {

class KeyboardNews : public QObject {
   public:
    KeyboardNews(QWidget& view, std::function<void(bool has)> tell, std::function<bool()> lends = {});

   protected:
    bool eventFilter(QObject*, QEvent*) override;

   private:
    void follow();
    void look();
    void now(bool has);

    QWidget& view;
    std::function<void(bool)> tell;
    std::function<bool()> lends;
    Listening moves;
    bool has = false;
};

}  // namespace qorv
