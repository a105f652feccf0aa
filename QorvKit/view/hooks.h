// Hooks: what views ask to be told about once the layout stands. They run in this order, each for real changes only.

#pragma once

#include "view/element.h"

namespace qorv::view {

class Hooks {
   public:
    enum Kind { Appear, Frame, Marks, Change };

    // Looks after every layout whether there is something to tell. Lives as long as its element.
    struct Watcher {
        Watcher(Kind kind, Element& element) : kind(kind), element(element) {}
        virtual ~Watcher() = default;
        virtual void look(Hooks&) = 0;             // calls `later` for what has to be told
        virtual void leave() {}                    // the element is being removed

        Kind kind;
        Element& element;
    };
    void watch(std::unique_ptr<Watcher>);
    void later(Kind, Element&, Action);            // a single call at the end of this round

    void run(bool laidOut);
    void leave(Element& removed);                  // with all inside it
    void forget(Element&);
    const std::vector<std::unique_ptr<Watcher>>& all() const { return watchers; }

   private:
    struct Call {
        Kind kind;
        Element* element;
        Action run;
    };
    std::vector<std::unique_ptr<Watcher>> watchers;
    std::vector<Call> calls;
};

bool isInside(const Element& inner, const Element& outer);
// The window, or the ancestor with .space(name).
QPointF originOfSpace(const Element&, const Id& name);

}  // namespace qorv::view
