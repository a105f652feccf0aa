#include "platform/mainthread.h"

#include <thread>

namespace qorv {

// Statics are initialised by the thread that runs main().
static const std::thread::id mainThread = std::this_thread::get_id();

bool isMainThread() { return std::this_thread::get_id() == mainThread; }

}  // namespace qorv
