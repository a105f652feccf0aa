// A commit message that is being written by the user's AI tool, from exactly what the next commit would hold.

#pragma once

#include "platform/tasks/job.h"

#include <QString>
#include <QUuid>

#include <variant>

namespace qorv {

class AppStore;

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
    int number = 0;                                // of all that there were: an answer that comes late belongs to none
    Job task = {};

    // For what the window shows now: begins, or stops the one that runs. It asks for the command when there is none yet.
    static void toggle(AppStore&);
    static bool isRunning(const AppStore&, const Target&);
};

}  // namespace qorv
