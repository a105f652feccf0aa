// The line of a group in the project list: a folder whose repositories stand together below it.

#pragma once

#include "view/view.h"

#include <QList>

namespace qorv {

class AppStore;

struct GroupRow : Component {
    QString folder;
    QList<int> members;                            // among the window's projects
    bool canFold;
    Provided<AppStore> store = {};
    State<bool> hovering = false;

    View body();

   private:
    bool isCollapsed() const;
    Menu menu() const;
};

}  // namespace qorv
