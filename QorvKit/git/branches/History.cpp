/*
 * Answers questions about HEAD, branches and commits, mostly by running one Git command and
 * reading its output or its exit status; nothing is remembered here between calls. The yes-or-no
 * questions run inside `quietly`, so a failed command counts as a no, while lists and counts let
 * the failure through to the caller.
 */
#include "git/branches/History.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/branches/GitRef.h"
#include "git/history/Log.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHError.h"

namespace qorv::Git {

QString headCommit(const Location& repo) {
    if (const auto commit = WorkingTree::head(repo)) return *commit;
    throw Failure{{.text = say("There is no commit yet.", "还没有提交。"), .code = 128}};
}

QStringList withParents(const QString& revision, const Location& repo) {
    return run({"rev-list", "--parents", "--max-count=1", revision, "--"}, repo).trimmed().split(' ');
}

std::optional<QString> currentBranch(const Location& repo) {
    try {
        return shortRefName(dropLineEnd(pathFromBytes(runData({"symbolic-ref", "--quiet", "HEAD"}, repo))));
    } catch (const SSHError&) {                    // which branch it is stays unknown
        throw;
    } catch (const Error&) {
        // A detached HEAD ends `symbolic-ref` with an error status, so the ordinary answer "none"
        // arrives here as an exception.
        return {};
    }
}

bool isAncestor(const QString& commit, const QString& of, const Location& repo) {
    // Git answers by its exit status alone: a no makes `runData` throw, just as a revision that is
    // refused does, and both come out as false.
    return quietly([&] {
        checkRevisions({commit, of});
        runData({"merge-base", "--is-ancestor", commit, of}, repo);
        return true;
    });
}

bool isPushed(const QString& commit, const Location& repo) {
    // Git prints the commit unless a remote-tracking branch reaches it, so empty output means
    // pushed. Without such branches nothing is excluded, and the answer is no.
    return quietly([&] { return runData({"rev-list", "--max-count=1", commit, "--not", "--remotes", "--"}, repo).isEmpty(); });
}

bool isShallow(const Location& repo) {
    return quietly([&] { return runData({"rev-parse", "--is-shallow-repository"}, repo) == "true\n"; });
}

QList<Commit> log(const QStringList& range, int maxCount, const Location& repo) {
    checkRevisions(range);
    const QStringList arguments = QStringList("log") + recordFormat() + QStringList(fill("--max-count=%1", maxCount));
    return parseLog(runData(arguments + range + QStringList("--"), repo));
}

int countCommits(const QStringList& range, const Location& repo) {
    checkRevisions(range);
    return runData(QStringList{"rev-list", "--count"} + range + QStringList("--"), repo).trimmed().toInt();
}

CommitRange beginning(const QStringList& range, int maxCount, const Location& repo) {
    return {log(range, maxCount, repo), countCommits(range, repo)};
}

CommitRange onNoBranch(const QString& commit, const Location& repo) {
    // If eight commits would be lost, the list holds five and the count says 8; if a branch or tag
    // reaches `commit`, the list is empty and the count 0.
    return beginning({commit, "--not", "--branches", "--remotes", "--tags"}, 5, repo);
}

}  // namespace qorv::Git
