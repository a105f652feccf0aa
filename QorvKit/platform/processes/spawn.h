// The start of a program, for child processes and terminals alike: a session of its own, every signal as the system has
// it, and no descriptor but the three standard ones.

#pragma once

#include "platform/processes/descriptor.h"
#include "platform/processes/process.h"

#include <sys/types.h>

namespace qorv::process {

struct Pipe {
    Descriptor reading, writing;
};
Pipe newPipe();                                    // closed in children from birth, or parallel ones keep each other's pipes open
void neverBlock(const Descriptor&);

struct Standard {
    int input = -1, output = -1, errors = -1;      // -1: the null device
    QByteArray terminal = {};                      // opened as all three instead, and so becomes the controlling terminal
    QByteArray firstArgument = {};                 // when it shall not be the program's path
};

// A child that nobody has waited for yet, so its number and its group's cannot mean another process.
struct Started {
    pid_t id = 0;
    Descriptor end;                                // readable once it has ended
};

Started start(const Spawn&, const Standard&);      // throws LaunchError
void signalGroup(const Started&, int signal);
Exit reap(const Started&);                         // blocks until it has ended
void reapLater(Started, std::function<void(Exit)> ended = {});        // `ended` runs on the I/O thread

}  // namespace qorv::process
