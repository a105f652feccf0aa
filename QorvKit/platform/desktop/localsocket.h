// Sockets in a private folder, for talks between processes of one user.

#pragma once

#include "platform/processes/descriptor.h"

#include <QString>

#include <sys/socket.h>
#include <sys/un.h>

namespace qorv {

// The folder is reached through its descriptor: a socket's path holds only 107 bytes. Good as long as the object lives.
class LocalAddress {
   public:
    LocalAddress(const QString& folder, const QString& name);
    const char* path() const { return value.sun_path; }
    const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&value); }
    socklen_t size() const { return sizeof value; }

   private:
    Descriptor folder;
    sockaddr_un value{};
};

bool isOurUser(const Descriptor& socket);          // at the other end
Descriptor listenAt(const LocalAddress&);          // takes the address from a process that had it; none on failure

}  // namespace qorv
