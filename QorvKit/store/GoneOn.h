// While something takes its time, the user may go on to something else. What he had asked for then neither selects anything nor
// takes the keyboard: a message tells that it is there, with a button that leads to it.

#pragma once

#include "platform/tasks/errand.h"
#include "view/view.h"

namespace qorv {

class AppStore;

// Whether the user has pressed a key or clicked since he asked for what runs now, or for that errand.
bool hasGoneOn(const AppStore&, const Errand& = Errand::current());
void leadThere(AppStore&, const QString& message, const Action& there);  // runs `there` at once if he still waits for it

}  // namespace qorv
