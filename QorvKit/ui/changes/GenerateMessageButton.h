// Beside the button of a commit: lets the user's AI tool write its message, and stops it.

#pragma once

#include "store/assistant/MessageGeneration.h"
#include "view/view.h"

namespace qorv {

struct GenerateMessageButton : Component {
    MessageGeneration::Target target;
    Provided<AppStore> store = {};
    State<bool> hovering = false;

    View body();

   private:
    QString help(bool isRunning) const;
};

}  // namespace qorv
