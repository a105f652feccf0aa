// The changed files of a group's repositories, with a filter once there are many. Stands apart from the panel around it: a letter
// in the filter builds nothing but the rows in sight anew.

#pragma once

#include "store/groups/GroupList.h"
#include "view/view.h"

namespace qorv {

class AppStore;
struct InputEvent;

struct GroupFiles : Component {
    std::shared_ptr<GroupList> list;
    Provided<AppStore> store = {};

    View body();

   private:
    View rows();
    View emptyState() const;
    bool handleKey(const InputEvent&, const ChangeRow* current) const;
    void open(const ChangeRow&) const;
    Menu menu(const ChangeRow&) const;
    Menu fileMenu(const ChangeRow&, const Menu& actions) const;
    Menu folderMenu(const ChangeRow&, const Menu& actions) const;
};

}  // namespace qorv
