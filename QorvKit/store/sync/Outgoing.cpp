#include "store/sync/Outgoing.h"

#include "model/CommitLog.h"
#include "model/Project.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Viewing.h"

namespace qorv::Outgoing {

namespace {

using Item = DialogRequest::Item;

Item filesHeading(const QList<FileChange>& files) {
    DialogRequest::Lines lines;
    for (const FileChange& file : files) {
        lines.added += file.additions.value_or(0);
        lines.removed += file.deletions.value_or(0);
    }
    return {.title = counted(files.size(), say("1 file changed", "改动了 1 个文件"), say("%1 files changed", "改动了 %1 个文件")),
            .isHeader = true,
            .lines = lines};
}

}  // namespace

QList<Item> commitItems(const QList<Commit>& commits, const QString& symbol) {
    QList<Item> items;
    for (const Commit& commit : commits) items.append({.title = commit.subject, .detail = commit.hash.left(7), .symbol = symbol});
    return items;
}

DialogRequest::FileItems summary(const Git::PushPlan& plan, const QList<FileChange>& files) {
    QList<Item> items{{.title = counted(plan.outgoing, say("1 commit", "1 个提交"), say("%1 commits", "%1 个提交")), .isHeader = true}};
    items += commitItems(plan.commits);
    if (const int more = plan.outgoing - int(plan.commits.size()); more > 0) {
        items.append({.title = fill(say("…and %1 more", "…以及另外 %1 个"), more), .symbol = "ellipsis"});
    }
    if (files.isEmpty()) return {items};
    items.append(filesHeading(files));
    auto shown = DialogRequest::fileItems(files, 300);
    for (qsizetype i = 0; i < shown.items.size(); i++) {
        if (const auto& added = files[i].additions)
            shown.items[i].lines = DialogRequest::Lines{*added, files[i].deletions.value_or(0)};
    }
    return {items + shown.items, shown.hidden};
}

void showInLog(AppStore& store, Project& project, const Git::PushPlan& plan) {
    if (store.popup.peek()) store.closePopup(false);
    if (store.selectedProject() != &project) Viewing::select(store, project);
    const QString heading =
        plan.outgoing == 1 ? fill(say("1 commit to push to %1", "要推送到 %1 的 1 个提交"), plan.targetName())
                           : fill(say("%1 commits to push to %2", "要推送到 %2 的 %1 个提交"), plan.outgoing, plan.targetName());
    LogQuery query{.refs = {plan.head()}};         // the whole branch, when the remote has nothing of it
    if (plan.base) {
        query = {.range = LogRange{.include = plan.head(),
                                   .exclude = *plan.base,
                                   .includeTitle = plan.branch,
                                   .excludeTitle = plan.targetName(),
                                   .newerSide = true,
                                   .heading = heading}};
    }
    QSet<QString> hashes;
    for (const Commit& commit : plan.commits) hashes.insert(commit.hash);
    project.browsedPath.set({});
    project.tab.set(ProjectTab::log);
    project.selectedCommitFileID.set({});
    project.log.show(query, int(hashes.size()) + 1,
                     weakly(store.shared_from_this(), [&store, &project] { Viewing::loadCommitDetails(store, project); }));
    project.log.selected.set(plan.commits.isEmpty() ? std::nullopt : std::optional(plan.commits.first().hash));
    project.log.selectedAll.set(hashes);
    store.focusList();
}

}  // namespace qorv::Outgoing
