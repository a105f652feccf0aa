/*
 * Finds out which operation a repository is in the middle of by looking for the entries that Git
 * leaves in its directory, without running Git. A local directory is probed entry by entry, a
 * remote one with a single shell command. In both cases the order of `traces` decides when several
 * entries exist. The message that Git prepared for a merge is read from the same directory.
 */
#include "git/RepoOperation.h"

#include "platform/files.h"
#include "platform/text.h"
#include "remote/HostFiles.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

namespace qorv::Git {

namespace {

// A rebase comes first: while it stops at a commit, the entries of the others may exist too.
const std::pair<const char*, RepoOperation> traces[] = {
    {"rebase-merge", RepoOperation::rebase}, {"rebase-apply", RepoOperation::rebase},
    {"MERGE_HEAD", RepoOperation::merge},    {"CHERRY_PICK_HEAD", RepoOperation::cherryPick},
    {"REVERT_HEAD", RepoOperation::revert},
};

// What of the traces exists, asked in one exchange.
QStringList tracesOnHost(const Location& gitDirectory, const SSHTarget& host) {
    QString command = "cd -- " + quoteShell(hostPath(gitDirectory)) + " && for name in";
    for (const auto& [name, operation] : traces) command += QString(' ') + name;
    try {
        // Prints one name per line for each entry that exists. If `cd` fails the loop does not
        // run, and nothing is found.
        const SSHReply reply = SSHSession::run(command + "; do [ -e \"$name\" ] && echo \"$name\"; done", host);
        return decode(reply.output).split('\n');
    } catch (const Error&) {
        // A host that cannot be asked counts as one with no operation under way.
        return {};
    }
}

}  // namespace

std::optional<RepoOperation> currentOperation(const Location& gitDirectory) {
    const std::optional<SSHTarget> host = gitDirectory.sshTarget();
    const QStringList onHost = host ? tracesOnHost(gitDirectory, *host) : QStringList();
    for (const auto& [name, operation] : traces)
        if (host ? onHost.contains(name) : files::exists(gitDirectory.child(name).path())) return operation;
    return {};
}

std::optional<QString> mergeMessage(const Location& gitDirectory) {
    const auto bytes = HostFiles::readRegularFile(gitDirectory.child("MERGE_MSG"));
    if (!bytes) return {};
    QStringList kept = decode(*bytes).split('\n');
    // "Merge branch 'x'", a blank line and "# Conflicts:" come out as "Merge branch 'x'"; a
    // message made only of comments gives none.
    kept.removeIf([](const QString& line) { return line.startsWith('#'); });
    const QString message = trim(kept.join('\n')).toString();
    return message.isEmpty() ? std::nullopt : std::optional(message);
}

}  // namespace qorv::Git
