// The terminal panel of a window.

#pragma once

#include "platform/observe.h"

#include <QUuid>

#include <memory>
#include <optional>

namespace qorv {

class AppStore;

class TerminalManager {
   public:
    TerminalManager();

    std::weak_ptr<AppStore> store;

    Observed<bool> isVisible = false;              // kept in the preferences
    Observed<std::optional<QUuid>> focusedID;      // the tab with the keyboard

    void hide();
};

}  // namespace qorv
