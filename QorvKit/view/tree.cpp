#include "view/tree.h"

#include <QScopedValueRollback>

namespace qorv::view {

namespace {

// What hooks write is handled within the same turn, so that a measured size never shows a half-finished picture. Some views
// measure what they change and never come to rest: they get this many rounds and turns, then wait for any other change.
constexpr int roundsOfTurn = 3, mostTurnsOfHooks = 20;

int depth(const Element* e) {
    int n = 0;
    while (e && (e = e->parent)) n++;
    return n;
}

// Fills the window; what is smaller stands in its middle.
struct Root : Wrapper {
    using Wrapper::Wrapper;
    QSizeF size(Element&, Proposal offer) const override { return {offer.w, offer.h}; }
    void place(Element& e, Proposal offer, QSizeF size) const override {
        if (e.only()) e.only()->place(aligned(Align::Center, e.only()->measure(offer), size), offer);
    }
};

// After the end of a window, until its last handler has returned.
struct Nobody : Surroundings {
    void wantTurn() override {}
    void repaint(Element*, const QRectF&) override {}
    void laidOut() override {}
    void turned() override {}
    void removed(Element&) override {}
    QWidget& widget() override { qFatal("A view without a window"); }
} nobody;

}  // namespace

Tree::Tree(Surroundings& surroundings, const View& view, QSizeF size) : surroundings(&surroundings), size(size) {
    root = std::make_unique<Element>(*this, nullptr, View(new Root(view)));
    want();
}

Tree::~Tree() { end(); }

void Tree::end() {
    if (!root) return;
    remove(std::move(root));
    surroundings = &nobody;
}

void Tree::show(const View& view) {
    root->update(View(new Root(view)));
    root->changed();
}

void Tree::resize(QSizeF to) {
    if (std::exchange(size, to) != to) layOutLater();
}

// ---------------------------------------------------------------------------------------------------- Turns

void Tree::want() {
    motions.join();
    if (phase != Idle) return;                     // the turn looks by itself whether there is more to do
    turnsOfHooks = 0;
    if (!std::exchange(wanted, true)) surroundings->wantTurn();
}

void Tree::rebuildLater(Element& element) {
    element.known = true;
    stale.push_back(&element);
    want();
}

void Tree::layOutLater() {
    layoutWanted = true;
    want();
}

void Tree::turn() {
    if (phase != Idle || !root) return;
    wanted = false;
    turnCount++;
    for (int round = 0; round < roundsOfTurn && (layoutWanted || !stale.empty() || round == 0); round++) {
        phase = Building;
        motions.beginRound();
        rebuildStale();
        bool laidOut = layoutWanted;
        if (laidOut) layOut();
        phase = InHooks;
        {
            Handling handling(*this);
            hooks.run(laidOut);
        }
        if (!root) return;                         // one of them has ended the window
    }
    phase = Idle;
    motions.endTurn();
    surroundings->turned();

    if (!layoutWanted && stale.empty()) return;
    auto* restless = stale.empty() ? nullptr : stale.back();
    if (turnsOfHooks == mostTurnsOfHooks) {
        qWarning("%s changes what it measures, over and over", restless ? qPrintable(restless->componentName()) : "A view");
    }
    if (++turnsOfHooks > mostTurnsOfHooks) return;
    wanted = true;
    surroundings->wantTurn();
}

void Tree::turnIfDue() {
    if (!isSettled()) turn();
}

void Tree::rebuildStale() {
    // Outermost first: what is built with the views around it needs no second time.
    std::ranges::stable_sort(stale, {}, depth);
    for (size_t i = 0; i < stale.size(); i++) {
        if (stale[i]) stale[i]->node().rebuild(*stale[i]);
    }
    stale.clear();
}

void Tree::layOut() {
    layoutWanted = false;
    root->place({0, 0}, {size.width(), size.height()});
    surroundings->laidOut();
}

// ---------------------------------------------------------------------------------------------------- Painting

bool debugs(const char* what) {
    static const QByteArray wanted = qgetenv("QORV_VIEW");
    return !wanted.isEmpty() && wanted.contains(what);
}

void Tree::paint(QPainter& painter, const QRegion& dirty) const {
    root->paint({painter, {0, 0}, dirty.boundingRect(), dirty.rectCount() > 1 ? &dirty : nullptr});
    if (!debugs("frames")) return;
    painter.setPen(QColor(255, 0, 255, 80));
    auto outline = [&](auto& outline, const Element& e) -> void {
        if (!e.placed) return;
        painter.drawRect(e.frameInWindow());
        for (auto& child : e.children) {
            if (child) outline(outline, *child);
        }
    };
    outline(outline, *root);
}

void Tree::damage(Element& element, const QRectF& part) {
    if (part.isEmpty()) return;
    QRectF seen = part;
    Element* surface = nullptr;
    for (auto* e = &element; e; e = e->parent) {
        if (e->node().clips() && !surface) seen &= e->bounds();         // what floats is not cut off by what it floats out of
        if (e->node().floats() && !surface) surface = e;
        seen.translate(e->at + e->shift);
    }
    if (!seen.isEmpty()) surroundings->repaint(surface, seen);
}

Tree::Covering::Covering(Element& element, bool covers) : element(element), covers(covers), outside(element.tree.covering) {
    int& covering = element.tree.covering;
    if (element.node().floats()) covering = 0;     // painted by itself, whatever is painted around it
    if (!covers) return;
    if (covering == 0 && element.placed) element.repaint();
    covering++;
}

Tree::Covering::~Covering() {
    int& covering = element.tree.covering;
    if (covers && --covering == 0) element.repaint();
    covering = outside;
}

// ---------------------------------------------------------------------------------------------------- Removal

Tree::Handling::Handling(Tree& tree) : tree(tree) { tree.handling++; }

Tree::Handling::~Handling() {
    if (--tree.handling == 0) std::exchange(tree.graveyard, {}).clear();
}

void Tree::remove(std::unique_ptr<Element> element) {
    motions.leave(*element);
    hooks.leave(*element);
    if (handling) graveyard.push_back(std::move(element));
}

void Tree::forget(Element& element) {
    std::ranges::replace(stale, &element, nullptr);
    hooks.forget(element);
    motions.forget(element);
    surroundings->removed(element);
}

}  // namespace qorv::view
