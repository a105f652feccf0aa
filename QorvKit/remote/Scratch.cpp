/*
 * Makes, fills and clears a temporary folder on the machine where the repository lies, by file
 * functions here or by shell commands on a host. Which of the two is decided by whether the
 * location has an SSH target. Remote steps that must succeed go through `runOrThrow`; `copy` turns
 * an `Error` into an empty result, and `remove` works quietly.
 */
#include "remote/Scratch.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/background.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"
#include "remote/FullDisk.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv {

namespace {

// `SSHSession::run` hands back a failed status like any other reply, so the callers here would go
// on with a file that isn't there.
SSHReply runOrThrow(const QString& command, const SSHTarget& target, const std::optional<QByteArray>& input = {}) {
    SSHReply reply = SSHSession::run(command, target, input);
    if (reply.status != 0) {
        const QString said = reply.errorText();
        throw SSHError(SSHError::Kind::remote, target, fullDiskIn(said, target.location("/tmp")).value_or(said));
    }
    return reply;
}

}  // namespace

Scratch Scratch::create(const Location& repo) {
    const auto target = repo.sshTarget();
    if (!target) return {Location::folder(newLocalFolder())};
    const SSHReply reply = runOrThrow(R"(mktemp -d "${TMPDIR:-/tmp}/qorvel.XXXXXX")", *target);
    const QString path = trim(pathFromBytes(reply.output)).toString();
    // Status 0 isn't enough: a relative or empty path would make later commands write relative to
    // whatever folder the shell starts in.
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

void Scratch::remove() const {
    const auto target = url.sshTarget();
    // What stays is swept later, with the folder of this process or by the host itself.
    if (!target) return quietly([&] { files::removeItem(url.path()); });
    const QString path = hostPath(url);
    // Has to fit the name given to `mktemp` in `create`: "/tmp/qorvel.a1B2c3" passes, "/tmp"
    // doesn't. If only one of them changes, folders stay behind.
    if (!path.contains("/qorvel.")) return;        // never one that we have not made
    // The outer lambda copies path and target, since this object may be gone before the worker
    // runs.
    runOnWorker(Lane::Work, nullptr, [=] { quietly([&] { SSHSession::run("rm -rf -- " + quoteShell(path), *target); }); });
}

}  // namespace qorv
