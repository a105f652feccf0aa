// The field of every search and filter: a symbol, the text, what belongs beside it. It keeps the keyboard while it moves through
// the rows below it.

#pragma once

#include "view/focustoken.h"
#include "view/view.h"

namespace qorv {

struct SearchBox : Component {
    Binding<QString> text;
    QString placeholder;
    QString symbol = "magnifyingglass";
    double size = 12;                              // of the text, at interface size 13
    FocusToken focusToken = {};                    // none: waits for a click
    std::function<void(int step)> onMove = {};     // -1, +1, -10 or +10 rows
    Action onSubmit = {}, onCancel = {};           // none: the key climbs to the window
    std::function<void(bool back)> onTab = {};     // none: Tab goes to the next control
    std::function<void(bool)> onFocusChange = {};
    Views beside = {};                             // scopes, switches, a spinner

    View body();
};

// In a panel: on a ground of its own, with a button that clears it.
View inBox(SearchBox);

// The same above the rows that it filters: Return and the arrows lead into them, and so does Escape once
// there is no text to clear.
View inBox(SearchBox, const Action& focusRows);

}  // namespace qorv
