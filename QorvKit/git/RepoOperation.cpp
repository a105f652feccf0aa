#include "git/RepoOperation.h"

#include "platform/files.h"

namespace qorv::Git {

std::optional<RepoOperation> currentOperation(const Location& gitDirectory) {
    // A rebase comes first: while it stops at a commit, the entries of the others may exist too.
    static const std::pair<const char*, RepoOperation> traces[] = {
        {"rebase-merge", RepoOperation::rebase}, {"rebase-apply", RepoOperation::rebase},
        {"MERGE_HEAD", RepoOperation::merge},    {"CHERRY_PICK_HEAD", RepoOperation::cherryPick},
        {"REVERT_HEAD", RepoOperation::revert},
    };
    for (const auto& [name, operation] : traces)
        if (files::exists(gitDirectory.child(name).path())) return operation;
    return {};
}

}  // namespace qorv::Git
