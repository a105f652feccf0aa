#include "remote/Scratch.h"

#include "platform/background.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/stop.h"
#include "platform/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv {

namespace {

SSHReply runOrThrow(const QString& command, const SSHTarget& target, const std::optional<QByteArray>& input = {}) {
    SSHReply reply = SSHSession::run(command, target, input);
    if (reply.status != 0) throw SSHError(SSHError::Kind::remote, target, reply.errorText());
    return reply;
}

// For cleaning up, where a failure changes nothing.
void removeThere(const QString& command, const SSHTarget& target) {
    const Shield shield;
    try {
        SSHSession::run(command, target);
    } catch (const SSHError&) {
        // The host's own sweep of its temporary folder gets it.
    }
}

void removeHere(const QString& path) {
    try {
        files::removeItem(path);
    } catch (const Error&) {
        // Swept with the folder of this process.
    }
}

}  // namespace

Scratch Scratch::create(const Location& repo) {
    const auto target = repo.sshTarget();
    if (!target) return {Location::folder(newLocalFolder())};
    const SSHReply reply = runOrThrow(R"(mktemp -d "${TMPDIR:-/tmp}/qorvel.XXXXXX")", *target);
    const QString path = trim(pathFromBytes(reply.output)).toString();
    if (!path.startsWith('/') && !hasDriveLetterPrefix(path)) throw SSHError(SSHError::Kind::remote, *target, reply.errorText());
    return {target->location(path)};
}

Location Scratch::write(const QString& name, const QByteArray& bytes) const {
    const Location file = url.child(name);
    if (const auto target = url.sshTarget()) {
        runOrThrow("cat >" + quoteShell(hostPath(file)), *target, bytes);
    } else {
        files::removeItem(file.path());            // not `writeAtomic`, which waits for the disk
        files::createFile(file.path(), bytes, 0600);
    }
    return file;
}

std::optional<Location> Scratch::copy(const Location& source, const QString& name) const {
    const Location file = url.child(name);
    try {
        if (const auto target = url.sshTarget()) {
            runOrThrow("cp -p -- " + quoteShell(hostPath(source)) + ' ' + quoteShell(hostPath(file)), *target);
        } else {
            files::copyItem(source.path(), file.path());
        }
        return file;
    } catch (const Error&) {
        return {};
    }
}

void Scratch::removeFile(const QString& name) const {
    const Location file = url.child(name);
    if (const auto target = url.sshTarget()) {
        removeThere("rm -f -- " + quoteShell(hostPath(file)), *target);
    } else {
        removeHere(file.path());
    }
}

void Scratch::remove() const {
    const auto target = url.sshTarget();
    if (!target) return removeHere(url.path());
    const QString path = hostPath(url);
    if (!path.contains("/qorvel.")) return;        // never one that we have not made
    runOnWorker(Lane::Work, nullptr, [=] { removeThere("rm -rf -- " + quoteShell(path), *target); });
}

}  // namespace qorv
