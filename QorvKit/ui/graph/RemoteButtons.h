// Fetch, pull and push above the commit graph. While Git works, they give way to what it does.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct RemoteButtons : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();

   private:
    View pullOrUpdate() const;
};

struct FooterButton : Component {
    QString symbol, title, help;
    Action action;
    State<bool> hovering = false;

    View body();
};

}  // namespace qorv
