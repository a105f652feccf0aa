// The one button that the message at the foot of a window may have: "Undo".

#pragma once

#include "view/view.h"

#include <QString>

namespace qorv {

struct ToastAction {
    QString title;
    Action handler;                                // called after the message has gone
};

}  // namespace qorv
