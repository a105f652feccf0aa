#include "git/branches/Merging.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/branches/Autostash.h"
#include "git/branches/GitRef.h"
#include "git/branches/HalfCheckout.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/UnknownFiles.h"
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

QStringList mergeCommand(bool asCommit) {
    QStringList command = {"merge", "--no-edit", "--commit", "--no-squash"};
    if (asCommit) command << "--no-ff";        // also for who has set `merge.ff=only`: here the merge is what was asked for
    return command;
}

Merged merge(const QString& target, bool autostash, const Location& repo) {
    checkRevisions({target});
    refuseLossByMerging(target, repo);
    const Autostash changes("merge", autostash, repo);
    const bool isForward = isAncestor("HEAD", target, repo);
    if (!isForward && !changes.isUsed()) refuseEditsByMerging(target, repo);
    const QStringList options = mergeCommand(!isForward) + changes.options();
    const QStringList command = options + QStringList(shortNameIfClear(target, repo));
    HeadMove move;
    mergeWhole(target, changes.isUsed(), [&] { move = moveHead(command, repo); }, repo);
    if (move.after == move.before) return {MergeOutcome::upToDate, move};
    move.broughtChanges = changes.isUsed();
    move.wentToPushed = isPushed(move.after, repo);
    return {resolveCommit(target, repo) == move.after ? MergeOutcome::fastForward : MergeOutcome::merged, move};
}

}  // namespace qorv::Git
