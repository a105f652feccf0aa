/*
 * Checks names of branches, and renames, deletes and restores branches here and on remotes.
 * Deleting a local branch returns all that `restoreBranch` needs to undo it, so that has to be
 * collected around the deletion. On a remote, the commit that the user has seen guards the
 * deletion, and a refusal for that reason gets a message of its own.
 */
#include "git/branches/Branches.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/Said.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

bool hasForbiddenRefCharacter(const QString& name) {
    return std::ranges::any_of(name,
                               [](QChar c) { return c < u' ' || c == QChar(0x7f) || QStringView(u" ~^:?*[\\").contains(c); });
}

// "feature/login" below "feature": Git keeps a branch as a file, which cannot be a folder as well.
bool isBelow(const QString& name, const QString& other) {
    // The size is compared first, which keeps the index in range. "features" is not below
    // "feature", as its next character is no slash.
    return name.size() > other.size() && name[other.size()] == u'/' && name.startsWith(other);
}

}  // namespace

bool hasProtectedName(const QString& branch) { return branch == "main" || branch == "master"; }

bool isProtected(const RemoteBranch& place, const Location& repo) {
    if (hasProtectedName(place.branch)) return true;
    // This ref points to the remote's common branch, for example "refs/remotes/origin/main".
    const QString head = fill("refs/remotes/%1/HEAD", place.remote);
    const QByteArray common = quietly([&] { return runData({"symbolic-ref", "--quiet", head}, repo, {.okStatuses = {0, 1}}); });
    // If the ref is missing or Git fails, `common` is empty and matches nothing. Then only the
    // fixed names protect.
    return dropLineEnd(pathFromBytes(common)) == fill("refs/remotes/%1/%2", place.remote, place.branch);
}

std::optional<QString> validateBranchName(const QString& typed, const QSet<QString>& existing) {
    const QString name = trimBlanks(typed).toString();
    if (name.isEmpty()) return say("Type a name", "请输入名称");
    if (existing.contains(name)) return fill(say("A branch named “%1” already exists", "已有名为“%1”的分支"), name);

    const auto isIn = [&](const char* text) { return name.contains(QLatin1String(text)); };
    // Follows Git's rules for refs, where no part between slashes may start with a dot or end with
    // ".lock". A leading "-" would look like an option, and "HEAD" would be ambiguous.
    const bool isWrong = name.startsWith('-') || name.startsWith('/') || name.endsWith('/') || name.endsWith('.') ||
                         name.endsWith(".lock") || isIn("..") || isIn("//") || isIn("@{") || isIn(".lock/") || name == "@" ||
                         name == "HEAD" || name.startsWith('.') || isIn("/.") || hasForbiddenRefCharacter(name);
    if (isWrong) return say("Not a valid branch name", "不是有效的分支名");
    // Looks both ways: "feature" rules out "feature/login", and the other way round.
    const auto inTheWay =
        std::ranges::find_if(existing, [&](const QString& other) { return isBelow(name, other) || isBelow(other, name); });
    if (inTheWay == existing.end()) return {};
    return fill(say("Not possible beside the branch “%1”", "不能与分支“%1”并存"), *inTheWay);
}

void renameBranch(const QString& from, const QString& to, const Location& repo) {
    // Only if the new name exists and the old one is gone was the rename left half done; otherwise
    // there is nothing to undo.
    try {
        runData({"branch", "-m", "--", from, to}, repo);
    } catch (Failure& failure) {
        // The branch goes first, then its settings, which may be locked. It would no longer follow its remote.
        if (!resolveCommit("refs/heads/" + to, repo) || resolveCommit("refs/heads/" + from, repo)) throw;
        // Quietly, since the user should hear of the first failure and not of one on the way back.
        quietly([&] { runData({"branch", "-m", "--", to, from}, repo); });
        // The failure is caught by reference, so the bare `throw` passes on the shortened text.
        failure.text = failure.text.section('\n', 0, 0);
        throw;
    }
}

DeletedBranch deleteBranch(const QString& name, bool force, const Location& repo) {
    // Read before the deletion, because Git removes these settings with the branch. `--local`
    // keeps out those from the user's other configuration files, which stay where they are.
    DeletedBranch branch{.name = name, .settings = configEntries("branch", "--local", repo)};
    branch.settings.removeIf([&](const ConfigEntry& entry) { return entry.subsection != name; });
    // The tip as it is now, not as a list had it: somebody may have committed since.
    branch.tip = QString::fromLatin1(runData({"rev-parse", "--verify", "refs/heads/" + name}, repo).trimmed());
    runData({"branch", force ? "-D" : "-d", "--", name}, repo);
    // Without force Git deletes only what is merged, so no commits need to be kept.
    if (force) branch.spare = spareOf(branch.tip, repo);
    return branch;
}

void restoreBranch(const DeletedBranch& branch, const Location& repo) {
    const Shield shield;
    // The commits come first, as the branch is to point at them.
    giveBack(branch.spare, repo);
    // Fails if the name is taken, before a setting is touched. `--no-track` keeps Git from writing
    // an upstream beside the one added below.
    runData({"branch", "--no-track", "--", branch.name, branch.tip}, repo);
    // `--add` keeps several values of one key, where setting them would leave only the last. A key
    // without a value means true to Git.
    for (const ConfigEntry& setting : branch.settings)
        runData({"config", "--local", "--add", "--", setting.key(), setting.value.value_or("true")}, repo);
}

void deleteRemoteBranch(const QString& branch, const QString& remote, const QString& seenCommit, const Location& repo) {
    const QString ref = "refs/heads/" + branch;
    try {
        runData({"push", "--quiet", "--force-with-lease=" + ref + ':' + seenCommit, "--delete", "--", remote, ref}, repo);
    } catch (const Failure& failure) {
        // Other trouble, such as a lost connection, goes on unchanged.
        if (!says(failure, Said::remoteHasMoved)) throw;
        throw Failure{{.text = fill(say("“%1” has changed on %2 since you last fetched. Fetch first.",
                                        "上次获取之后，%2 上的“%1”又变了。请先获取。"),
                                    branch, remote),
                       .code = failure.code}};
    }
}

void restoreRemoteBranch(const QString& branch, const QString& remote, const QString& at, const Location& repo) {
    // `at` may be a bare hash, from which Git could not tell that a branch is meant; hence the
    // full name. Without "+", a branch that has come back there meanwhile is not overwritten with
    // unrelated commits.
    runData({"push", "--quiet", "--", remote, at + ":refs/heads/" + branch}, repo);
}

}  // namespace qorv::Git
