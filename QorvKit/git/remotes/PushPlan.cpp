#include "git/remotes/PushPlan.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/branches/Branches.h"
#include "git/branches/History.h"
#include "git/history/Changes.h"
#include "git/history/Log.h"
#include "git/remotes/Remotes.h"
#include "platform/tasks/parallel.h"

namespace qorv::Git {

namespace {

void compareWithUpstream(PushPlan& plan, const Location& repo) {
    plan.base = plan.seen;
    const QString outgoing = *plan.seen + ".." + plan.head(), incoming = plan.head() + ".." + *plan.seen;
    auto [counts, commits, theirs] = inParallel([&] { return aheadBehind(plan.head(), *plan.seen, repo); },
                                                [&] { return logOrThrow({outgoing}, PushPlan::mostCommits, repo); },
                                                [&] { return logOrThrow({incoming}, PushPlan::mostIncoming, repo); });
    std::tie(plan.outgoing, plan.incoming) = counts.value_or(std::pair(int(commits.size()), int(theirs.size())));
    plan.commits = commits;
    plan.incomingCommits = theirs;
}

// The latest of several commits where the branch left what the remote has: the one that contains the others.
QString latest(const QStringList& boundaries, const Location& repo) {
    if (boundaries.size() == 1) return boundaries.first();
    const QByteArray output = runData(QStringList{"merge-base", "--independent"} + boundaries, repo);
    return QString::fromLatin1(records(output, '\n').front());
}

void compareWithRemote(PushPlan& plan, const Location& repo) {
    const QStringList range = {plan.head(), "--not", "--remotes=" + plan.target->remote};
    auto [hashes, commits] = inParallel([&] { return runData(QStringList{"rev-list", "--boundary"} + range + QStringList("--"), repo); },
                                        [&] { return logOrThrow(range, PushPlan::mostCommits, repo); });
    QStringList boundaries;
    for (const QByteArrayView line : records(hashes, '\n')) {
        line.startsWith('-') ? boundaries.append(QString::fromLatin1(line.sliced(1))) : void(plan.outgoing++);
    }
    if (!boundaries.isEmpty()) plan.base = latest(boundaries, repo);
    plan.commits = commits;
}

void chooseRemote(PushPlan& plan, const std::optional<QString>& wanted, const Location& repo) {
    for (const GitRemote& remote : remotes(repo)) plan.remotes.append(remote.name);
    const auto remote = wanted ? wanted : defaultRemote(plan.remotes);
    plan.target = remote ? std::optional(RemoteBranch{*remote, plan.branch}) : std::nullopt;
    plan.setsUpstream = true;
}

}  // namespace

bool PushPlan::goesToAnothersBranch() const {
    return !setsUpstream && target->branch != branch && protectedBranches().contains(target->branch);
}

PushPlan pushPlan(const QString& branch, const std::optional<QString>& remote, const Location& repo) {
    const auto [target, tracking] = inParallel([&] { return upstream(branch, repo); }, [&] { return trackingRef(branch, repo); });
    PushPlan plan{.branch = branch, .target = target};
    if (target && tracking && !remote) plan.seen = resolveCommit(*tracking, repo);
    if (!plan.seen) {                              // an upstream that is gone is as good as none
        chooseRemote(plan, remote, repo);
        if (!plan.target) return plan;
        plan.seen = resolveCommit("refs/remotes/" + plan.targetName(), repo);
    }
    plan.seen ? compareWithUpstream(plan, repo) : compareWithRemote(plan, repo);
    return plan;
}

QList<FileChange> changedFiles(const PushPlan& plan, const Location& repo) {
    return changesSince(plan.base.value_or(emptyTree(plan.commits.isEmpty() ? QString() : plan.commits.first().hash)), plan.head(), repo);
}

}  // namespace qorv::Git
