/*
 * Makes, deletes, restores and pushes tags through Git, and looks them up here and on a remote.
 * What follows on an earlier look takes the hash seen then, and acts only if the tag still fits
 * it. So `tagTarget` has to be asked before `deleteTag` if `restoreTag` is to undo it, and the
 * `object` from `remoteTag` is what `deleteRemoteTag` needs as `seen`.
 */
#include "git/branches/Tags.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/Said.h"
#include "git/branches/Branches.h"
#include "git/remotes/PushAddresses.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv::Git {

namespace {

QString fullName(const QString& tag) { return "refs/tags/" + tag; }

}  // namespace

std::optional<QString> tagNameProblem(const QString& typed, const QSet<QString>& existing) {
    const QString name = trimBlanks(typed).toString();
    if (name.isEmpty()) return say("Type a name", "请输入名称");
    if (existing.contains(name)) return fill(say("A tag named “%1” already exists", "已有名为“%1”的标签"), name);
    // Only whether there is a problem counts; its text is dropped for one that speaks of tags.
    if (validateBranchName(name, {})) return say("Not a valid tag name", "不是有效的标签名");
    return {};
}

void createTag(const QString& name, const QString& at, const Location& repo) {
    runData({"tag", "--no-sign", "--", name, at}, repo);     // a signed tag would want a message
}

void deleteTag(const QString& name, const Location& repo) { runData({"tag", "--delete", "--", name}, repo); }

void takeTagBack(const QString& name, const QString& at, const Location& repo) {
    // Compared as text, so `at` has to be the full hash. A tag that is gone counts as changed too.
    if (tagTarget(name, repo) != at)
        throw Failure{{.text = fill(say("“%1” has changed since, so it was left alone.", "“%1”之后又变了，所以没有删除。"), name)}};
    // Git compares with `at` once more while deleting, in case the tag moves after the check
    // above.
    runData({"update-ref", "-d", fullName(name), at}, repo);
}

std::optional<QString> tagTarget(const QString& name, const Location& repo) {
    // Of a tag with a message this is the tag object, not its commit; that is how `restoreTag`
    // gets the message back.
    const QString object = quietly([&] { return run({"rev-parse", "--verify", "--quiet", fullName(name)}, repo).trimmed(); });
    return object.isEmpty() ? std::nullopt : std::optional(object);
}

void restoreTag(const QString& name, const QString& at, const Location& repo) {
    runData({"update-ref", fullName(name), at, ""}, repo);   // the last one: only if there is none now
}

void pushTag(const QString& name, const QString& at, const QString& remote, const Location& repo) {
    if (resolveCommit(fullName(name), repo) != resolveCommit(at, repo))
        throw Failure{{.text = fill(say("“%1” has changed since, so it was not pushed.", "“%1”之后又变了，所以没有推送。"), name)}};
    // Full names on both sides can't be mistaken for a branch, and without a "+" Git won't replace
    // a different tag there.
    runData({"push", "--quiet", "--", remote, fullName(name) + ':' + fullName(name)}, repo);
}

std::optional<RemoteTag> remoteTag(const QString& name, const QString& remote, const Location& repo) {
    // A server lists a tag with a message twice: "refs/tags/v1" is the tag object,
    // "refs/tags/v1^{}" what it points to. Without a message the second is missing, and the first
    // hash fills both fields.
    const QString ref = fullName(name), commit = ref + "^{}";
    const auto there = refsAt(pushAddresses(remote, repo).first(), {ref, commit}, repo);
    if (!there.contains(ref)) return {};
    return RemoteTag{there[ref], there.value(commit, there[ref])};
}

void deleteRemoteTag(const QString& name, const QString& seen, const QString& remote, const Location& repo) {
    // The remote deletes the tag only while it still has the hash `seen`.
    const QString lease = "--force-with-lease=" + fullName(name) + ':' + seen;
    try {
        runData({"push", "--quiet", lease, "--delete", "--", remote, fullName(name)}, repo);
    } catch (const Failure& failure) {
        if (!says(failure, Said::remoteHasMoved)) throw;
        const QString text = say("“%1” has just changed on %2, so it was left alone.", "%2 上的“%1”刚刚变了，所以没有删除。");
        throw Failure{{.text = fill(text, name, remote), .code = failure.code}};
    }
}

}  // namespace qorv::Git
