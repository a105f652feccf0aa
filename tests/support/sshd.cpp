/*
 * Runs a real sshd on a loopback port, with its keys, settings and home in a temporary folder, and
 * names a matching client configuration in QORV_SSH_CONFIG. What sshd needs is written before it
 * starts; the client's files follow once the port is known. Later calls rewrite the key files to
 * change who is accepted, or send signals to the processes behind open connections.
 */
#include "support/sshd.h"

#include "platform/files/files.h"
#include "platform/text/text.h"

#include <QMultiHash>

namespace qorv::test {

namespace {

// The empty passphrase keeps ssh-keygen from asking; the public key lands beside `file` with
// ".pub" added.
void makeKey(const QString& file) {
    process::run({.program = "/usr/bin/ssh-keygen",
                  .args = {"-q", "-t", "ed25519", "-N", "", "-f", file},
                  .environment = processEnvironment()});
}

QByteArray knownHost(int port, const QByteArray& key) { return fill("[127.0.0.1]:%1 ", port).toUtf8() + key; }

}  // namespace

// `prepare` runs while `server` is being initialised, so `place` must already exist by then.
Host::Host(const HostOptions& options) : server([&](const QString& port) { return prepare(options, port); }) {
    place.write("known", knownHost(server.port(), place.read("host.pub")));
    // The client offers only its own key and trusts only the hosts in `known`, whatever agent or
    // system-wide list the machine has.
    place.write("ssh_config", fill("IdentityFile %1/client\nIdentitiesOnly yes\nIdentityAgent none\nUserKnownHostsFile %1/known\n"
                                   "GlobalKnownHostsFile /dev/null\nStrictHostKeyChecking yes\n",
                                   place.path())
                                  .toUtf8());
    qputenv("QORV_SSH_CONFIG", settings().toUtf8());
}

Host::~Host() {
    cutConnections();
    qunsetenv("QORV_SSH_CONFIG");
}

process::Spawn Host::prepare(const HostOptions& options, const QString& port) const {
    if (geteuid() == 0) files::makeFolders("/run/sshd", 0755);               // the server insists
    for (const char* key : {"host", "client"}) makeKey(place.path(key));
    // Copies client.pub, so the keys must have been made before.
    acceptLogins();
    place.write("home/.profile", "");
    QString settings = fill("ListenAddress 127.0.0.1\nPort %1\nHostKey %2/host\nAuthorizedKeysFile %2/authorized\n"
                            "PidFile %2/pid\nStrictModes no\nPermitRootLogin yes\nPasswordAuthentication no\n"
                            "KbdInteractiveAuthentication no\nMaxStartups 100\nLogLevel ERROR\n"
                            "SetEnv HOME=%2/home GIT_CONFIG_GLOBAL=%3/tests/support/gitconfig GIT_CONFIG_NOSYSTEM=1 TMPDIR=%4\n",
                            port, place.path(), QORV_SOURCE_FOLDER, options.temporaryFolder);
    // sshd runs this in place of the command that the client asks for.
    if (!options.shell.isEmpty()) settings += "ForceCommand " + options.shell + '\n';
    if (!options.banner.isEmpty()) {
        place.write("banner", options.banner);
        settings += fill("Banner %1/banner\n", place.path());
    }
    place.write("sshd_config", settings.toUtf8());
    // -D keeps sshd in the foreground, so the child started is the server itself; -e sends its log
    // to the error output, which is quoted when it does not start.
    return {.program = "/usr/sbin/sshd", .args = {"-D", "-e", "-f", place.path("sshd_config")}};
}

// Each connection has a server of its own below the one that listens. Where logins need no root, and in later versions, that
// one has another below it, which holds the line.
void Host::signalConnections(int signal) const {
    QMultiHash<pid_t, pid_t> servers;              // by parent
    const auto processes = files::list("/proc").value();
    for (const files::Entry& entry : processes) {
        const pid_t process = entry.name.toInt();
        // Names in /proc that are not numbers become 0 and are passed over.
        if (process <= 0) continue;
        const QByteArray state = files::readHead("/proc/" + entry.name + "/stat", 1000);     // "12 (name) S 11 …"
        // Without a closing bracket this also matches longer names such as sshd-session. A name
        // may hold spaces and brackets, so fields count from the last ')': " S 11 …" splits into
        // "", "S" and "11", and index 2 is the parent.
        if (state.contains("(sshd"))
            servers.insert(state.sliced(state.lastIndexOf(')') + 1).split(' ').value(2).toInt(), process);
    }
    // Starts below the listening server, which gets no signal itself and can go on accepting
    // connections.
    QList<pid_t> found = servers.values(place.read("pid").trimmed().toInt());
    // The list grows while it is walked, so children of children are found at any depth. An index
    // stays valid when appending moves the elements, an iterator would not.
    for (qsizetype i = 0; i < found.size(); i++) found += servers.values(found[i]);
    for (const pid_t process : found) kill(process, signal);
}

void Host::acceptLogins() const { place.write("authorized", place.read("client.pub")); }
void Host::refuseLogins() const { place.write("authorized", ""); }
// The client's key is a well-formed key but not the one the server shows, so strict checking
// refuses the host.
void Host::changeHostKey() const { place.write("known", knownHost(server.port(), place.read("client.pub"))); }

}  // namespace qorv::test
