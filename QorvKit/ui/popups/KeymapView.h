// All commands with their keys. A click on one listens for others.

#pragma once

#include "store/AppCommand.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct KeymapView : Component {
    Provided<AppStore> store = {};

    View body();

   private:
    View section(AppCommand::Group, const QList<AppCommand>&);
    View footer();
};

}  // namespace qorv
