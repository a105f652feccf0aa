// The projects of a window and their file trees.
#pragma once

#include "platform/tasks/observe.h"
#include "settings/Settings.h"

#include <QString>

#include <optional>

namespace qorv {

struct ProjectSettings {
    Observed<bool> projectTabs = false;            // as tabs above the window
    Observed<std::optional<double>> projectsHeight;
    Observed<int> scanDepth = 2;                   // how deep folders are searched for repositories, 1 to 8
    Observed<bool> followFile = false;             // the file tree selects the opened file
    Observed<bool> showIgnoredFiles = false;
    Observed<std::optional<QString>> treeOpenApp;  // opens files on a double click in the tree
};

}  // namespace qorv
