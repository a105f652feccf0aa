// What the system tells of running processes, other programs' too. They may end at any moment, and then nothing is told. In
// containers those that have ended may be listed for good, since nobody there asks for their end.

#pragma once

#include <QByteArray>
#include <QByteArrayList>

#include <optional>
#include <vector>

#include <sys/types.h>

namespace qorv::process {

struct Running {
    pid_t id = 0, parent = 0, group = 0, session = 0;
    qint64 began = 0;                              // by the system's clock: a number may soon be another process's
    QByteArray name = {};                          // of its program's file, without folders and cut to 15 letters
    bool operator==(const Running&) const = default;
};

std::optional<Running> running(pid_t);
std::vector<Running> allRunning();
bool groupRuns(pid_t group);
QByteArrayList commandLine(pid_t);                 // the program as it was called, and its arguments
QByteArray told(pid_t, const char* file);          // one of those below /proc/ID

}  // namespace qorv::process
