// The rows of the settings page: a label, its control at the right end, and below both what the choice means.

#pragma once

#include "ui/controls/MenuPicker.h"
#include "ui/controls/SegmentedPicker.h"
#include "view/view.h"

#include <functional>
#include <type_traits>
#include <vector>

namespace qorv {

// Base of the other row helpers: menuRow and choiceRow both end here, so a change to its layout
// reaches them too.
View settingsRow(const QString& label, View control, View below = view::nothing);
View menuRow(const QString& label, const Menu&, View below = view::nothing);
View helpText(const QString&);
View settingsRows(Views rows);                     // all of a section

// One option: the text shown and the value written when it is picked.
template <class T>
struct Choice {
    QString title;
    T value;
};
// type_identity_t keeps the choices out of template deduction. T then comes from the present value
// or the preference alone, and callers can pass the choices as a plain braced list.
template <class T>
using Choices = std::vector<Choice<std::type_identity_t<T>>>;

// A few choices side by side.
template <class T>
View choiceRow(const QString& label, const T& now, const Choices<T>& choices, std::function<void(std::type_identity_t<T>)> choose,
               View below = view::nothing) {
    QStringList titles;
    // Stays -1, meaning no segment is selected, when the present value is not among the choices.
    // If two choices had the same value, the later one would be marked.
    int selected = -1;
    for (const auto& choice : choices) {
        if (choice.value == now) selected = int(titles.size());
        titles.append(choice.title);
    }
    // Holds its own copy of the choices, because it runs long after the caller's list is gone. The
    // index counts in the order of titles, which is that of choices.
    const auto pick = [choices, choose = std::move(choose)](int index) { choose(choices[index].value); };
    return settingsRow(label, SegmentedPicker{.titles = titles, .selected = selected, .onPick = pick, .name = label},
                       std::move(below));
}
template <class T>
View choiceRow(const QString& label, Observed<T>& preference, const Choices<T>& choices, View below = view::nothing) {
    // Keeps a reference to the preference, which must outlive the row.
    return choiceRow<T>(label, preference.get(), choices, [&preference](T value) { preference.set(value); }, std::move(below));
}

template <class T>
MenuItem menuChoice(const Choice<std::type_identity_t<T>>& choice, const T& now,
                    const std::function<void(std::type_identity_t<T>)>& choose) {
    // The item copies the value and the callback, but checked is worked out once, here. The menu
    // has to be built anew for the mark to move.
    return {.title = choice.title, .run = [value = choice.value, choose] { choose(value); }, .checked = choice.value == now};
}

}  // namespace qorv
