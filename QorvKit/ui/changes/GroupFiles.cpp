/*
 * Shows the changes of a group's repositories as one list with keys, menus and drags, and a note
 * when it has no rows. The id of a row begins with a prefix for its repository, and
 * GroupChangeTree::parse takes it apart where a menu needs the project. Most actions go to Groups,
 * which finds the changes of each project behind a row or the selection. The selection and the
 * filter live in store->group, outside this view. Rows and closed ids are taken from the same
 * listing, so that they fit together.
 */
#include "ui/changes/GroupFiles.h"

#include "platform/desktop/desktop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/History.h"
#include "store/HistoryFilters.h"
#include "store/SelectedRow.h"
#include "store/Viewing.h"
#include "store/groups/GroupChanges.h"
#include "store/groups/ShownGroup.h"
#include "ui/changes/ChangeRowView.h"
#include "ui/changes/FileItems.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/FileFilter.h"
#include "ui/controls/KeyboardList.h"

namespace qorv {

using namespace view;

namespace {

// Stands by itself, so that a move of the selection builds only the rows in sight anew.
struct GroupFollower : Component {
    Provided<AppStore> store = {};

    View body() {
        const auto* project = store->selectedProject();
        // Takes no room and only watches. With no project selected it watches an empty value, so a
        // change to a project without a selected change does not call followSelection.
        return Gap(0).onChange(project ? *project->selectedChangeID : std::nullopt, [this] { Groups::followSelection(*store); });
    }
};

// False for the row of a repository that has none, or cannot be read.
bool hasChanges(const ChangeRow& row) {
    // Rows of other kinds pass, since only a repository is listed even when it has nothing. A row
    // that fails gets no inclusion in the list below.
    const auto* repository = std::get_if<ChangeRow::Repository>(&row.kind);
    return !repository || repository->count > 0;
}

// Ids of rows: of repositories, and of what is closed in them.
QSet<QString> folded(const GroupAsked& listed) {
    // The ids closed in a member are its own, so its prefix goes before them. The same folder
    // closed in two repositories thus gives two ids.
    QSet<QString> rows = listed.folded;
    for (const auto& member : listed.members) {
        for (const QString& id : member.of.closed) rows.insert(GroupChangeTree::prefix(member.listed.id) + id);
    }
    return rows;
}

}  // namespace

View GroupFiles::body() {
    const GroupShown& shown = list->listed();
    // The count tells two empty lists apart: changes without rows mean that the filter hides them,
    // while no changes at all leave the answer to emptyState.
    const View note = !shown.rows.isEmpty() ? nothing : shown.count() > 0 ? noFilesMatch() : emptyState();
    return filteredRows({.count = shown.count(), .text = store->group.filter, .focusRows = [this] { store->focusList(); }},
                        ZStack({rows(), note}))
        .background(GroupFollower{});
}

View GroupFiles::rows() {
    // The folder and the filter together name what the rows belong to. The filter is the one they
    // were listed with, which may lag behind the text being typed.
    return KeyboardList<ChangeRow>{
        .rows = list->listed().rows,
        .of = list->folder + '\n' + list->listed().of.filter,
        .folded = folded(list->listed().of),
        .selection = Binding<std::optional<QString>>(
            [this] { return store->group.selection.get(); },
            [this](const std::optional<QString>& row) { Groups::selectRow(row, *store); }),
        .multiSelection = store->group.selectedIDs,
        .focusToken = store->listFocusToken,
        .name = "list",
        .title = say("Changes", "变更"),
        .home = list->listed().rows.isEmpty() ? Home::Empty : Home::First,
        .onKey = [this](const InputEvent& event, const ChangeRow* row) { return handleKey(event, row); },
        .onDoubleClick = [this](const ChangeRow& row) { open(row); },
        .menu = [this](const ChangeRow& row) { return menu(row); },
        .dragURLs = [this](const ChangeRow& row) {
            // One row may stand for changes in several repositories, and each project makes the
            // paths of its own.
            QStringList files;
            for (const auto& [project, changes] : Groups::actionChanges(row.id, *store)) files += project->existingFiles(changes);
            return files;
        },
        .content = [this, flat = *store->settings.changes.flatList,
                    staging = *store->settings.changes.useStagingArea](const ChangeRow& row, bool, bool) {
            // The two settings were read once when the list was built and are captured as values,
            // so rows need not read them again.
            return ChangeRowView{
                .row = row,
                .showDirectory = flat,
                .inclusion = hasChanges(row) ? std::optional(list->shown->inclusion(row)) : std::nullopt,
                .staging = staging,
                .onToggleInclusion = [this, row] { Groups::toggleInclusion(Groups::changesOf({row.id}, *store), *store); },
                .onToggle = [this, row] { Groups::toggleFolder(row, *store); },
            };
        },
    };
}

View GroupFiles::emptyState() const {
    const auto& members = list->members();
    const auto hasLoaded = [](const auto& project) { return bool(project->hasLoaded); };
    // Nothing is said while the listing is behind or a member has not loaded, since "clean" could
    // turn out wrong a moment later. One such member is enough to keep the space blank.
    if (list->isBehind() || !std::ranges::all_of(members, hasLoaded)) return Spacer();
    return EmptyListState("checkmark.seal", say("Every repository is clean", "所有仓库都很干净"),
                          counted(members.size(), say("1 repository in this group", "这个分组里有 1 个仓库"),
                                  say("%1 repositories in this group", "这个分组里有 %1 个仓库")));
}

// ---------------------------------------------------------------------------------------------------- Keys and clicks

bool GroupFiles::handleKey(const InputEvent& event, const ChangeRow* current) const {
    // A row without a file counts as a folder, and so do the rows of repositories.
    const bool isFolder = current && !current->file();
    switch (event.key) {
        case Key::Return:
            if (current) open(*current);
            return current;
        // Space and the two delete keys work on the selected changes and not just on the current
        // row.
        case Key::Space: Groups::toggleInclusion(Groups::selectedChanges(*store), *store); return true;
        case Key::Backspace:
        case Key::Delete: Groups::confirmDeleteNewFiles(Groups::selectedChanges(*store), *store); return true;
        case Key::Escape:
            // Escape is taken only while there is a filter to clear; otherwise false leaves the
            // key to others.
            if (store->group.filter.peek().isEmpty()) return false;
            store->group.filter.set({});
            return true;
        case Key::Left:
            // The same steps as in FolderRows::handleKey, but through Groups, because the
            // selection and the closed rows belong to the group here.
            if (isFolder && current->isExpanded)
                Groups::toggleFolder(*current, *store);
            else if (const auto* around = current ? ChangeTree::rowAround(*current, list->shown.peek().rows) : nullptr)
                Groups::selectRow(around->id, *store);
            return true;
        case Key::Right:
            if (isFolder && !current->isExpanded) Groups::toggleFolder(*current, *store);
            return true;
        default: return false;
    }
}

void GroupFiles::open(const ChangeRow& row) const {
    // The selection must come first: SelectedRow::open is given only the store, not the row.
    Groups::selectRow(row.id, *store);
    row.file() ? SelectedRow::open(*store) : Groups::toggleFolder(row, *store);
}

// ---------------------------------------------------------------------------------------------------- The menu of a row

Menu GroupFiles::menu(const ChangeRow& row) const {
    // Found once, when the menu is made. The entries keep a copy, so they act on the changes that
    // their titles counted, even if the selection moves on.
    const auto targets = Groups::actionChanges(row.id, *store);
    qsizetype older = 0, fresh = 0;
    for (const auto& [project, changes] : targets) {
        // Added up over the projects: two files to roll back in one and three in another give
        // "Rollback 5 Files…".
        older += rollable(changes).size();
        fresh += newFiles(changes).size();
    }
    Menu actions;
    const auto add = [&](qsizetype count, const QString& one, const QString& several, auto action) {
        // An entry with nothing to act on is left out, not disabled.
        if (count > 0) actions.push_back({.title = counted(count, one, several), .run = [=, this] { action(targets, *store); }});
    };
    add(older, say("Rollback…", "回滚…"), say("Rollback %1 Files…", "回滚 %1 个文件…"), Groups::confirmRollBack);
    add(fresh, say("Delete…", "删除…"), say("Delete %1 Files…", "删除 %1 个文件…"), Groups::confirmDeleteNewFiles);
    // Only after an entry, so that the menu of a folder does not begin with a separator.
    if (!actions.empty()) actions.push_back(MenuItem::separator());
    return row.file() ? fileMenu(row, actions) : folderMenu(row, actions);
}

Menu GroupFiles::fileMenu(const ChangeRow& row, const Menu& actions) const {
    const FileChange& change = *row.file();
    Project* project = store->project(GroupChangeTree::parse(row.id)->repository);
    // The store may no longer have the project; the entries that need it are dropped then and the
    // others stay.
    if (!project) return actions;
    Menu menu{{.title = say("Show Diff", "查看差异"), .run = [this, row] { open(row); }}};
    using Kind = FileChange::Kind;
    // A file that is new here has no history to show yet; one in conflict gets no such entry
    // either.
    if (change.kind != Kind::added && change.kind != Kind::untracked && change.kind != Kind::conflicted) {
        // The path is copied, because change refers into the row, and kept holds the project until
        // the entry is chosen. The project is selected before its history is asked for.
        menu.push_back({.title = say("Show History", "查看历史"),
                        .run = [this, path = change.path, kept = project->shared_from_this()] {
                            Viewing::select(*store, *kept);
                            History::showHistoryOfFile(*store, path, *kept);
                        }});
    }
    menu.push_back(MenuItem::separator());
    append(menu, actions);
    append(menu, fileItems(change.path, *project, *store));
    return menu;
}

Menu GroupFiles::folderMenu(const ChangeRow& row, const Menu& actions) const {
    Menu menu = actions;
    menu.push_back({.title = row.isExpanded ? say("Collapse", "折叠") : say("Expand", "展开"),
                    .run = [this, row] { Groups::toggleFolder(row, *store); }});
    menu.push_back({.title = say("Expand All", "全部展开"), .run = [this] { Groups::expandAll(*store); }});
    const auto id = GroupChangeTree::parse(row.id);
    // An id with an inner part means a section or folder inside a repository. Only the row of the
    // repository itself gets the entries below.
    Project* project = id && !id->inner ? store->project(id->repository) : nullptr;
    if (!project) return menu;
    menu.push_back(MenuItem::separator());
    // kept holds the project for as long as the menu may still run this.
    menu.push_back({.title = say("Show in Its Own List", "在它自己的列表中查看"),
                    .run = [this, kept = project->shared_from_this()] { Viewing::select(*store, *kept); }});
    // As in fileItems, a remote path is nothing that the local file manager could show.
    if (project->url.isRemote()) return menu;
    menu.push_back({.title = say("Show in File Manager", "在文件管理器中显示"),
                    .run = [path = project->url.path()] { showInFileManager({path}); }});
    return menu;
}

}  // namespace qorv
