// The menus of commits and of their files, and what the viewer's menu says of history.

#include "canvas/CodeScrollContainer.h"
#include "canvas/SelectedText.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/HistoryFilters.h"
#include "store/rewriting/RevisionMenus.h"

namespace qorv {

Menu AppStore::logCommitMenu(const Commit& commit, Project& project) {
    Menu menu = RevisionMenus::compareSelected(*this, project, commit, project.log);
    menu.push_back({.title = say("Compare with Working Tree", "与工作区比较"),
                    .run = [this, hash = commit.hash, kept = project.shared_from_this()] {
                        compare(hash, hash.left(7), false, *kept);
                    }});
    menu.push_back(MenuItem::separator());
    std::ranges::move(RevisionMenus::commitMenu(*this, project, commit, project.log), std::back_inserter(menu));
    return menu;
}

Menu AppStore::commitFileMenu(const FileChange& file, const Commit& commit, Project& project) {
    const auto filter = historyOfFile(commitRequest(file, commit, project), project);
    const auto show = [this, filter, kept = project.shared_from_this()] { showHistory(*filter, *kept); };
    return {
        {.title = say("Show History", "查看历史"),
         .run = show,
         .enabled = [isThere = filter.has_value()] { return isThere; }},
        MenuItem::separator(),
        {.title = say("Copy Path", "复制路径"),
         .run = [this, path = file.path] { copyToPasteboard(path); }},
    };
}

// Whether the lines selected in the viewer have a history; none: there are no such lines.
static std::optional<bool> selectionHasHistory(const ViewerModel& viewer, const DiffRequest& request, const Project& project) {
    const auto* canvas = viewer.container ? viewer.container->canvas : nullptr;
    const auto span = canvas && selectsText(*canvas) ? canvas->selectedLineSpan() : std::nullopt;
    if (!span) return {};
    const ChosenLines lines{span->side, span->first, span->last};
    if (areWorkingLines(lines, request)) return !isNotCommitted(request.path, project);
    return historyOfLines(lines, request, viewer.document.peek().get(), project).has_value();
}

void AppStore::addViewerHistoryItems(Menu& menu, const Project& project) {
    const auto& request = viewer->request.peek();
    if (!request || request->root != project.url) return;
    const auto add = [&](const QString& title, bool isEnabled, auto run) {
        menu.push_back({.title = title, .run = run, .enabled = [isEnabled] { return isEnabled; }});
    };
    const bool annotates = viewer->annotating.peek();
    add(say("Annotate with Git Blame", "逐行追溯 (Blame)"), annotates || viewer->annotationRevision(), [this] { viewer->toggleBlame(); });
    menu.back().checked = annotates;
    add(say("Show History", "查看历史"), historyOfFile(*request, project).has_value(), [this] { showHistoryOfViewedFile(); });
    if (const auto hasHistory = selectionHasHistory(*viewer, *request, project)) {
        add(say("Show History for Selection", "查看所选内容的历史"), *hasHistory, [this] { showHistoryOfSelection(); });
    }
    menu.push_back(MenuItem::separator());
}

}  // namespace qorv
