// The line of a repository in the project list: what it is called, where it stands, and whether something waits in it.

#pragma once

#include "view/view.h"

#include <memory>
#include <optional>

namespace qorv {

class AppStore;
class Project;

struct ProjectRow : Component {
    std::shared_ptr<Project> project;
    bool isSelected;
    int depth;
    bool hasChildren;                              // which can be folded away
    bool isInTree;                                 // some line of the list has others below it: all leave room for the arrow
    std::optional<QString> folder;                 // of the project or group that it stands under: part of the path is clear
    bool canMoveUp, canMoveDown;
    Provided<AppStore> store = {};
    State<bool> hovering = false;

    View body();

   private:
    bool isCollapsed() const;
    View disclosure();
    View picture();
    View remoteMark() const;
    View message() const;
    View state(int changes) const;
    QString toolTip(int foldedChanges) const;
    Menu menu() const;
};

}  // namespace qorv
