// Keeps up with the remotes of a window's repositories as long as the window can be seen: every few minutes, as the user prefers,
// two repositories at a time in the whole program. It asks nothing, tells nothing, and gives way to whatever the user begins.

#pragma once

#include "platform/tasks/observe.h"
#include "platform/tasks/timers.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

class BackgroundFetch {
   public:
    explicit BackgroundFetch(AppStore&);
    void setOn(bool);                              // whether the window can be seen

   private:
    void pass();                                   // begins what is due
    void fetch(const std::shared_ptr<Project>&);

    AppStore& store;
    Alive alive;                                   // fetches may outlive the window
    Reader preference{[this] { soon = after(std::chrono::milliseconds(0), [this] { pass(); }); }};
    Timer soon, minutely;
};

}  // namespace qorv
