#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/branches/History.h"
#include "git/committing/Committing.h"
#include "git/history/Log.h"
#include "platform/text/language.h"

namespace qorv::WorkingTree {

namespace {

// The branch goes, so that the repository has no commit again. `update-ref -d HEAD` would do it too, but on a detached HEAD that
// deletes the file HEAD, and with it the repository.
void deleteBranchOf(const QString& onlyCommit, const Location& repo) {
    const QString branch = Git::run({"symbolic-ref", "--quiet", "HEAD"}, repo, {.okStatuses = {0, 1}}).trimmed();
    if (branch.isEmpty()) {
        throw Failure{{say("No branch is checked out, so the first commit was left alone.", "当前没有检出分支，所以没有撤销第一次提交。")}};
    }
    Git::runData({"update-ref", "-d", branch, onlyCommit}, repo);
}

}  // namespace

QString undoCommit(const CommitResult& commit, const Location& repo) {
    const auto checkIsLast = [&] {
        if (commit.hash.isEmpty() || head(repo) != commit.hash)
            throw Failure{{say("HEAD has moved since that commit, so it was left alone.", "这次提交之后 HEAD 已经变了，所以没有撤销。")}};
    };
    checkIsLast();
    if (!Git::runData({"for-each-ref", "--count=1", "--contains=" + commit.hash, "refs/remotes"}, repo).isEmpty())
        throw Failure{{say("That commit has already been pushed, so it was left alone.", "这次提交已经推送到远程，所以没有撤销。")}};

    const QStringList family = Git::withParents(commit.hash, repo), parents = family.mid(1);
    if (family.value(0) != commit.hash)
        throw Failure{{say("Git did not tell what that commit is based on.", "Git 没有说明这次提交的上一个提交。")}};
    const QString message = Git::message(commit.hash, repo);
    checkIsLast();                                 // in a large repository all this takes long enough for another commit
    if (!commit.amended && parents.isEmpty())
        deleteBranchOf(commit.hash, repo);
    else
        Git::runData({"reset", "--soft", "--quiet", commit.amended ? *commit.amended : parents.first()}, repo);
    return message.isEmpty() ? commit.message : message;
}

}  // namespace qorv::WorkingTree
