#include "remote/BrokenLine.h"

#include "platform/tasks/taskrun.h"
#include "platform/tasks/tasks.h"
#include "remote/SSHConnection.h"

namespace qorv {

LineWatch::LineWatch(const Location& place) : host(place.sshTarget()) {
    if (host) failures = SSHConnection::connection(*host).failures();
}

void LineWatch::check() const {
    if (!host) return;
    if (const auto failure = SSHConnection::connection(*host).failureSince(failures)) throw BrokenLine(*failure);
}

Task<> hostAnswers(Location place) {
    const auto host = place.sshTarget();
    if (!host) co_return;
    co_await Pause{OnCancel::Resume, [&](Waker wake) { SSHConnection::connection(*host).atNextAnswer(std::move(wake)); }};
    // Where it is not the line, but a full disk, each question would set off the next one.
    co_await sleepFor(std::chrono::milliseconds(500));
}

}  // namespace qorv
