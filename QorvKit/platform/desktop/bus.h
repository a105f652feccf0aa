// Whether the desktop's message bus may be used at all. Asking for it where there is none can start one, and wait for it.

#pragma once

namespace qorv {

bool hasSessionBus();
bool hasSystemBus();

}  // namespace qorv
