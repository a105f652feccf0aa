// What the menus of commits and of refs offer to change, in the Log and in the commit graph alike. Each menu puts its own items
// around these.

#pragma once

#include "git/branches/GitRef.h"
#include "git/history/Commit.h"
#include "platform/windows/menu.h"

#include <QMap>

namespace qorv {

class AppStore;
class CommitLog;
class Project;

namespace RevisionMenus {

// What an item applies to: the whole selection, when the clicked commit is in it. In the order of the list.
QList<Commit> chosenCommits(const Commit& clicked, const QSet<QString>& selection, const QList<Commit>& listed);

// The menu of a commit from "New Branch Here…" to its end: also cherry-pick, revert, merge, rebase, reset and drop. The listed
// commits tell which of them the current branch has.
Menu commitMenu(AppStore&, Project&, const Commit& clicked, const QList<Commit>& chosen, const QList<Commit>& listed);
// That menu for a commit of a log. `linked`: all that it shows, when a search leaves out those between.
Menu commitMenu(AppStore&, Project&, const Commit& clicked, const CommitLog&, const QList<Commit>& linked = {});

// "Compare a with b", when the clicked commit is one of two that are selected; else nothing.
Menu compareSelected(AppStore&, Project&, const Commit& clicked, const CommitLog&);

// Merge, rebase, push, pull request, rename and delete, as the ref allows. `remotes`: their addresses by name.
Menu refItems(AppStore&, Project&, const GitRef&, const QMap<QString, QString>& remotes);

}  // namespace RevisionMenus
}  // namespace qorv
