/*
 * Works out from local refs what a push would send, without asking a server. `pushPlan` looks up
 * the commit, the remotes and the upstream side by side, then picks a remote, a target on it and
 * the commit last seen there. With such a commit the branch is compared with it, otherwise with
 * whatever the remotes are known to have. The steps build on each other: `seen` needs the target,
 * and `canForce` needs `seen` and `follows`.
 */
#include "git/remotes/PushPlan.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/branches/Branches.h"
#include "git/branches/GitRef.h"
#include "git/branches/History.h"
#include "git/history/Changes.h"
#include "git/history/Log.h"
#include "git/remotes/PushAddresses.h"
#include "platform/tasks/parallel.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

void compareWithUpstream(PushPlan& plan, const Location& repo) {
    plan.base = plan.seen;
    // "A..B" means what B has and A lacks. If the target was seen at A and the branch went on with
    // B and C, outgoing is "A..C", two commits, and incoming "C..A" is empty.
    const QString outgoing = *plan.seen + ".." + plan.commit, incoming = plan.commit + ".." + *plan.seen;
    auto [counts, commits, theirs] = inParallel([&] { return aheadBehind(plan.commit, *plan.seen, repo); },
                                                [&] { return log({outgoing}, PushPlan::mostCommits, repo); },
                                                [&] { return log({incoming}, PushPlan::mostIncoming, repo); });
    // Without counts the lengths of the lists have to do, which end at `mostCommits` and
    // `mostIncoming`.
    std::tie(plan.outgoing, plan.incoming) = counts.value_or(std::pair(int(commits.size()), int(theirs.size())));
    plan.commits = commits;
    plan.incomingCommits = theirs;
}

// The latest of several commits where the branch left what the remote has: the one that contains the others.
QString latest(const QStringList& boundaries, const Location& repo) {
    if (boundaries.size() == 1) return boundaries.first();
    // Drops each commit that another one contains: of A and its descendant B only B is left. After
    // merges of unrelated lines several may remain, and the first is taken.
    const QByteArray output = runData(QStringList{"merge-base", "--independent"} + boundaries, repo);
    return namesIn(output, '\n').value(0, boundaries.first());
}

// Without a target: with all remotes.
void compareWithRemote(PushPlan& plan, const Location& repo) {
    // A target's remote need not be among the configured ones. Then there are no tracking refs
    // under its name, and all remotes are compared instead.
    const bool isNamed = plan.target &&
                         std::ranges::find(plan.remotes, plan.target->remote, &GitRemote::name) != plan.remotes.end();
    const QStringList range = {plan.commit, "--not", isNamed ? "--remotes=" + plan.target->remote : QString("--remotes")};
    const QStringList listing = QStringList{"rev-list", "--boundary"} + range + QStringList("--");
    auto [hashes, commits] = inParallel([&] { return runData(listing, repo); },
                                        [&] { return log(range, PushPlan::mostCommits, repo); });
    QStringList boundaries;
    for (const QByteArrayView line : records(hashes, '\n')) {
        // `--boundary` also lists the commits where the range stops, marked by "-". From "c3",
        // "c2", "-c1" come two outgoing commits and the boundary c1. Without a boundary `base`
        // stays empty.
        line.startsWith('-') ? boundaries.append(QString::fromLatin1(line.sliced(1))) : void(plan.outgoing++);
    }
    if (!boundaries.isEmpty()) plan.base = latest(boundaries, repo);
    plan.commits = commits;
}

// What the branch follows. An upstream that is gone is as good as none.
struct Followed {
    QString name;                                  // "origin/main", or "main" of this repository
    std::optional<PushTarget> place = {};          // on another repository
    bool isFetched = true;
};

std::optional<Followed> followed(const QString& branch, const Location& repo) {
    const auto [place, tracking] = inParallel([&] { return upstream(branch, repo); }, [&] { return trackingRef(branch, repo); });
    const auto target = place ? std::optional(PushTarget::ofBranch(*place)) : std::nullopt;
    // A place without a tracking ref is still returned, as not fetched, and becomes `needsFetch`.
    // A tracking ref that leads to no commit counts as no upstream. One without a place is a
    // branch of this repository.
    if (!tracking) return target ? std::optional(Followed{target->name(), target, false}) : std::nullopt;
    return resolveCommit(*tracking, repo) ? std::optional(Followed{shortRefName(*tracking), target}) : std::nullopt;
}

// The user's wish goes before Git's settings, and a sole remote is the last resort. With several
// remotes and no hint there is no target.
std::optional<QString> remoteFor(const PushPlan& plan, const PushWish& wish, const Location& repo) {
    if (wish.target) return wish.target->remote;
    if (wish.remote) return wish.remote;
    if (const auto usual = usualRemote(plan.branch, repo)) return usual;
    return plan.remotes.size() == 1 ? std::optional(plan.remotes.first().name) : std::nullopt;
}

// The name that the branch has here is where people expect it, unless Git knows better.
void setTarget(PushPlan& plan, const QString& remote, const PushWish& wish, const std::optional<Followed>& upstream,
               const Location& repo) {
    const PushTarget ownName{remote, plan.head()};
    // Not asked when the user has named a target, so `isUsual` is false for it even if `git push`
    // would go there, too.
    const auto usual = wish.target ? std::nullopt : usualTarget(plan.branch, remote, repo);
    plan.target = wish.target ? *wish.target : usual.value_or(ownName);
    plan.isUsual = usual.has_value();
    if (!upstream) return;
    plan.isUpstream = upstream->place == plan.target;
    // If the wish is to follow the target, `follows` stays empty, which makes `setsUpstream` true.
    // The same holds for a branch without an upstream, since the function has returned before
    // this.
    if (!wish.follows) plan.follows = upstream->name;
    const bool isElsewhere = upstream->place && upstream->place->remote == remote && upstream->place != ownName;
    if (isElsewhere && !usual && !wish.target) plan.whereItBegan = upstream->place;
}

// Only the branch's own place on the remote. Who is offered to replace "develop" by "topic" has misread the question.
bool canBeForced(const PushPlan& plan, const Location& repo) {
    // Reads `seen` and `follows`, so both must be settled before the call. Where nothing was seen,
    // there is nothing to replace.
    if (!plan.seen || plan.setsUpstream()) return false;
    const QString name = plan.target->branch();
    // For "topic" the remote's "me/topic" counts as its own, but "mytopic" does not, because of
    // the slash. Both names are then checked for protection, so "me/main" cannot be forced from a
    // protected "main".
    const bool isOwn = name == plan.branch || name.endsWith('/' + plan.branch);
    return isOwn && !isProtected({plan.target->remote, name}, repo) && !isProtected({plan.target->remote, plan.branch}, repo);
}

}  // namespace

PushPlan pushPlan(const QString& branch, const PushWish& wish, const Location& repo) {
    // The full ref name keeps a tag of the same name from being taken for the branch.
    const auto [commit, all, upstream] = inParallel([&] { return resolveCommit("refs/heads/" + branch, repo); },
                                                    [&] { return remotes(repo); }, [&] { return followed(branch, repo); });
    if (!commit) throw Failure{{fill(say("There is no branch %1.", "没有分支 %1。"), branch)}};
    PushPlan plan{.branch = branch, .commit = *commit, .remotes = all, .needsFetch = upstream && !upstream->isFetched};
    if (const auto remote = remoteFor(plan, wish, repo)) {
        setTarget(plan, *remote, wish, upstream, repo);
        // Only branches have a tracking ref. For any other target `seen` stays empty.
        const auto tracking = plan.target->isBranch() ? trackingRef(RemoteBranch{*remote, plan.target->branch()}, repo)
                                                      : std::nullopt;
        if (tracking) plan.seen = resolveCommit(*tracking, repo);
        // Another address of the remote may lack what this one has.
        if (const auto last = unfinishedPush(*plan.target, repo); last && last->commit == plan.seen) plan.seen = last->before;
        plan.canForce = canBeForced(plan, repo);
    }
    plan.seen ? compareWithUpstream(plan, repo) : compareWithRemote(plan, repo);
    return plan;
}

// Compares the two ends directly, so files count even if their commits lie beyond the end of
// `plan.commits`. Without a base every file of the commit is new.
QList<FileChange> changedFiles(const PushPlan& plan, const Location& repo) {
    return changesSince(plan.base.value_or(emptyTree(plan.commits.isEmpty() ? QString() : plan.commits.first().hash)),
                        plan.commit, repo);
}

}  // namespace qorv::Git
