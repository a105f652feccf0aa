// The seam between painted views and real widgets: what stands in a frame as a widget of its own.

#pragma once

#include "view/host.h"

namespace qorv::view {

// A floating layer: a widget that paints a part of the tree above everything before it.
class Surface : public QWidget {
   public:
    Surface(Host&, Element&);

   protected:
    bool event(QEvent*) override;
    void paintEvent(QPaintEvent*) override;

   private:
    Host& host;
    std::shared_ptr<Element*> element;             // goes before the widget does, which Qt's timers still reach
};

// Takes a widget out of sight without what Qt would do by itself: hand the keyboard to the next field in line, and tell the
// component that is going about it.
void putOut(QWidget&, QWidget& host);

}  // namespace qorv::view
