// While something takes its time, the user may go on to something else. What was asked for then neither selects anything nor
// takes the keyboard: a message tells that it is there, with a button that leads to it.

#pragma once

#include "platform/tasks/errand.h"
#include "view/view.h"

#include <chrono>

namespace qorv {

class AppStore;

// Whether the user has pressed a key or clicked since asking for what runs now, or for that errand.
bool hasGoneOn(const AppStore&, const Errand& = Errand::current());
void leadThere(AppStore&, const QString& message, const Action& there);  // runs `there` at once if its user still waits

constexpr auto soon = std::chrono::milliseconds(300);                    // nobody has noticed by then that nothing has come

// Gives the keyboard to a file that was chosen in a search by that errand's key. If it comes late, the next keys may still be
// meant for the search: nothing is typed until there was none for a quarter of a second.
void typeInOpened(AppStore&, const Errand&);

}  // namespace qorv
