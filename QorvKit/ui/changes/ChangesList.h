// The changes of a project's working tree, with a tick for each that goes into the next commit.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;
struct ChangeRow;

struct ChangesList : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();

   private:
    View banner() const;
    View filesAndComposer(QSizeF room);
    View files();
    bool handleKey(const InputEvent&) const;
    Menu actions(const ChangeRow&) const;
    Menu conflictItems(const QStringList& paths) const;
    View emptyState() const;
};

}  // namespace qorv
