// The group whose repositories a window shows together, with their changes in one list.

#pragma once

#include "platform/tasks/observe.h"

#include <QMap>
#include <QSet>

#include <memory>
#include <optional>

namespace qorv {

class GroupList;

struct ShownGroup {
    Observed<std::optional<QString>> folder;       // none: a project is shown; `Groups::activeGroup` tells whether it counts
    std::shared_ptr<GroupList> list;               // store/groups/GroupList.h; none without a folder
    Observed<std::optional<QString>> selection;    // the row shown
    Observed<QSet<QString>> selectedIDs;
    Observed<QSet<QString>> folded;
    Observed<QString> filter;
    Observed<QMap<QString, QString>> messages;     // being written, by folder, of all groups
    Observed<bool> isCommitting = false;
};

}  // namespace qorv
