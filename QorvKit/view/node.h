// What a view says: a description that is never changed once others hold it. `View` is a counted pointer to one.
//
// Every leaf, container and modifier is a kind of Node. What lasts from build to build is in the element that shows it
// (element.h); a kind that has to remember something of its own gives the element a Memory.

#pragma once

#include "view/view.h"

#include <span>

namespace qorv::view {

class Element;
struct Canvas;

struct Memory {
    virtual ~Memory() = default;
};

// How text looks. On a node only what was said there; on an element everything, with what it inherits.
struct TextStyle {
    std::optional<Font> font = {};
    QColor color = {};
    std::optional<int> lines = {};
    std::optional<Qt::TextElideMode> elide = {};
    std::optional<Align> align = {};
    std::optional<bool> strike = {}, upperCase = {};
    QColor strikeColor = {};
    std::optional<double> letterSpacing = {};

    TextStyle over(const TextStyle& around) const;
    bool operator==(const TextStyle&) const = default;
};

// Something that hangs on a node besides its kind: a handler, a hook, a name.
struct Trait {
    explicit Trait(const std::type_info& type) : type(&type) {}
    virtual ~Trait() = default;
    // A new element, or a new description of it. `older` is what hung in this place before: same type, or none.
    virtual void updated(Element&, const Trait* /*older*/) const {}

    const std::type_info* type;
    std::unique_ptr<Trait> next;
};
template <class T>
struct TraitOf : Trait {
    TraitOf() : Trait(typeid(T)) {}
};

class Node {
   public:
    virtual ~Node() = default;

    virtual std::span<const View> children() const { return {}; }
    // Whether the element of `older` goes on with this description. Both have the same type and id.
    virtual bool continues(const Node& /*older*/) const { return true; }
    // A Memory for a new element; its children come with the first `update`.
    virtual std::unique_ptr<Memory> remember(Element&) const { return {}; }
    virtual void update(Element&, const Node* older) const;        // matches the children, unless they are made otherwise
    virtual void rebuild(Element&) const {}        // something it has read is different, see Tree::rebuildLater

    // Layout. What is not said here is answered and placed like the only child.
    virtual QSizeF size(Element&, Proposal) const;
    virtual void place(Element&, Proposal, QSizeF) const;

    virtual void paint(const Element&, const Canvas&) const;       // the children in their order
    virtual QRectF ink(const Element&, const QRectF& children) const { return children; }      // all that is painted
    virtual bool clips() const { return false; }                   // nothing shows outside the frame, nothing is hit there
    virtual bool isSolid(const Element&) const { return false; }   // it paints in its frame, so the pointer meets it there
    virtual std::optional<Shape> outline() const { return {}; }    // of what it fills or clips, for shadows; none: the child's

    virtual bool scrolls() const { return false; }                 // a part of its content is seen at a time
    virtual bool scroll(Element&, QPointF /*distance*/) const { return false; }    // false: cannot, somebody around it may
    virtual QWidget* widget(const Element&) const { return nullptr; }              // a real one that stands in its frame

    virtual bool wraps() const { return false; }                   // one child, without which it is nothing itself
    virtual bool joins(const Element&) const { return false; }     // its children belong to the stack around it
    virtual bool floats() const { return false; }                  // painted on a surface of its own
    virtual QString text(const Element&) const { return {}; }      // for tests and assistive tools

    template <class T>
    const T* trait() const {
        for (auto* t = traits.get(); t; t = t->next.get()) {
            if (t->type == &typeid(T)) return static_cast<const T*>(t);
        }
        return nullptr;
    }
    void add(std::unique_ptr<Trait>);

    Id id;
    double priority = 0, zOrder = 0;
    double spacer = -1;                            // the least length of a spacer
    bool hides = false, disables = false, letsClicksThrough = false;       // it and all inside
    bool isTopmost = false;                        // what floats or is real in it lies above the rest of the window
    bool keepsTab = false;                         // Tab does not lead out of it
    quint8 subject = 0;                            // which child speaks for it; others stand behind or above that one
    std::unique_ptr<TextStyle> style;
    std::unique_ptr<Trait> traits;

    static Node& changeable(View&);                // its node when nobody else holds it, else a new one around it

   private:
    friend struct View;
    int holders = 0;
};

// A node around one view.
class Wrapper : public Node {
   public:
    explicit Wrapper(View child) : child(std::move(child)) {}
    std::span<const View> children() const override { return {&child, 1}; }
    bool wraps() const override { return true; }

   private:
    View child;
};

class Container : public Node {
   public:
    explicit Container(Views views) : views(std::move(views)) {}
    std::span<const View> children() const override { return views; }

   private:
    Views views;
};

// Runs a copy of a handler: what it does may take away what holds the original.
template <class F, class... A>
decltype(auto) call(F handler, A&&... arguments) {
    return handler(std::forward<A>(arguments)...);
}

// Gives `view` a trait. Nothing stays nothing.
template <class T, class... A>
View with(View view, A&&... arguments) {
    if (!view) return view;
    if (view.what()->trait<T>()) view = View(new Wrapper(std::move(view)));        // one of a type for each node
    Node::changeable(view).add(std::make_unique<T>(std::forward<A>(arguments)...));
    return view;
}
// Puts a node of type N around `view`. Nothing stays nothing.
template <class N, class... A>
View wrap(View view, A&&... arguments) {
    if (!view) return view;
    double priority = view.what()->priority;       // holds for all that is around it
    auto* node = new N(std::move(view), std::forward<A>(arguments)...);
    node->priority = priority;
    return View(node);
}

double horizontally(Align);                        // 0 left, 0.5, 1 right
double vertically(Align);                          // 0 top, 0.5, 1 bottom
QPointF aligned(Align, QSizeF inner, QSizeF box);
double less(double side, double by);               // what is left of a side for the content; natural stays natural
QSizeF filled(Proposal);                           // the answer of what takes any size: all that is offered

}  // namespace qorv::view
