// A field for one line of text, without frame or ground: the view around it gives it both.

#pragma once

#include "platform/input/input.h"
#include "platform/text/text.h"
#include "view/focustoken.h"
#include "view/view.h"

#include <optional>

namespace qorv {

struct TextField : Component {
    Binding<QString> text;                         // an input method's text comes in when it is done
    QString placeholder = {};
    Font font = {};
    FocusToken focusToken = {};                    // which also selects the text, or the range given
    std::optional<TextRange> selection = {};
    Action onSubmit = {}, onCancel = {};           // Return and Escape; none: they go on to the window
    std::function<bool(const InputEvent&)> onKey = {};             // before the field's own; true: used
    std::function<void(bool)> onFocusChange = {};
    QString name = {};                             // for assistive tools; empty: the placeholder
    bool isHidden = false;                         // a password

    View body();
};

}  // namespace qorv
