#include "git/status/FilesAside.h"

#include "git/Fields.h"
#include "git/Repositories.h"
#include "git/stashes/LeftEdits.h"
#include "git/status/StaleIndex.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/running.h"
#include "platform/text/text.h"
#include "remote/FilesAsideThere.h"

#include <QSet>

#include <algorithm>

#include <unistd.h>

namespace qorv::Git {

namespace {

bool isGit(const process::Running& one) { return one.name == "git"; }

QString folderOf(pid_t id) { return files::linkTarget(fill("/proc/%1/cwd", id)).value_or(QString()); }

// Also where the folder has another name for it, as in a container.
bool worksIn(const QString& folder, pid_t id) {
    const auto place = files::target(fill("/proc/%1/cwd", id)), wanted = files::target(folder);
    return place && wanted && place->device == wanted->device && place->inode == wanted->inode;
}

// In which somebody writes the message of a commit or merge, or chooses the steps of a rebase.
bool isEditor(pid_t id) {
    const QByteArrayList line = process::commandLine(id);
    const auto names = [&line](const char* part) {
        return std::ranges::any_of(line, [part](const QByteArray& word) { return word.contains(part); });
    };
    const bool isOpen = names("COMMIT_EDITMSG") || names("MERGE_MSG") || names("git-rebase-todo");
    return isOpen && !names("commit-msg");
}

// A hook may have replaced itself by a program of any name. So hooks are recognised by what Git gives them: those of a commit get
// an index to look at, most others no input and their output in the stream for errors. What is left is known by name.
bool isHook(pid_t id, pid_t git) {
    const QByteArray environment = process::told(id, "environ");
    for (const QByteArrayView variable : records(environment)) {
        if (!variable.startsWith("GIT_INDEX_FILE=")) continue;
        const bool isOurFilter = variable.endsWith(FreshIndex::ending);      // a filter that runs for a refresh of ours
        return !isOurFilter && !isEditor(id);
    }
    const auto stream = [id](int number) { return files::linkTarget(fill("/proc/%1/fd/%2", id, number)); };
    if (stream(0) == "/dev/null" && stream(1) == stream(2)) return true;
    const QByteArrayList line = process::commandLine(id);
    const auto isNamed = [](const QByteArray& word) {
        return word.endsWith("pre-push") || word.endsWith("post-rewrite") || word.endsWith("reference-transaction");
    };
    if (std::ranges::any_of(line, isNamed)) return true;
    const bool isWayToServer = line[0].startsWith("git-") || line.join().contains("git-receive-pack");
    return !isWayToServer && process::commandLine(git).contains("push");
}

bool runsOne(pid_t git, std::initializer_list<const char*> commands) {
    const QByteArrayList line = process::commandLine(git);
    return std::ranges::any_of(commands, [&line](const char* command) { return line.contains(command); });
}

// Minutes may go by until an editor is closed, and this Git or the one that it has started does nothing before.
bool waitsForEditor(const process::Running& git, const std::vector<process::Running>& all) {
    return std::ranges::any_of(all, [&](const process::Running& child) {
        return child.parent == git.id && (isGit(child) ? waitsForEditor(child, all) : isEditor(child.id));
    });
}

// Some ask about each change, or show a list for as long as somebody reads it.
bool usesFiles(pid_t git) {
    const bool isInteractive = runsOne(git, {"add", "commit"}) && runsOne(git, {"-i", "--interactive"});
    const bool asks = isInteractive || runsOne(git, {"-p", "--patch"});
    const bool shows = runsOne(git, {"stash"}) && runsOne(git, {"list", "show"});
    return !asks && !shows && runsOne(git, commandsOnFiles);
}

}  // namespace

QList<Location> whereGitRuns(const QList<Location>& repositories) {
    QSet<QString> folders;
    for (const process::Running& other : process::allRunning())
        if (other.parent != getpid() && isGit(other)) folders.insert(folderOf(other.id));
    QList<Location> found = repositories;
    found.removeIf([&](const Location& repo) { return repo.isRemote() || !folders.contains(realPath(repo.path())); });
    return found;
}

static FilesAside filesAside(const QString& folder, const std::vector<process::Running>& all) {
    bool mayHaveStashed = false, mayCallHooks = false;
    for (const process::Running& git : all) {
        if (!isGit(git)) continue;
        const bool isHere = worksIn(folder, git.id);
        bool isWriting = false;                    // somebody is writing the message
        for (const process::Running& other : all) {
            if (other.parent != git.id || isGit(other)) continue;
            // A hook runs at the top of its working tree. That may be a new one, which Git has just made elsewhere.
            const QString place = folderOf(other.id);
            const bool isOfThis = place == folder || (isHere && !files::exists(join(place, ".git")));
            if (isOfThis && isHook(other.id, git.id)) return FilesAside::Yes;
            isWriting |= isEditor(other.id);
        }
        if (!isHere) continue;
        mayHaveStashed |= runsOne(git.id, {"pull", "rebase", "merge"});
        mayCallHooks |= !isWriting && runsOne(git.id, {"commit", "checkout", "switch", "cherry-pick", "revert", "am"});
    }
    // What a rebase or merge has put aside stays there while it has stopped, so this alone doesn't tell that Git is at work.
    if (mayHaveStashed && autostash(Location::folder(gitFolder(folder)))) return FilesAside::Yes;
    return mayHaveStashed || mayCallHooks ? FilesAside::Perhaps : FilesAside::No;
}

FilesAside filesAside(const Location& repo) {
    return repo.isRemote() ? FilesAside::No : filesAside(realPath(repo.path()), process::allRunning());
}

bool isUsingFiles(const Location& repo) {
    if (repo.isRemote()) return false;
    const QString folder = realPath(repo.path());
    const auto all = process::allRunning();
    const auto isBusy = [&](const process::Running& git) {
        return isGit(git) && worksIn(folder, git.id) && usesFiles(git.id) && !waitsForEditor(git, all);
    };
    return std::ranges::any_of(all, isBusy) || filesAside(folder, all) == FilesAside::Yes;
}

}  // namespace qorv::Git
