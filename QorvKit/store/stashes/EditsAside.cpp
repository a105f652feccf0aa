/*
 * Tells the user about edits that could not be put back after some Git work, and offers a way to
 * them. tell chooses by what is left: unmerged files lead to the conflict help and, with a stash,
 * to a wait in the background that ends in an offer to drop it; a stash alone leads to a dialog
 * whose button runs bringBack. Work that outlasts the call keeps the project by shared pointer and
 * has its own copy of the stash entry.
 */
#include "store/stashes/EditsAside.h"

#include "git/stashes/Stash.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/until.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/rewriting/Operations.h"
#include "store/stashes/Stashes.h"
#include "store/sync/Activity.h"

namespace qorv::EditsAside {

static void bringBack(AppStore& store, Project& project, const StashEntry& entry) {
    // Asked only now, since the dialog may have stood open while another activity or a rebase
    // began.
    if (!Activity::canChange(store, project)) return;
    const QString title = say("Bringing your edits back…", "正在恢复你的改动…");
    Activity::run(store, project, title, Activity::Stop::refused, [&store, entry](std::shared_ptr<Project> kept) -> Task<> {
        // The result has two layers: a problem if the engine function failed, else an optional
        // stash. Empty means that everything fitted; otherwise it is the entry that holds the
        // rest, and Show opens that one, not the entry the work began with.
        const auto rest = co_await Activity::change(*kept, [=, repo = kept->url] { return Git::bringBackWhatFits(entry, repo); });
        if (!rest) co_return store.showError(say("Could not bring your edits back", "无法恢复你的改动"), *rest.problem);
        if (!*rest) co_return store.showToast(say("Your edits are back", "你的改动已恢复"));
        const QString message = say("What fits is back · the rest stays in the stash “%1”", "合适的部分已恢复 · 其余仍在贮藏“%1”里");
        store.showToast(fill(message, (*rest)->shortMessage()),
                        ToastAction{say("Show", "显示"), [=, &store, rest = **rest] { Stashes::show(store, *kept, rest); }});
    });
}

// Once the conflicts are settled, the stash would only bring the same edits a second time.
static void offerToDrop(AppStore& store, Project& project, const StashEntry& entry) {
    spawn(store.weak_from_this(), [&store, entry, kept = project.shared_from_this()]() -> Task<> {
        const auto isSettled = Operations::onceGone(*kept, [](const RepoStatus& status) { return status.conflictCount() > 0; });
        co_await until(isSettled);
        const auto all = co_await background([repo = kept->url] { return quietly([&] { return Git::stashes(repo); }); });
        // Found again by hash, because indexes shift: one more stash turns stash@{0} into
        // stash@{1}. If the user has dropped or popped it in the meantime, there is nothing to
        // offer.
        const auto there = std::ranges::find(all, entry.hash, &StashEntry::hash);
        if (there == all.end()) co_return;
        const QString message = say("The conflicts are settled · your edits are still in the stash “%1”",
                                    "冲突已解决 · 你的改动仍然在贮藏“%1”里");
        const Action drop = [&store, kept, entry = *there] { Stashes::confirmDrop(store, *kept, entry); };
        store.showToast(fill(message, entry.shortMessage()), ToastAction{say("Drop Stash…", "删除贮藏…"), drop});
    });
}

void tell(AppStore& store, Project& project, const QString& done, const Git::LeftEdits& left) {
    // Clashes go first: the edits are already in the files then, and Bring Back would bring them a
    // second time.
    if (!left.unmerged.isEmpty()) {
        const QString title = fill(say("%1 · your local changes clash with it", "%1 · 与本地改动冲突"), done);
        const QString both = say("Your edits are in these files, and also in git's stash, until you drop it: “%1”.",
                                 "你的改动在这些文件里，同时也保存在贮藏里，直到你删除它：“%1”。");
        Operations::showConflictHelp(store, project, title, left.stash ? fill(both, left.stash->shortMessage()) : QString());
        return left.stash ? offerToDrop(store, project, *left.stash) : void();
    }
    if (!left.stash) return;
    const auto [items, hidden] = DialogRequest::fileItems(left.files, 6);
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "tray.and.arrow.down",
        .title = fill(say("%1 · some of your edits are not back", "%1 · 你的部分改动没有恢复"), done),
        .message = whereTheyAre(*left.stash) + ' ' +
                   say("Bring Back puts into your files whatever fits there now. The rest stays in the stash.",
                       "“恢复”会把现在仍然合适的部分放回文件，其余留在贮藏里。"),
        .items = items,
        .hiddenCount = hidden,
        .confirmTitle = say("Bring Back", "恢复"),
        .cancelTitle = say("Not Now", "以后再说"),
        .onConfirm = [&store, entry = *left.stash, kept = project.shared_from_this()] { bringBack(store, *kept, entry); },
    });
}

QString whereTheyAre(const StashEntry& entry) {
    return fill(say("Your edits are in git's stash: “%1”.", "你的改动保存在贮藏里：“%1”。"), entry.shortMessage());
}

}  // namespace qorv::EditsAside
