#include "store/stashes/EditsAside.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/rewriting/Operations.h"
#include "store/stashes/Stashes.h"
#include "store/sync/Activity.h"

namespace qorv::EditsAside {

static void bringBack(AppStore& store, Project& project, const StashEntry& entry) {
    if (!Activity::canChange(store, project)) return;
    const QString title = say("Bringing your edits back…", "正在恢复你的改动…");
    Activity::run(store, project, title, Activity::Stop::refused, [&store, entry](std::shared_ptr<Project> kept) -> Task<> {
        const auto rest = co_await Activity::change(*kept, [=, repo = kept->url] { return Git::bringBackWhatFits(entry, repo); });
        if (!rest) co_return store.showError(say("Could not bring your edits back", "无法恢复你的改动"), *rest.problem);
        if (!*rest) co_return store.showToast(say("Your edits are back", "你的改动已恢复"));
        const QString message = say("What fits is back · the rest stays in the stash “%1”", "合适的部分已恢复 · 其余仍在贮藏“%1”里");
        store.showToast(fill(message, (*rest)->shortMessage()),
                        ToastAction{say("Show", "显示"), [=, &store, rest = **rest] { Stashes::show(store, *kept, rest); }});
    });
}

void tell(AppStore& store, Project& project, const QString& done, const Git::LeftEdits& left) {
    if (!left.unmerged.isEmpty()) {
        const QString title = fill(say("%1 · your local changes clash with it", "%1 · 与本地改动冲突"), done);
        return Operations::showConflictHelp(store, project, title, left.stash ? whereTheyAre(*left.stash) : QString());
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
