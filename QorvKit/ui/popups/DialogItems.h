// The list of what a dialog is about: files, commits, branches, each with buttons of its own perhaps.

#pragma once

#include "store/DialogRequest.h"

namespace qorv {

struct DialogItems : Component {
    QList<DialogRequest::Item> items;
    int hiddenCount = 0;                           // how many more there are
    std::function<void(int item, int action)> perform;

    View body();
};

}  // namespace qorv
