// Listens for the keys that the user wants for a command. While it does, no other command and no view hears a key.

#pragma once

#include "platform/input/input.h"
#include "platform/tasks/observe.h"

#include <QString>

#include <memory>
#include <optional>

namespace qorv {

class AppStore;

class ShortcutRecorder {
   public:
    Observed<std::optional<QString>> commandID;    // being recorded; none: it does not listen

    void start(const QString& commandID, AppStore&);
    void stop();

   private:
    bool handle(const InputEvent&, AppStore&);     // true: nobody else gets it

    std::unique_ptr<EventMonitor> monitor;         // there as long as `commandID`
};

}  // namespace qorv
