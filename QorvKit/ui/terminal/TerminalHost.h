// The live terminal of a tab.

#pragma once

#include "view/view.h"

namespace qorv {

class TerminalSession;

View terminalHost(const std::shared_ptr<TerminalSession>&);

}  // namespace qorv
