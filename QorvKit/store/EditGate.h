// One undoable change, undo or commit at a time in each repository, whichever window it comes from. Work in others goes on: the
// hooks of a commit may take minutes.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/gate.h"

#include <QList>

#include <optional>
#include <vector>

namespace qorv::EditGate {

using Hold = std::vector<Gate::Hold>;

Task<Hold> enter(QList<Location> repositories);                          // waits for all of them
std::optional<Hold> tryEnter(const QList<Location>& repositories);       // none: one of them is busy
bool isBusy(const Location& repository);

}  // namespace qorv::EditGate
