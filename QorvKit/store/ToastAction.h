// The one button that the message at the foot of a window may have: "Undo", or one that leads elsewhere, such as "Show".

#pragma once

#include "view/view.h"

#include <QString>
#include <QUuid>

#include <optional>

namespace qorv {

struct ToastAction {
    QString title;
    Action handler;                                // called after the message has gone
    std::optional<QUuid> undoes = {};              // the item of `undoStack` that it takes back, as the key does
    bool undoesCommit = false;                     // which the key must not do, nor reach behind it for something older
};

}  // namespace qorv
