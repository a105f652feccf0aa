// What can be done with the changes of a group's repositories, in one list as if they were one repository's.

#pragma once

#include "model/GroupChangeTree.h"
#include "store/ChangeTargets.h"

#include <optional>

namespace qorv {

class AppStore;

namespace Groups {

// ---- The changes behind rows of the list, as far as its filter shows them ----

QList<ProjectChanges> changesOf(const QSet<QString>& rows, const AppStore&);
QList<ProjectChanges> selectedChanges(const AppStore&);                  // also that of the row with the keyboard
QList<ProjectChanges> actionChanges(const QString& row, const AppStore&);   // of a menu: the whole selection, if the row is in it
bool actsOnGroup(const AppStore&);                 // a command that is given now means the group's list

// ---- Selection ----

void selectRow(const std::optional<QString>& row, AppStore&);            // and shows it when it is a file
void followSelection(AppStore&);                   // the selected repository has moved on, in the viewer say
void followRefresh(const Project&, AppStore&);     // to a repository that has changes left
std::optional<QString> neighbour(int offset, const AppStore&);           // the next file's row, in any repository; ends are ends
void reveal(const QString& row, AppStore&);        // opens what hides it, and selects it

void toggleFolder(const ChangeRow&, AppStore&);
void expandAll(AppStore&);

// ---- Actions ----

void toggleInclusion(QList<ProjectChanges>, AppStore&);           // ticks all, or unticks them when all are ticked
void confirmRollBack(const QList<ProjectChanges>&, AppStore&);
void confirmDeleteNewFiles(const QList<ProjectChanges>&, AppStore&);

}  // namespace Groups
}  // namespace qorv
