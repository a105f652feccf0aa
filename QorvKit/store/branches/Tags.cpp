/*
 * Creates, pushes and deletes tags, here and on a remote, and tells how it went. askNew and
 * confirmRemoveFromRemote look up the present state first and then show a dialog, whose
 * confirmation leads to create or removeFromRemote; push and remove start at once. The changes run
 * as coroutines under Activity::run, which hand the Git calls a copy of the repository's location.
 * A tag that was made without a push, or deleted here, comes with an undo; a change on a remote
 * doesn't.
 */
#include "store/branches/Tags.h"

#include "git/Said.h"
#include "git/branches/GitRef.h"
#include "git/branches/Tags.h"
#include "git/remotes/Remotes.h"
#include "git/rewriting/SpareCommits.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"
#include "store/sync/WayBack.h"

namespace qorv::Tags {

namespace {

QString deleting(const QString& tag) { return fill(say("Deleting %1…", "正在删除 %1…"), tag); }
QString notDeleted(const QString& tag) { return fill(say("Could not delete %1", "无法删除 %1"), tag); }

// Makes the tag here and, if a remote is given, pushes it there as a second step that can fail by
// itself.
void create(AppStore& store, Project& project, const QString& tag, const QString& commit, const std::optional<QString>& remote) {
    const QString title = fill(say("Creating %1…", "正在创建 %1…"), tag);
    // A push talks to a server and may take long, so a stop is offered for it. Without one, the
    // work is a single local step.
    const auto stop = remote ? Activity::Stop::offered : Activity::Stop::refused;
    Activity::run(store, project, title, stop, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto created = co_await Activity::attempt([=, repo = kept->url] { Git::createTag(tag, commit, repo); });
        if (!created) co_return store.showError(fill(say("Could not create %1", "无法创建 %1"), tag), *created.problem);
        if (!remote) {
            // The two languages name the tag and the commit in opposite order. The numbers tie
            // each argument to its place, so the arguments keep their order for both.
            const QString message = fill(say("Created the tag %1 at %2", "已在 %2 创建标签 %1"), tag, commit.left(7));
            // The undo captures the tag and the commit by value, because it can run long after
            // this coroutine has ended.
            co_return Activity::tellUndoable(store, *kept, message, {
                .run = [=](const Location& repo) { Git::takeTagBack(tag, commit, repo); },
                .done = fill(say("Undone · the tag %1 is gone", "已撤销 · 标签 %1 已删除"), tag),
                .failure = notDeleted(tag),
            });
        }
        // The tag exists here by now. A failed push doesn't take it back, which is why the error
        // below says that it was created.
        const auto pushed = co_await Activity::send(kept, [=, repo = kept->url] { Git::pushTag(tag, commit, *remote, repo); });
        if (pushed)
            co_return store.showToast(
                fill(say("Created the tag %1 and pushed it to %2", "已创建标签 %1 并推送到 %2"), tag, *remote));
        store.showError(fill(say("Created %1, but could not push it to %2", "已创建 %1，但无法推送到 %2"), tag, *remote), *pushed.problem,
                        advice(*pushed.problem));
    });
}

QString notDeletedFrom(const QString& tag, const QString& remote) {
    return fill(say("Could not delete %1 from %2", "无法从 %2 删除 %1"), tag, remote);
}

// seen is the object that the tag had on the remote when it was looked up, before the question was
// shown. It is passed on as it was then and not read again here.
void removeFromRemote(AppStore& store, Project& project, const QString& tag, const QString& seen, const QString& remote) {
    Activity::run(store, project, deleting(tag), Activity::Stop::offered, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto deleted = co_await Activity::send(kept, [=, repo = kept->url] {
            Git::deleteRemoteTag(tag, seen, remote, repo);
        });
        if (deleted) co_return store.showToast(fill(say("Deleted the tag %1 from %2", "已从 %2 删除标签 %1"), tag, remote));
        store.showError(notDeletedFrom(tag, remote), *deleted.problem, advice(*deleted.problem));
    });
}

void askToRemove(AppStore& store, std::shared_ptr<Project> project, const QString& tag, const QString& remote,
                 const Git::RemoteTag& there, bool isSame) {
    const QString other = say("It is another tag than the one here: on %1 it stands at commit %2.\n\n",
                              "它和本地的标签不同：在 %1 上它指向提交 %2。\n\n");
    const QString message = say("The tag goes away on the server, for everyone who uses it. The tag here stays.",
                                "服务器上的这个标签会被删除，所有使用它的人都会受影响。本地的标签保留。");
    // The warning about a different tag goes in front of this text and ends in a blank line, so
    // the two read as separate paragraphs. If the tags are the same, this text stands alone.
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "trash",
        .title = fill(say("Delete the tag %1 from %2?", "从 %2 删除标签 %1？"), tag, remote),
        .message = (isSame ? QString() : fill(other, remote, there.commit.left(7))) + message,
        .confirmTitle = say("Delete", "删除"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store] { removeFromRemote(store, *project, tag, there.object, remote); },
    });
}

// What the dialog for a new tag needs to know about the repository, read in one go before it
// opens.
struct Known {
    QSet<QString> tags;
    std::optional<QString> remote;                 // to offer
};
Known known(const Location& repo) {
    // The two lookups don't depend on each other, so they run side by side.
    const auto [refs, remote] = inParallel([&] { return quietly([&] { return Git::refs(repo); }); },
                                           [&] { return Git::defaultRemote(Git::remoteNames(repo)); });
    Known found{.remote = remote};
    for (const GitRef& ref : refs) {
        if (ref.kind == GitRef::Kind::tag) found.tags.insert(ref.shortName);
    }
    return found;
}

}  // namespace

// Reads the existing tags in the background, then asks for a name. The name is checked against the
// tags as they were at that moment, so one made while the dialog is open shows up as a failure in
// create instead.
void askNew(AppStore& store, Project& project, const Commit& at) {
    AwaitedDialog::withField(store, [=, &store, kept = project.shared_from_this()]() -> Task<> {
        const auto found = co_await background([repo = kept->url] { return known(repo); });
        DialogRequest request{
            .symbol = "tag",
            .title = fill(say("New Tag at %1", "在 %1 新建标签"), at.hash.left(7)),
            .message = at.subject,
            .confirmTitle = say("Create", "创建"),
            .cancelTitle = say("Cancel", "取消"),
            .input = DialogRequest::Input{
                .placeholder = say("Tag name", "标签名"),
                .problem = [tags = found.tags](const QString& name) { return Git::tagNameProblem(name, tags); }},
            .onConfirm = [=, &store](const DialogRequest::Answer& answer) {
                // Without a default remote the option isn't offered, and found.remote is empty
                // too, so create makes a tag that stays here.
                create(store, *kept, answer.text, at.hash, answer.option ? found.remote : std::nullopt);
            },
        };
        // Set after the request is built, since the option exists only if there is a remote to
        // name in it.
        if (found.remote) request.option = DialogRequest::Option{fill(say("Push it to %1", "同时推送到 %1"), *found.remote)};
        store.presentDialog(std::move(request));
    });
}

void push(AppStore& store, Project& project, const GitRef& ref, const QString& remote) {
    const QString tag = ref.shortName;
    const QString title = fill(say("Pushing %1…", "正在推送 %1…"), tag);
    // ref is a reference, but capturing by value copies the whole GitRef, so the push doesn't
    // depend on the caller's list of refs.
    Activity::run(store, project, title, Activity::Stop::offered, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto pushed = co_await Activity::send(kept, [=, repo = kept->url] { Git::pushTag(tag, ref.target, remote, repo); });
        if (pushed) co_return store.showToast(fill(say("Pushed the tag %1 to %2", "已把标签 %1 推送到 %2"), tag, remote));
        const QString isTaken = fill(say("%1 has a tag of that name at another commit. Qorvel doesn't replace it; "
                                         "delete it there first if it is the wrong one.",
                                         "%1 上已有同名标签，指向别的提交。Qorvel 不会替换它；如果它是错的，请先从那里删除。"),
                                     remote);
        // A name that is taken on the remote gets its own explanation, as trying again can't help
        // there. Other failures get the general advice.
        store.showError(fill(say("Could not push %1", "无法推送 %1"), tag), *pushed.problem,
                        Git::says(*pushed.problem, Git::Said::alreadyExists) ? std::optional(isTaken)
                                                                                  : advice(*pushed.problem));
    });
}

// Deletes the tag here without asking, and offers to restore it instead.
void remove(AppStore& store, Project& project, const QString& tag) {
    Activity::run(store, project, deleting(tag), Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto deleted = co_await Activity::attempt([=, repo = kept->url] {
            // Must be read before the deletion: afterwards the name no longer leads to the object,
            // and there would be nothing to restore the tag to.
            const auto object = Git::tagTarget(tag, repo);
            Git::deleteTag(tag, repo);
            return std::pair(object, object ? Git::spareOf(*object, repo) : nullptr);
        });
        if (!deleted) co_return store.showError(notDeleted(tag), *deleted.problem);
        const QString done = fill(say("Deleted the tag %1", "已删除标签 %1"), tag);
        const auto& [object, spare] = *deleted;
        // Without a known object the tag can't be put back, so the toast comes without an undo.
        if (!object) co_return store.showToast(done);
        // object and spare are bound to the result inside this coroutine, so the undo takes
        // copies. It gives back the spare first and then sets the tag to the object it had.
        const auto restore = [tag, object = *object, spare = spare](const Location& repo) {
            Git::giveBack(spare, repo);
            Git::restoreTag(tag, object, repo);
        };
        Activity::tellUndoable(store, *kept, done, {
            .run = restore,
            .done = fill(say("Restored the tag %1", "已恢复标签 %1"), tag),
            .failure = fill(say("Could not restore %1", "无法恢复 %1"), tag),
        });
    });
}

// Looks the tag up on the remote before asking, so that the question can tell whether it is the
// same tag as the one here, and at which commit it stands. Nothing is deleted until askToRemove is
// confirmed.
void confirmRemoveFromRemote(AppStore& store, Project& project, const QString& tag, const QString& remote) {
    const QString title = fill(say("Looking for %1 on %2…", "正在 %2 上查找 %1…"), tag, remote);
    const ErrandScope asked{Errand::current()};
    Activity::run(store, project, title, Activity::Stop::offered,
                  [=, &store, awaited = AwaitedDialog::withoutField(store)](std::shared_ptr<Project> kept) -> Task<> {
        const auto found = co_await Activity::attempt([=, repo = kept->url] {
            return std::pair(Git::remoteTag(tag, remote, repo), Git::tagTarget(tag, repo));
        });
        if (!found) co_return store.showError(notDeletedFrom(tag, remote), *found.problem, advice(*found.problem));
        const auto& [there, here] = *found;
        // fill gets the tag first and the remote second, though the text names them the other way
        // round: “v1” and “origin” give “origin has no tag v1”.
        if (!there) co_return store.showToast(fill(say("%2 has no tag %1", "%2 上没有标签 %1"), tag, remote));
        // Compares the objects and not the commits. Two annotated tags can stand at the same
        // commit and still be different objects.
        askToRemove(store, kept, tag, remote, *there, there->object == here);
    });
}

}  // namespace qorv::Tags
