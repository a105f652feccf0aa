// The sections of the settings page, each in a file of its own. All windows share the preferences, so a control only writes its
// own, and all that obeys the preference follows.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct GeneralSection : Component {
    Provided<AppStore> store = {};
    View body();

   private:
    View language() const;
    View keymap() const;
};

struct FontsSection : Component {
    Provided<AppStore> store = {};
    View body();
};

struct ViewerSection : Component {
    Provided<AppStore> store = {};
    View body();
};

struct GitSection : Component {
    Provided<AppStore> store = {};
    View body();
};

// Other programs that Qorvel starts.
struct ToolsSection : Component {
    Provided<AppStore> store = {};
    View body();
};

}  // namespace qorv
