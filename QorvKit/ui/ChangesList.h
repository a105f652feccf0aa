// The changes of a project's working tree, with a tick for each that goes into the next commit.

#pragma once

#include "ui/FolderRows.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct ChangesList : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};
    view::Alive alive = {};

    View body();

   private:
    View files();
    View list(const QList<ChangeRow>& rows);
    View emptyState() const;
    FolderRows folders() const { return {project, &Project::collapsed, &Project::selectedChangeID}; }

    bool handleKey(const InputEvent&, const ChangeRow* current, const QList<ChangeRow>& rows);
    void open(const ChangeRow&);
    void showDiff(const ChangeRow&);
    Menu menu(const ChangeRow&);
    Menu fileMenu(const ChangeRow&, const FileChange&);
};

}  // namespace qorv
