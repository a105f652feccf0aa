// Git on a host puts changes aside while a hook works there, or for a pull, rebase or merge with `--autostash` from any
// program, and brings them back at its end: what is written meanwhile would be lost. `git/status/FilesAside.h` tells of this
// computer.

#pragma once

#include <QString>

#include <initializer_list>

namespace qorv {

// Where Git keeps them, in its own folder.
inline constexpr const char* autostashFiles[] = {"MERGE_AUTOSTASH", "rebase-merge/autostash", "rebase-apply/autostash"};

// Of Git: they keep what files hold, or write over them.
inline constexpr std::initializer_list<const char*> commandsOnFiles = {
    "add", "commit", "stash", "reset", "checkout", "checkout-index", "read-tree", "restore",
    "switch", "merge", "rebase", "cherry-pick", "revert", "am", "apply"};

// Gives a script that has the path of a file in `f` the command `__qv_aside`. While that is so, it ends the script with status 6
// and the id of the program, for `holdUntilEnded`. The same goes for a Git that is just using the files, but that mostly ends
// while it is looked for as many times as the command is told.
const QString& refusalWhileAside();

}  // namespace qorv
