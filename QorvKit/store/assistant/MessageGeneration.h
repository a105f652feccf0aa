// A commit message that is being written by the user's AI tool.

#pragma once

#include "platform/tasks/job.h"

#include <QString>
#include <QUuid>

#include <variant>

namespace qorv {

struct MessageGeneration {
    struct ForProject {
        QUuid id;
        bool operator==(const ForProject&) const = default;
    };
    struct ForGroup {
        QString folder;
        bool operator==(const ForGroup&) const = default;
    };
    using Target = std::variant<ForProject, ForGroup>;

    Target target;
    Job task;
};

}  // namespace qorv
