/*
 * Builds the context menu of the viewer and carries out the commands on the shown file's path.
 * `viewerContextMenu` reads the viewer's current request, then lines up the entries for a
 * conflict, the text, the local change and the file itself. Entries run later than they are built,
 * so those for conflicts and hunks look up their target again when chosen. The actions below read
 * the request afresh as well, which lets them be called without the menu.
 */
#include "store/ViewedFile.h"

#include "canvas/CanvasButton.h"
#include "canvas/CodeScrollContainer.h"
#include "canvas/SelectedText.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/RememberedChanges.h"
#include "model/ViewerModel.h"
#include "platform/desktop/edition.h"
#include "platform/files/paths.h"
#include "platform/input/clipboard.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/DeletingFiles.h"
#include "store/EditorLauncher.h"
#include "store/HistoryMenus.h"
#include "store/PickingLines.h"
#include "store/RollingBack.h"
#include "store/Viewing.h"
#include "store/search/FindInPathModel.h"
#include "store/terminals/TerminalManager.h"
#include "view/access.h"

#include <algorithm>
#include <iterator>

namespace qorv::ViewedFile {

// ---------------------------------------------------------------------------------------------------- The context menu

// Cut, Copy and Paste as far as they make sense now.
static Menu editItems(CodeCanvasView& canvas) {
    // The canvas is held by reference, so these entries must not be run after it is gone.
    const auto item = [&](const QString& title, StandardEdit edit) {
        return MenuItem{.title = title, .run = [&canvas, edit] { canvas.perform(edit); }};
    };
    const auto copy = item(say("Copy", "复制"), StandardEdit::Copy);
    // Without a selection in the editor there is nothing to cut or replace: Copy alone is left
    // where text can be selected, otherwise no entry.
    if (!canvas.editorSelection()) return selectsText(canvas) ? Menu{copy} : Menu();
    Menu items{item(say("Cut", "剪切"), StandardEdit::Cut), copy};
    if (hasText()) items.push_back(item(say("Paste", "粘贴"), StandardEdit::Paste));
    return items;
}

// One side of the conflict around a line, as its painted buttons choose it.
static Menu conflictItems(AppStore& store, int line) {
    // The menu keeps the line and not the block. The text can change while the menu is open, so
    // the block is looked up again on choosing, and nothing happens if the line no longer lies in
    // a conflict.
    const auto block = store.viewer->conflictAt(line);
    if (!block) return {};
    Menu items;
    for (const auto choice : {ConflictChoice::ours, ConflictChoice::theirs, ConflictChoice::both}) {
        items.push_back({.title = titleOf(choice), .run = [&store, line, choice] {
                             const auto now = store.viewer->conflictAt(line);
                             if (!now) return;
                             store.viewer->applyConflictChoice(*now, choice);
                             // Comes after the choice is applied, so that the count spoken is the
                             // one that remains.
                             view::announce(store.window, Git::conflictsText(store.viewer->conflictCount.peek()));
                         }});
    }
    items.push_back(MenuItem::separator());
    return items;
}

static void copyShownPath(AppStore& store, std::optional<LineNumber> line) {
    const auto& shown = store.viewer->request.peek();
    if (!shown) return;
    // For `src/main.c` and a line shown as 12 this gives `src/main.c:12`; without a line, the bare
    // path.
    const QString text = line ? shown->path + ':' + QString::number(line->shown()) : shown->path;
    copyText(text);
    store.showToast(fill(say("Copied %1", "已复制 %1"), shownPath(text)));
}

// For the local change that is shown, if it is one.
static void addChangeItems(AppStore& store, Menu& menu, Project& project) {
    const auto change = RollingBack::viewerChange(store, project);
    if (!change) return;
    const auto add = [&](const QString& title, auto run) {
        // Holds a shared pointer to the project, which keeps it alive until the entry is run or
        // dropped, even if it is closed meanwhile.
        menu.push_back({.title = title, .run = [run, kept = project.shared_from_this()] { run(*kept); }});
    };
    const auto hunk = store.viewer->canvas() ? store.viewer->canvas()->contextHunk : std::nullopt;
    if (hunk && store.viewer->canRevertChanges()) {
        // The changes are remembered as they are when the menu is built. On choosing, the hunk is
        // matched against what the viewer has then; if it finds no match, a toast says so and
        // nothing is rolled back.
        add(say("Rollback This Change", "回滚这一处变更"), [&store, then = RememberedChanges(*store.viewer), hunk = *hunk](Project&) {
            const auto now = then.hunk(hunk, *store.viewer);
            now ? RollingBack::rollBackHunk(store, *now) : store.showToast(RememberedChanges::areGone());
        });
    }
    // The change goes through the filter as a list of one, so an empty result means that this
    // entry doesn't apply to it.
    if (!rollable({*change}).isEmpty()) {
        add(say("Rollback File…", "回滚整个文件…"),
            [&store, change](Project& kept) { RollingBack::confirmRollBack(store, {*change}, kept); });
    }
    if (!newFiles({*change}).isEmpty()) {
        add(say("Delete File…", "删除文件…"),
            [&store, change](Project& kept) { DeletingFiles::confirmDeleteNewFiles(store, {*change}, kept); });
    }
    menu.push_back(MenuItem::separator());
    if (PickingLines::addInclusionItems(store, menu, project)) menu.push_back(MenuItem::separator());
}

std::optional<Menu> viewerContextMenu(AppStore& store) {
    const auto& shown = store.viewer->request.peek();
    if (!shown) return {};
    auto* canvas = store.viewer->canvas();

    // The place of the click comes first, then the place looked at. Conflict entries, the editor
    // and the copied line number all use this one place.
    const auto place = canvas ? canvas->contextEditorLocation.value_or(store.viewer->placeLookedAt()) : LinePosition();
    Menu menu = conflictItems(store, place.line);
    if (canvas) std::ranges::move(editItems(*canvas), std::back_inserter(menu));
    menu.push_back(MenuItem::separator());
    if (auto* project = store.selectedProject()) addChangeItems(store, menu, *project);
    if (edition() != Edition::appStore && !shown->root.isRemote()) {
        // The request is copied, because `shown` refers to the viewer's own value, which may be
        // another file by the time the entry is chosen.
        menu.push_back({.title = EditorLauncher::openInTitle(), .run = [&store, file = *shown, place] {
            EditorLauncher::openFile(store, file.root, file.path, place);
        }});
    }
    if (const auto* project = store.selectedProject()) HistoryMenus::addViewerHistoryItems(store, menu, *project);
    menu.push_back({.title = say("Select in File Tree", "在文件树中定位"), .run = [&store] { locateInTree(store); }});
    if (edition() != Edition::appStore)
        menu.push_back({.title = say("Insert Path into Terminal", "把路径插入终端"),
                        .run = [&store] { insertPathIntoTerminal(store); }});
    if (!shown->root.isRemote())
        menu.push_back({.title = say("Show in File Manager", "在文件管理器中显示"),
                        .run = [&store] { Viewing::revealInFileManager(store); }});
    menu.push_back(MenuItem::separator());
    menu.push_back({.title = say("Copy Path", "复制路径"), .run = [&store] { copyPath(store, false); }});
    menu.push_back({.title = say("Copy Path with Line Number", "复制路径和行号"),
                    .run = [&store, line = LineNumber::ofIndex(place.line)] { copyShownPath(store, line); }});
    return menu;
}

// ---------------------------------------------------------------------------------------------------- Actions

void copyPath(AppStore& store, bool withLine) {
    copyShownPath(store, withLine ? std::optional(LineNumber::ofIndex(store.viewer->placeLookedAt().line)) : std::nullopt);
}

void locateInTree(AppStore& store) {
    auto* project = store.selectedProject();
    if (!project) return;
    const auto& shown = store.viewer->request.peek();
    // Only a file of the selected project is looked for. If it can't be revealed, the toast
    // replaces the move of focus; with nothing shown, or a file from another root, the tree is
    // just focused.
    if (shown && shown->root == project->url && !project->files.reveal(shown->path, true))
        return store.showToast(say("This file is not in the working tree", "这个文件不在当前工作区里"));
    store.focusTree();
}

void insertPathIntoTerminal(AppStore& store) {
    auto* project = store.selectedProject();
    const auto& shown = store.viewer->request.peek();
    // The path is relative to the root of its request, so it is passed on only when that root is
    // the selected project's.
    if (!project || !shown || shown->root != project->url) return;
    QString lines;
    auto* canvas = store.viewer->canvas();
    if (const auto selected = canvas ? canvas->selectedLineRange() : std::nullopt) {
        lines = ':' + QString::number(selected->first.shown());
        if (selected->second != selected->first) lines += '-' + QString::number(selected->second.shown());
    }
    store.terminals->insertPath(shown->path, *project, lines);
}

}  // namespace qorv::ViewedFile
