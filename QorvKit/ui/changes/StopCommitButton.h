// Beside the button of a commit that takes long: a hook may hang.

#pragma once

#include "view/view.h"

#include <QList>

#include <memory>

namespace qorv {

class Project;

struct StopCommitButton : Component {
    QList<std::shared_ptr<Project>> projects;      // that are committed together

    View body();
};

}  // namespace qorv
