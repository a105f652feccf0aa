// Whoever asks for something that takes a while goes on to something else. What comes then neither selects anything nor takes the
// keyboard: a message tells of it, and its button leads there.

#pragma once

#include "platform/tasks/errand.h"
#include "view/view.h"

namespace qorv {

class AppStore;

// The user has pressed something in the window since asking for what runs now, or for that errand.
bool hasGoneOn(const AppStore&, const Errand& = Errand::current());
void leadThere(AppStore&, const QString& message, const Action& there);  // at once when he still waits for it

}  // namespace qorv
