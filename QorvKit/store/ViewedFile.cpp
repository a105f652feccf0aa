#include "canvas/CanvasButton.h"
#include "canvas/CodeScrollContainer.h"
#include "canvas/SelectedText.h"
#include "model/RememberedChanges.h"
#include "model/ViewerModel.h"
#include "platform/desktop/edition.h"
#include "platform/files/paths.h"
#include "platform/input/clipboard.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/EditorLauncher.h"
#include "store/search/FindInPathModel.h"
#include "store/terminals/TerminalManager.h"
#include "view/access.h"

#include <algorithm>
#include <iterator>

namespace qorv {

// ---------------------------------------------------------------------------------------------------- The context menu

// Cut, Copy and Paste as far as they make sense now.
static Menu editItems(CodeCanvasView& canvas) {
    const auto item = [&](const QString& title, StandardEdit edit) {
        return MenuItem{.title = title, .run = [&canvas, edit] { canvas.perform(edit); }};
    };
    const auto copy = item(say("Copy", "复制"), StandardEdit::Copy);
    if (!canvas.editorSelection()) return selectsText(canvas) ? Menu{copy} : Menu();
    Menu items{item(say("Cut", "剪切"), StandardEdit::Cut), copy};
    if (hasText()) items.push_back(item(say("Paste", "粘贴"), StandardEdit::Paste));
    return items;
}

// One side of the conflict around a line, as its painted buttons choose it.
static Menu conflictItems(AppStore& store, int line) {
    const auto block = store.viewer->conflictAt(line);
    if (!block) return {};
    Menu items;
    for (const auto choice : {ConflictChoice::ours, ConflictChoice::theirs, ConflictChoice::both}) {
        items.push_back({.title = titleOf(choice), .run = [&store, line, choice] {
                             const auto now = store.viewer->conflictAt(line);
                             if (!now) return;
                             store.viewer->applyConflictChoice(*now, choice);
                             view::announce(store.window, Git::conflictsText(store.viewer->conflictCount.peek()));
                         }});
    }
    items.push_back(MenuItem::separator());
    return items;
}

static void copyShownPath(AppStore& store, std::optional<LineNumber> line) {
    const auto& shown = store.viewer->request.peek();
    if (!shown) return;
    const QString text = line ? shown->path + ':' + QString::number(line->shown()) : shown->path;
    copyText(text);
    store.showToast(fill(say("Copied %1", "已复制 %1"), shownPath(text)));
}

// For the local change that is shown, if it is one.
void AppStore::addChangeItems(Menu& menu, Project& project) {
    const auto change = viewerChange(project);
    if (!change) return;
    const auto add = [&](const QString& title, auto run) {
        menu.push_back({.title = title, .run = [run, kept = project.shared_from_this()] { run(*kept); }});
    };
    const auto hunk = viewer->canvas() ? viewer->canvas()->contextHunk : std::nullopt;
    if (hunk && viewer->canRevertChanges()) {
        add(say("Rollback This Change", "回滚这一处变更"), [this, then = RememberedChanges(*viewer), hunk = *hunk](Project&) {
            const auto now = then.hunk(hunk, *viewer);
            now ? rollBackHunk(*now) : showToast(RememberedChanges::areGone());
        });
    }
    if (!rollable({*change}).isEmpty()) {
        add(say("Rollback File…", "回滚整个文件…"), [this, change](Project& kept) { confirmRollBack({*change}, kept); });
    }
    if (!newFiles({*change}).isEmpty()) {
        add(say("Delete File…", "删除文件…"), [this, change](Project& kept) { confirmDeleteNewFiles({*change}, kept); });
    }
    menu.push_back(MenuItem::separator());
    if (addInclusionItems(menu, project)) menu.push_back(MenuItem::separator());
}

std::optional<Menu> AppStore::viewerContextMenu() {
    const auto& shown = viewer->request.peek();
    if (!shown) return {};
    auto* canvas = viewer->canvas();

    const auto place = canvas ? canvas->contextEditorLocation.value_or(viewer->placeLookedAt()) : LinePosition();
    Menu menu = conflictItems(*this, place.line);
    if (canvas) std::ranges::move(editItems(*canvas), std::back_inserter(menu));
    menu.push_back(MenuItem::separator());
    if (auto* project = selectedProject()) addChangeItems(menu, *project);
    if (edition() != Edition::appStore && !shown->root.isRemote()) {
        menu.push_back({.title = EditorLauncher::openInTitle(), .run = [this, file = *shown, place] {
            EditorLauncher::openFile(*this, file.root, file.path, place);
        }});
    }
    if (const auto* project = selectedProject()) addViewerHistoryItems(menu, *project);
    menu.push_back({.title = say("Select in File Tree", "在文件树中定位"), .run = [this] { locateInTree(); }});
    if (edition() != Edition::appStore)
        menu.push_back({.title = say("Insert Path into Terminal", "把路径插入终端"), .run = [this] { insertPathIntoTerminal(); }});
    menu.push_back({.title = say("Show in File Manager", "在文件管理器中显示"), .run = [this] { revealInFileManager(); }});
    menu.push_back(MenuItem::separator());
    menu.push_back({.title = say("Copy Path", "复制路径"), .run = [this] { copyPath(false); }});
    menu.push_back({.title = say("Copy Path with Line Number", "复制路径和行号"), .run = [this, line = LineNumber::ofIndex(place.line)] { copyShownPath(*this, line); }});
    return menu;
}

// ---------------------------------------------------------------------------------------------------- Actions

void AppStore::copyPath(bool withLine) {
    copyShownPath(*this, withLine ? std::optional(LineNumber::ofIndex(viewer->placeLookedAt().line)) : std::nullopt);
}

void AppStore::locateInTree() {
    auto* project = selectedProject();
    if (!project) return;
    const auto& shown = viewer->request.peek();
    if (shown && shown->root == project->url && !project->revealInTree(shown->path, true))
        return showToast(say("This file is not in the working tree", "这个文件不在当前工作区里"));
    focusTree();
}

void AppStore::insertPathIntoTerminal() {
    auto* project = selectedProject();
    const auto& shown = viewer->request.peek();
    if (!project || !shown || shown->root != project->url) return;
    QString lines;
    auto* canvas = viewer->canvas();
    if (const auto selected = canvas ? canvas->selectedLineRange() : std::nullopt) {
        lines = ':' + QString::number(selected->first.shown());
        if (selected->second != selected->first) lines += '-' + QString::number(selected->second.shown());
    }
    terminals->insertPath(shown->path, *project, lines);
}

}  // namespace qorv
