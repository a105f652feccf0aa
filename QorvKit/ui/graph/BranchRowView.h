// One row of the list of branches: a heading, a folder, a history, or a branch or tag with all that is to be known of it.

#pragma once

#include "store/graph/BranchRows.h"
#include "view/view.h"

namespace qorv {

struct BranchRowView : Component {
    BranchRow row;
    Git::UpstreamDistance distance;
    bool neverPushed;                              // no remote has it, and it follows none
    bool favorite;
    bool showDate;

    View body();

   private:
    View content(const BranchRow::Heading&) const;
    View content(const BranchRow::Folder&) const;
    View content(const BranchRow::History&) const;
    View content(const GitRef&) const;
    QString help() const;
};

}  // namespace qorv
