#include "git/branches/Submodules.h"

#include "git/Git.h"
#include "git/branches/History.h"
#include "git/committing/IndexEntries.h"
#include "platform/tasks/quietly.h"

#include <algorithm>

namespace qorv::Git {

namespace {

// Not one that cannot tell.
bool isIdle(const Location& submodule) {
    return quietly([&] {
        return runData({"status", "--porcelain", "--ignore-submodules=none"}, submodule).isEmpty() && onNoBranch("HEAD", submodule).count == 0;
    });
}

}  // namespace

bool wouldLoseWorkInSubmodules(const Location& repo) {
    if (runData({"config", "--type=bool", "--get", "submodule.recurse"}, repo, {.okStatuses = {0, 1}}) != "true\n") return false;
    const WorkingTree::IndexEntryMap changed = WorkingTree::indexEntries(WorkingTree::unstagedChanges(repo).values(), repo);
    return std::ranges::any_of(changed.asKeyValueRange(), [&](const auto& file) {
        const auto& [path, entry] = file;
        return entry && entry->startsWith("160000,") && !isIdle(repo.child(path));
    });
}

}  // namespace qorv::Git
