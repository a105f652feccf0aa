// The main thread, where everything lives that has to do with windows, models and timers.

#pragma once

namespace qorv {

bool isMainThread();

}  // namespace qorv
