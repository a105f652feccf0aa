// One step back for the user: what an action did to the files of one or several repositories.

#pragma once

#include "git/files/Record.h"
#include "model/CommitChoices.h"

#include <QUuid>

namespace qorv {

struct UndoItem {
    struct Part {
        WorkingTree::Record record;
        QUuid projectID;
        CommitChoices choices = {};                // how its files were to be committed
    };
    QList<Part> parts;
    QString summary;
    QUuid id = QUuid::createUuid();                // by which its toast finds it
};

}  // namespace qorv
