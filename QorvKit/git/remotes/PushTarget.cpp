/*
 * Asks Git where it would push a branch, even one that is not checked out. AsCheckedOut builds a
 * scratch Git folder whose HEAD names that branch, and its options make commands see the
 * repository so. usualRemote only reads the configured remote that way, while usualTarget
 * rehearses a push into the repository itself and lets destinationOf read the place from the
 * output.
 */
#include "git/remotes/PushTarget.h"

#include "git/Command.h"
#include "git/Configuration.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "git/branches/History.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/Scratch.h"

#include <algorithm>

namespace qorv::Git {

namespace {

// A remote without any address in the configuration is taken for an address itself, so the list is
// never empty.
QStringList addressesOf(const QString& remote, const Location& repo) {
    QStringList addresses;
    for (const ConfigEntry& entry : configEntries("remote", "", repo)) {
        const bool isAddress = entry.variable == "url" || entry.variable == "pushurl";
        if (entry.subsection == remote && isAddress && entry.value) addresses.append(*entry.value);
    }
    return addresses.isEmpty() ? QStringList(remote) : addresses;
}

// Files with settings may be included for some Git folders alone, and another one misses them.
QList<std::pair<QString, QString>> settingsMissedBy(const Environment& other, const Location& repo) {
    const QString sections = "branch|push|remote";
    const QList<ConfigEntry> here = configEntries(sections, "", repo);
    QList<ConfigEntry> there = configEntries(sections, "", repo, other);
    QList<std::pair<QString, QString>> missed;
    for (const ConfigEntry& entry : here) {
        if (there.removeOne(entry)) continue;
        // Git uses every value of these three, so the missed one is passed on. Elsewhere the last
        // value wins: if push.default is simple and then current here, and only simple is missed,
        // passing on simple would override current, so current is given again.
        const bool isOneOfMany = entry.section == "remote" && QStringList{"push", "url", "pushurl"}.contains(entry.variable);
        const auto last =
            std::find_if(here.rbegin(), here.rend(), [&](const ConfigEntry& one) { return one.key() == entry.key(); });
        missed.append({entry.key(), (isOneOfMany ? entry : *last).value.value_or("true")});
    }
    return missed;
}

// A work tree of its own, in which a branch is checked out, even if the real one is switched. Git may include settings for
// that branch alone.
class AsCheckedOut {
   public:
    // The scratch folder stands in for the Git folder of a linked work tree: its commondir file
    // leads to the shared refs and settings, while HEAD and config.worktree are its own. The
    // options name its path, so the object must outlive the commands that use them.
    AsCheckedOut(const QString& branch, const Location& repo) : scratch(repo) {
        const QStringList folders = pathFromBytes(runData({"rev-parse", "--git-dir", "--git-common-dir"}, repo)).split('\n');
        const auto inRepository = [&](const QString& path) { return path.startsWith('/') ? path : join(hostPath(repo), path); };
        common = inRepository(folders.value(1));
        const auto host = repo.sshTarget();
        const QString path = inRepository(folders.first());
        const Location own = host ? host->location(path) : Location::folder(path);
        scratch.folder.write("commondir", pathToBytes(common) + '\n');
        scratch.folder.copy(own.child("config.worktree"), "config.worktree");
        options.environment = {{"GIT_DIR", hostPath(scratch.folder.url)}};
        scratch.folder.copy(own.child("HEAD"), "HEAD");      // so that the branch makes no difference yet
        // Compared while HEAD is still the real one. With the new HEAD already written, settings
        // included for the old branch alone would count as missed and be forced on the new one.
        options.settings = settingsMissedBy(options.environment, repo);
        scratch.folder.write("HEAD", "ref: refs/heads/" + pathToBytes(branch) + '\n');
    }

    QString common;                                // the folder of the real one, with all refs
    RunOptions options;                            // for commands that shall see it so

   private:
    const ScratchFolder scratch;
};

// The lines of `push --porcelain`: "=", a tab, "refs/heads/main:refs/heads/main", a tab, a remark.
std::optional<QString> destinationOf(const QString& branch, QByteArrayView output) {
    for (const QByteArrayView line : records(output, '\n')) {
        const auto parts = fields(line, '\t');
        if (parts.size() < 2) continue;
        const auto [source, destination] = [&] {
            const QString pair = pathFromBytes(parts[1]);
            return std::pair(pair.section(':', 0, 0), pair.section(':', 1));
        }();
        // A refspec may name the source as HEAD, which is this branch in the scratch folder. Other
        // branches that the same rules push are passed over.
        if ((source == "HEAD" || source == "refs/heads/" + branch) && !destination.isEmpty()) return destination;
    }
    return {};
}

}  // namespace

QString PushTarget::name() const {
    const QString shown = maskPassword(remote);
    return isBranch() ? shown + '/' + branch() : fill(say("%1 on %2", "%2 上的 %1"), ref, shown);
}

static const QStringList question = {"for-each-ref", "--format=%(push:remotename)"};

std::optional<QString> configuredPushRemote(const QString& branch, const Location& repo) {
    return pushRemoteIn(runData(question + QStringList("refs/heads/" + branch), repo));
}

std::optional<QString> usualRemote(const QString& branch, const Location& repo) {
    // The checked-out branch needs no scratch folder. For others, the temporary one lasts until
    // runData has returned.
    if (currentBranch(repo) == branch) return configuredPushRemote(branch, repo);
    return pushRemoteIn(runData(question + QStringList("refs/heads/" + branch), repo, AsCheckedOut(branch, repo).options));
}

// On a detached HEAD symbolic-ref fails, and && then keeps the second command from running without
// a branch.
QString questionForPushRemote(const Location& repo) {
    return fill("__qv_b=$(%1) && %2 \"$__qv_b\"", hostCommand({"symbolic-ref", "--quiet", "HEAD"}, repo),
                hostCommand(question, repo));
}

std::optional<QString> pushRemoteIn(QByteArrayView answer) {
    const QString remote = dropLineEnd(pathFromBytes(answer));
    return isRevision(remote) && remote != "." ? std::optional(remote) : std::nullopt;
}

std::optional<PushTarget> usualTarget(const QString& branch, const QString& remote, const Location& repo) {
    const AsCheckedOut there(branch, repo);
    // Each address leads back to the repository itself, so no server is asked, and nothing but the rules matters.
    RunOptions options = there.options;
    // A rejected branch gives 1 but still has its line with the destination. 128 means that Git
    // gave up, as with push.default set to nothing, and then no line is found.
    options.okStatuses = {0, 1, 128};
    // Should an address escape the redirection below, Git fails instead of going to the network.
    options.environment["GIT_ALLOW_PROTOCOL"] = "file";
    options.settings.emplaceBack("push.pushOption", "");
    // Git takes the longest matching prefix, so a whole address beats a shorter one in the user's
    // settings. For a push to a plain url it prefers pushInsteadOf, hence both.
    for (const QString& address : addressesOf(remote, repo))
        options.settings += {{"url." + there.common + ".insteadOf", address},
                             {"url." + there.common + ".pushInsteadOf", address}};
    const QByteArray told = runData({"push", "--dry-run", "--porcelain", "--no-verify", "--no-signed", "--no-recurse-submodules",
                                     "--no-follow-tags", "--receive-pack=git-receive-pack", "--", remote},
                                    repo, options);
    const auto ref = destinationOf(branch, told);
    return ref ? std::optional(PushTarget{remote, *ref}) : std::nullopt;
}

}  // namespace qorv::Git
