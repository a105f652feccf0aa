#include "view/element.h"

#include "view/tree.h"

#include <QMultiHash>

namespace qorv::view {

namespace {

Element* mounting = nullptr;
int providedVersionNow = 0;

const TextStyle& plainStyle() {
    static const TextStyle style{.font = font(13), .color = Qt::black, .lines = 0, .elide = Qt::ElideRight, .align = Align::Left,
                                 .strike = false, .upperCase = false, .letterSpacing = 0.0};
    return style;
}

struct ProvideTrait : TraitOf<ProvideTrait> {
    ProvideTrait(const std::type_info& type, void* object) : objectType(&type), object(object) {}
    void updated(Element&, const Trait* older) const override {
        if (older && static_cast<const ProvideTrait*>(older)->object != object) providedVersionNow++;
    }
    const std::type_info* objectType;
    void* object;
};

}  // namespace

Mounting::Mounting(Element* element) : outer(std::exchange(mounting, element)) {}
Mounting::~Mounting() { mounting = outer; }

bool detail::isRefreshing() { return mounting; }
int detail::providedVersion() { return providedVersionNow; }

void* detail::provided(const std::type_info& type, bool required) {
    if (!mounting) return nullptr;                 // a description, not yet the component that is shown
    for (auto* e = mounting; e; e = e->parent) {
        for (auto* t = e->node().traits.get(); t; t = t->next.get()) {
            if (t->type != &typeid(ProvideTrait)) continue;
            auto& given = static_cast<const ProvideTrait&>(*t);
            if (*given.objectType == type) return given.object;
        }
    }
    if (!required) return nullptr;
    qFatal("%s needs a %s, and nothing around it provides one", qPrintable(mounting->componentName()),
           qPrintable(readableName(type)));
}

View Component::provideOf(View self, const std::type_info& type, void* object) {
    return with<ProvideTrait>(std::move(self), type, object);
}

// ---------------------------------------------------------------------------------------------------- Building

Element::Element(Tree& tree, Element* parent, const View& description) : tree(tree), parent(parent), view(description) {
    updateStyle(false);
    updateTraits(nullptr);
    memory = node().remember(*this);
    node().update(*this, nullptr);
}

Element::~Element() {
    while (!children.empty()) children.pop_back();  // inner ones go before the memory that their handlers lead to
    if (known) tree.forget(*this);
    if (ownHandle) *ownHandle = nullptr;
}

const std::shared_ptr<Element*>& Element::handle() {
    if (!ownHandle) ownHandle = std::make_shared<Element*>(this);
    return ownHandle;
}

// Modifiers are part of what a view is, whether they wrap it or hang on it.
static bool haveSameTraits(const Node& a, const Node& b) {
    auto *one = a.traits.get(), *other = b.traits.get();
    for (; one && other && one->type == other->type; one = one->next.get()) other = other->next.get();
    return !one && !other;
}

bool Element::continuedBy(const View& next) const {
    auto* now = view.what();
    auto* then = next.what();
    if (then == now || !then) return then == now;
    return typeid(*then) == typeid(*now) && then->id == now->id && haveSameTraits(*then, *now) && then->continues(*now);
}

void Element::update(const View& next, bool surroundingsChanged) {
    if (next.what() == view.what() && !surroundingsChanged) return;
    View older = std::exchange(view, next);
    answerCount = nextAnswer = 0;
    dirty = altered = true;

    int provided = providedVersionNow;
    bool styleChanged = updateStyle(surroundingsChanged);
    updateTraits(older.what());
    passOn |= styleChanged || surroundingsChanged || provided != providedVersionNow;
    node().update(*this, older.what());
}

bool Element::updateStyle(bool inheritedChanged) {
    auto* inherited = parent ? parent->style : &plainStyle();
    if (!node().style && !ownStyle) return std::exchange(style, inherited) != inherited || inheritedChanged;
    TextStyle merged = node().style ? node().style->over(*inherited) : *inherited;
    if (!ownStyle) ownStyle = std::make_unique<TextStyle>();       // and it stays: views inside hold on to it
    style = ownStyle.get();
    return std::exchange(*ownStyle, merged) != merged;
}

void Element::updateTraits(const Node* older) {
    auto* before = older ? older->traits.get() : nullptr;         // the same types in the same order
    for (auto* t = node().traits.get(); t; t = t->next.get()) {
        t->updated(*this, before);
        if (before) before = before->next.get();
    }
}

void Element::matchChildren(std::span<const View> views) {
    auto goesOn = [](auto& child, const View& next) { return child ? child->continuedBy(next) : !next; };
    if (!std::ranges::equal(children, views, goesOn)) {
        auto old = std::exchange(children, {});
        children.resize(views.size());
        QMultiHash<size_t, size_t> byId;           // places in `old`, the first one found first
        for (size_t i = old.size(); i-- > 0;) {
            if (old[i] && !old[i]->node().id.isEmpty()) byId.insert(old[i]->node().id.hash(), i);
        }
        for (size_t i = 0; i < views.size(); i++) {
            if (!views[i]) continue;
            if (auto& id = views[i].what()->id; !id.isEmpty()) {
                for (auto [at, end] = byId.equal_range(id.hash()); at != end; ++at) {
                    if (!old[*at] || !old[*at]->continuedBy(views[i])) continue;
                    children[i] = std::move(old[*at]);
                    break;
                }
            } else if (i < old.size() && old[i] && old[i]->continuedBy(views[i])) {
                children[i] = std::move(old[i]);
            }
        }
        for (auto& gone : old) {
            if (gone) tree.remove(std::move(gone));
        }
    }

    ordered = false;
    for (size_t i = 0; i < views.size(); i++) {
        if (!views[i]) continue;
        if (children[i]) {
            children[i]->update(views[i], passOn);
        } else {
            children[i] = std::make_unique<Element>(tree, this, views[i]);
        }
        ordered |= views[i].what()->zOrder != 0;
    }
    passOn = false;
    joins = node().joins(*this);
    if (node().wraps()) setAbsent(!only() || only()->absent);
}

void Element::setAbsent(bool now) {
    if (std::exchange(absent, now) != now && parent && parent->only() == this && parent->node().wraps()) parent->setAbsent(now);
}

// ---------------------------------------------------------------------------------------------------- Layout

void Element::changed() {
    altered = true;
    // One that is dirty and has answered nothing since has been here before, and so has all around it.
    for (auto* e = this; e && (!e->dirty || e->answerCount || e == this); e = e->parent) {
        e->answerCount = e->nextAnswer = 0;
        e->dirty = true;
    }
    tree.layOutLater();
}

QSizeF Element::measure(Proposal proposal) {
    for (int i = 0; i < answerCount; i++) {
        if (answers[i].offer == proposal) return answers[i].size;
    }
    QSizeF answer = node().size(*this, proposal);
    answers[nextAnswer] = {proposal, answer};
    nextAnswer = (nextAnswer + 1) % answers.size();
    answerCount = std::min<int>(answerCount + 1, answers.size());
    return answer;
}

void Element::place(QPointF where, Proposal proposal) {
    QSizeF now = measure(proposal);
    bool moved = !placed || where != at || now != size;
    bool again = dirty || !placed || proposal != offer || now != size;
    if (!moved && !again) return;

    Tree::Covering covering(*this, moved || altered);
    QPointF before = std::exchange(at, where);
    if (placed && before != where && !node().id.isEmpty() && tree.motions.isAnimated()) tree.motions.slide(*this, before);
    size = now;
    placed = true;
    if (!again) return;
    offer = proposal;
    node().place(*this, proposal, now);
    settle();
}

void Element::surround(QSizeF stack) {
    at = {};
    size = stack;
    placed = true;
    settle();
}

void Element::putAway() {
    if (!placed) return;
    repaint();
    placed = false;
}

void Element::settle() {
    dirty = altered = false;
    QRectF painted;
    reach = bounds();
    for (auto& child : children) {
        if (!child || !child->placed || child->node().floats()) continue;
        painted |= child->ink.translated(child->at + child->shift);
        reach |= child->reach.translated(child->at);
    }
    ink = node().ink(*this, painted);
    if (node().clips()) {
        ink &= bounds();
        reach = bounds();
    }
}

QPointF Element::origin() const {
    QPointF point;
    for (auto* e = this; e; e = e->parent) point += e->at + e->shift;
    return point;
}

bool Element::isShown() const {
    for (auto* e = this; e; e = e->parent) {
        if (!e->placed || e->node().hides) return false;
    }
    return true;
}

Element* Element::surface() {
    auto* e = this;
    while (e && !e->node().floats()) e = e->parent;
    return e;
}

// ---------------------------------------------------------------------------------------------------- Painting

std::vector<Element*> Element::inOrder() const {
    std::vector<Element*> list;
    list.reserve(children.size());
    for (auto& child : children) {
        if (child && child->placed) list.push_back(child.get());
    }
    std::ranges::stable_sort(list, {}, [](auto* e) { return e->node().zOrder; });
    return list;
}

void Element::paint(const Canvas& parent) const {
    if (node().hides || node().floats()) return;
    paintSurface({parent.painter, parent.origin + at + shift, parent.dirty, parent.parts});
}

void Element::paintSurface(const Canvas& canvas) const {
    QRectF painted = ink.translated(canvas.origin);
    if (!painted.intersects(canvas.dirty) || (canvas.parts && !canvas.parts->intersects(painted.toAlignedRect()))) return;
    if (opacity >= 1) return node().paint(*this, canvas);
    paintLayer(canvas, painted, opacity, [&](const Canvas& layer) { node().paint(*this, layer); });
}

void Element::paintChildren(const Canvas& canvas) const {
    if (ordered) {
        for (auto* child : inOrder()) child->paint(canvas);
        return;
    }
    for (auto& child : children) {
        if (child && child->placed) child->paint(canvas);
    }
}

void Element::repaint() {
    if (placed) tree.damage(*this, ink);
}

// ---------------------------------------------------------------------------------------------------- Nodes

void Node::update(Element& e, const Node*) const { e.matchChildren(children()); }

QSizeF Node::size(Element& e, Proposal offer) const { return e.only() ? e.only()->measure(offer) : QSizeF(0, 0); }

void Node::place(Element& e, Proposal offer, QSizeF) const {
    if (e.only()) e.only()->place({0, 0}, offer);
}

void Node::paint(const Element& e, const Canvas& canvas) const { e.paintChildren(canvas); }

void Node::add(std::unique_ptr<Trait> trait) {
    auto* end = &traits;
    while (*end) end = &(*end)->next;
    *end = std::move(trait);
}

}  // namespace qorv::view
