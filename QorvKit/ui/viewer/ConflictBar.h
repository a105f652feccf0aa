// Accompanies a file that Git could not merge: how many conflicts are left in it, what it is compared with, and the button that
// tells Git that it is settled.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct ConflictBar : Component {
    std::shared_ptr<Project> project;
    QString path;
    Provided<AppStore> store = {};

    View body();

   private:
    View basePicker();
    View resolveButton(bool isSettled);
};

}  // namespace qorv
