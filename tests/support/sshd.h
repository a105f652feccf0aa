// A real SSH server on this computer, so that every test can treat a folder here as one on a remote host.

#pragma once

#include "platform/process.h"
#include "support/folder.h"

#include <memory>

namespace qorv::test {

struct HostOptions {
    QString shell = {};                            // a command that serves in place of /bin/sh
    QString temporaryFolder = "/tmp";              // where the host keeps its temporary files
};

// Listens on a free port of 127.0.0.1 while it lives, with keys of its own. Every `ssh` that the program starts meanwhile
// knows them, since QORV_SSH_CONFIG says so; hence one host at a time.
class Host {
   public:
    explicit Host(const HostOptions& options = {});
    ~Host();
    Host(const Host&) = delete;
    Host& operator=(const Host&) = delete;

    SSHTarget target() const { return {.host = "127.0.0.1", .port = port}; }
    Location location(const QString& path) const { return target().location(path); }

    void cutConnections() const;                   // as if somebody had pulled the plug
    void acceptLogins() const;                     // as at first
    void refuseLogins() const;                     // as if the client had a wrong key
    void changeHostKey() const;                    // in the eyes of the client

   private:
    bool listens() const;

    Folder place;
    int port = 0;
    std::unique_ptr<process::Child> server;
};

}  // namespace qorv::test
