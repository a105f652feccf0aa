// An edition that is confined to the folders the user has chosen asks for those that it needs.

#pragma once

namespace qorv {

class AppStore;

namespace FolderAccess {

void askForHomeFolder(AppStore&);  // which also has the user's Git settings

}  // namespace FolderAccess
}  // namespace qorv
