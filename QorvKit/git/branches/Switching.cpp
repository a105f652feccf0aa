#include "git/branches/Switching.h"

#include "git/Git.h"
#include "platform/tasks/stop.h"

namespace qorv::Git {

namespace {

void switchTo(const QStringList& arguments, const Location& repo) {
    const Shield shield;                           // half of a checkout is neither branch
    runData(QStringList{"switch", "--quiet", "--no-overwrite-ignore"} + arguments, repo);
}

}  // namespace

void switchBranch(const QString& name, const Location& repo) {
    checkRevisions({name});
    switchTo({"--no-guess", name}, repo);
}

void switchToTrackingBranch(const QString& remoteBranch, const QString& name, const Location& repo) {
    checkRevisions({name});
    switchTo({"-c", name, "--track", "refs/remotes/" + remoteBranch}, repo);
}

void switchToNewBranch(const QString& name, const std::optional<QString>& start, const Location& repo) {
    QStringList arguments = {"--no-track", "-c", name};
    if (start) arguments << *start;
    checkRevisions(arguments.sliced(2));
    switchTo(arguments, repo);
}

void detachHead(const QString& revision, const Location& repo) {
    checkRevisions({revision});
    switchTo({"--detach", revision}, repo);
}

}  // namespace qorv::Git
