// Hosts that have no room left for what commands there say. Many questions stay without an answer then, and not all who ask have
// a place for the reason: so the user hears it from here, too.

#pragma once

#include "remote/SSHError.h"

#include <functional>

namespace qorv::FullHosts {

void listen(std::function<void(const SSHError&)>);           // called on workers, every ten minutes at most for each host
void note(const SSHError& noRoom);                           // of any command

}  // namespace qorv::FullHosts
