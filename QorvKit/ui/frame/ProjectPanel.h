// The list region of a project: its changes or its log, below one header.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct ProjectPanel : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();

   private:
    View content() const;
    View header() const;
    enum class Buttons { Tabs, Refresh, All };     // a narrow panel keeps the first
    View buttons(Buttons shown) const;
    View tabs() const;
    View refreshButton() const;
};

}  // namespace qorv
