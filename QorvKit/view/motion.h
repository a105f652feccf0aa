// Numbers of views on their way: springs and easing, what slides to another place, what fades in and out.
//
// A turn that was asked for inside `animate` is an animated one: the numbers that change in it start where they are on the
// screen. The layout asks for them at every step, so neighbours follow.

#pragma once

#include "platform/tasks/timers.h"
#include "view/view.h"

namespace qorv::view {

class Element;
class Tree;

enum class Number { Width, Height, X, Y, Opacity, Degrees, Offset, ShiftX, ShiftY, Presence };

// A change made by `animate`, shared by all that it moves. Its `done` is called one turn after the last of them has let go.
struct Animation {
    Motion motion;
    Action done;
    ~Animation();
};

class Motions {
   public:
    explicit Motions(Tree& tree) : tree(tree) {}

    void join();                                   // a write inside `animate` asks for a turn
    void beginRound();
    void endTurn();
    bool isAnimated() const { return bool(now); }

    double shown(const Element&, Number, double target) const;
    // The number changes. Outside of an animated turn it is there at once.
    void change(Element&, Number, double before, double after);
    void slide(Element&, QPointF from);            // it has been placed elsewhere
    void enter(Element&, Transition);
    void leave(Element&);                          // it goes now; if it has a transition its picture stays for a while
    void finish();                                 // nobody looks any more: all is where it belongs
    void forget(const Element&);

   private:
    struct Moving {
        Element* element;                          // none: a picture of one that is gone
        Number number;
        std::shared_ptr<Animation> animation;
        double target, distance, speed, began;     // to the target, and in units a second, when it began
        std::function<void(double)> show;

        double at(double time) const;
        bool isOver(double time) const;
    };
    void start(Element*, Number, double from, double to, std::function<void(double)> show);
    void lower(Element&, double from);             // and let it come up
    void step();

    Tree& tree;
    std::shared_ptr<Animation> next, now;
    std::vector<Moving> moving;
    Timer ticker;
};

}  // namespace qorv::view
