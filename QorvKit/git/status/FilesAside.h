// Git puts changes aside while it works, and brings them back at its end: so do hook managers for what is not committed, and so
// does a pull, rebase or merge with `--autostash`. Here is told of the Git that others run, say in a terminal.

#pragma once

#include "platform/files/location.h"

#include <QList>

namespace qorv::Git {

enum class FilesAside {
    No,
    Perhaps,                                       // at any moment: a pull, rebase or merge runs, or a commit with hooks to come
    Yes,                                           // the files are not what the user has
};

// In this working tree, now. Only on this machine. Blocks for milliseconds.
FilesAside filesAside(const Location& repo);

// Whether a Git or one of its hooks runs here that keeps what files hold or writes over them, and waits for nobody. What is saved
// beside it may be lost: it has read the files before, or at least their length.
bool isUsingFiles(const Location& repo);

// Those of them in which a Git runs that is not from here. Asks the system once for all.
QList<Location> whereGitRuns(const QList<Location>& repositories);

}  // namespace qorv::Git
