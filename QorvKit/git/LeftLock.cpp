/*
 * Finds the lock file that made Git fail and tells whether a running Git may still own it. The
 * path comes out of Git's error message, the running processes out of `/proc`.
 */
#include "git/LeftLock.h"

#include "git/Command.h"
#include "git/Fields.h"
#include "git/Repositories.h"
#include "platform/files/files.h"

#include <algorithm>

namespace qorv::Git {

// "fatal: Unable to create '/home/ada/app/.git/index.lock': File exists."
std::optional<QString> lockInTheWay(const Error& error, const Location& repo) {
    constexpr QStringView before = u"Unable to create '", behind = u".lock': File exists";
    // If the text is not found, `indexOf` gives -1 and `start` becomes 17, less than the 18
    // characters of `before`; the check below relies on that.
    const qsizetype start = error.text.indexOf(before) + before.size();
    const qsizetype end = error.text.indexOf(behind, start);
    if (repo.isRemote() || start < before.size() || end < 0) return {};
    return error.text.sliced(start, end - start) + ".lock";
}

// In the repository that has the lock: below its Git folder lie those of its worktrees and submodules.
static bool worksAt(const QString& lock, const QString& process) {
    // Kernel threads have an empty command line and end here.
    const auto words = namesIn(files::read(process + "/cmdline", 1 << 16).bytes);
    if (words.isEmpty() || lastName(words[0]) != "git") return false;
    const auto command = subcommand(words.sliced(1));
    const auto folder = files::linkTarget(process + "/cwd");
    if (!command || !changesSomething(*command) || !folder) return false;
    const auto directory = gitDirectory(Location::folder(*folder));
    return directory && isInside(lock, directory->path());
}

bool isGitAtWork(const QString& lock) {
    const auto processes = files::list("/proc").value_or(std::vector<files::Entry>());
    return std::ranges::any_of(processes, [&](const files::Entry& entry) {
        return entry.name[0].isDigit() && worksAt(lock, "/proc/" + entry.name);
    });
}

// Does not look for a running Git itself; `isGitAtWork` has to be asked before.
void removeLock(const QString& lock) { files::removeItem(lock); }

}  // namespace qorv::Git
