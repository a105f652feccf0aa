// Accompanies a file that Git could not merge: how many conflicts are left in it, what it is compared with, and the button that
// tells Git that it is settled.

#pragma once

#include "git/conflicts/Conflicts.h"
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
    QString sides() const;                         // whose lines they are
    View basePicker();
    View button(const QString& title, bool isProminent, Action action) const;
    View sideButton(ConflictSide, const QString& title) const;     // takes the whole file of one side
    View resolveButton(bool isSettled) const;
};

}  // namespace qorv
