// `qorvel folder` in a shell: the program itself, found through a link in the user's own folder for programs.

#pragma once

#include <QString>

#include <functional>
#include <optional>

namespace qorv {

std::optional<QString> commandLineToolSource();    // the program that the link leads to; none in a sandbox
bool isCommandLineToolInstalled();                 // read from the disk each time

// Replaces a link or file of the same name. `then` hears on the main thread whether the tool is installed now.
void installCommandLineTool(std::function<void(bool)> then);

}  // namespace qorv
