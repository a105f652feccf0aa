// What a window shows in place of a project whose contents it cannot read.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct GitMissingView : Component {
    Provided<AppStore> store = {};
    State<bool> copied = false;

    View body();
};

// Only the edition of an app store, which is confined to folders that the user has chosen, shows this.
struct AccessNeededView : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();
};

// For the distribution that a text in the format of /etc/os-release describes.
QString gitInstallCommand(const QString& osRelease);

}  // namespace qorv
