#include "store/committing/CommitProblems.h"

#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

bool canHaveCommit(const Project& project) {
    return project.amend || project.status->operation == RepoOperation::merge || !project.allChanges().isEmpty();
}

bool amends(const Project& project) { return project.amend && !project.status->operation; }

std::optional<QString> operationInTheWay(const Project& project) {
    const auto& operation = project.status->operation;
    const QString conflicts = say("Resolve the conflicts first", "请先解决冲突");
    // A stash that clashes leaves them, too, with no operation under way. Others can be committed beside them, but not from the index.
    const auto isInTheWay = [&](const FileChange& change) {
        return change.kind == FileChange::Kind::conflicted && (project.isStaging() || project.isIncluded(change));
    };
    if (!operation) return std::ranges::any_of(project.allChanges(), isInTheWay) ? std::optional(conflicts) : std::nullopt;
    if (*operation == RepoOperation::merge) return project.status->conflictCount() == 0 ? std::nullopt : std::optional(conflicts);
    return fill(say("A %1 is in progress · Continue it above the list", "正在进行 %1 · 请用列表上方的“继续”"), gitCommand(*operation));
}

std::optional<QString> unreadable(const Project& project) {
    if (!*project.errorMessage) return {};
    return say("Could not read repository", "无法读取仓库");
}

QString nothingPicked(const Project& project) {
    if (const auto problem = unreadable(project)) return *problem;
    return project.isStaging() ? say("Stage the files to commit first", "先暂存要提交的文件") : say("Tick the files to commit", "先勾选要提交的文件");
}

std::optional<QString> nothingToCommit(const Project& project) {
    if (project.status->operation || project.amend) return {};
    const auto included = project.includedChanges();
    if (!std::ranges::all_of(included, &FileChange::isOnlyInside)) return {};
    if (!included.isEmpty() && !project.isStaging())
        return fill(say("%1 has changes of its own · Commit them there first", "%1 内部有改动 · 请先在其中提交"), lastName(included.first().path));
    return nothingPicked(project);
}

std::optional<QString> missingMessage(const Project& project) {
    if (!trim(*project.commitMessage).isEmpty()) return {};
    return say("Write a commit message first", "先写提交说明");
}

}  // namespace qorv
