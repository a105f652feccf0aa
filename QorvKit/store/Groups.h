// Folders whose repositories stand together, and are shown together.

#pragma once

#include <QList>
#include <QString>

#include <optional>

namespace qorv {

class AppStore;
class Project;

namespace Groups {

std::optional<QString> activeGroup(const AppStore&);                     // the one shown, while it still has members
QList<Project*> projectsInGroup(const AppStore&, const QString& folder);  // in the sidebar's order
void openGroup(AppStore&, const QString& folder);
void focusGroupMember(AppStore&, Project&, const std::optional<QString>& changeID);  // without leaving the group

}  // namespace Groups
}  // namespace qorv
