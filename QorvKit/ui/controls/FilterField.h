// The field above a list that shows only what matches.

#pragma once

#include "view/view.h"

namespace qorv {

struct FilterField : Component {
    Binding<QString> text;
    QString placeholder;
    double trailingPadding = 8;                    // nothing where something else stands beside it

    View body();
};

}  // namespace qorv
