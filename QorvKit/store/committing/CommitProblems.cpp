/*
 * Finds out what keeps a project's next commit from being made, and puts it in words for the user.
 * The functions read the project's status, ticks and message box and change none of them; an empty
 * optional means no objection. Each looks at one kind of obstacle, so a caller asks several in
 * turn and tells the first answer. The advice on signing is different: it reads the error of a
 * commit that has already failed.
 */
#include "store/committing/CommitProblems.h"

#include "git/Said.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

// An amendment counts without any changes, since it may replace the message alone.
bool canHaveCommit(const Project& project) {
    return project.messageBox.amends() || project.status->operation == RepoOperation::merge || !project.allChanges().isEmpty();
}

bool amends(const Project& project) { return project.messageBox.amends() && !project.status->operation; }

std::optional<QString> operationInTheWay(const Project& project) {
    const auto& operation = project.status->operation;
    const QString conflicts = say("Resolve the conflicts first", "请先解决冲突");
    // A stash that clashes leaves some, too, without an operation. Others can be committed beside them, but not from the index.
    const auto isInTheWay = [&](const FileChange& change) {
        // Staging commits the whole index, so one conflict anywhere is in the way. With ticks only
        // an included one is: if a.txt clashes unticked and b.txt is ticked, b.txt can be
        // committed.
        return change.kind == FileChange::Kind::conflicted && (project.isStaging() || project.ticks.isIncluded(change));
    };
    if (!operation) return std::ranges::any_of(project.allChanges(), isInTheWay) ? std::optional(conflicts) : std::nullopt;
    // A merge is the one operation that an ordinary commit concludes, as soon as no conflict is
    // left. The others are referred to their own button.
    if (*operation == RepoOperation::merge) return project.status->conflictCount() == 0 ? std::nullopt : std::optional(conflicts);
    return fill(say("A %1 is in progress · Continue it above the list", "正在进行%1 · 请用列表上方的“继续”"), operationName(*operation));
}

std::optional<QString> unreadable(const Project& project) {
    if (!*project.errorMessage) return {};
    return say("Could not read repository", "无法读取仓库");
}

QString nothingPicked(const Project& project) {
    if (const auto problem = unreadable(project)) return *problem;
    return project.isStaging() ? say("Stage the files to commit first", "先暂存要提交的文件")
                               : say("Tick the files to commit", "先勾选要提交的文件");
}

std::optional<QString> nothingToCommit(const Project& project) {
    if (project.status->operation || project.messageBox.amends()) return {};
    const auto included = project.ticks.includedChanges();
    // This also holds for an empty list, so "nothing picked" and "only changes inside" both go on
    // to a reason. A single ordinary change is enough to return none.
    if (!std::ranges::all_of(included, &FileChange::isOnlyInside)) return {};
    // Only the first such entry is named, even if there are several.
    if (!included.isEmpty() && !project.isStaging())
        return fill(say("%1 has changes of its own · Commit them there first", "%1 内部有改动 · 请先在其中提交"),
                    shownPath(lastName(included.first().path)));
    return nothingPicked(project);
}

// Git's own words speak of a wrong passphrase, or of nothing at all, where nobody was asked.
std::optional<QString> adviceOnSigning(const Error& error) {
    // A hook's output may contain any words, also those searched for below, so its refusals get no
    // advice on keys.
    if (Git::refusingHook(error)) return {};
    if (Git::says(error.text, Git::Said::notSigned) && !error.text.contains("No secret key"))
        return say("Your signing key is missing or has expired, or GPG could not ask for its passphrase. That needs a pinentry "
                   "program with a window, such as pinentry-gnome3 or pinentry-qt.",
                   "签名密钥不存在或已过期，或者 GPG 无法询问它的密码短语：这需要带窗口的 pinentry 程序，例如 pinentry-gnome3 或 "
                   "pinentry-qt。");
    if (error.text.contains("incorrect passphrase supplied"))
        return say("The SSH key that signs your commits stayed locked: its passphrase was not right, or nobody could ask for it. "
                   "Try again, or add the key to the agent (ssh-add).",
                   "用来签名提交的 SSH 密钥没有解锁：密码短语不正确，或者无法询问。请重试，或把密钥加入 agent（ssh-add）。");
    return {};
}

std::optional<QString> missingMessage(const Project& project) {
    // Blanks and line breaks alone count as no message. The trimming is for this test; the typed
    // text stays as it is.
    if (!trim(*project.commitMessage).isEmpty()) return {};
    return say("Write a commit message first", "先写提交说明");
}

}  // namespace qorv
