#include "view/access.h"

#include "view/pointer.h"

namespace qorv::view {

namespace {

struct LabelTrait : TraitOf<LabelTrait> {
    explicit LabelTrait(QString name) : name(std::move(name)) {}
    QString name;
};
struct SelectedTrait : TraitOf<SelectedTrait> {
    explicit SelectedTrait(bool on) : on(on) {}
    bool on;
};
struct CheckedTrait : TraitOf<CheckedTrait> {
    explicit CheckedTrait(std::optional<bool> on) : on(on) {}
    std::optional<bool> on;
};

}  // namespace

QString labelOf(const Element& e) {
    auto* label = e.node().trait<LabelTrait>();
    return label ? label->name : QString();
}

QString textInside(const Element& e) {
    QStringList texts;
    eachVisible(e, [&](const Element& inner) {
        QString label = labelOf(inner), text = label.isEmpty() ? inner.node().text(inner) : label;
        if (!text.isEmpty()) texts.append(text);
        return label.isEmpty();
    });
    return texts.join(' ');
}

std::optional<Spoken> spokenAs(Element& e) {
    auto& node = e.node();
    auto* selected = node.trait<SelectedTrait>();
    auto* checked = node.trait<CheckedTrait>();
    // An empty label: there is something to do with the pointer, but nothing to tell, as on the ground of a window's head.
    if (auto* named = node.trait<LabelTrait>(); named && named->name.isEmpty()) return {};
    QString label = labelOf(e), text = node.text(e);
    bool clickable = isClickable(e);
    if (!clickable && !selected && !checked && label.isEmpty() && text.isEmpty()) return {};
    return Spoken{.element = &e,
                  .role = checked ? Role::CheckBox : selected ? Role::Item : clickable ? Role::Button : Role::Text,
                  .name = !label.isEmpty() ? label : !text.isEmpty() ? text : textInside(e),
                  .description = toolTipOf(e),
                  .disabled = isDisabled(e),
                  .selected = selected && selected->on,
                  .checked = checked ? checked->on : std::nullopt};
}

std::vector<Spoken> spoken(Element& root) {
    std::vector<Spoken> list;
    eachVisible(root, [&](Element& e) {
        auto one = spokenAs(e);
        if (one) list.push_back(std::move(*one));
        return !one;
    });
    return list;
}

View Component::label(this View self, const QString& name) { return with<LabelTrait>(std::move(self), name); }
View Component::selected(this View self, bool on) { return with<SelectedTrait>(std::move(self), on); }
View Component::checked(this View self, std::optional<bool> on) { return with<CheckedTrait>(std::move(self), on); }

}  // namespace qorv::view
