/*
 * Each way to switch builds its own arguments for `git switch`, and `switchTo` runs them. It
 * compares what Git tells of HEAD before and after a failure: if that is the same the failure is
 * thrown on, otherwise it is returned as a shortfall. An empty result means that no failure was
 * reported.
 */
#include "git/branches/Switching.h"

#include "git/Git.h"
#include "git/branches/HalfCheckout.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/Submodules.h"
#include "platform/tasks/stop.h"

namespace qorv::Git {

namespace {

// The branch, or else the commit.
QByteArray placeOfHead(const Location& repo) {
    return runData({"rev-parse", "--symbolic-full-name", "HEAD", "HEAD"}, repo, {.okStatuses = {0, 128}});
}

std::optional<Shortfall> switchTo(const QString& target, const QStringList& arguments, const Location& repo) {
    QStringList command = {"switch", "--quiet", "--no-overwrite-ignore"};
    // The repository is switched all the same, but its submodules stay as they are.
    if (wouldLoseWorkInSubmodules(repo)) command << "--no-recurse-submodules";
    const Shield shield;                           // half of a checkout is neither branch
    const QByteArray before = placeOfHead(repo);
    try {
        passUneditedFiles([&] { switchWhole(target, [&] { runData(command + arguments, repo); }, repo); }, repo);
    } catch (const Failure& failure) {
        if (placeOfHead(repo) == before) throw;    // HEAD goes last
        // From main to topic with a failing `post-checkout` hook, HEAD already names
        // refs/heads/topic here, so the switch stands.
        return shortfallOf(failure);
    }
    return {};
}

}  // namespace

std::optional<Shortfall> switchBranch(const QString& name, const Location& repo) {
    checkRevisions({name});
    // Without `--no-guess` Git would make a missing branch from a remote one of that name.
    return switchTo("refs/heads/" + name, {"--no-guess", name}, repo);
}

std::optional<Shortfall> switchToTrackingBranch(const QString& remoteBranch, const QString& name, const Location& repo) {
    checkRevisions({name});
    const QString target = "refs/remotes/" + remoteBranch;
    return switchTo(target, {"-c", name, "--track", target}, repo);
}

std::optional<Shortfall> switchToNewBranch(const QString& name, const std::optional<QString>& start, const Location& repo) {
    QStringList arguments = {"--no-track", "-c", name};
    if (start) arguments << *start;
    // Skips the two options: of "--no-track", "-c", "fix", "v1" the last two are checked.
    checkRevisions(arguments.sliced(2));
    return switchTo(start.value_or("HEAD"), arguments, repo);
}

std::optional<Shortfall> detachHead(const QString& revision, const Location& repo) {
    checkRevisions({revision});
    return switchTo(revision, {"--detach", revision}, repo);
}

}  // namespace qorv::Git
