// The templates behind view.h: how a component, a widget or a value of any type becomes part of a description.

#pragma once

#include "view/view.h"

namespace qorv::view::detail {

// A component of any type, as a description and as the copy that an element keeps.
class AnyComponent {
   public:
    virtual ~AnyComponent() = default;
    virtual const std::type_info& type() const = 0;
    virtual std::unique_ptr<AnyComponent> copy() const = 0;
    // The caller has to compare `type()` first: the cast behind it is not checked.
    virtual void refresh(const AnyComponent& arguments) = 0;       // of the same type
    virtual View body() = 0;
};

// Hides the type C behind AnyComponent, so that code which isn't a template can copy, refresh and
// ask any component for its body. C must be copyable, for `copy` as for `refresh`.
template <class C>
class HeldComponent final : public AnyComponent {
   public:
    explicit HeldComponent(C component) : component(std::move(component)) {}
    const std::type_info& type() const override { return typeid(C); }
    std::unique_ptr<AnyComponent> copy() const override { return std::make_unique<HeldComponent>(*this); }
    // Assigns over the held component as a whole, so each of its fields takes the value of the new
    // description.
    void refresh(const AnyComponent& arguments) override { component = static_cast<const HeldComponent&>(arguments).component; }
    View body() override { return component.body(); }

   private:
    C component;
};

View componentView(std::unique_ptr<AnyComponent>);

// A real widget of any type.
struct HostedWidget {
    // Points to what `typeid` yields, which lives as long as the program.
    const std::type_info* type;
    std::function<QWidget*()> make;
    std::function<void(QWidget&)> update;
    std::function<QSizeF(QWidget&)> naturalSize;
};
View hostedView(HostedWidget);

}  // namespace qorv::view::detail

namespace qorv::view {

template <Composed C>
View::View(C component) : View(detail::componentView(std::make_unique<detail::HeldComponent<C>>(std::move(component)))) {}

template <std::derived_from<QWidget> W>
View Hosted(std::function<W*()> make, std::function<void(W&)> update, std::function<QSizeF(W&)> naturalSize) {
    detail::HostedWidget widget{.type = &typeid(W), .make = std::move(make), .update = {}, .naturalSize = {}};
    // Wrapped only if there is one: a lambda around an empty function would look like a real one
    // and throw when called. The cast back to W holds as long as the widget comes from `make`.
    if (update) widget.update = [update = std::move(update)](QWidget& w) { update(static_cast<W&>(w)); };
    if (naturalSize) widget.naturalSize = [size = std::move(naturalSize)](QWidget& w) { return size(static_cast<W&>(w)); };
    return detail::hostedView(std::move(widget));
}

template <class T, class F>
View Component::onChange(this View self, const T& value, F fn) {
    // Calls itself again with the plain value, so the comparison is between values and not between
    // observed fields.
    if constexpr (requires { value.get(); value.peek(); }) {       // an observed field: its value counts
        return std::move(self).onChange(value.get(), std::move(fn));
    } else {
        return changeOf(std::move(self), detail::Value(value), [fn = std::move(fn)](const detail::Value& old) mutable {
            // A function that can take the old value gets it, even if it could be called without;
            // one that takes nothing is just told of the change.
            if constexpr (std::invocable<F&, const T&>) {
                fn(old.as<T>());
            } else {
                fn();
            }
        });
    }
}

template <class T>
View Component::mark(this View self, T value) {
    return markOf(std::move(self), detail::Value(std::move(value)));
}

// Finds marks by their exact type: a mark set as int is not found by a reader of double. The
// values are unpacked into a typed list before `fn` sees them.
template <class T>
View Component::onMarks(this View self, std::function<void(const std::vector<Marked<T>>&)> fn) {
    return marksOf(std::move(self), typeid(T), [fn = std::move(fn)](const std::vector<Marked<detail::Value>>& found) {
        std::vector<Marked<T>> marks;
        for (auto& mark : found) marks.push_back({mark.value.as<T>(), mark.frame});
        fn(marks);
    });
}

// The key is the type of the pointer as written: a pointer to a derived class is provided under
// the derived type, not under its base.
template <class T>
View Component::provide(this View self, T* object) {
    return provideOf(std::move(self), typeid(T), object);
}

}  // namespace qorv::view
