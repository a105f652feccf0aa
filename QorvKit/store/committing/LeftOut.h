// Looks after a commit whether its hooks have respected what was left out of it. A hook that formats a file and adds it commits
// all of it; one that was stopped may not have brought back what it had put aside. Git tells of neither.

#pragma once

#include "git/committing/CommitResult.h"
#include "git/committing/SeenChange.h"
#include "platform/tasks/task.h"

#include <QHash>
#include <QSet>
#include <QString>

#include <memory>
#include <optional>

namespace qorv {

class AppStore;
class Project;

namespace LeftOut {

struct Changes {
    QSet<QString> files = {};                      // not ticked, or only in part
    QSet<QString> newFiles = {};                   // which come and go anyway
    QHash<QString, QList<SeenChange>> inPart = {};
};
Changes of(const Project&);

struct Fate {
    QStringList committed = {}, committedInPart = {}, lost = {};

    bool isInCommit() const { return !committed.isEmpty() || !committedInPart.isEmpty(); }
};
Task<Fate> fate(std::shared_ptr<Project>, Changes leftOut, std::optional<WorkingTree::CommitResult> made);
// Tells the user of it.
void look(AppStore&, std::shared_ptr<Project>, const Changes& leftOut, const std::optional<WorkingTree::CommitResult>& made);

}  // namespace LeftOut
}  // namespace qorv
