// The node of a component: its element keeps a copy of the struct, whose memory outlives every rebuild.

#include "view/tree.h"

#include <cxxabi.h>

namespace qorv::view {

namespace {

class ComponentNode final : public Node {
   public:
    explicit ComponentNode(std::unique_ptr<detail::AnyComponent> component) : description(std::move(component)) {}

    bool continues(const Node& older) const override {
        return description->type() == static_cast<const ComponentNode&>(older).description->type();
    }
    std::unique_ptr<Memory> remember(Element& e) const override { return std::make_unique<Kept>(e, *description); }
    void update(Element& e, const Node* older) const override {
        auto& kept = e.remembered<Kept>();
        if (older) {
            Mounting mounting(&e);
            kept.component->refresh(*description);
        }
        build(e);
    }
    void rebuild(Element& e) const override {
        if (!e.remembered<Kept>().stale) return;   // built by a parent in the same turn
        build(e);
        e.changed();
    }
    bool wraps() const override { return true; }
    bool joins(const Element& e) const override { return e.only() && e.only()->joins; }
    const std::type_info& type() const { return description->type(); }

   private:
    struct Kept : Memory {
        Kept(Element& e, const detail::AnyComponent& description)
            : component(copyFor(e, description)), reader([this, &e] {
                  stale = true;
                  e.tree.rebuildLater(e);
              }) {}
        static std::unique_ptr<detail::AnyComponent> copyFor(Element& e, const detail::AnyComponent& description) {
            Mounting mounting(&e);
            return description.copy();
        }
        std::unique_ptr<detail::AnyComponent> component;
        Reader reader;
        bool stale = true;
    };

    static void build(Element& e) {
        auto& kept = e.remembered<Kept>();
        kept.stale = false;
        if (debugs("log")) qInfo("built %s", qPrintable(e.componentName()));
        e.matchChild(kept.reader.track([&] { return kept.component->body(); }));
    }

    std::unique_ptr<detail::AnyComponent> description;
};

}  // namespace

View detail::componentView(std::unique_ptr<AnyComponent> component) { return View(new ComponentNode(std::move(component))); }

QString readableName(const std::type_info& type) {
    std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), &std::free);
    return QString(name ? name.get() : type.name()).section("::", -1);
}

Element* Element::component() {
    auto* e = this;
    while (e && !dynamic_cast<const ComponentNode*>(&e->node())) e = e->parent;
    return e;
}

QString Element::componentName() {
    auto* e = component();
    return e ? readableName(static_cast<const ComponentNode&>(e->node()).type()) : "The window";
}

}  // namespace qorv::view
