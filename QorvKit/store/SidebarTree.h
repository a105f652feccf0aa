// The projects as a tree, and their order.

#pragma once

#include "model/ProjectTree.h"

#include <QList>
#include <QSet>
#include <QString>
#include <QUuid>

#include <optional>

namespace qorv {

class AppStore;
class Project;

namespace SidebarTree {

struct SidebarSections {
    QList<ProjectTree::Line> main, aside;
};
QList<ProjectTree::Line> sidebarLines(const AppStore&);
QList<ProjectTree::Line> allLines(const AppStore&);                      // also those that are folded away
SidebarSections splitSetAside(const AppStore&, const QList<ProjectTree::Line>&);
QString asideKey(const AppStore&, const ProjectTree::Line&);             // under which the line is set aside
QList<QUuid> projectIDs(const AppStore&, const ProjectTree::Line&);      // that move with it
QSet<int> projectIndices(const AppStore&, const QString& query);         // found by the search
QList<ProjectTree::Row> sidebarRows(const AppStore&, const QSet<int>& projects);  // with all that they stand under
QList<Project*> withNestedProjects(const AppStore&, const QList<int>& indices);
QList<QList<int>> siblingLists(const AppStore&);   // within which projects move
void moveProject(AppStore&, const Project&, int offset);
void moveProjects(AppStore&, const QList<QUuid>& ids, const std::optional<QUuid>& before);  // none: to the end
void toggleProjectCollapsed(AppStore&, Project&);
void toggleGroupCollapsed(AppStore&, const QString& folder);
void ungroup(AppStore&, const QString& folder);    // its projects stay
void setAside(AppStore&, const QString& key, bool aside);
void clearSetAside(AppStore&);
void toggleSetAsideFolded(AppStore&);
int setAsideChangeCount(const AppStore&);
int hiddenChangeCount(const AppStore&, const Project&);                  // below a collapsed project
int indexOf(const AppStore&, const QUuid& projectID);                    // -1: not in the window
ProjectTree::Parents projectNesting(const AppStore&);
void revealInSidebar(AppStore&, const Project&);
void updateDormancy(AppStore&);                    // worktrees that nobody sees need no refresh

}  // namespace SidebarTree
}  // namespace qorv
