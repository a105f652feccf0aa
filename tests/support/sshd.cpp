#include "support/sshd.h"

#include "platform/files.h"
#include "platform/socket.h"
#include "platform/text.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <csignal>
#include <thread>

namespace qorv::test {

namespace {

int freePort() {
    const Descriptor any(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t length = sizeof address;
    auto* generic = reinterpret_cast<sockaddr*>(&address);
    if (bind(any.get(), generic, length) != 0 || getsockname(any.get(), generic, &length) != 0) throw Error{"no free port"};
    return ntohs(address.sin_port);
}

void makeKey(const QString& file) {
    process::run({.program = "/usr/bin/ssh-keygen", .args = {"-q", "-t", "ed25519", "-N", "", "-f", file}, .environment = processEnvironment()});
}

}  // namespace

Host::Host(const HostOptions& options) : port(freePort()) {
    if (geteuid() == 0) files::makeFolders("/run/sshd", 0755);               // the server insists
    for (const char* key : {"host", "client"}) makeKey(place.path(key));
    acceptLogins();
    place.write("known", fill("[127.0.0.1]:%1 ", port).toUtf8() + place.read("host.pub"));
    place.write("home/.profile", "");

    QString settings = fill("ListenAddress 127.0.0.1\nPort %1\nHostKey %2/host\nAuthorizedKeysFile %2/authorized\n"
                            "PidFile %2/pid\nStrictModes no\nPermitRootLogin yes\nPasswordAuthentication no\n"
                            "KbdInteractiveAuthentication no\nMaxStartups 100\nLogLevel ERROR\n"
                            "SetEnv HOME=%2/home GIT_CONFIG_GLOBAL=%3/tests/support/gitconfig GIT_CONFIG_NOSYSTEM=1 TMPDIR=%4\n",
                            port, place.path(), QORV_SOURCE_FOLDER,
                            options.temporaryFolder);
    if (!options.shell.isEmpty()) settings += "ForceCommand " + options.shell + '\n';
    place.write("sshd_config", settings.toUtf8());
    place.write("ssh_config", fill("IdentityFile %1/client\nIdentitiesOnly yes\nIdentityAgent none\nUserKnownHostsFile %1/known\n"
                                   "GlobalKnownHostsFile /dev/null\nStrictHostKeyChecking yes\n",
                                   place.path())
                                  .toUtf8());
    qputenv("QORV_SSH_CONFIG", place.path("ssh_config").toUtf8());

    server = std::make_unique<process::Child>(process::Spawn{.program = "/usr/sbin/sshd",
                                                             .args = {"-D", "-e", "-f", place.path("sshd_config")},
                                                             .environment = processEnvironment()});
    while (!listens()) {
        if (!server->running()) throw Error{"sshd does not start: " + trimmedText(server->errTail())};
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

Host::~Host() {
    cutConnections();
    server->terminate();
    server->wait();                                // it tidies its own folder up
    qunsetenv("QORV_SSH_CONFIG");
}

void Host::cutConnections() const {
    const QByteArray parent = place.read("pid").trimmed();
    const auto processes = files::list("/proc").value();
    for (const files::Entry& entry : processes) {
        const pid_t process = entry.name.toInt();
        if (process <= 0) continue;
        const QByteArray state = files::readHead("/proc/" + entry.name + "/stat", 1000);     // "12 (name) S 11 …"
        if (state.sliced(state.lastIndexOf(')') + 1).split(' ').value(2) == parent) kill(process, SIGKILL);
    }
}

bool Host::listens() const {
    try {
        Socket::connect("127.0.0.1", port);
        return true;
    } catch (const Error&) {
        return false;
    }
}

void Host::acceptLogins() const { place.write("authorized", place.read("client.pub")); }

void Host::refuseLogins() const { place.write("authorized", ""); }

void Host::changeHostKey() const {
    place.write("known", fill("[127.0.0.1]:%1 ", port).toUtf8() + place.read("client.pub"));
}

}  // namespace qorv::test
