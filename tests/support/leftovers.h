// For folders in /tmp that must go away even when the program that made them crashes or is killed.

#pragma once

#include <QByteArray>

#include <cstdlib>
#include <fcntl.h>
#include <unistd.h>

namespace qorv::test {

// A shell waits for the end of a pipe that nobody else holds than this program. The path may have no quotes.
inline void removeAtOurEnd(const QByteArray& folder) {
    int ends[2];
    if (pipe(ends) != 0) return;
    fcntl(ends[1], F_SETFD, FD_CLOEXEC);
    const QByteArray waiting = "(read -r _; rm -rf '" + folder + "') <&" + QByteArray::number(ends[0]) + " >/dev/null 2>&1 &";
    if (std::system(waiting.constData()) == 0) close(ends[0]);
}

}  // namespace qorv::test
