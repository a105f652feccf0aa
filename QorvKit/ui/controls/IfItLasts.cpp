/*
 * Tells the content `true` only once `what` has stood for 200 milliseconds, and `false` until
 * then.
 */
#include "ui/controls/IfItLasts.h"

#include "platform/tasks/tasks.h"

namespace qorv {

View IfItLasts::body() {
    return view::ZStack({content(lasts && !what.isEmpty())}).task(what, [this] { return wait(); });
}

Task<> IfItLasts::wait() {
    lasts = false;
    if (what.isEmpty()) co_return;
    co_await sleepFor(std::chrono::milliseconds(200));
    lasts = true;
}

}  // namespace qorv
