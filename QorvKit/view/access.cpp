/*
 * Turns the painted view tree into words: views are given traits as they are built, and walks over
 * the visible elements read these back as `Spoken` entries. `spokenAs` decides for one element
 * whether it speaks, and as what. `spoken` and `spokenIn` ask it on their way down and go no
 * deeper once an element has spoken, so its parts get no entries of their own. A row gathers name,
 * tick and fold from what stands inside it. Nothing is kept between calls, and entries point at
 * live elements.
 */
#include "view/access.h"

#include "view/pointer.h"

namespace qorv::view {

namespace {

struct LabelTrait : TraitOf<LabelTrait> {
    explicit LabelTrait(QString name) : name(std::move(name)) {}
    QString name;
};
// Being there makes the view a row; `on` only tells whether it is chosen. So false is not the same
// as no trait.
struct SelectedTrait : TraitOf<SelectedTrait> {
    explicit SelectedTrait(bool on) : on(on) {}
    bool on;
};
// No trait means no box at all, a trait without a value means a box that is partly ticked.
struct CheckedTrait : TraitOf<CheckedTrait> {
    explicit CheckedTrait(std::optional<bool> on) : on(on) {}
    std::optional<bool> on;
};
struct ExpandedTrait : TraitOf<ExpandedTrait> {
    explicit ExpandedTrait(bool on) : on(on) {}
    bool on;
};
struct ReadingTrait : TraitOf<ReadingTrait> {};
struct ServingTrait : TraitOf<ServingTrait> {};
struct TellingTrait : TraitOf<TellingTrait> {};
struct WholeTrait : TraitOf<WholeTrait> {
    explicit WholeTrait(QString name) : name(std::move(name)) {}
    QString name;
};
struct HolderTrait : TraitOf<HolderTrait> {
    HolderTrait(Role role, QString name) : role(role), name(std::move(name)) {}
    Role role;
    QString name;
};

bool isControl(const Element& e) { return isClickable(e) && !e.node().trait<ReadingTrait>(); }

// True: a label speaks for all that is inside. An empty one on a text leaves it out.
bool addText(const Element& e, QStringList& texts) {
    const auto* label = e.node().trait<LabelTrait>();
    const QString text = label ? label->name : e.node().text(e);
    if (!text.isEmpty()) texts.append(text);
    return label && !label->name.isEmpty();
}

// What a row shows without its buttons: a tick and an arrow are states of it, the rest stands in its menu.
QString textOfRow(const Element& row) {
    QStringList texts;
    eachVisible(row, [&](const Element& inner) {
        // Has to come before the button test below, which would leave such a view out.
        if (inner.node().trait<TellingTrait>()) {
            texts.append(textInside(inner));
            return false;
        }
        // In a row of 300 by 24, a control of 300 by 24 is read, one of 20 by 20 is left out.
        const bool isButton = isControl(inner) && inner.size != row.size;        // else it is the row's own click
        if (isButton || inner.node().trait<CheckedTrait>() || inner.node().trait<ExpandedTrait>()) return false;
        return !addText(inner, texts);
    });
    return texts.join(' ');
}

template <class T>
const T* traitInside(const Element& row) {
    const T* found = nullptr;
    eachVisible(row, [&](const Element& inner) {
        // Giving false only keeps the walk out of this view's inside. Its siblings are still
        // visited, so without the test a later trait would replace the first.
        if (!found) found = inner.node().trait<T>();
        return !found;
    });
    return found;
}

Spoken spokenRow(Element& row, bool isSelected) {
    const auto* tick = traitInside<CheckedTrait>(row);
    const auto* fold = traitInside<ExpandedTrait>(row);
    const QString label = labelOf(row);
    return {.element = &row,
            .role = tick ? Role::CheckBox : Role::Item,
            .name = label.isEmpty() ? textOfRow(row) : label,
            .description = toolTipOf(row),
            .disabled = isDisabled(row),
            .selected = isSelected,
            .checked = tick ? tick->on : std::nullopt,
            .expanded = fold ? std::optional(fold->on) : std::nullopt};
}

}  // namespace

QString labelOf(const Element& e) {
    auto* label = e.node().trait<LabelTrait>();
    return label ? label->name : QString();
}

QString textInside(const Element& e) {
    QStringList texts;
    eachVisible(e, [&](const Element& inner) {
        return !addText(inner, texts);
    });
    return texts.join(' ');
}

// The order of the tests counts. An empty label silences even a row or a list, while walks go on
// to what is inside. A row comes before a holder, and both before a control, so a clickable row is
// an Item and not a Button.
std::optional<Spoken> spokenAs(Element& e) {
    auto& node = e.node();
    auto* checked = node.trait<CheckedTrait>();
    // An empty label: there is something to do with the pointer, but nothing to tell, as on the ground of a window's head.
    if (auto* named = node.trait<LabelTrait>(); named && named->name.isEmpty()) return {};
    if (auto* selected = node.trait<SelectedTrait>()) return spokenRow(e, selected->on);
    if (auto* holder = node.trait<HolderTrait>()) return Spoken{.element = &e, .role = holder->role, .name = holder->name};
    QString label = labelOf(e), text = node.text(e);
    bool clickable = isControl(e);
    // A control speaks even without words; anything else needs a label or a text of its own.
    if (!clickable && !checked && label.isEmpty() && text.isEmpty()) return {};
    auto* expanded = node.trait<ExpandedTrait>();
    // A button without either that holds the texts "Save" and "All" is named "Save All".
    return Spoken{.element = &e,
                  .role = checked ? Role::CheckBox : clickable ? Role::Button : Role::Text,
                  .name = !label.isEmpty() ? label : !text.isEmpty() ? text : textInside(e),
                  .description = toolTipOf(e),
                  .disabled = isDisabled(e),
                  .checked = checked ? checked->on : std::nullopt,
                  .expanded = expanded ? std::optional(expanded->on) : std::nullopt};
}

std::vector<Spoken> spokenIn(Element& holder) {
    std::vector<Spoken> rows;
    eachVisible(holder, [&](Element& e) {
        // The holder would speak for itself and end the walk at once. A list inside a dialog comes
        // as one entry; its rows take another call.
        auto one = &e == &holder ? std::nullopt : spokenAs(e);
        if (one) rows.push_back(std::move(*one));
        return !one;
    });
    return rows;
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

View tellingOfRow(View button) { return with<TellingTrait>(std::move(button)); }

View onlyRead(View text) { return with<ReadingTrait>(std::move(text)); }

View partsOf(View control, const QString& name) { return with<WholeTrait>(std::move(control), name); }

QString nameOfWhole(const Element& part) {
    // Starts at the part itself, and the nearest name wins.
    for (auto* e = &part; e; e = e->parent) {
        if (const auto* whole = e->node().trait<WholeTrait>()) return whole->name;
    }
    return {};
}

View servingField(View row) { return with<ServingTrait>(std::move(row)); }

Element* rowServingField(Element& root) {
    std::vector<Spoken> found;
    eachVisible(root, [&](Element& e) {
        // A marked view that says nothing does not end the search; after a hit, later ones are
        // passed over.
        if (found.empty() && e.node().trait<ServingTrait>()) found = spoken(e);
        return found.empty();
    });
    return found.empty() ? nullptr : found.front().element;
}

View Component::label(this View self, const QString& name) { return with<LabelTrait>(std::move(self), name); }
View Component::selected(this View self, bool on) { return with<SelectedTrait>(std::move(self), on); }
View Component::checked(this View self, std::optional<bool> on) { return with<CheckedTrait>(std::move(self), on); }
View Component::expanded(this View self, bool on) { return with<ExpandedTrait>(std::move(self), on); }
// Lists and dialogs share one trait and differ by role, so `spokenAs` asks once for both.
View Component::list(this View self, const QString& name) { return with<HolderTrait>(std::move(self), Role::List, name); }
View Component::dialog(this View self, const QString& name) { return with<HolderTrait>(std::move(self), Role::Dialog, name); }

}  // namespace qorv::view
