// Above the file tree: in which folder the topmost row in sight stands. A click goes there.

#pragma once

#include "model/TreeRow.h"
#include "view/view.h"

namespace qorv {

struct TreePathBar : Component {
    QList<TreeRow> rows;
    Binding<int> top;                              // the topmost row in sight
    QString rootName;
    std::function<void(const TreeRow&)> onSelect;

    View body();
};

}  // namespace qorv
