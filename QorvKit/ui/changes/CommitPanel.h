// Below the changes of a project, or beside them: what the next commit takes, its message, and the buttons that make it.

#pragma once

#include "view/view.h"

#include <memory>
#include <optional>

namespace qorv {

class AppStore;
class Project;

struct CommitPanel : Component {
    std::shared_ptr<Project> project;
    double columnHeight;                           // of the column that it shares with the list
    bool across = false;                           // it stands to the right of the list
    double rowWidth = 0;                           // of both together, when they stand side by side
    Provided<AppStore> store = {};
    State<std::optional<double>> widthStart = {};

    View body();

   private:
    double mostHeight() const;
    double mostWidth() const;
    double width() const;
    void dragWidth(std::optional<double> moved);

    View composer();
    View warning() const;
    View messageBox();
    View buttons() const;
    View amendSwitch() const;
    View undoButton(bool isTitled) const;
};

}  // namespace qorv
