// What this computer has for the settings to choose from. Each opening of the page looks anew, and shows meanwhile what was found
// the last time.

#pragma once

#include "platform/processes/programs.h"
#include "platform/tasks/observe.h"
#include "settings/ExternalEditor.h"

#include <QStringList>

namespace qorv {

struct Installed {
    static Installed& shared();
    void look();

    Observed<QStringList> codeFonts;               // families
    Observed<QList<ExternalEditor>> editors;
    Observed<std::vector<Program>> programs;       // of the desktop, those that open files
    Observed<QStringList> assistants;              // commands of the known AI tools
    Observed<QStringList> shells;
    Observed<bool> commandLineTool = false;
};

}  // namespace qorv
