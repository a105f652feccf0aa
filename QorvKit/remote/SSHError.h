// What goes wrong on the way to a host, or there.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/error.h"

#include <sys/types.h>

namespace qorv {

struct SSHError : Error {
    enum class Kind {
        authentication,  // the host refused the login
        hostKey,         // its key is unknown, changed or not acceptable
        network,         // not reached, login not finished, connection broken
        remote,          // connected, but the other side failed
    };
    SSHError(Kind kind, const SSHTarget& target, const QString& detail);
    static SSHError classify(const QString& errorOutput, const SSHTarget& target);       // of what `ssh` printed
    // The same after a request was sent: what it asked for may have been done.
    static SSHError unanswered(const QString& errorOutput, const SSHTarget& target);

    Kind kind;
    SSHTarget target;
    QString detail;                                // the words of `ssh` or of the host; may be empty
    // A request has failed there, and the disk had no room for the reason or for all of its output.
    static SSHError noRoom(const SSHTarget& target, const QString& folder);
    static SSHError notUnpacked(const SSHTarget& target);                // the input of a request, by no program there

    static constexpr int mayBeDone = -1;           // the `code` where Git was changing something: it goes on there without us

    bool wasSent = false;
    pid_t shell = 0;                               // that goes on with it there
    bool wasAnswered = false;                      // it has not succeeded there, and does not go on
};

// A command goes on there, perhaps to its good end, but its caller was called off.
struct GivenUp : Cancelled {
    pid_t shell = 0;
};

}  // namespace qorv
