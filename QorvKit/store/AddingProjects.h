// Repositories come in by the folders that the user points at, here or on a host. What the search has left out is told.

#pragma once

#include "platform/files/location.h"

#include <QList>

namespace qorv {

class Project;
class AppStore;

namespace AddingProjects {

void tellOfLimit(AppStore&, int added);            // more than one folder may stand for
void tellOfDeeper(AppStore&, bool hasFound);       // further down than is searched; `hasFound`: others are in the list now

void addFolders(AppStore&, const QList<Location>&);                      // those around or below; a file means the one around it
void chooseProjectsToAdd(AppStore&);
void chooseFolderForNewWindow(AppStore&);
void reportNoRepository(AppStore&, const Location& folder);              // only says so, and why
std::shared_ptr<Project> listedProject(const AppStore&, const Location&);  // by any of its paths; none: not in the window
std::shared_ptr<Project> addProject(AppStore&, const Location&);         // and reads it
void followLink(AppStore&, Project&);              // to where the path that it is listed by leads now

}  // namespace AddingProjects
}  // namespace qorv
