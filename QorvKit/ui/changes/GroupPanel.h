// The list region while a group is shown: the changes of all its repositories, and one commit message for them.

#pragma once

#include "store/groups/GroupList.h"
#include "view/view.h"

namespace qorv {

class AppStore;
struct InputEvent;

struct GroupPanel : Component {
    QString folder;
    Provided<AppStore> store = {};
    view::Own<std::unique_ptr<GroupList>> kept = {};
    view::Alive alive = {};

    View body();

   private:
    GroupList& list() const;
    View header() const;
    View buttons(bool all) const;
    View content();
    View rows();
    View emptyState() const;
    bool handleKey(const InputEvent&, const ChangeRow* current) const;
    void open(const ChangeRow&) const;
    Menu menu(const ChangeRow&) const;
    Menu fileMenu(const ChangeRow&, const Menu& actions) const;
    Menu folderMenu(const ChangeRow&, const Menu& actions) const;
};

}  // namespace qorv
