// One step of the list of undo. An action that has changed files or the index leaves `parts`, which own the copies of what was
// there before, one for each repository. An action that did something else, such as deleting a branch, leaves `takeBack`.

#pragma once

#include "git/files/Record.h"
#include "model/CommitChoices.h"

#include <QUuid>

#include <functional>
#include <optional>

namespace qorv {

struct UndoItem {
    struct Part {
        WorkingTree::Record record;
        QUuid projectID;
        CommitChoices choices = {};                // which of its files were ticked before
    };
    QList<Part> parts;
    QString summary;                               // "Rolled back main.c"
    std::function<void()> thenBack = {};           // runs after the files are as they were
    std::function<bool()> takeBack = {};           // false: it is not possible now, and the user was told why
    std::optional<Location> repository = {};       // the repository in which `takeBack` runs Git
    bool endsWithMessage = false;                  // can be taken back only while its toast is there
    QUuid id = QUuid::createUuid();                // by which its toast finds it
};

}  // namespace qorv
