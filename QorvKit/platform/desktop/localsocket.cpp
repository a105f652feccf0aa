/*
 * Builds Unix socket addresses through an open folder descriptor, opens listeners on them, and
 * asks the kernel which user is at the other end.
 */
#include "platform/desktop/localsocket.h"

#include "platform/files/paths.h"

#include <cstdio>

#include <fcntl.h>

namespace qorv {

LocalAddress::LocalAddress(const QString& place, const QString& name)
    : folder(open(pathToBytes(place).constData(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {
    value.sun_family = AF_UNIX;
    // Descriptor 7 and the name "x" give "/proc/self/fd/7/x", however deep the folder lies.
    snprintf(value.sun_path, sizeof value.sun_path, "/proc/self/fd/%d/%s", folder.get(), pathToBytes(name).constData());
}

bool isOurUser(const Descriptor& socket) {
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(socket.get(), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
}

Descriptor listenAt(const LocalAddress& address) {
    // A name left behind by an ended process would make bind fail with EADDRINUSE.
    unlink(address.path());
    Descriptor waiting(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    const bool isOpen = bind(waiting.get(), address.get(), address.size()) == 0 && listen(waiting.get(), 64) == 0;
    return isOpen ? std::move(waiting) : Descriptor();
}

}  // namespace qorv
