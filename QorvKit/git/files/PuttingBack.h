// Putting the files of a record back on a host. `Undoing` has the rest of an undo.

#pragma once

#include "git/files/Record.h"
#include "platform/tasks/error.h"

#include <optional>

namespace qorv::WorkingTree {

// What became of one entry.
struct Fate {
    enum class Kind { restored, changed, copyGone, failed };
    Kind kind = Kind::failed;
    std::optional<Stamp> now = {}, before = {};
    std::optional<Error> error = {};
};
Fate failed(const Error& error);
Fate copyGone(const Entry& entry);

// One for each entry. Never throws.
QList<Fate> putBackThere(const QList<Entry>& entries, const Location& root);

}  // namespace qorv::WorkingTree
