/*
 * Builds the context menus for commits and refs in the graph, and checks out the ref behind a
 * label. Each menu is made from the state at the moment it is asked for, and gives an empty one
 * when the project is gone. The actions run later, so they capture copies of the project pointer,
 * ref and hash, and get the store handed in. ofLabels leads back to ofRef, so a label and a row of
 * the branch list can offer the same items.
 */
#include "store/graph/GraphMenus.h"

#include "model/CommitLog.h"
#include "model/Project.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Comparisons.h"
#include "store/branches/Checkout.h"
#include "store/export/Archives.h"
#include "store/graph/GitGraphModel.h"
#include "store/graph/GraphPopup.h"
#include "store/rewriting/RevisionMenus.h"
#include "store/sync/Pulling.h"

namespace qorv::GraphMenus {

namespace {

// Runs as long as the window is there. The project is held, since the graph may show another one by then.
MenuItem item(AppStore& store, const QString& title, std::function<void(AppStore&)> run) {
    // The store is passed on as an argument, so that actions can capture the rest by value with
    // [=] and not copy the store as well.
    return {.title = title, .run = [&store, run = std::move(run)] { run(store); }};
}

void appendApart(Menu& menu, const Menu& items) {
    menu.push_back(MenuItem::separator());
    append(menu, items);
    menu.push_back(MenuItem::separator());
}

QString quoted(const char* english, const char* chinese, const QString& name) { return fill(say(english, chinese), name); }

}  // namespace

Menu ofCommit(AppStore& store, int row) {
    GitGraphModel& graph = *store.gitGraph;
    const auto project = graph.project();
    // The row may be from before the commits were replaced by a shorter list, so it is checked
    // against the present one.
    if (!project || row >= graph.log.peek()->commits.peek().size()) return {};
    CommitLog& log = *graph.log.peek();
    // A copy, since the log can load other commits while the menu is open.
    const Commit commit = log.commits.peek()[row];
    const QString hash = commit.hash, name = hash.left(7);

    Menu menu = RevisionMenus::compareSelected(store, *project, commit, log);
    // After compareSelected, which needs the selection as it was. If it offers nothing, the
    // clicked commit becomes the selection; otherwise the selected commits stay for its items.
    if (menu.empty()) log.selected.set(hash);
    menu.push_back(item(store, say("Show in Log", "在历史中查看"), [=](AppStore& store) { GraphPopup::showInLog(store, hash); }));
    menu.push_back(item(store, say("Compare with Working Tree", "与工作区比较"),
                        [=](AppStore& store) { Comparisons::compare(store, hash, name, false, *project); }));
    menu.push_back(MenuItem::separator());
    std::ranges::move(RevisionMenus::commitMenu(store, *project, commit, log, graph.linked), std::back_inserter(menu));
    return menu;
}

// `ref` may point into the refs of the graph, which a reading replaces. The [=] of each action
// copies the GitRef itself and not the reference, so the menu outlives them.
Menu ofRef(AppStore& store, const GitRef& ref) {
    GitGraphModel& graph = *store.gitGraph;
    const auto project = graph.project();
    if (!project) return {};
    const bool isTag = ref.kind == GitRef::Kind::tag, isFavorite = graph.list.peek().isFavorite(ref);
    Menu menu = {item(store, isFavorite ? say("Remove from Favorites", "取消收藏") : say("Add to Favorites", "添加到收藏"),
                      [=](AppStore& store) { store.gitGraph->toggleFavorite(ref); }),
                 MenuItem::separator()};
    if (!ref.isHead) {
        menu.push_back(item(store, isTag ? say("Checkout Tag…", "检出标签…") : say("Checkout", "检出"),
                            [=](AppStore& store) { Checkout::checkOut(store, *project, ref); }));
    }
    // isUpdatable also makes sure that there is an upstream, which the title dereferences.
    if (graph.isUpdatable(ref)) {
        menu.push_back(item(store, quoted("Update from %1", "从 %1 更新", *ref.upstream),
                            [=](AppStore& store) { Pulling::updateBranch(store, *project, ref); }));
    }
    // The full name is the starting point and the short one is for display: a tag and a branch may
    // share the short name, but not the full one.
    menu.push_back(item(store, quoted("New Branch from %1…", "从 %1 新建分支…", ref.shortName), [=](AppStore& store) {
        Checkout::askNewBranch(store, *project, {.from = ref.shortName, .start = ref.name});
    }));
    menu.push_back(MenuItem::separator());
    if (!isTag) {
        menu.push_back(item(store, quoted("Show Changes Since Forking from %1", "查看自与 %1 分叉以来的变更", ref.shortName),
                            [=](AppStore& store) { Comparisons::compare(store, ref.name, ref.shortName, true, *project); }));
    }
    menu.push_back(item(store, say("Compare with Working Tree", "与工作区比较"),
                        [=](AppStore& store) { Comparisons::compare(store, ref.name, ref.shortName, false, *project); }));
    appendApart(menu, RevisionMenus::refItems(store, *project, ref, project->remotes));
    menu.push_back(item(store, say("Export Archive…", "导出压缩包…"),
                        [=](AppStore& store) { Archives::askExport(store, *project, ref.name, ref.shortName); }));
    menu.push_back(item(store, say("Copy Name", "复制名称"), [=](AppStore& store) { store.copyToPasteboard(ref.shortName); }));
    return menu;
}

// A single label gives the menu of its ref directly, several give a submenu for each. Labels whose
// ref isn't known are passed over, so the menu can be empty.
Menu ofLabels(AppStore& store, const QList<RefLabel>& labels) {
    Menu menu;
    for (const RefLabel& label : labels) {
        const GitRef* ref = store.gitGraph->refs.peek()->find(label.ref);
        if (ref && labels.size() == 1) return ofRef(store, *ref);
        if (ref) menu.push_back({.title = ref->shortName, .items = ofRef(store, *ref)});
    }
    return menu;
}

// Takes the first label and does nothing if its ref isn't known. The ref is handed over as a copy,
// because the pointer leads into refs that may be replaced while the checkout goes on.
void checkOut(AppStore& store, const QList<RefLabel>& labels) {
    const auto project = store.gitGraph->project();
    const GitRef* ref = labels.isEmpty() ? nullptr : store.gitGraph->refs.peek()->find(labels.first().ref);
    if (project && ref) Checkout::checkOut(store, *project, GitRef(*ref));
}

}  // namespace qorv::GraphMenus
