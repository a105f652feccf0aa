/*
 * Runs Git's fetch, pull and push, and lists what a push would send. Work on a branch's upstream
 * starts by reading that upstream from the configuration, and throws when the branch follows none;
 * `push` and the lists take their target from the caller instead. Refs are written out in full in
 * the refspecs, so that a tag of the same name cannot be meant. `updateBranch` judges the outcome
 * by the tips before and after, since the fetch itself runs quietly.
 */
#include "git/Syncing.h"

#include "git/Branches.h"
#include "git/Git.h"
#include "git/History.h"
#include "git/Log.h"
#include "git/Revisions.h"
#include "git/UnknownFiles.h"
#include "git/Upstream.h"
#include "git/WorkingTree.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv::Git {

namespace {

WorkingTree::Failure followsNone(const QString& branch) {
    return {{fill(say("%1 follows no remote branch.", "%1 没有跟踪的远程分支。"), branch)}};
}

TrackedRef upstreamOrThrow(const QString& branch, const Location& repo) {
    // A remote of "." passes here, so a branch that follows another local one can be fetched and
    // updated. `forcePush` asks `upstream` instead, which leaves such branches out.
    if (const auto tracked = trackedUpstream(branch, repo)) return *tracked;
    throw followsNone(branch);
}

}  // namespace

// Pruning must not reach tags: those made here, and nowhere else, would go.
void fetchAll(const Location& repo) { runData({"fetch", "--all", "--prune", "--no-prune-tags", "--quiet"}, repo); }

void fetchUpstream(const QString& branch, const Location& repo) {
    runData({"fetch", "--quiet", "--", upstreamOrThrow(branch, repo).remote}, repo);
}

void pull(PullStrategy strategy, bool autostash, const Location& repo) {
    QStringList command = {"pull", "--quiet"};
    switch (strategy) {
        // Neither `--rebase` nor `--no-rebase` is given, so the configuration decides. `--no-edit`
        // keeps a merge from waiting for an editor.
        case PullStrategy::configured: command << "--no-edit"; break;
        case PullStrategy::merge: command << "--no-rebase" << "--no-edit"; break;
        case PullStrategy::rebase: command << "--rebase"; break;
    }
    if (autostash) {
        // Has to come before the pull: a refusal must find the working tree as it was.
        refuseWhatAStashForgets(repo);
        command << "--autostash";
    }
    const Shield shield;                           // ended half-way, it leaves the user's changes out of sight
    runData(command, repo);
}

BranchUpdate updateBranch(const QString& name, const Location& repo) {
    const TrackedRef tracked = upstreamOrThrow(name, repo);
    const QString branch = "refs/heads/" + name;
    const auto before = resolveCommit(branch, repo);
    std::optional<Failure> refusal;
    try {
        // Without a leading "+", Git moves the branch only if nothing is lost. For "topic"
        // following "main" the refspec reads "refs/heads/main:refs/heads/topic".
        runData({"fetch", "--quiet", "--", tracked.remote, tracked.ref + ':' + branch}, repo);
    } catch (const Failure& failure) {
        // Git ends with 1 when it could not update a ref. That is kept until the two sides have
        // been compared; other codes mean that the fetch itself failed.
        if (failure.code != 1) throw;
        refusal = failure;
    }
    const auto after = resolveCommit(branch, repo);
    // Asked before the refusal is looked at: a branch that has moved counts as updated either way.
    if (before && after && before != after)
        return {.kind = BranchUpdate::Kind::updated, .commits = countCommits({*before + ".." + *after}, repo)};
    if (!refusal) return {};

    // It was refused because the branch has commits of its own, or for a reason that Git has told.
    runData({"fetch", "--quiet", "--", tracked.remote, tracked.ref}, repo);
    const auto theirs = resolveCommit("FETCH_HEAD", repo);   // at once: the next fetch of anything replaces it
    const auto counts = theirs ? aheadBehind(branch, *theirs, repo) : std::nullopt;
    // With no commits of its own, the branch gives no reason for the refusal, so the first failure
    // is told after all. Otherwise counts of 2 and 3 make it diverged, and 2 and 0 up to date with
    // 2 ahead.
    if (!counts || counts->first == 0) throw *refusal;
    return {.kind = counts->second ? BranchUpdate::Kind::diverged : BranchUpdate::Kind::upToDate,
            .ahead = counts->first,
            .behind = counts->second};
}

QList<Commit> outgoingCommits(const std::optional<QString>& upstream, const std::optional<QString>& remote, int limit,
                              const Location& repo) {
    return quietly([&] { return outgoingCommitsOrThrow(upstream, remote, limit, repo); });
}

QList<Commit> outgoingCommitsOrThrow(const std::optional<QString>& upstream, const std::optional<QString>& remote, int limit,
                                     const Location& repo) {
    // The value of `upstream` is only tested. Git finds the upstream of HEAD by itself, so the
    // caller must mean the checked-out branch.
    if (upstream) return logOrThrow({"@{upstream}..HEAD"}, limit, repo);
    // Leaves out what any known branch of that remote has, not just the one of the same name.
    if (remote) return logOrThrow({"HEAD", "--not", "--remotes=" + *remote}, limit, repo);
    return logOrThrow({"HEAD"}, limit, repo);
}

void push(const QString& localBranch, const QString& remote, const QString& remoteBranch, bool setUpstream, const Location& repo) {
    QStringList command = {"push", "--quiet"};
    if (setUpstream) command << "--set-upstream";
    // The full name on the right lets Git create a branch that the remote does not have yet.
    // Without "+", the remote keeps its commits.
    runData(command << "--" << remote << "refs/heads/" + localBranch + ":refs/heads/" + remoteBranch, repo);
}

bool isRejectedPush(const QString& message) {
    // "[rejected]" alone is not enough, as a failed lease says it too. Git says "fetch first" when
    // the remote's commits are unknown here and "non-fast-forward" when they are known.
    return message.contains("[rejected]") && (message.contains("non-fast-forward") || message.contains("fetch first"));
}

void forcePush(const QString& branch, const QString& expecting, const Location& repo) {
    const auto target = upstream(branch, repo);
    if (!target) throw followsNone(branch);
    // Both names count: a local "topic" that follows a protected branch is refused, and so is a
    // protected branch that follows "topic".
    if (protectedBranches().contains(target->branch) || protectedBranches().contains(branch))
        throw WorkingTree::Failure{{fill(say("Qorvel never force-pushes %1.", "Qorvel 不会强制推送 %1。"), target->branch)}};
    const QString ref = "refs/heads/" + target->branch;
    runData({"push", "--quiet", "--force-with-lease=" + ref + ':' + expecting, "--", target->remote, "refs/heads/" + branch + ':' + ref},
            repo);
}

}  // namespace qorv::Git
