// The viewer region: the file, difference or picture that the selection shows.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct ViewerPanel : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();

   private:
    View content();
    View markdown();
    View titles();
    View canvas();
    View cover();
    View annotation();
    QString heardName() const;                     // what a reader calls the text that has the keyboard
};

}  // namespace qorv
