// The first row of the viewer: what is shown, and the buttons for how. Where there is little room it drops parts step by step.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct ViewerHeader : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();

   private:
    // Each also leaves out what those before it do.
    enum class Room { Ample, NoCounter, NoLayout, NoSteps, FewButtons, CloseOnly };

    View row(Room room);
    View subject(Room room);
    View unsavedMark();
    View statistics(Room room);
    View buttons(Room room);
    View markdownButtons();
    View markdownButton();                         // in place of those, where there is little room
    View stepButtons();
    QString layoutHelp(const QString& title) const;
    View unifiedButton();
    View layoutButtons(bool showsBoth);            // both texts, side by side or in one column
    View textButtons(bool isPlainFile, bool showsBoth);
    View blameButton();
    View findButton();
};

}  // namespace qorv
