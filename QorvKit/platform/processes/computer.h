// Who has started what on a computer: on this one, or on a host that tells of it.

#pragma once

#include <QByteArrayList>

#include <vector>

#include <sys/types.h>

namespace qorv::process {

class Computer {
   public:
    struct Program {
        pid_t id = 0, parent = 0;
        QByteArrayList words = {};                 // as it was called, and its arguments
        pid_t group = 0;                           // the same for all that was started together
    };
    using Programs = std::vector<Program>;

    virtual ~Computer() = default;
    virtual Programs programs() = 0;
    virtual void signal(const Programs&, int number) = 0;
};
Computer& thisComputer();

Computer::Programs startedBy(pid_t, const Computer::Programs&);          // the nearest first
bool isGit(const Computer::Program&);              // its own programs, and the scripts among them

// What Git has started that is no part of it, hooks and filters: the first of each line. `command`: Git, or a shell that has
// started it.
Computer::Programs helpersOf(pid_t command, const Computer::Programs&);
// Those of a program's group that are no longer below it: who has started them has ended. It may have ended, too.
Computer::Programs orphansOf(pid_t leader, const Computer::Programs&);

}  // namespace qorv::process
