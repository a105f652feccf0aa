#include "git/remotes/Syncing.h"

#include "git/Configuration.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/Said.h"
#include "git/WorkingTree.h"
#include "git/branches/Branches.h"
#include "git/branches/GitRef.h"
#include "git/branches/HalfCheckout.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/Submodules.h"
#include "git/branches/UnknownFiles.h"
#include "git/history/Log.h"
#include "git/history/LogAuthor.h"
#include "git/remotes/Fetching.h"
#include "git/remotes/NetworkPrograms.h"
#include "git/remotes/PushAddresses.h"
#include "git/remotes/Remotes.h"
#include "git/remotes/Upstream.h"
#include "git/rewriting/Merging.h"
#include "git/stashes/Autostash.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv::Git {

namespace {

WorkingTree::Failure followsNone(const QString& branch) {
    return {{fill(say("%1 follows no remote branch.", "%1 没有跟踪的远程分支。"), branch)}};
}

bool isNo(const QString& value) { return value == "false" || value == "no" || value == "off" || value == "0"; }

TrackedRef upstreamOrThrow(const QString& branch, const Location& repo) {
    if (const auto tracked = trackedUpstream(branch, repo)) return *tracked;
    throw followsNone(branch);
}

}  // namespace

bool fetchUpstream(const QString& branch, const Location& repo) {
    if (const auto place = upstream(branch, repo)) fetchAlso(*place, repo);
    const TrackedRef tracked = upstreamOrThrow(branch, repo);
    if (fetchWith(tracked.ref, tracked.remote, repo)) return true;
    const auto tracking = trackingRef(branch, repo);
    if (tracking && tracking->startsWith("refs/remotes/")) quietly([&] { runData({"update-ref", "-d", *tracking}, repo); });
    return false;
}

QString fetchBranch(const RemoteBranch& place, const Location& repo) {
    fetchAlso(place, repo);
    fetchFrom(place.remote, repo);
    if (const auto tracking = trackingRef(place, repo)) return *tracking;
    throw WorkingTree::Failure{{fill(say("%1 is not fetched from %2.", "没有从 %2 获取 %1。"), place.branch, place.remote)}};
}

void followRemoteBranch(const QString& branch, const RemoteBranch& place, const Location& repo) {
    runData({"branch", "--quiet", "--set-upstream-to=" + fetchBranch(place, repo), "--", branch}, repo);
}

bool followNamesake(const QString& branch, const Location& repo) {
    const auto remote = resolveCommit("HEAD", repo) ? std::nullopt : defaultRemote(remoteNames(repo));
    if (!remote || !resolveCommit(fetchBranch({*remote, branch}, repo), repo)) return false;
    // `git branch` has no way to say it of a branch without commits.
    runData({"config", "--local", fill("branch.%1.remote", branch), *remote}, repo);
    runData({"config", "--local", fill("branch.%1.merge", branch), "refs/heads/" + branch}, repo);
    return true;
}

// ---------------------------------------------------------------------------------------------------- Joining what was fetched

namespace {

// How Git is told to pull.
struct PullSettings {
    std::optional<QString> rebase;                 // "true", "false", "merges"
    std::optional<QString> fastForward;            // "only", "false"
    bool neverFastForwards = false;
    bool updatesSubmodules = false;
};

PullSettings pullSettings(const QString& branch, const Location& repo) {
    PullSettings settings;
    std::optional<QString> ofBranch;
    for (const ConfigEntry& entry : configEntries("branch|pull|merge|submodule", "", repo)) {
        const QString value = entry.value.value_or("true").toLower();
        if (entry.section == "branch" && entry.subsection == branch && entry.variable == "rebase") ofBranch = value;
        if (!entry.subsection.isEmpty()) continue;
        if (entry.section == "pull" && entry.variable == "rebase") settings.rebase = value;
        if (entry.section == "pull" && entry.variable == "ff") settings.fastForward = value;
        if (entry.section == "merge" && entry.variable == "ff") settings.neverFastForwards = isNo(value);
        if (entry.section == "submodule" && entry.variable == "recurse") settings.updatesSubmodules = !isNo(value);
    }
    if (ofBranch) settings.rebase = ofBranch;
    if (settings.fastForward) settings.neverFastForwards = isNo(*settings.fastForward);
    return settings;
}

// The command that joins two sides which both have new commits. Empty: nobody has said which.
QStringList joiningCommand(PullStrategy strategy, const PullSettings& settings) {
    // As `git pull` does it: commits that the upstream itself has dropped since are not replayed.
    const QStringList rebase = {"rebase", "--fork-point"};
    const QStringList merge = mergeCommand(true);
    if (strategy == PullStrategy::merge) return merge;
    if (strategy == PullStrategy::mergeStrangers) return merge + QStringList("--allow-unrelated-histories");
    if (strategy == PullStrategy::rebase) return rebase;
    if (settings.fastForward == "only") return {};
    if (!settings.rebase) return settings.fastForward ? merge : QStringList();
    if (isNo(*settings.rebase)) return merge;
    const bool keepsMerges = *settings.rebase == "merges" || *settings.rebase == "m";
    return keepsMerges ? rebase + QStringList("--rebase-merges") : rebase;
}

// Somebody has rewritten the remote branch. A rebase leaves these out as well, and a merge would bring them back.
CommitRange droppedBy(const QString& upstream, const Location& repo) {
    const QString last = quietly([&] { return run({"merge-base", "--fork-point", upstream, "HEAD"}, repo).trimmed(); });
    return last.isEmpty() ? CommitRange() : quietly([&] { return beginning({last, "--not", upstream}, 5, repo); });
}

// A forced push that was made without them has taken them away, and nobody else may have them.
bool hasOwn(const CommitRange& dropped, const Location& repo) {
    const auto user = dropped.count > 0 ? identity(repo) : std::nullopt;
    const auto isOwn = [&](const Commit& commit) { return LogAuthor{commit.author, commit.email}.isSame(*user); };
    return user && std::ranges::any_of(dropped.commits, isOwn);
}

void updateSubmodules(const Location& repo) {
    QStringList command = {"submodule", "--quiet", "update", "--recursive", "--no-fetch", "--"};
    for (const QString& path : submodulesWithLooseCommits(repo)) command << ":(exclude,literal)" + path;
    try {
        runData(command, repo);
    } catch (Failure& failure) {
        failure.text.prepend(say("The commits were pulled, but the submodules could not be updated.\n", "提交已经拉取，但子模块没能更新。\n"));
        throw;
    }
}

}  // namespace

Joined joinUpstream(const QString& branch, PullStrategy strategy, bool autostash, const Location& repo) {
    if (currentBranch(repo) != branch)
        throw WorkingTree::Failure{{fill(say("%1 is no longer checked out.", "%1 已经不再是检出的分支。"), branch)}};
    const auto upstream = trackingRef(branch, repo);
    if (!upstream) throw followsNone(branch);
    if (!resolveCommit(*upstream, repo))
        throw WorkingTree::Failure{{fill(say("%1 is gone from the remote.", "远程已经没有 %1 了。"), shortRefName(*upstream))}};
    const Shield shield;                           // ended half-way, it would leave the user's changes out of sight
    if (!resolveCommit("HEAD", repo)) {
        runData({"merge", "--ff-only", "--quiet", *upstream}, repo);
        return {};
    }
    const auto counts = aheadBehind("HEAD", *upstream, repo);
    if (!counts || counts->second == 0) return {.commits = 0};

    const PullSettings settings = pullSettings(branch, repo);
    QStringList command = mergeCommand(settings.neverFastForwards);
    if (!settings.neverFastForwards) command << "--ff-only";
    if (counts->first > 0) command = joiningCommand(strategy, settings);
    // A rebase that only the configuration wants asks before it leaves out anybody's work.
    const bool mayRebase = command.isEmpty() || (command.first() == "rebase" && strategy != PullStrategy::rebase);
    const MergeWork lost = mayRebase ? mergeWork(*upstream, repo) : MergeWork();
    const CommitRange dropped = mayRebase ? droppedBy(*upstream, repo) : CommitRange();
    if (command.isEmpty() || !lost.isEmpty() || hasOwn(dropped, repo))
        return {.commits = 0, .isUndecided = true, .lost = lost, .dropped = dropped};
    command.first() == "rebase" ? refuseLossByReplaying(*upstream, *upstream, repo) : refuseLossByMerging(*upstream, repo);
    const bool mayConflict = command.first() == "merge" && counts->first > 0;
    const HeadMove move = moveBesideEdits(command.first(), autostash, [&](const Autostash& changes) {
        if (mayConflict && !changes.isUsed()) refuseEditsByMerging(*upstream, repo);
        const QStringList whole = command + QStringList("--quiet") + changes.options() +
                                  QStringList(shortNameIfClear(*upstream, repo));
        const auto join = [&] { runData(whole, repo); };
        command.first() == "rebase" ? rebaseWhole(*upstream, join, repo) : mergeWhole(*upstream, changes.isUsed(), join, repo);
    }, repo);
    if (settings.updatesSubmodules) updateSubmodules(repo);
    return {.commits = counts->second, .move = move};
}

// ---------------------------------------------------------------------------------------------------- Other branches

BranchUpdate updateBranch(const QString& name, const Location& repo) {
    const TrackedRef tracked = upstreamOrThrow(name, repo);
    const QString branch = "refs/heads/" + name;
    const auto before = resolveCommit(branch, repo);
    std::optional<Failure> refusal;
    try {
        runData({"fetch", "--quiet", "--", tracked.remote, tracked.ref + ':' + branch}, repo);
    } catch (const Failure& failure) {
        if (failure.code != 1) throw;
        refusal = failure;
    }
    const auto after = resolveCommit(branch, repo);
    if (before && after && before != after)
        return {.kind = BranchUpdate::Kind::updated,
                .commits = quietly([&] { return countCommits({*before + ".." + *after}, repo); })};
    if (!refusal) return {};

    // It was refused because the branch has commits of its own, or for a reason that Git has told.
    runData({"fetch", "--quiet", "--", tracked.remote, tracked.ref}, repo);
    const auto theirs = resolveCommit("FETCH_HEAD", repo);   // at once: the next fetch of anything replaces it
    const auto counts = theirs ? aheadBehind(branch, *theirs, repo) : std::nullopt;
    if (!counts || counts->first == 0) throw *refusal;
    return {.kind = counts->second ? BranchUpdate::Kind::diverged : BranchUpdate::Kind::upToDate,
            .ahead = counts->first,
            .behind = counts->second};
}

namespace {

struct LoginCancelled {};

// Cancelling the question for a login gives up this address alone: others may have taken the commits already.
void pushTo(const QString& place, const QString& refspec, const QStringList& options, const Location& repo) {
    const auto login = std::make_shared<std::atomic<bool>>(false);
    try {
        const StopPart part(login);
        runData(QStringList{"push", "--quiet"} + options + QStringList{"--", place, refspec}, repo);
    } catch (const Cancelled&) {
        checkStop();
        throw LoginCancelled();
    }
}

Failure loginCancelled() { return {{.text = say("The login was cancelled.", "登录已取消。")}}; }

// Git gives up at the first address that it cannot reach, and does not say which of the others have the commits. So each is
// asked to take them once more.
PushedInPart pushToEach(const QStringList& addresses, const QString& refspec, const QStringList& options,
                        const Location& repo) {
    PushedInPart part;
    const auto refuse = [&](const QString& address, const Failure& reason) {
        if (part.refused.isEmpty()) part.reason = reason;
        part.refused.append(maskPassword(address));
    };
    for (const QString& address : addresses) {
        try {
            pushTo(address, refspec, options, repo);
            part.reached.append(maskPassword(address));
        } catch (const Failure& failure) {
            refuse(address, failure);
        } catch (const LoginCancelled&) {
            refuse(address, loginCancelled());
        }
    }
    return part;
}

// Asks the servers, but never for a login: the user has just cancelled one.
PushedInPart whoHas(const QString& commit, const QString& ref, const QStringList& addresses, const Location& repo) {
    PushedInPart part{.reached = {}, .refused = {}, .reason = loginCancelled()};
    for (const QString& address : addresses) {
        const auto there = quietly([&] { return refsAt(address, {ref}, repo, {.startsByItself = true}); });
        (there.value(ref) == commit ? part.reached : part.refused).append(maskPassword(address));
    }
    return part;
}

// What the user agrees to push is what the question has listed. Since then somebody may have committed, or amended.
void checkStands(const QString& branch, const QString& commit, const Location& repo) {
    if (resolveCommit("refs/heads/" + branch, repo) == commit) return;
    throw Failure{{.text = fill(say("%1 has just changed, so nothing was pushed.", "%1 刚刚变了，所以没有推送。"), branch),
                   .code = branchHasMoved}};
}

// `source`: the branch, by the name of which hooks know it, or a commit. `first`: more options for the push to the remote as a
// whole, not for those to each address.
std::optional<PushedInPart> pushToAll(const QString& source, const QString& branch, const QString& commit,
                                      const PushTarget& target, const QStringList& options, const QStringList& first,
                                      const Location& repo) {
    const QStringList addresses = pushAddresses(target.remote, repo);
    if (source != commit) checkStands(branch, commit, repo);             // as late as possible: Git reads it at once
    if (addresses.size() > 1) {
        const auto tracking = target.isBranch() ? trackingRef(RemoteBranch{target.remote, target.branch()}, repo) : std::nullopt;
        const auto before = tracking ? resolveCommit(*tracking, repo) : std::nullopt;
        begin({.branch = branch, .before = before, .commit = commit}, target, repo);
    }
    std::optional<PushedInPart> part;
    try {
        // Git reads the branch anew for each address, perhaps minutes later. It sets the upstream of names alone.
        const QString sent = addresses.size() > 1 && first.isEmpty() ? commit : source;
        pushTo(target.remote, sent + ':' + target.ref, first + options, repo);
    } catch (const Failure&) {
        if (addresses.size() > 1) part = pushToEach(addresses, commit + ':' + target.ref, options, repo);
        if (!part || part->reached.isEmpty()) throw;
    } catch (const LoginCancelled&) {
        if (addresses.size() > 1) part = whoHas(commit, target.ref, addresses, repo);
        if (!part || part->reached.isEmpty()) throw Cancelled();
    }
    rememberGoingToNetwork(repo);
    if (part && !part->refused.isEmpty()) return part;
    finishPush(target, repo);
    return {};
}

}  // namespace

std::optional<PushedInPart> push(const QString& branch, const QString& commit, const PushTarget& target, bool follows,
                                 const Location& repo) {
    if (follows) fetchAlso({target.remote, target.branch()}, repo);
    const QStringList first = follows ? QStringList("--set-upstream") : QStringList();
    return pushToAll("refs/heads/" + branch, branch, commit, target, {}, first, repo);
}

bool isRejectedPush(const QString& message) {
    if (says(message, Said::submodulesNotPushed)) return false;          // theirs were rejected, and this one was not sent
    return says(message, Said::pushRejected) && says(message, Said::remoteHasMore);
}

static std::optional<PushedInPart> replace(const QString& branch, const QString& commit, const PushTarget& target,
                                           const QString& expecting, const Location& repo) {
    return pushToAll(commit, branch, commit, target, {"--force-with-lease=" + target.ref + ':' + expecting}, {}, repo);
}

static void refuseProtected(const QString& branch, const PushTarget& target, const Location& repo) {
    for (const QString& name : {target.branch(), branch})
        if (!target.isBranch() || isProtected({target.remote, name}, repo))
            throw WorkingTree::Failure{{fill(say("Qorvel never force-pushes %1.", "Qorvel 不会强制推送 %1。"), name)}};
}

std::optional<PushedInPart> forcePush(const QString& branch, const QString& commit, const PushTarget& target,
                                      const QString& expecting, const Location& repo) {
    refuseProtected(branch, target, repo);
    checkStands(branch, commit, repo);
    return replace(branch, commit, target, expecting, repo);
}

std::optional<PushedInPart> takeForceBack(const QString& branch, const QString& commit, const PushTarget& target,
                                          const QString& expecting, const Location& repo) {
    refuseProtected(branch, target, repo);
    return replace(branch, commit, target, expecting, repo);
}

}  // namespace qorv::Git
