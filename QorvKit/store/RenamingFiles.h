// What was typed in a file follows it when it gets another name.

#pragma once

namespace qorv {

class AppStore;
class Project;

void followTypedTexts(Project&, AppStore&);        // after a refresh: where Git tells of a renaming, say by `git mv` in a terminal

}  // namespace qorv
