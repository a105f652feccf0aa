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

// The hooks and filters that Git has started, without the programs that these have started. `command`: Git, or a shell that has
// started it.
Computer::Programs helpersOf(pid_t command, const Computer::Programs&);
// Programs of `leader`'s group that no longer descend from it, since those between them have ended. So may `leader` have.
Computer::Programs orphansOf(pid_t leader, const Computer::Programs&);

}  // namespace qorv::process
