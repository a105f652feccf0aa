// A real SSH server on this computer, so that every test can treat a folder here as one on a remote host.

#pragma once

#include "support/folder.h"
#include "support/server.h"

#include <csignal>

namespace qorv::test {

struct HostOptions {
    QString shell = {};                            // shell text that serves in place of /bin/sh; see `hostShells`
    QString temporaryFolder = "/tmp";              // where the host keeps its temporary files
    QByteArray banner = {};                        // greets before a login
};

// Hosts are not all alike: their shells, their tools, and what a login prints before anybody asks.
inline constexpr const char* hostShells[] = {
    "exec dash",
    "exec bash --posix",
    "mkdir -p ~/bin; busybox --install -s ~/bin; export SHELL=/bin/false PATH=~/bin:$PATH; exec busybox sh",
    "echo '@@QV 0 5 5'; exec sh",
    // `stat` and `base64` as BSD and macOS have them
    R"(mkdir -p ~/bin; cd ~/bin; echo '[ "$1" = -D ] && exec /usr/bin/base64 -d' >base64; )"
    R"(echo '[ "$1" = -f ] || exit 1; f=$(echo "$2" | sed "s/%m/%Y/; s/%Xp/%f/; s/%z/%s/; s/%c/%Z/; s/%N/%n/"); )"
    R"(shift 2; exec /usr/bin/stat -c "$f" "$@"' >stat; chmod +x *; export SHELL=/bin/false PATH=~/bin:$PATH; cd; exec sh)",
};

// Every `ssh` that the program starts while it lives knows its keys, since QORV_SSH_CONFIG says so; hence one host at a time.
class Host {
   public:
    explicit Host(const HostOptions& options = {});
    ~Host();

    SSHTarget target() const { return {.host = "127.0.0.1", .port = server.port()}; }
    Location location(const QString& path) const { return target().location(path); }
    QString settings() const { return place.path("ssh_config"); }        // for an `ssh` that the test starts

    QString home() const { return place.path("home"); }
    void cutConnections() const { signalConnections(SIGKILL); }          // as if somebody had pulled the plug
    void fallSilent() const { signalConnections(SIGSTOP); }              // on the open connections
    void speakAgain() const { signalConnections(SIGCONT); }
    void acceptLogins() const;                     // as at first
    void refuseLogins() const;                     // as if the client had a wrong key
    void changeHostKey() const;                    // in the eyes of the client

   private:
    void signalConnections(int signal) const;
    process::Spawn prepare(const HostOptions& options, const QString& port) const;

    Folder place;
    Server server;
};

}  // namespace qorv::test
