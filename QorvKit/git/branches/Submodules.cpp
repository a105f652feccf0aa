/*
 * Finds the submodules that differ from what the index records, then asks Git inside them for
 * edits and for commits on no branch.
 */
#include "git/branches/Submodules.h"

#include "git/Git.h"
#include "git/branches/History.h"
#include "git/committing/IndexEntries.h"
#include "platform/tasks/quietly.h"

#include <algorithm>

namespace qorv::Git {

namespace {

bool hasLooseCommits(const Location& submodule) { return onNoBranch("HEAD", submodule).count > 0; }

// Not one that cannot tell.
bool isIdle(const Location& submodule) {
    return quietly([&] {
        return runData({"status", "--porcelain", "--ignore-submodules=none"}, submodule).isEmpty() && !hasLooseCommits(submodule);
    });
}

QStringList changedSubmodules(const Location& repo) {
    QStringList paths;
    const auto entries = WorkingTree::indexEntries(WorkingTree::unstagedChanges(repo).values(), repo);
    // Mode 160000 marks a submodule in the index, so an entry "160000,…" is kept and "100644,…" is
    // not.
    for (const auto& [path, entry] : entries.asKeyValueRange())
        if (entry && entry->startsWith("160000,")) paths.append(path);
    return paths;
}

}  // namespace

bool wouldLoseWorkInSubmodules(const Location& repo) {
    // Where the key is unset Git ends with 1, which is no error here but simply a no.
    if (runData({"config", "--type=bool", "--get", "submodule.recurse"}, repo, {.okStatuses = {0, 1}}) != "true\n") return false;
    return std::ranges::any_of(changedSubmodules(repo), [&](const QString& path) { return !isIdle(repo.child(path)); });
}

QStringList submodulesWithLooseCommits(const Location& repo) {
    QStringList paths = changedSubmodules(repo);
    // One that can't be asked is left out here, whereas `isIdle` makes it count as having work.
    paths.removeIf([&](const QString& path) { return !quietly([&] { return hasLooseCommits(repo.child(path)); }); });
    return paths;
}

}  // namespace qorv::Git
