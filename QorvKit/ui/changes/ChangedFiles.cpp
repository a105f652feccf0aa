/*
 * Lays out a project's changed files as a keyboard list under a filter field and turns keys,
 * clicks and menu choices into calls on the store or the project. The rows come from what the list
 * has listed, and one callback turns each row into its view. The selection is no state of this
 * component: it is a member of the project, which the keyboard list, the folder rows and the
 * follower are all given. Opening a row therefore sets that member first and then lets the store
 * act on it.
 */
#include "ui/changes/ChangedFiles.h"

#include "platform/text/language.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/History.h"
#include "store/HistoryFilters.h"
#include "store/SelectedRow.h"
#include "ui/changes/ChangeRowView.h"
#include "ui/changes/FileItems.h"
#include "ui/controls/FileFilter.h"
#include "ui/controls/KeyboardList.h"

namespace qorv {

using namespace view;
using Kind = FileChange::Kind;

namespace {

// Stands by itself, so that a move of the selection builds only the rows in sight anew.
struct SelectionFollower : Component {
    std::shared_ptr<Project> project;
    // A pointer to a member, so that whoever builds the list says which of the project's
    // selections is followed.
    Observed<std::optional<QString>> Project::* selection;
    Action onSelect;

    View body() {
        // The gap takes no room; it is there to watch the value. The callback gets no row, so it
        // has to read the selection itself.
        return Gap(0).onChange((*project.*selection).get(), [this] { onSelect(); });
    }
};

}  // namespace

View ChangedFiles::body() {
    const ChangesShown& shown = list->listed();
    const auto& changes = shown.of.changes();
    // The field shows the filter that was asked for, while the rows below are labelled with the
    // filter they were listed with. Typing goes through the project and does not touch the rows
    // directly.
    const Binding<QString> text([project = project, list = list] { return list->asked->filter; },
                                [project = project](const QString& part) { project->filterFiles(part); });
    // An empty list has the keyboard, too: keys typed there must not go into the text that the user has left.
    const View note = changes.isEmpty() ? whenEmpty : shown.rows.isEmpty() ? noFilesMatch() : nothing;
    // Counts all changes, not the rows that are left. With 40 changes and a filter that leaves 2,
    // the count stays 40, so the field does not depend on its own result.
    return filteredRows({.count = changes.size(), .text = text, .focusRows = [this] { store->focusList(); }},
                        ZStack({rows(shown.rows), note}))
        .background(SelectionFollower{.project = project, .selection = selection, .onSelect = onSelect}.id(project->id));
}

FolderRows ChangedFiles::folders() const { return {project, *list, selection}; }

// The key of the list joins project and filter, so it differs between two projects and between two
// filters of one. The key handler holds a copy of the rows and thus works on the same ones that
// are shown.
View ChangedFiles::rows(const QList<ChangeRow>& rows) {
    return KeyboardList<ChangeRow>{
        .rows = rows,
        .of = project->id.toString() + list->listed().of.filter,
        .folded = list->listed().of.closed,
        .selection = *project.*selection,
        .multiSelection = multiSelection,
        .focusToken = store->listFocusToken,
        .name = "list",
        .title = say("Changes", "变更"),
        .home = rows.isEmpty() ? Home::Empty : Home::First,
        .onKey = [this, rows](const InputEvent& event, const ChangeRow* row) { return handleKey(event, row, rows); },
        .onClick = [this](const ChangeRow&) { SelectedRow::show(*store); },
        .onDoubleClick = [this](const ChangeRow& row) { open(row); },
        .menu = [this](const ChangeRow& row) { return menu(row); },
        .dragURLs = dragURLs,
        .content = [row = rowContent()](const ChangeRow& listed, bool, bool) { return row(listed); },
    };
}

// A tick builds only the rows in sight anew: they alone ask for what it changes.
std::function<View(const ChangeRow&)> ChangedFiles::rowContent() const {
    // The layout and staging settings are read once for all rows, the inclusion anew for each row.
    // The callbacks hold copies of the row, since the reference ends with the call.
    return [this, flat = *store->settings.changes.flatList, staging = project->isStaging()](const ChangeRow& row) {
        return ChangeRowView{
            .row = row,
            .showDirectory = flat,
            .inclusion = inclusion ? std::optional(inclusion(row)) : std::nullopt,
            .staging = staging,
            .onToggleInclusion = [this, row] { onToggleInclusion(row); },
            .onToggle = [this, row] { folders().toggle(row); },
        };
    };
}

// ---------------------------------------------------------------------------------------------------- Keys and clicks

bool ChangedFiles::handleKey(const InputEvent& event, const ChangeRow* current, const QList<ChangeRow>& rows) const {
    // The owner's keys come first, then those of the folders; Return and Escape get what both have
    // left.
    if ((onKey && onKey(event)) || folders().handleKey(event, current, rows)) return true;
    if (event.key == Key::Return) {
        if (current) SelectedRow::open(*store);
        return true;
    }
    // Escape is used up only while there is a filter to clear. Otherwise false leaves the key to
    // others.
    if (event.key != Key::Escape || list->asked.peek().filter.isEmpty()) return false;
    project->filterFiles({});
    return true;
}

// The selection has to be set before the file is opened: that call gets the store alone and is not
// told the row.
void ChangedFiles::open(const ChangeRow& row) const {
    (*project.*selection).set(row.id);
    row.file() ? SelectedRow::open(*store) : folders().toggle(row);
}

// ---------------------------------------------------------------------------------------------------- The menu of a row

Menu ChangedFiles::menu(const ChangeRow& row) const {
    Menu menu;
    auto* change = row.file();
    if (change) {
        bool inConflict = change->kind == Kind::conflicted;
        menu.push_back({.title = inConflict ? say("Resolve…", "解决冲突…") : say("Show Diff", "查看差异"),
                        .run = [this, row] { open(row); }});
        // A file without a commit has no history to show, and one in conflict is offered its
        // resolution instead.
        bool hasHistory = !inConflict && change->kind != Kind::untracked && !isNotCommitted(change->path, *project);
        if (hasHistory) {
            menu.push_back({.title = say("Show History", "查看历史"),
                            .run = [this, path = change->path] { History::showHistoryOfFile(*store, path, *project); }});
        }
    }
    if (actions) append(menu, actions(row));
    menu.push_back(MenuItem::separator());
    append(menu, change ? fileItems(change->path, *project, *store) : folders().items(row));
    return menu;
}

}  // namespace qorv
