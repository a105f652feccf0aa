// An edition that is confined to the folders the user has chosen asks for those that it needs.

#pragma once

namespace qorv {

class Project;
class AppStore;

namespace FolderAccess {

void askForHomeFolder(AppStore&);  // which also has the user's Git settings

void grantAccess(AppStore&, Project&);             // asks for its folder or one above it

}  // namespace FolderAccess
}  // namespace qorv
