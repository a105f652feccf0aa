// Below the list of a group: what its next commits would take, and the message that they share.

#pragma once

#include "model/Project.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct GroupCommitPanel : Component {
    QString folder;
    QList<std::shared_ptr<Project>> members;
    double columnHeight = 0;
    Provided<AppStore> store = {};
    State<bool> editing = false;

    View body();

   private:
    double mostHeight() const;
    View messageBox();
};

}  // namespace qorv
