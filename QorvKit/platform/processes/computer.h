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
    };
    using Programs = std::vector<Program>;

    virtual ~Computer() = default;
    virtual Programs programs() = 0;
    virtual void signal(const Programs&, int number) = 0;
};
Computer& thisComputer();

Computer::Programs startedBy(pid_t, const Computer::Programs&);          // the nearest first
bool isGit(const Computer::Program&);              // its own programs, and the scripts among them

}  // namespace qorv::process
