// A merge, rebase, cherry-pick or revert that Git has stopped in the middle of: going on, leaving a commit out, going back.

#pragma once

#include <QStringList>

#include <functional>

namespace qorv {

class AppStore;
class Project;
struct RepoStatus;

namespace Operations {

void proceed(AppStore&, Project&);                 // a merge goes on with its commit
void skip(AppStore&, Project&);                    // the commit at which it has stopped; asks when there is something to lose
void confirmAbort(AppStore&, Project&);

// What to do about conflicts, however they came about. `next` tells what comes after that.
void showConflictHelp(AppStore&, Project&, const QString& title, const QString& next = {});

// For `DialogRequest::isOver`: the repository was seen like that, and no longer is. A dialog may be there before its status.
std::function<bool()> onceGone(Project&, std::function<bool(const RepoStatus&)> isThere);

}  // namespace Operations
}  // namespace qorv
