// `qorvel folder` in a shell: the program itself, as its package has installed it or through a link in the user's own folder for
// programs.

#pragma once

#include <functional>

namespace qorv {

class AppStore;

bool isCommandLineToolInstalled();                 // blocks: workers only

// Makes the link and says how it went. `then` hears whether the tool is installed now.
void installCommandLineTool(AppStore&, std::function<void(bool)> then);

}  // namespace qorv
