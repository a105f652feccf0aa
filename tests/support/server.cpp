/*
 * Starts a server program on a loopback port and returns from the constructor once a connection to
 * it succeeds. The port is chosen first, because the caller needs it to build the command.
 */
#include "support/server.h"

#include "platform/desktop/socket.h"
#include "platform/text/text.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <thread>

namespace qorv::test {

namespace {

// Port 0 lets the kernel choose, and getsockname tells its choice. The descriptor closes on
// return, which leaves the number to the server.
int freePort() {
    const Descriptor any(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t length = sizeof address;
    auto* generic = reinterpret_cast<sockaddr*>(&address);
    if (bind(any.get(), generic, length) != 0 || getsockname(any.get(), generic, &length) != 0) throw Error{"no free port"};
    return ntohs(address.sin_port);
}

bool listens(int port) {
    try {
        Socket::connect("127.0.0.1", port);
        return true;
    } catch (const Error&) {
        return false;
    }
}

// Replaces whatever environment the command came with by that of the test program at this moment.
process::Spawn inOurEnvironment(process::Spawn command) {
    command.environment = processEnvironment();
    return command;
}

}  // namespace

Server::Server(const std::function<process::Spawn(const QString& port)>& command)
    : number(freePort()), child(inOurEnvironment(command(QString::number(number)))) {
    while (!listens(number)) {
        // A server that has ended is reported with the end of its error output instead of being
        // waited for.
        if (!child.running()) throw Error{"A server does not start: " + trimmedText(child.errTail())};
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

Server::~Server() {
    child.terminate();
    child.wait();                                  // it may still tidy up a folder that its owner is about to remove
}

}  // namespace qorv::test
