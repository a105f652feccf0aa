// One tree of elements, and its turns: what has changed is built anew, laid out, told to listeners, and painted.

#pragma once

#include "view/hooks.h"
#include "view/motion.h"

namespace qorv::view {

// What a tree needs of the widget that shows it.
class Surroundings {
   public:
    virtual ~Surroundings() = default;
    virtual void wantTurn() = 0;                   // call Tree::turn soon
    virtual void repaint(Element* surface, const QRectF& inWindow) = 0;    // a floating layer, or none for the ground
    virtual void laidOut() = 0;                    // real widgets and floating layers may have to move
    virtual void turned() = 0;                     // another view may lie under the resting pointer
    virtual void removed(Element&) = 0;            // one that was `known`
    virtual QWidget& widget() = 0;                 // the parent of real widgets
};

class Tree {
   public:
    Tree(Surroundings&, const View&, QSizeF);
    ~Tree();
    void end();                                    // the surroundings go; handlers may still be running

    void show(const View&);                        // another description
    void resize(QSizeF);
    void turn();
    void turnIfDue();                              // before somebody acts on a view: what it shows may have gone
    bool isSettled() const { return !wanted; }
    int turns() const { return turnCount; }         // so far
    void paint(QPainter&, const QRegion& dirty) const;

    Surroundings* surroundings;
    std::unique_ptr<Element> root;                 // a wrapper around what is shown; none after the end
    Hooks hooks;
    Motions motions{*this};

    // For elements
    void rebuildLater(Element&);                   // its node's `rebuild` runs in the next turn, after those around it
    void layOutLater();
    void damage(Element&, const QRectF& inElement);
    void remove(std::unique_ptr<Element>);
    void forget(Element&);

    // While one lives, handlers run: what is removed stays in memory until the last of them has returned.
    class Handling {
       public:
        explicit Handling(Tree&);
        ~Handling();

       private:
        Tree& tree;
    };

    // While one lives that `covers`, its element is being laid out anew and will be painted as a whole, before and after.
    class Covering {
       public:
        Covering(Element&, bool covers);
        ~Covering();

       private:
        Element& element;
        bool covers;
        int outside;
    };

   private:
    void want();
    void rebuildStale();
    void layOut();

    std::vector<Element*> stale;
    std::vector<std::unique_ptr<Element>> graveyard;
    QSizeF size;
    int handling = 0, covering = 0;

    enum Phase { Idle, Building, InHooks } phase = Idle;
    bool wanted = false, layoutWanted = true;
    int turnCount = 0;
    int turnsOfHooks = 0;                          // in a row that nothing but hooks has asked for
};

}  // namespace qorv::view
