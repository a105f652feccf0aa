/*
 * Looks through the processes of this machine for a git whose current folder is the working tree
 * and which has a hook as its direct child.
 */
#include "git/committing/RunningHooks.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/running.h"

#include <algorithm>

namespace qorv::Git {

namespace {

bool isGit(pid_t id) {
    const QByteArray program = process::commandLine(id).value(0);
    return program.mid(program.lastIndexOf('/') + 1) == "git";
}

// Git tells hooks which index to look at; the editor for the message as well, though it has the files as they are.
bool isHook(pid_t id) {
    // Variables are separated by zero bytes. One more in front lets the first variable match like
    // the others, and the length of 16 is given because the pattern itself begins with a zero
    // byte.
    const QByteArray environment = '\0' + process::told(id, "environ");
    if (!environment.contains(QByteArray("\0GIT_INDEX_FILE=", 16))) return false;
    const QByteArrayList line = process::commandLine(id);
    // An editor is told by the message file among its arguments. The commit-msg hook gets that
    // file, too, so its name makes it count again.
    const auto names = [&line](const char* part) { return std::ranges::any_of(line, [part](const QByteArray& word) { return word.contains(part); }); };
    return !names("COMMIT_EDITMSG") || names("commit-msg");
}

}  // namespace

bool areHooksRunning(const Location& repo) {
    if (repo.isRemote()) return false;
    const QString folder = realPath(repo.path());
    const auto all = process::allRunning();
    return std::ranges::any_of(all, [&](const process::Running& git) {
        const auto isStartedByIt = [&](const process::Running& other) { return other.parent == git.id && isHook(other.id); };
        return isGit(git.id) && files::linkTarget("/proc/" + QString::number(git.id) + "/cwd") == folder && std::ranges::any_of(all, isStartedByIt);
    });
}

}  // namespace qorv::Git
