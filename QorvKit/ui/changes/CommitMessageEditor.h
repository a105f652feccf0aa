// The field in which a commit message is written: several lines of plain text.

#pragma once

#include "view/focustoken.h"
#include "view/view.h"

namespace qorv {

struct CommitMessageEditor : Component {
    Binding<QString> text;                         // what an input method composes comes in when it is done
    QString owner;                                 // repository or group; within one, Ctrl+Z also takes back what was put in
    QString placeholder;
    FocusToken focusToken;
    Action onSubmit, onCancel;                     // Ctrl+Return and Escape
    std::function<void(bool)> onFocusChange = {};

    View body();
};

}  // namespace qorv
