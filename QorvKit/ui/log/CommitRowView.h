// One commit of the log: its part of the graph, the branches and tags at it, what was done, by whom and when.

#pragma once

#include "git/history/GraphRow.h"
#include "settings/Settings.h"
#include "view/view.h"

namespace qorv {

struct CommitRowView : Component {
    Commit commit;
    bool unpushed;
    Settings::AuthorAvatars avatars;
    bool onGitHub;
    std::optional<GraphRow> graph = {};            // none: the list leaves commits out
    int lanes = 1;                                 // of the graph
    std::optional<QColor> under = {};              // of the selection that the row lies on

    View body();

   private:
    View lines() const;
    View subject() const;
    View details() const;
};

}  // namespace qorv
