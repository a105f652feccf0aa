// The pointer above a tree: clicks, hovering, drags, and who else is asked about the place under it.
//
// A point gives a path: the innermost view that paints something there or has a handler, and all around it. The first handler
// on the path wins. Points are in the window; `surface` is the floating layer that received the event, none for the ground.

#pragma once

#include "view/tree.h"

#include <QPointer>

class QMimeData;

namespace qorv::view {

// Handlers. A view that has one is met by the pointer in its whole frame.
struct PointerTrait : Trait {
    using Trait::Trait;
    virtual bool isThere() const { return true; }
};
template <class T>
struct PointerTraitOf : PointerTrait {
    PointerTraitOf() : PointerTrait(typeid(T)) {}
};

class Pointer {
   public:
    Pointer(Tree& tree, QWidget& widget) : tree(tree), widget(&widget) {}

    void press(QPointF, Element* surface, int count);
    void move(QPointF, Element* surface);
    void release(QPointF, Element* surface);
    void leave();
    void cancel();                                 // the press is taken away: what was begun ends without effect
    void look();                                   // something else may lie under the resting pointer
    bool isDragging() const { return drag; }
    bool isPressed() const { return isDown; }

    bool wheel(QPointF, Element* surface, QPointF distance);
    void contextMenu(QPointF, Element* surface);
    QString toolTip(QPointF, Element* surface) const;
    bool exit(Element* from);                      // Escape, from the view that has the keyboard outwards

    bool dragOver(QPointF, Element* surface, const QMimeData*);            // files, or rows of a list
    void dragLeft();
    bool drop(QPointF, Element* surface, const QMimeData*);

    Element* hit(QPointF, Element* surface) const;
    void forget(Element&);

   private:
    void hover(std::vector<Element*> now);
    void hold(Element* now);
    Element* heldAt(QPointF, Element* surface) const;
    void beginDrag(QPointF);
    void tellDrag(Drag::State, QPointF);
    void scrollAlong();
    void showCursor(Element* under);

    Tree& tree;
    QPointer<QWidget> widget;                      // a handler may end it

    QPointF place;                                 // where it rests
    Element* surface = nullptr;
    bool inside = false;
    std::vector<Element*> hovered;                 // those that were told

    Element* pressed = nullptr;
    Element* held = nullptr;                       // the one that was told of it
    bool isDown = false, refused = false;
    QPointF pressedAt;
    int count = 0;
    Element* drag = nullptr;
    Element* scrolled = nullptr;                   // by a drag that comes near its edges
    Timer scrolling;
    Element* target = nullptr;                     // of what is held over it
    Element* dropped = nullptr;                    // of what was let go this turn
};

bool isClickable(const Element&);                  // itself, not around or inside it
bool isDisabled(const Element&);                   // it or something around it
QString toolTipOf(const Element&);

}  // namespace qorv::view
