#include "git/rewriting/StoppedMove.h"

#include "git/Fields.h"
#include "git/Repositories.h"
#include "git/Revisions.h"
#include "git/branches/History.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

namespace qorv::Git {

static QString branchName(const QString& ref) { return ref.startsWith("refs/heads/") ? ref.sliced(11) : QString(); }

HeadMove stoppedMove(RepoOperation operation, const Location& repo) {
    HeadMove move{.branch = currentBranch(repo), .before = resolveCommit("HEAD", repo).value_or(QString())};
    const auto directory = gitDirectory(repo);
    if (!directory) return move;
    move.snapshot = autostash(*directory);
    const auto noted = [&](const QString& name) { return HostFiles::readRegularFile(directory->child(name)); };
    if (operation != RepoOperation::rebase) {      // for a single commit Git notes no beginning, since HEAD has not moved yet
        if (const auto start = noted("sequencer/head")) move.before = decode(start->trimmed());
        return move;
    }
    for (const char* folder : {"rebase-merge/", "rebase-apply/"}) {
        const auto start = noted(QString(folder) + "orig-head"), branch = noted(QString(folder) + "head-name");
        if (!start || !branch) continue;
        move.before = decode(start->trimmed());
        const QString name = branchName(pathFromBytes(branch->trimmed()));           // or "detached HEAD"
        move.branch = name.isEmpty() ? std::nullopt : std::optional(name);
    }
    // Three lines for each: its name, where it was, and where it will be.
    const QStringList others = namesIn(noted("rebase-merge/update-refs").value_or(QByteArray()), '\n');
    for (qsizetype i = 0; i + 2 < others.size(); i += 3)
        if (const QString name = branchName(others[i]); !name.isEmpty()) move.others.append({name, others[i + 1], {}});
    return move;
}

HeadMove withEnd(HeadMove move, const StashesBefore& before, const Location& repo) {
    noteEnd(move, before, repo);
    if (move.before.isEmpty()) move.before = move.after;       // there was no commit, and a branch can't go back to none
    for (HeadMove::Other& other : move.others)
        other.after = resolveCommit("refs/heads/" + other.branch, repo).value_or(other.before);
    return move;
}

}  // namespace qorv::Git
