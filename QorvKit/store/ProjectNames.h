// What a project is called where nothing else tells which one is meant.

#pragma once

#include <QString>

namespace qorv {

class AppStore;
class Project;

// Its name. One of several with that name adds its host or, beside others of the same computer, the folder that differs:
// "app · far", "app · work".
QString shownName(const Project&, const AppStore&);
QString whichProject(const Project&, const AppStore&);       // a paragraph for questions; empty where its name is the only one

// A group is known by the key of its folder, which says "my%20apps" on a host.
QString groupName(const QString& folder);
QString groupPlace(const QString& folder);                   // "me@server:/srv/my apps"

}  // namespace qorv
