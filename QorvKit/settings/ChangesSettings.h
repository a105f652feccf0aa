// The list of changes and the next commit. Lengths of panels that are absent are left to the panel, here and in all groups.
#pragma once

#include "platform/tasks/observe.h"
#include "settings/Settings.h"

namespace qorv {

struct ChangesSettings {
    Observed<bool> flatList = false;               // without folders
    Observed<bool> useStagingArea = false;         // commits take the index instead of the ticked files
    Observed<bool> confirmCommitPush = true;
    Observed<double> commitBoxHeight = 140;
    Observed<double> commitBoxWidth = 380;
};

}  // namespace qorv
