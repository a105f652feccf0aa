#include "git/rewriting/Merging.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/branches/GitRef.h"
#include "git/branches/HalfCheckout.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/UnknownFiles.h"
#include "git/stashes/Autostash.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

namespace qorv::Git {

// Git writes the name into the message of the merge, so it should be the one that people use. It may mean another ref, though:
// beside a tag "v1", that is no name for the branch.
QString shortNameIfClear(const QString& target, const Location& repo) {
    const QString name = shortRefName(target);
    if (name == target || !isRevision(name)) return target;
    const QByteArray meant = quietly([&] { return runData({"rev-parse", "--symbolic-full-name", name}, repo); });
    return dropLineEnd(pathFromBytes(meant)) == target ? name : target;
}

// A branch at the commit, if there is one: the message of the merge and the marks of conflicts name it.
static QString branchAt(const QString& commit, const Location& repo) {
    const QStringList command = {"for-each-ref", "--points-at", commit, "--format=%(refname)", "refs/heads", "refs/remotes"};
    for (const QString& ref : quietly([&] { return namesIn(runData(command, repo), '\n'); }))
        if (!ref.endsWith("/HEAD")) return ref;
    return commit;
}

QStringList mergeCommand(bool asCommit) {
    QStringList command = {"merge", "--no-edit", "--commit", "--no-squash"};
    if (asCommit) command << "--no-ff";        // also for who has set `merge.ff=only`: here the merge is what was asked for
    return command;
}

Merged merge(const QString& target, bool autostash, const Location& repo) {
    checkRevisions({target});
    refuseLossByMerging(target, repo);
    const bool isForward = isAncestor("HEAD", target, repo);
    const HeadMove move = moveBesideEdits("merge", autostash, [&](const Autostash& changes) {
        if (!isForward && !changes.isUsed()) refuseEditsByMerging(target, repo);
        const QString name = isObjectName(target.toLatin1()) ? branchAt(target, repo) : target;
        const QStringList command = mergeCommand(!isForward) + changes.options() + QStringList(shortNameIfClear(name, repo));
        mergeWhole(target, changes.isUsed(), [&] { runData(command, repo); }, repo);
    }, repo);
    if (move.after == move.before) return {MergeOutcome::upToDate, move};
    return {resolveCommit(target, repo) == move.after ? MergeOutcome::fastForward : MergeOutcome::merged, move};
}

}  // namespace qorv::Git
