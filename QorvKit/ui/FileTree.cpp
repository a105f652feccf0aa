/*
 * Shows a project's files as a keyboard list, below a bar with the path of the topmost row.
 * Selection, expanded folders and filter live in the project: clicks, keys and menu items change
 * them there, and the rows given to this view are drawn by that state. Opening a file selects it
 * first and then goes to an outside app or to the viewer's command.
 */
#include "ui/FileTree.h"

#include "model/ViewerModel.h"
#include "platform/edition.h"
#include "platform/language.h"
#include "platform/paths.h"
#include "store/AppStore.h"
#include "store/EditorLauncher.h"
#include "store/TerminalManager.h"
#include "ui/KeyboardList.h"
#include "ui/TreePathBar.h"
#include "ui/TreeRowView.h"

namespace qorv {

using namespace view;

constexpr double rowHeight = 22;

// The line that marks the folder of the selected row, in all rows inside it.
struct FileTree::Guide {
    // The depth of the marked folder, one less than that of the selected row.
    int level;
    QString folder;

    // With folder "src/ui" at level 1, the row "src/ui/a.cpp" at depth 2 gets 1, while "src/ui"
    // itself at depth 1 gets none.
    std::optional<int> in(const TreeRow& row) const {
        return level < row.depth && isInside(row.path, folder) ? std::optional(level) : std::nullopt;
    }
};

// There is no guide while filtering, without a selection, when the selected row is not among the
// rows, or at depth 0, where no folder lies around it.
std::optional<FileTree::Guide> FileTree::guide() const {
    const auto& selected = *project->treeSelectedID;
    if (isFiltering || !selected) return {};
    auto row = std::ranges::find(rows, *selected, &TreeRow::id);
    if (row == rows.end() || row->depth == 0) return {};
    // Relies on the path ending in a slash and the name: "src/ui/a.cpp" loses 5 + 1 characters and
    // leaves "src/ui".
    return Guide{row->depth - 1, row->path.chopped(row->name.size() + 1)};
}

View FileTree::body() {
    const auto& request = *store->viewer->request;
    // The request counts only if its root is this project's; otherwise the same path in another
    // project would mark a row here.
    const QString opened = request && request->root == project->url ? "f:" + request->path : QString();
    // Guide and indent are worked out once for all rows and captured by value, as the list draws
    // rows after this method has returned.
    auto content = [this, opened, guide = guide(), indent = treeIndent(rows, store->settings.sidebarWidth)](const TreeRow& row) {
        return TreeRowView{
            .row = row,
            .indent = indent,
            .isFiltering = isFiltering,
            .guideLevel = guide ? guide->in(row) : std::nullopt,
            .isFlashing = *project->treeFlashID == row.id,
            .isOpened = row.id == opened,
        };
    };
    // A selection made through the list is also shown by the store. Code that sets treeSelectedID
    // directly skips that step.
    Binding<std::optional<QString>> selection([this] { return *project->treeSelectedID; }, [this](const std::optional<QString>& id) {
        project->treeSelectedID.set(id);
        store->showTreeSelection(*project);
    });
    // The topmost row is the scroll offset less 4, divided by the row height: an offset of 70 with
    // rows 22 high gives row 3. Offsets below 4 give 0.
    KeyboardList<TreeRow> list{
        .rows = rows,
        .selection = selection,
        .focusToken = store->treeFocusToken,
        .name = "tree",
        .rowHeight = rowHeight,
        .onKey = [this](const InputEvent& event, const TreeRow* row) { return handleKey(event, row); },
        .onClick = [this](const TreeRow& row) {
            // A single click toggles folders only. Files wait for the double click, which in turn
            // leaves folders alone so as not to toggle them once more.
            if (row.isDirectory) toggle(row);
        },
        .onDoubleClick = [this](const TreeRow& row) {
            if (!row.isDirectory) open(row);
        },
        .revealToken = project->treeRevealToken,
        .onScroll = [this](double offset) { top = std::max(0, int((offset - 4) / len(rowHeight))); },
        .menu = [this](const TreeRow& row) { return menu(row); },
        .dragURLs = [this](const TreeRow& row) {
            // Only local files can be dragged out by path.
            return project->url.isRemote() ? QStringList() : QStringList{join(project->url.path(), row.path)};
        },
        .content = [content](const TreeRow& row, bool, bool) -> View { return content(row); },
    };
    TreePathBar path{
        .rows = rows,
        .top = top,
        .rootName = project->name,
        .onSelect = [this](const TreeRow& folder) {
            project->treeSelectedID.set(folder.id);
            // Counting the token up makes a change even when the folder was selected already, so
            // the list is asked to reveal it again.
            project->treeRevealToken.set(project->treeRevealToken.peek() + 1);
        },
    };
    return VStack({.spacing = 0}, {isFiltering || rows.isEmpty() ? nothing : View(path), list});
}

// ---------------------------------------------------------------------------------------------------- Keys

bool FileTree::handleKey(const InputEvent& event, const TreeRow* current) {
    switch (event.key) {
        // Return, Left and Right count as handled even without a current row or while filtering;
        // only the remaining keys can reach the filter.
        case Key::Return:
            if (current) current->isDirectory ? toggle(*current) : open(*current);
            return true;
        case Key::Left:
            if (current && !isFiltering) stepOut(*current);
            return true;
        case Key::Right:
            if (current && !isFiltering) stepIn(*current);
            return true;
        default: return editFilter(event);
    }
}

void FileTree::stepOut(const TreeRow& row) {
    if (row.isExpanded) return toggle(row);
    // The row must be an element of rows itself, not a copy, since its index is the distance from
    // the first element. The same holds in stepIn.
    const auto around = ancestorRows(int(&row - rows.constData()), rows);
    if (!around.isEmpty()) project->treeSelectedID.set(around.last().id);
}

void FileTree::stepIn(const TreeRow& row) {
    if (!row.isDirectory) return;
    if (!row.isExpanded) return toggle(row);
    // The first row inside an expanded folder comes right after it. At the end of the list the
    // selection stays.
    const auto next = &row - rows.constData() + 1;
    if (next < rows.size()) project->treeSelectedID.set(rows[next].id);
}

// Looks at whole code points, so that letters outside the basic plane and combining marks count
// too. "ui/a-1" passes, "a b" does not because of the space.
bool typesPath(const QString& text) {
    return !text.isEmpty() && std::ranges::all_of(text.toUcs4(), [](char32_t c) {
        return QChar::isLetterOrNumber(c) || QChar::isMark(c) || c == '.' || c == '_' || c == '-' || c == '/';
    });
}

// Typing in the tree filters it.
bool FileTree::editFilter(const InputEvent& event) {
    // Shift is not among these, so capitals can be typed, while shortcuts pass on unhandled.
    if (event.mods & (Mod::Command | Mod::Option | Mod::Control)) return false;
    QString filter = project->treeFilter.peek();
    if (event.key == Key::Backspace || event.key == Key::Escape) {
        // With nothing to delete, Backspace and Escape are left to others.
        if (filter.isEmpty()) return false;
        // Escape clears the whole filter. Backspace cuts at the start of the last character, which
        // may take up several UTF-16 units.
        filter.truncate(event.key == Key::Escape ? 0 : characterStart(filter, filter.size() - 1));
    } else if (typesPath(event.text)) {
        filter += event.text;
    } else {
        return false;
    }
    project->treeFilter.set(filter);
    return true;
}

// ---------------------------------------------------------------------------------------------------- What rows do

void FileTree::toggle(const TreeRow& row) {
    project->treeExpanded.modify([&](auto& folders) {
        // remove tells whether the path was in the set: if so the folder is now collapsed, if not
        // it is added and expands.
        if (!folders.remove(row.path)) folders.insert(row.path);
    });
}

void FileTree::open(const TreeRow& row) {
    project->treeSelectedID.set(row.id);
    store->showTreeSelection(*project);
    if (EditorLauncher::openWithTreeApp(*store, project->url.child(row.path))) return;
    // The command is built from the store alone and is given no row, hence the selection above has
    // to come first.
    buildCommand("nav.showDiff", *store)->action();
}

Menu FileTree::menu(const TreeRow& row) {
    // The row is copied into the action, because the menu outlives this call and the rows may have
    // changed by the time an item is chosen.
    const auto item = [&](const QString& title, auto run) { return MenuItem{.title = title, .run = alive([row, run] { run(row); })}; };
    const bool isLocal = !project->url.isRemote();
    Menu menu;
    if (row.isDirectory) {
        menu.push_back(item(row.isExpanded ? say("Collapse", "折叠") : say("Expand", "展开"), [this](auto& row) { toggle(row); }));
        menu.push_back(item(say("Collapse All", "全部折叠"), [this](auto&) { project->treeExpanded.set({}); }));
    } else {
        menu.push_back(item(say("Open", "打开"), [this](auto& row) { open(row); }));
        EditorLauncher::addMenuItem(*store, menu, project->url, row.path);
        // Needs a terminal that can take text, so the item is missing while send is unset.
        if (edition() == Edition::direct && store->terminals->send) {
            menu.push_back(item(say("Insert Path into Terminal", "把路径插入终端"), [this](auto& row) {
                store->terminals->insertPath(row.path, *project);
            }));
        }
    }
    menu.push_back(MenuItem::separator());
    if (isLocal) {
        menu.push_back(item(say("Show in File Manager", "在文件管理器中显示"), [this](auto& row) {
            store->revealInFileManager(join(project->url.path(), row.path));
        }));
    }
    // This is the path as the row has it, without the project's root, which the file manager item
    // joins to it.
    menu.push_back(item(say("Copy Path", "复制路径"), [this](auto& row) { store->copyToPasteboard(row.path); }));
    if (edition() == Edition::direct && isLocal) {
        menu.push_back(MenuItem::separator());
        menu.push_back(item(EditorLauncher::openProjectTitle(), [this](auto&) { EditorLauncher::openFolder(*store, *project); }));
    }
    return menu;
}

}  // namespace qorv
