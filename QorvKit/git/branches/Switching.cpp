#include "git/branches/Switching.h"

#include "git/Git.h"
#include "git/branches/HalfCheckout.h"
#include "git/branches/Submodules.h"
#include "platform/tasks/stop.h"

namespace qorv::Git {

namespace {

void switchTo(const QString& target, const QStringList& arguments, const Location& repo) {
    QStringList command = {"switch", "--quiet", "--no-overwrite-ignore"};
    if (wouldLoseWorkInSubmodules(repo)) command << "--no-recurse-submodules";
    const Shield shield;                           // half of a checkout is neither branch
    switchWhole(target, [&] { runData(command + arguments, repo); }, repo);
}

}  // namespace

void switchBranch(const QString& name, const Location& repo) {
    checkRevisions({name});
    switchTo("refs/heads/" + name, {"--no-guess", name}, repo);
}

void switchToTrackingBranch(const QString& remoteBranch, const QString& name, const Location& repo) {
    checkRevisions({name});
    const QString target = "refs/remotes/" + remoteBranch;
    switchTo(target, {"-c", name, "--track", target}, repo);
}

void switchToNewBranch(const QString& name, const std::optional<QString>& start, const Location& repo) {
    QStringList arguments = {"--no-track", "-c", name};
    if (start) arguments << *start;
    checkRevisions(arguments.sliced(2));
    switchTo(start.value_or("HEAD"), arguments, repo);
}

void detachHead(const QString& revision, const Location& repo) {
    checkRevisions({revision});
    switchTo(revision, {"--detach", revision}, repo);
}

}  // namespace qorv::Git
