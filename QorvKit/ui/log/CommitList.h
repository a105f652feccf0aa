// The commits of the log with their graph. More are loaded when its end comes into sight.

#pragma once

#include "platform/tasks/tasks.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct CommitList : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};
    State<int> minute = 0;                         // grows while the list is shown, so that "3 min. ago" does not stay for ever

    View body();

   private:
    View row(int index, bool selected, bool focused) const;
    Binding<std::optional<QString>> selection() const;
    bool widen() const;
    Task<> countMinutes();
};

}  // namespace qorv
