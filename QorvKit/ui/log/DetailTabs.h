// What the details of a commit show: its message, its files or both.

#pragma once

#include "settings/Settings.h"
#include "view/view.h"

namespace qorv {

struct DetailTabs : Component {
    Settings::LogDetails selection;
    std::function<void(Settings::LogDetails)> pick;

    View body();
};

}  // namespace qorv
