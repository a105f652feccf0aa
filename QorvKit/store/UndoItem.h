// One step back for the user. Either an action has changed files or the index of one or several repositories, whose `parts` own
// the copies of what was there before; or it did something else, such as deleting a branch, and `takeBack` is the way back.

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
        CommitChoices choices = {};                // how its files were to be committed
    };
    QList<Part> parts;
    QString summary;                               // "Rolled back main.c"
    std::function<void()> thenBack = {};           // after the parts are as they were
    std::function<bool()> takeBack = {};           // false: not now, and the user knows why
    std::optional<Location> repository = {};       // in which that runs Git
    bool endsWithMessage = false;                  // can be taken back only while its toast is there
    QUuid id = QUuid::createUuid();                // by which its toast finds it
};

}  // namespace qorv
