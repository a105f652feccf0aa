// One commit of the graph in one line.
//
// What is beside its subject shares the width of the list: in a narrow one hash, author and date give way.

#pragma once

#include "git/history/GraphRow.h"
#include "settings/Settings.h"
#include "ui/log/RefLabels.h"
#include "view/view.h"

namespace qorv {

struct GraphRowColumns {
    double date = 0, author = 0, hash = 0;         // their widths; 0: there is no room
    int lanes = 1;                                 // so many are shown

    static GraphRowColumns of(double list, int lanes, bool hasAvatars);
};

struct GraphRowView : Component {
    GraphRow row;
    GraphRowColumns columns;
    bool unpushed;
    Settings::AuthorAvatars avatars;
    bool onGitHub;
    QColor under;                                  // what the row lies on
    std::function<void(const RefChipFrames&)> onChips;
    std::function<Menu(const std::optional<QList<RefLabel>>& chip)> menu;
    State<RefChipFrames> chips = {};

    View body();
};

}  // namespace qorv
