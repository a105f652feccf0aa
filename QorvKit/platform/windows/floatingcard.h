// A borderless card beside the pointer that takes neither focus nor clicks, as for the commit under it.

#pragma once

#include <QPointF>

#include <functional>
#include <memory>

class QWidget;

namespace qorv {

class Window;

class FloatingCard {
   public:
    FloatingCard();
    ~FloatingCard();
    FloatingCard(const FloatingCard&) = delete;
    FloatingCard& operator=(const FloatingCard&) = delete;

    // Below right of `pointer`, a place in `over`, and inside the work area. It has the size of `content`, which it owns from now
    // on. Any press, key or wheel hides it, and so does a program that leaves the front.
    void show(QWidget* content, Window& over, QPointF pointer);
    void hide();
    bool isShown() const;

    std::function<void()> hidden;                  // told each time, also when its owner hid it

   private:
    struct Inside;
    std::unique_ptr<Inside> inside;
};

}  // namespace qorv
