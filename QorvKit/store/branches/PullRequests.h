// The page on which a hosting site opens a pull request for a branch.

#pragma once

#include "git/branches/GitRef.h"

#include <QMap>

namespace qorv {

class AppStore;
class Project;

namespace PullRequests {

bool canOpen(const GitRef&, const QMap<QString, QString>& remotes);        // `remotes`: their addresses by name
// For a local branch: from where it is pushed.
void open(AppStore&, Project&, const GitRef&, const QMap<QString, QString>& remotes);

}  // namespace PullRequests
}  // namespace qorv
