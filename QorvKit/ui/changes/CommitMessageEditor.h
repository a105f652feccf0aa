// The field in which a commit message is written: several lines of plain text.

#pragma once

#include "view/view.h"

#include <optional>

namespace qorv {

struct CommitMessageEditor : Component {
    Binding<QString> text;                         // what an input method composes comes in when it is done
    QString placeholder;
    int focusToken;                                // a new value takes the keyboard; the first one only within a second
    double requestedAt;                            // when it was raised last, in `seconds()`
    Action onSubmit, onCancel;                     // Ctrl+Return and Escape
    std::function<void(bool)> onFocusChange = {};

    View body();
};

}  // namespace qorv
