// The menus of commits and of their files, and what the viewer's menu says of history.

#include "store/HistoryMenus.h"

#include "canvas/CodeScrollContainer.h"
#include "canvas/SelectedText.h"
#include "model/BlameColumn.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Comparisons.h"
#include "store/History.h"
#include "store/HistoryFilters.h"
#include "store/Viewing.h"
#include "store/rewriting/RevisionMenus.h"

namespace qorv::HistoryMenus {

Menu logCommitMenu(AppStore& store, const Commit& commit, Project& project) {
    Menu menu = RevisionMenus::compareSelected(store, project, commit, project.log);
    // The item keeps a copy of the hash and shares ownership of the project, since it may run when
    // the references passed in here are no longer good. The first seven characters of the hash
    // serve as its label.
    menu.push_back({.title = say("Compare with Working Tree", "与工作区比较"),
                    .run = [&store, hash = commit.hash, kept = project.shared_from_this()] {
                        Comparisons::compare(store, hash, hash.left(7), false, *kept);
                    }});
    menu.push_back(MenuItem::separator());
    std::ranges::move(RevisionMenus::commitMenu(store, project, commit, project.log), std::back_inserter(menu));
    return menu;
}

Menu commitFileMenu(AppStore& store, const FileChange& file, const Commit& commit, Project& project) {
    const auto filter = historyOfFile(Viewing::commitRequest(store, file, commit, project), project);
    // Reads the filter without checking it, so the item has to be disabled where there is none.
    // Both closures get their answer from the same filter, worked out once while the menu is
    // built.
    const auto show = [&store, filter, kept = project.shared_from_this()] { History::showHistory(store, *filter, *kept); };
    return {
        {.title = say("Show History", "查看历史"),
         .run = show,
         .enabled = [isThere = filter.has_value()] { return isThere; }},
        MenuItem::separator(),
        {.title = say("Copy Path", "复制路径"),
         .run = [&store, path = file.path] { store.copyToPasteboard(path); }},
    };
}

// Whether the lines selected in the viewer have a history; none: there are no such lines.
static std::optional<bool> selectionHasHistory(const ViewerModel& viewer, const DiffRequest& request, const Project& project) {
    const auto* canvas = viewer.container ? viewer.container->canvas : nullptr;
    // A span of lines is not enough: without selected text the answer is none, and the menu leaves
    // the item out.
    const auto span = canvas && selectsText(*canvas) ? canvas->selectedLineSpan() : std::nullopt;
    if (!span) return {};
    const ChosenLines lines{span->side, span->first, span->last};
    // Whether these lines were ever committed is only known after reading and comparing the file,
    // which would hold up the menu. The item is therefore enabled for any committed file, and
    // `showHistoryOfSelection` may still answer that the lines are new.
    if (areWorkingLines(lines, request)) return !isNotCommitted(request.path, project);
    return historyOfLines(lines, request, viewer.document.peek().get(), project).has_value();
}

void addViewerHistoryItems(AppStore& store, Menu& menu, const Project& project) {
    const auto& request = store.viewer->request.peek();
    // A file of another repository gets no items, since their actions work on the selected project
    // and would find nothing to show.
    if (!request || request->root != project.url) return;
    const auto add = [&](const QString& title, bool isEnabled, auto run) {
        menu.push_back({.title = title, .run = run, .enabled = [isEnabled] { return isEnabled; }});
    };
    const bool annotates = store.viewer->blame->isOn.peek();
    // Stays enabled while the annotation is on, even without a target, so that it can be turned
    // off again.
    add(say("Annotate with Git Blame", "逐行追溯 (Blame)"), annotates || store.viewer->blame->target(),
        [&store] { store.viewer->blame->toggle(); });
    // Marks the item added last, so it has to come right after the one for the annotation.
    menu.back().checked = annotates;
    add(say("Show History", "查看历史"), historyOfFile(*request, project).has_value(),
        [&store] { History::showHistoryOfViewedFile(store); });
    // There are three outcomes: no value leaves the item out, false shows it disabled, and true
    // lets it be chosen.
    if (const auto hasHistory = selectionHasHistory(*store.viewer, *request, project)) {
        add(say("Show History for Selection", "查看所选内容的历史"), *hasHistory, [&store] { History::showHistoryOfSelection(store); });
    }
    menu.push_back(MenuItem::separator());
}

}  // namespace qorv::HistoryMenus
