// Changes that were to stay out of a commit, and what its hooks have made of them. One that formats a file and adds it commits
// all of it; one that was ended in the middle may not have brought back what it had put aside. Git tells of neither.

#pragma once

#include "git/committing/CommitResult.h"
#include "git/committing/SeenChange.h"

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
    QSet<QString> files = {};                      // not ticked, or only in part. Without new ones, which come and go
    QHash<QString, SeenChange> inPart = {};
};
Changes of(const Project&);
void look(AppStore&, std::shared_ptr<Project>, const Changes& leftOut, const std::optional<WorkingTree::CommitResult>& made);

}  // namespace LeftOut
}  // namespace qorv
