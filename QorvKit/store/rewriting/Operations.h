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
void showFiles(AppStore&);                         // the list with those that it speaks of

// For `DialogRequest::isOver`: true once `isThere` has held and holds no more. At first the status may not know of it yet.
std::function<bool()> onceGone(Project&, std::function<bool(const RepoStatus&)> isThere);

}  // namespace Operations
}  // namespace qorv
