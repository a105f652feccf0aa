// The files of a project as a tree, below the projects in the sidebar, with a filter for all of them.

#pragma once

#include "model/TreeRow.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct FileTreePanel : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();

   private:
    View head(const QList<TreeRow>& rows);
    View files(const QList<TreeRow>& rows);
    Menu followMenu() const;
    void filterChanged(const QString& before);
};

}  // namespace qorv
