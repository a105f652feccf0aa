// One commit of the graph in one line.

#pragma once

#include "git/history/GraphRow.h"
#include "settings/Settings.h"
#include "ui/log/RefLabels.h"
#include "view/view.h"

namespace qorv {

struct GraphRowView : Component {
    GraphRow row;
    int lanes;                                     // so many are shown
    double width;                                  // in a narrow list hash, author and date give way to the subject
    bool unpushed;
    Settings::AuthorAvatars avatars;
    bool onGitHub;
    QColor under;                                  // what the row lies on
    std::function<void(const RefChipFrames&)> onChips;
    std::function<Menu(const std::optional<QList<RefLabel>>& chip)> menu;
    State<RefChipFrames> chips = {};

    static double fullWidth();                     // with room for everything

    View body();
};

}  // namespace qorv
