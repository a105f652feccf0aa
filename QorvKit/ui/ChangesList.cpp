#include "ui/ChangesList.h"

#include "model/ViewerModel.h"
#include "platform/keys.h"
#include "platform/language.h"
#include "store/AppStore.h"
#include "ui/ChangeRowView.h"
#include "ui/EmptyListState.h"
#include "ui/FileItems.h"
#include "ui/FilterField.h"
#include "ui/KeyboardList.h"

namespace qorv {

using namespace view;
using Kind = FileChange::Kind;

constexpr int mostWithoutFilter = 8;

namespace {

// Tells the store of each new selection. By itself, so that a move of it builds only the rows in sight anew.
struct SelectionFollower : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body() {
        return Gap(0).onChange(project->selectedChangeID.get(), [this] { store->followSelectedChange(*project); });
    }
};

}  // namespace

View ChangesList::body() {
    return files().background(SelectionFollower{.project = project}.id(project->id));
}

View ChangesList::files() {
    const auto changes = project->allChanges();
    const auto rows = ChangeTree::rows(changes, store->settings.flatList, project->collapsed, project->filter, true);
    bool filters = changes.size() > mostWithoutFilter || !project->filter->isEmpty();
    return VStack({.spacing = 0}, {
        filters ? View(FilterField{.text = project->filter, .placeholder = say("Filter files", "筛选文件")}) : nothing,
        rows.isEmpty() ? emptyState() : list(rows),
    });
}

View ChangesList::emptyState() const {
    if (!project->allChanges().isEmpty()) {
        return EmptyListState("line.3.horizontal.decrease.circle", say("No files match", "没有匹配的文件"));
    }
    if (const auto& error = *project->errorMessage) {
        return EmptyListState("exclamationmark.triangle", say("Could not read repository", "无法读取仓库"), *error);
    }
    if (!project->hasLoaded) return Spacer();
    const QString log = shownKeys(store->shortcutLabel("view.log"));
    const QString hint = log.isEmpty() ? say("Nothing to compare.", "没有改动。")
                                       : fill(say("Nothing to compare. Press %1 to browse history.", "没有改动。按 %1 查看提交历史。"), log);
    return EmptyListState("checkmark.seal", say("Working tree clean", "工作区很干净"), hint);
}

View ChangesList::list(const QList<ChangeRow>& rows) {
    const auto inclusions = ChangeTree::inclusions(store->filteredChanges(*project),
                                                   [this](const FileChange& change) { return project->inclusion(change); });
    auto content = [this, inclusions, flat = *store->settings.flatList, staging = project->isStaging()](const ChangeRow& row) {
        return ChangeRowView{
            .row = row,
            .showDirectory = flat,
            .inclusion = inclusions.value(row.id),
            .staging = staging,
            .onToggleInclusion = [this, row] { store->toggleIncluded(row, *project); },
            .onToggle = [this, row] { folders().toggle(row); },
        };
    };
    return KeyboardList<ChangeRow>{
        .rows = rows,
        .selection = project->selectedChangeID,
        .multiSelection = project->selectedChangeIDs,
        .focusToken = store->listFocusToken,
        .name = "list",
        .onKey = [this, rows](const InputEvent& event, const ChangeRow* row) { return handleKey(event, row, rows); },
        .onDoubleClick = [this](const ChangeRow& row) { open(row); },
        .menu = [this](const ChangeRow& row) { return menu(row); },
        .dragURLs = [this](const ChangeRow& row) { return project->existingFiles(store->actionChanges(row, *project)); },
        .content = [content](const ChangeRow& row, bool, bool) -> View { return content(row); },
    };
}

// ---------------------------------------------------------------------------------------------------- Keys and clicks

bool ChangesList::handleKey(const InputEvent& event, const ChangeRow* current, const QList<ChangeRow>& rows) {
    if (folders().handleKey(event, current, rows)) return true;
    switch (event.key) {
        case Key::Return: store->viewer->focus(); return true;
        case Key::Space: store->toggleIncluded(*project); return true;
        case Key::Escape:
            if (project->filter.peek().isEmpty()) return false;
            project->filter.set({});
            return true;
        default: return false;
    }
}

void ChangesList::open(const ChangeRow& row) { row.file() ? store->viewer->focus() : folders().toggle(row); }

void ChangesList::showDiff(const ChangeRow& row) {
    project->selectedChangeID.set(row.id);
    store->viewer->focus();
}

// ---------------------------------------------------------------------------------------------------- The menu of a row

Menu ChangesList::menu(const ChangeRow& row) { return row.file() ? fileMenu(row, *row.file()) : folders().items(row); }

Menu ChangesList::fileMenu(const ChangeRow& row, const FileChange& change) {
    const bool inConflict = change.kind == Kind::conflicted;
    Menu menu{{.title = inConflict ? say("Resolve…", "解决冲突…") : say("Show Diff", "查看差异"),
               .run = alive([this, row] { showDiff(row); })}};
    menu.push_back(MenuItem::separator());
    addFileItems(menu, change.path, *project, *store);
    return menu;
}

}  // namespace qorv
