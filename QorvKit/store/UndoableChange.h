// What an action does to the files or the index of some repositories, one after the other. It is reported and undone as one.

#pragma once

#include "git/files/Record.h"
#include "platform/tasks/error.h"
#include "view/view.h"

#include <QList>
#include <QString>

#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class Project;

struct UndoableChange {
    struct Done {
        std::optional<WorkingTree::Record> record; // none: there was nothing to do
        QString summary = {};                      // "Rolled back main.c"; without a record, why nothing was done
        std::optional<Error> error = {};           // a part of it failed
    };
    struct Step {
        std::shared_ptr<Project> project;
        std::function<Done()> run;                 // blocks; throws while nothing has changed
    };

    QList<Step> steps;
    QString failureTitle;
    QString summary = {};                          // of several steps together
    bool throwsWorkAway = false;                   // in the end the trash has what was there before
    bool isQuiet = false;                          // the list shows that it was done: no message
    Action then = {};                              // when all of it was done
    Action thenBack = {};                          // when it was taken back
};

}  // namespace qorv
