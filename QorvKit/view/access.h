// What a person who cannot see the window is told of it; tests find their way by the same words.

#pragma once

#include "view/element.h"

namespace qorv::view {

// Item: can be selected, as in a list; a List or Dialog holds others.
enum class Role { Text, Button, CheckBox, Item, List, Dialog };

struct Spoken {
    Element* element;
    Role role = Role::Text;
    QString name, description = {};                // the label or the texts inside; the tooltip
    bool disabled = false, selected = false;
    std::optional<bool> checked = {};              // of a CheckBox; none: partly
    std::optional<bool> expanded = {};             // of what can be folded
};

// In tree order: what can be clicked or has a label, and the texts outside of these. Nothing that is hidden.
std::vector<Spoken> spoken(Element& root);
std::vector<Spoken> spokenIn(Element& holder);     // what a list or dialog holds
inline bool holdsOthers(Role role) { return role == Role::List || role == Role::Dialog; }
std::optional<Spoken> spokenAs(Element&);          // none: it says nothing by itself
QString textInside(const Element&);                // of all texts that can be seen, joined by spaces
QString labelOf(const Element&);

// Calls `visit` with each view that can be seen, in tree order. Where that gives false, what is inside is left out.
template <class E, class F>
void eachVisible(E& e, const F& visit) {
    if (!e.placed || e.node().hides || !visit(e)) return;
    for (auto& child : e.children) {
        if (child) eachVisible(*child, visit);
    }
}

// A widget that shows nothing and only has the keys of a painted control or list. Assistive tools are told of that one.
struct KeysOfPainted {
    virtual ~KeysOfPainted() = default;
};

// The row that a field above it would open: while that field has the keyboard, it is told of like the row of a list that has it.
View servingField(View selectedRow);
Element* rowServingField(Element& root);

// A button that shows something of its row, as that with a project's branch does: it is read with the row. All others are not.
View tellingOfRow(View button);

// What takes the pointer only so that its text can be selected: nothing happens there, so it is read like any text.
View onlyRead(View text);

// A control of several parts, each read out with the name of the whole: "Appearance: Dark".
View partsOf(View control, const QString& name);
QString nameOfWhole(const Element& part);          // empty: it stands for itself

class Host;
Element* focusedElement(const Host&);              // what such keys serve: a control, a selected row, a card; none: a real widget
void offerToAssistiveTools();                      // every host from now on
void tellAssistiveTools(Host&);                    // what has the keyboard now, and what has become of it
void announce(QWidget* in, const QString& text);   // read out at once, shown nowhere

}  // namespace qorv::view
