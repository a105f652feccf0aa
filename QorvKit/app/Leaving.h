// Before a window closes or the program ends: nothing that its user would miss is lost without a word.

#pragma once

#include "platform/tasks/task.h"

#include <QList>

#include <functional>
#include <memory>

namespace qorv {

class AppStore;

enum class Leaving { closing, quitting, restarting };

// Saves, and waits until nothing is being written any more, at most 15 seconds for each window.
Task<> finishWriting(QList<std::shared_ptr<AppStore>>);

// Does that first, then asks about edits that could not be saved, else about commits that still run, else about pushes, else
// about programs in terminals; the dialog stands in the first window that is concerned. `leave` runs when there is nothing to
// ask, or when the user agrees.
Task<> askToLeave(Leaving, QList<std::shared_ptr<AppStore>>, std::function<void()> leave);

}  // namespace qorv
