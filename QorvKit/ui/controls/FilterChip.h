// One filter of a list that is on, with a button that takes it off.

#pragma once

#include "view/view.h"

namespace qorv {

struct FilterChip : Component {
    QString symbol;
    QString text;
    QString help, clearHelp;
    Action onClear;

    View body();
};

}  // namespace qorv
