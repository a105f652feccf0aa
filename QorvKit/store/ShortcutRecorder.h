// Listens for the keys that the user wants for a command.

#pragma once

#include "platform/observe.h"

#include <QString>

#include <optional>

namespace qorv {

class ShortcutRecorder {
   public:
    Observed<std::optional<QString>> commandID;    // being recorded; none: it does not listen
};

}  // namespace qorv
