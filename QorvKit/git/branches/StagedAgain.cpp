#include "git/branches/StagedAgain.h"

#include "git/Repositories.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"

namespace qorv::Git {

StagedAgain::~StagedAgain() {
    if (staged.isEmpty()) return;
    const Shield shield;
    quietly([&] {
        const auto directory = gitDirectory(repo);
        if (!directory || currentOperation(*directory) || !unmergedFiles(repo).isEmpty()) return;
        const WorkingTree::IndexEntryMap present = WorkingTree::indexEntries(staged.keys(), repo);
        WorkingTree::IndexEntryMap again;
        for (const auto& [path, change] : staged.asKeyValueRange())
            if (present[path] == change.from && present[path] != change.to) again.insert(path, change.to);
        if (again.isEmpty()) return;
        WorkingTree::writeIndexEntries(again, repo);
        WorkingTree::refreshIndex(repo);
    });
}

}  // namespace qorv::Git
