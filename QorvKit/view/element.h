// What stands on the screen for a view: kept from build to build, with its place, its size and its memory.

#pragma once

#include "view/node.h"

#include <array>

namespace qorv::view {

class Tree;

// Where painting has got to.
struct Canvas {
    QPainter& painter;
    QPointF origin;                                // of the element being painted, in the painter's coordinates
    QRectF dirty;                                  // nothing outside has to be painted
    const QRegion* parts = nullptr;                // nor what lies between these, if given
};

// Paints `area` into a picture first: for what has to fade or be cut as one. `mask` works on the finished picture.
void paintLayer(const Canvas&, const QRectF& area, double opacity, const std::function<void(const Canvas&)>& paint,
                const std::function<void(const Canvas&)>& mask = {});
void paintInFrame(const Element&, const Canvas&);  // its children, cut off at its frame

class Element {
   public:
    Element(Tree&, Element* parent, const View&);
    ~Element();
    Element(const Element&) = delete;
    Element& operator=(const Element&) = delete;

    Tree& tree;
    Element* const parent;
    std::vector<std::unique_ptr<Element>> children;        // null where the view is `nothing`
    std::unique_ptr<Memory> memory;
    const TextStyle* style = nullptr;              // never null

    const Node& node() const { return *view.what(); }
    template <class M>
    M& remembered() const { return static_cast<M&>(*memory); }
    Element* only() const { return children.empty() ? nullptr : children[node().subject].get(); }

    // Building
    bool continuedBy(const View&) const;
    void update(const View&, bool surroundingsChanged = false);
    void matchChildren(std::span<const View>);
    void matchChild(const View& child) { matchChildren({&child, 1}); }

    // Layout
    void changed();                                // lays it and all around it out again, and paints it
    QSizeF measure(Proposal);
    void place(QPointF at, Proposal);
    void surround(QSizeF stack);                   // a group, after the stack around it has placed its children
    void putAway();                                // not shown for now, as a variant that does not fit

    // Results of the layout. Nobody else writes them.
    QPointF at;                                    // in the parent
    QSizeF size;
    QRectF ink;                                    // what it and its children paint, in its own coordinates
    QRectF reach;                                  // its frame and those of its children: where the pointer may meet something
    bool absent = false;                           // there is nothing to show: it takes no room, not even spacing
    bool placed = false;
    bool joins = false;                            // its children belong to the stack around it
    bool holdsWidgets = false;                     // a real one stands in it, or once stood

    QRectF bounds() const { return {{}, size}; }
    QPointF origin() const;                        // in the window
    QRectF frameInWindow() const { return {origin(), size}; }
    bool isShown() const;                          // placed, and nothing hides it
    Element* surface();                            // the floating layer it is painted on; none: the ground

    // Painting
    void paint(const Canvas& parent) const;
    void paintSurface(const Canvas&) const;        // a floating layer; the origin is its own
    void paintChildren(const Canvas&) const;
    std::vector<Element*> inOrder() const;         // children that are there, the lowest first
    void repaint();

    Element* component();                          // the nearest one, itself or around it
    QString componentName();                       // its name, for messages
    const std::shared_ptr<Element*>& handle();     // leads here as long as it lives, then to nothing

    double opacity = 1;                            // while it comes
    QPointF shift;                                 // painted beside its place, while it moves there
    bool known = false;                            // lists of the tree hold it and must forget it

   private:
    bool updateStyle(bool inheritedChanged);
    void updateTraits(const Node* older);
    void setAbsent(bool);
    void settle();                                 // its children are placed

    View view;
    std::unique_ptr<TextStyle> ownStyle;
    std::shared_ptr<Element*> ownHandle;

    Proposal offer;                                // of the last `place`
    bool dirty = true;                             // to be placed again, whatever is offered
    bool altered = true;                           // to be painted again
    bool ordered = false;                          // children have a zOrder
    quint8 answerCount = 0, nextAnswer = 0;
    bool passOn = false;                           // until the next match: children must not trust an unchanged description

    struct Answer {
        Proposal offer;
        QSizeF size;
    };
    std::array<Answer, 8> answers;                 // the latest ones, in a ring; last, out of the way of painting
};

QString readableName(const std::type_info&);       // "DialogButton"

// QORV_VIEW=log names each component that is built, QORV_VIEW=frames paints every frame.
bool debugs(const char* what);

// The component whose body or memory is being made, for Provided.
struct Mounting {
    explicit Mounting(Element* element);
    ~Mounting();
    Element* outer;
};

}  // namespace qorv::view
