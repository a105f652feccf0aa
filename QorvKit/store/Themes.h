// Themes as files.

#pragma once

namespace qorv {

class AppStore;

namespace Themes {

void importTheme(AppStore&);                       // asks for the file
void exportTheme(AppStore&);

}  // namespace Themes
}  // namespace qorv
