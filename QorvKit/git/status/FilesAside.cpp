#include "git/status/FilesAside.h"

#include "git/Repositories.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/running.h"
#include "platform/text/text.h"

#include <QSet>

#include <algorithm>
#include <array>

#include <unistd.h>

namespace qorv::Git {

namespace {

bool isGit(pid_t id) {
    const QByteArray program = process::commandLine(id).value(0);
    return program.mid(program.lastIndexOf('/') + 1) == "git";
}

QString folderOf(pid_t id) { return files::linkTarget(fill("/proc/%1/cwd", id)).value_or(QString()); }

bool isEditor(pid_t id) {                          // for the message of a commit
    const QByteArrayList line = process::commandLine(id);
    const auto names = [&line](const char* part) {
        return std::ranges::any_of(line, [part](const QByteArray& word) { return word.contains(part); });
    };
    return names("COMMIT_EDITMSG") && !names("commit-msg");
}

// Git tells hooks which index to look at; the editor for the message as well, though it has the files as they are.
bool isHook(pid_t id) {
    const QByteArray environment = '\0' + process::told(id, "environ");
    return environment.contains(QByteArray("\0GIT_INDEX_FILE=", 16)) && !isEditor(id);
}

bool mayStash(pid_t id) {
    const QByteArrayList line = process::commandLine(id);
    return std::ranges::any_of(std::array{"pull", "rebase", "merge"},
                               [&line](const char* command) { return line.contains(command); });
}

// What a stopped rebase or merge has put aside lies there as well, until somebody goes on with it.
bool hasAutostash(const QString& folder) {
    const QString directory = gitFolder(folder);
    return std::ranges::any_of(std::array{"rebase-merge/autostash", "rebase-apply/autostash", "MERGE_AUTOSTASH"},
                               [&](const char* name) { return files::exists(join(directory, name)); });
}

}  // namespace

QList<Location> whereGitRuns(const QList<Location>& repositories) {
    QSet<QString> folders;
    for (const process::Running& other : process::allRunning())
        if (other.parent != getpid() && isGit(other.id)) folders.insert(folderOf(other.id));
    QList<Location> found = repositories;
    found.removeIf([&](const Location& repo) { return repo.isRemote() || !folders.contains(realPath(repo.path())); });
    return found;
}

FilesAside filesAside(const Location& repo) {
    if (repo.isRemote()) return FilesAside::No;
    const QString folder = realPath(repo.path());
    const auto all = process::allRunning();
    bool mayHaveStashed = false, mayCallHooks = false;
    for (const process::Running& git : all) {
        if (!isGit(git.id) || folderOf(git.id) != folder) continue;
        const auto hasStarted = [&](bool (*kind)(pid_t)) {
            return std::ranges::any_of(all,
                                       [&](const process::Running& other) { return other.parent == git.id && kind(other.id); });
        };
        if (hasStarted(isHook)) return FilesAside::Yes;
        mayHaveStashed |= mayStash(git.id);
        mayCallHooks |= process::commandLine(git.id).contains("commit") && !hasStarted(isEditor);
    }
    if (mayHaveStashed && hasAutostash(folder)) return FilesAside::Yes;
    return mayHaveStashed || mayCallHooks ? FilesAside::Perhaps : FilesAside::No;
}

}  // namespace qorv::Git
