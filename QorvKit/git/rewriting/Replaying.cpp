/*
 * Runs cherry-pick, revert and rebase, and works out beforehand which commits are fit for them.
 * The public methods check the revisions and refuse what would lose work before Git changes
 * anything; then pick or runRebase does the step and answers with the HeadMove. Dropping a commit
 * is a rebase of what comes after it onto its parent.
 */
#include "git/rewriting/Replaying.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/branches/HalfCheckout.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/UnknownFiles.h"
#include "git/committing/AnnouncedFiles.h"
#include "git/stashes/Autostash.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"

#include <QMap>
#include <QSet>

namespace qorv::Git {

namespace {

using Tips = QMap<QString, QString>;               // of the local branches

// Maps the short name of a branch to its commit. A line such as "<hash> topic/a" is split at the
// first space.
Tips tips(const Location& repo) {
    Tips all;
    const QByteArray output = runData({"for-each-ref", "--format=%(objectname) %(refname:lstrip=2)", "refs/heads"}, repo);
    for (const QByteArrayView line : records(output, '\n')) {
        const QString text = pathFromBytes(line);
        all.insert(text.section(' ', 1), text.section(' ', 0, 0));
    }
    return all;
}

// Status 1 means that the setting is absent; the output is empty then, which counts as no.
// `--type=bool` makes "true" of "yes" and "on", so one comparison is enough.
bool takesBranchesAlong(const Location& repo) {
    return runData({"config", "--type=bool", "--get", "rebase.updateRefs"}, repo, {.okStatuses = {0, 1}}) == "true\n";
}

// With `rebase.updateRefs`, Git also moves other branches that point into the rebased commits.
// Their tips are read before and after, and those that differ are added to the move. Without the
// setting both maps stay empty and nothing is read.
HeadMove runRebase(const QString& onto, const QStringList& arguments, bool autostash, const Location& repo) {
    const Tips before = takesBranchesAlong(repo) ? tips(repo) : Tips();
    HeadMove move = moveBesideEdits("rebase", autostash, [&](const Autostash& changes) {
        rebaseWhole(onto, [&] { runData(QStringList("rebase") + changes.options() + arguments, repo); }, repo);
    }, repo);
    const Tips after = before.isEmpty() ? Tips() : tips(repo);
    for (const auto& [branch, tip] : after.asKeyValueRange())
        if (branch != move.branch && before.contains(branch) && before[branch] != tip)
            move.others.append({branch, before[branch], tip});
    return move;
}

// moveHead runs inside the callback, so its answer comes out through the captured variable.
HeadMove pick(RepoOperation operation, const QStringList& command, const QString& first, const Location& repo) {
    HeadMove move;
    pickWhole(operation, first, [&] { move = moveHead(command, repo); }, repo);
    return move;
}

// Those that HEAD lacks, children first whatever their clocks say.
QStringList missingFromHead(const QStringList& commits, const Location& repo) {
    if (commits.isEmpty()) return {};
    checkRevisions(commits);
    const QByteArray output =
        runData(QStringList{"rev-list", "--topo-order"} + commits + QStringList{"--not", "HEAD", "--"}, repo);
    QStringList missing;
    // rev-list also names ancestors that nobody asked for, so only the given commits pass. They
    // have to be full hashes, as rev-list prints them.
    for (const QByteArrayView line : records(output, '\n'))
        if (const QString hash = QString::fromLatin1(line); commits.contains(hash)) missing.append(hash);
    return missing;
}

}  // namespace

// Asks Git to compare patches, since a commit that HEAD lacks may have been picked already under
// another hash. If none is missing, the loop does not run and `missing.last()` is not reached.
QStringList commitsToPick(const QStringList& commits, const Location& repo) {
    const QStringList missing = missingFromHead(commits, repo);
    QStringList toPick;
    QSet<QString> compared, picked;
    for (const QString& newest : missing) {
        if (compared.contains(newest)) continue;  // usually all commits are in one line, and the first answer tells of all
        // `--right-only` leaves the commits on the side of `newest`, and the parents of the last
        // missing one end the walk. Each line begins with a mark, "=" or "+", which is cut off
        // before the hash.
        const QByteArray output = runData(
            {"rev-list", "--cherry-mark", "--right-only", "HEAD..." + newest, "--not", missing.last() + "^@", "--"}, repo);
        for (const QByteArrayView line : records(output, '\n')) {
            const QString hash = QString::fromLatin1(line.sliced(1));
            compared.insert(hash);
            if (line.startsWith('=')) picked.insert(hash);   // HEAD has the same changes in another commit
        }
    }
    for (const QString& commit : missing)
        if (!picked.contains(commit)) toPick.prepend(commit);
    // Prepending turns children first into oldest first: with C, B, A missing and B marked "=",
    // the answer is A, C.
    return toPick;
}

// Takes the missing ones out of the given list rather than collecting the others from Git, so the
// caller's order stays.
QStringList commitsToRevert(const QStringList& commits, const Location& repo) {
    QStringList found = commits;
    for (const QString& missing : missingFromHead(commits, repo)) found.removeOne(missing);
    return found;
}

// The list must not be empty, since its first commit is handed on to pick. Both refusals come
// before AnnouncedAside, which then lives until the pick has ended, also when a conflict throws.
HeadMove cherryPick(const QStringList& commits, const Location& repo) {
    checkRevisions(commits);
    refuseLossByPicking(commits, repo);
    refuseEditsByPicking(commits, repo);
    const AnnouncedAside aside(repo);
    return pick(RepoOperation::cherryPick, QStringList("cherry-pick") + commits, commits.first(), repo);
}

// Needs at least one commit, like cherryPick. `--no-edit` keeps Git from opening an editor for the
// message.
HeadMove revert(const QStringList& commits, const Location& repo) {
    checkRevisions(commits);
    refuseLossByReverting(commits, repo);
    refuseEditsByPicking(commits, repo);
    const AnnouncedAside aside(repo);
    return pick(RepoOperation::revert, QStringList{"revert", "--no-edit"} + commits, commits.first(), repo);
}

// Being ahead of `onto` is not enough: a rebase would leave out merges in between and make their
// commits anew in one line.
bool isOnTopOf(const QString& onto, const Location& repo) {
    return isAncestor(onto, "HEAD", repo) && countCommits({"--merges", onto + "..HEAD"}, repo) == 0;
}

// When there is nothing to do, the answer has the same commit as before and after, and the
// autostash is not touched.
HeadMove rebase(const QString& onto, bool autostash, const Location& repo) {
    checkRevisions({onto});
    if (isOnTopOf(onto, repo)) {                   // Git would refuse because of local changes, though there is nothing to do
        const QString head = headCommit(repo);
        return {.branch = currentBranch(repo), .before = head, .after = head};
    }
    refuseLossByReplaying(onto, onto, repo);
    return runRebase(onto, {onto}, autostash, repo);
}

// The parents are looked at first, as that needs no Git. A commit without any must be turned away
// because dropCommit builds on `hash^`, and a later merge because the rebase would flatten it.
std::optional<QString> dropProblem(const Commit& commit, const Location& repo) {
    if (commit.parents.size() > 1) return say("Merge commits can't be dropped", "合并提交不能丢弃");
    if (commit.parents.isEmpty()) return say("The first commit can't be dropped", "第一个提交不能丢弃");
    if (countCommits({commit.hash, "--not", "HEAD"}, repo) > 0)
        return say("Only commits of the current branch can be dropped", "只能丢弃当前分支上的提交");
    if (countCommits({"--merges", commit.hash + "..HEAD"}, repo) > 0)
        return say("A merge came after it · it can't be dropped here", "它之后有合并提交 · 不能在这里丢弃");
    return {};
}

// With A, B, C in a line and B to be dropped, this is `rebase --onto A B`: only C is replayed, on
// top of A. If B is HEAD itself, nothing is left to replay and the branch goes back to A.
HeadMove dropCommit(const QString& hash, bool autostash, const Location& repo) {
    checkRevisions({hash});
    refuseLossByReplaying(hash, hash + '^', repo);
    return runRebase(hash + '^', {"--onto", hash + '^', hash}, autostash, repo);
}

}  // namespace qorv::Git
