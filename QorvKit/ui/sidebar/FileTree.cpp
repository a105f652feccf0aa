/*
 * Shows a project's files in a keyboard list and turns keys, clicks, drops and menu choices into
 * changes of project->files or calls to the store's helpers. The rows are handed in ready-made:
 * folding and filtering write to the project's file state and leave the list here untouched. A
 * selection made through the list also goes to the viewer, while Left, Right and the path bar set
 * just the ID. Stepping finds a row's index by pointer arithmetic, so the rows given to it must be
 * elements of this component's own list.
 */
#include "ui/sidebar/FileTree.h"

#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/RowIds.h"
#include "model/ViewerModel.h"
#include "platform/desktop/edition.h"
#include "platform/files/paths.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "settings/RegionSettings.h"
#include "store/AppCommand.h"
#include "store/AppStore.h"
#include "store/DeletingFiles.h"
#include "store/EditorLauncher.h"
#include "store/History.h"
#include "store/IgnoringFiles.h"
#include "store/RenamingFiles.h"
#include "store/RollingBack.h"
#include "store/Viewing.h"
#include "store/terminals/TerminalManager.h"
#include "ui/controls/KeyboardList.h"
#include "ui/sidebar/TreePathBar.h"
#include "ui/sidebar/TreeRowActions.h"
#include "ui/sidebar/TreeRowView.h"

namespace qorv {

using namespace view;

// Used both for laying out the list and for working out the topmost row from the scroll offset;
// the two have to agree.
constexpr double rowHeight = 22;

// The line that marks the folder of the selected row, in all rows inside it.
struct FileTree::Guide {
    int level;
    QString folder;

    // With level 1 and folder "src/ui", a file in it at depth 2 gets 1, while the folder's own row
    // at depth 1 gets nothing.
    std::optional<int> in(const TreeRow& row) const {
        return level < row.depth && isInside(row.path, folder) ? std::optional(level) : std::nullopt;
    }
};

// Gives no guide while filtering, without a selection, when the selected row is not in the list,
// or at depth 0, where no folder is around it.
std::optional<FileTree::Guide> FileTree::guide() const {
    const auto& selected = *project->files.selectedID;
    if (isFiltering || !selected) return {};
    auto row = std::ranges::find(rows, *selected, &TreeRow::id);
    if (row == rows.end() || row->depth == 0) return {};
    // Cuts the name and the slash before it: "src/ui/a.cpp" loses 6 characters and leaves
    // "src/ui". The check for depth 0 above makes sure that there is a slash to cut.
    return Guide{row->depth - 1, row->path.chopped(row->name.size() + 1)};
}

View FileTree::body() {
    const auto& request = *store->viewer->request;
    // The root is compared too, as another project may have a file with the same relative path.
    const QString opened = request && request->root == project->url ? RowIds::file(request->path) : QString();
    const double indent = treeIndent(rows, store->settings.regions.size(WindowLayout::SizeKey::sidebarWidth));
    // guide() searches the rows, so it runs once here and its result is copied into the closure,
    // not worked out again for every row.
    auto content = [this, opened, indent, guide = guide()](const TreeRow& row) {
        return TreeRowView{
            .row = row,
            .indent = indent,
            .isFiltering = isFiltering,
            .guideLevel = guide ? guide->in(row) : std::nullopt,
            .isFlashing = *project->files.flashID == row.id,
            .isOpened = row.id == opened,
        };
    };
    // showTreeSelection is given no ID, so the new one must be set before the call.
    const auto select = [this](const std::optional<QString>& id) {
        project->files.selectedID.set(id);
        Viewing::showTreeSelection(*store, *project);
    };
    Binding<std::optional<QString>> selection([this] { return *project->files.selectedID; }, select);
    // onScroll takes 4 off the offset before dividing: with rows 22 high, an offset of 70 gives
    // (70 - 4) / 22 = 3. The lower bound of 0 covers negative offsets.
    KeyboardList<TreeRow> list{
        .rows = rows,
        .of = *project->files.filter,
        .folded = project->files.expanded,
        .selection = selection,
        .focusToken = store->treeFocusToken,
        .name = "tree",
        .title = say("Files", "文件"),
        .home = rows.isEmpty() ? Home::Empty : Home::Spare,
        .rowHeight = rowHeight,
        .onKey = [this](const InputEvent& event, const TreeRow* row) { return handleKey(event, row); },
        .onClick = [this](const TreeRow& row) {
            if (row.isDirectory) toggle(row);
        },
        .onDoubleClick = [this](const TreeRow& row) {
            if (!row.isDirectory) open(row);
        },
        .revealToken = project->files.revealToken,
        .onScroll = [this](double offset) { top = std::max(0, int((offset - 4) / len(rowHeight))); },
        .menu = [this](const TreeRow& row) { return menu(row); },
        .dragURLs = [this](const TreeRow& row) {
            // A remote file has no path on this computer that another program could open, so
            // nothing is dragged.
            return project->url.isRemote() ? QStringList() : QStringList{join(project->url.path(), row.path)};
        },
        .drop = dropping(),
        .content = [content](const TreeRow& row, bool, bool) -> View { return content(row); },
    };
    TreePathBar path{
        .rows = rows,
        .top = top,
        .rootName = project->name,
        .onSelect = [this](const TreeRow& folder) {
            project->files.selectedID.set(folder.id);
            // Raising the token brings the folder into sight even if it was selected already, when
            // setting the same ID would change nothing.
            project->files.revealToken.set(project->files.revealToken.peek() + 1);
        },
    };
    return VStack({.spacing = 0}, {isFiltering || rows.isEmpty() ? nothing : View(path), list});
}

// Files are moved into the folder that they are dropped on, or on a file of.
ListDrop<TreeRow> FileTree::dropping() {
    return {
        .outline = [this](const TreeRow& row, const QStringList& files) -> std::optional<QString> {
            // No value means that the files can't be moved here. An empty string is a different
            // answer: the target is the project's top folder, which is passed on without making a
            // row ID of it.
            if (!moveOnto(row, files, *project)) return {};
            const QString folder = row.isDirectory ? row.path : parentPath(row.path);
            return folder.isEmpty() ? folder : RowIds::folder(folder);
        },
        .perform = [this](const TreeRow& row, const QStringList& files) {
            // The move is worked out again, since the outline keeps nothing and the state may have
            // changed before the drop.
            const auto move = moveOnto(row, files, *project);
            if (move) RenamingFiles::rename(*store, move->from, move->to, move->isDirectory, *project);
        },
    };
}

// ---------------------------------------------------------------------------------------------------- Keys

bool FileTree::handleKey(const InputEvent& event, const TreeRow* current) {
    const bool renames = event.key == Key::F2 || (event.key == Key::F6 && event.mods & Mod::Shift);
    const bool deletes = event.key == Key::Delete || (event.key == Key::Backspace && event.mods & Mod::Command);
    // Stands before the switch so that Command+Backspace deletes the file while a plain Backspace
    // goes on to the filter. The keys count as handled even when no row is current or it is not on
    // disk.
    if (renames || deletes) {
        if (current && isOnDisk(*current, *project)) renames ? rename(*current) : remove(*current);
        return true;
    }
    // While filtering, Left and Right are still taken but do nothing; keys without a case of their
    // own go to the filter.
    switch (event.key) {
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

// An expanded folder folds first and stays selected; otherwise the selection moves to the last of
// the ancestor rows. A row without ancestors stays as it is.
void FileTree::stepOut(const TreeRow& row) {
    if (row.isExpanded) return toggle(row);
    const auto around = ancestorRows(int(&row - rows.constData()), rows);
    if (!around.isEmpty()) project->files.selectedID.set(around.last().id);
}

// The first Right expands a folder, the next one moves to the row after it. The bounds check
// covers an expanded folder that is the last row.
void FileTree::stepIn(const TreeRow& row) {
    if (!row.isDirectory) return;
    if (!row.isExpanded) return toggle(row);
    const auto next = &row - rows.constData() + 1;
    if (next < rows.size()) project->files.selectedID.set(rows[next].id);
}

// all_of holds for an empty range, so a key without text must be ruled out first. The text is
// checked by code points, as a letter made of two surrogates would fail if each half were judged
// alone.
bool typesPath(const QString& text) {
    return !text.isEmpty() && std::ranges::all_of(text.toUcs4(), [](char32_t c) {
        return QChar::isLetterOrNumber(c) || QChar::isMark(c) || c == '.' || c == '_' || c == '-' || c == '/';
    });
}

// Typing in the tree filters it.
bool FileTree::editFilter(const InputEvent& event) {
    // Shift is not in the list, so capitals can be typed. False tells the caller that the key was
    // not used.
    if (event.mods & (Mod::Command | Mod::Option | Mod::Control)) return false;
    QString filter = project->files.filter.peek();
    if (event.key == Key::Backspace || event.key == Key::Escape) {
        // With nothing to erase, Backspace and Escape are left to others.
        if (filter.isEmpty()) return false;
        // Escape empties the filter. Backspace cuts at the start of the last character, not just
        // its last code unit, so a surrogate pair is not split.
        filter.truncate(event.key == Key::Escape ? 0 : characterStart(filter, filter.size() - 1));
    } else if (typesPath(event.text)) {
        filter += event.text;
    } else {
        return false;
    }
    project->files.filter.set(filter);
    return true;
}

// ---------------------------------------------------------------------------------------------------- What rows do

void FileTree::toggle(const TreeRow& row) {
    project->files.expanded.modify([&](auto& folders) {
        // remove tells whether the path was there, so a folder that was not expanded is the one
        // that gets inserted.
        if (!folders.remove(row.path)) folders.insert(row.path);
    });
}

void FileTree::open(const TreeRow& row) {
    project->files.selectedID.set(row.id);
    Viewing::showTreeSelection(*store, *project);
    // If the app chosen for the tree takes the file, the diff is not opened. The diff command gets
    // no path, which is why the selection is set and shown first.
    if (EditorLauncher::openWithTreeApp(*store, project->url.child(row.path))) return;
    buildCommand("nav.showDiff", *store)->action();
}

void FileTree::rename(const TreeRow& row) { RenamingFiles::askRename(*store, row.path, row.isDirectory, *project); }
void FileTree::remove(const TreeRow& row) { DeletingFiles::confirmDelete(*store, row.path, row.isDirectory, *project); }

// ---------------------------------------------------------------------------------------------------- The menu of a row

MenuItem FileTree::item(const QString& title, const TreeRow& row, std::function<void(const TreeRow&)> run) {
    // The row is copied into the closure, as the list may have been replaced by the time the item
    // is chosen.
    return {.title = title, .run = [row, run] { run(row); }};
}

Menu FileTree::menu(const TreeRow& row) {
    Menu menu = row.isDirectory ? folderItems(row) : fileItems(row);
    const auto append = [&](const QString& title, auto run) { menu.push_back(item(title, row, run)); };
    if (isOnDisk(row, *project)) {
        menu.push_back(MenuItem::separator());
        append(say("Rename…", "重命名…"), [this](auto& row) { rename(row); });
        // The keys go to the item just appended, so this must directly follow its append. They are
        // display text; handleKey does the work.
        menu.back().keys = shownKeys("⇧F6");
        append(say("Delete…", "删除…"), [this](auto& row) { remove(row); });
        menu.back().keys = shownKeys("⌘⌫");
    }
    menu.push_back(MenuItem::separator());
    // A row gets the ignore items or the one to stop tracking, not both; the second is considered
    // when there is no ignore target.
    if (auto target = ignoreTarget(row, *project)) {
        IgnoringFiles::addIgnoreItems(*store, menu, {*target}, *project);
    } else if (canStopTracking(row, *project)) {
        append(say("Stop Tracking and Add to .gitignore…", "停止跟踪并添加到 .gitignore…"), [this](auto& row) {
            IgnoringFiles::confirmStopTracking(*store, row.path, row.isDirectory, *project);
        });
    }
    menu.push_back(MenuItem::separator());
    const bool isLocal = !project->url.isRemote();
    if (isLocal) {
        append(say("Show in File Manager", "在文件管理器中显示"), [this](auto& row) {
            Viewing::revealInFileManager(*store, project->url.child(row.path));
        });
    }
    // The path copied is relative to the project's folder.
    append(say("Copy Path", "复制路径"), [this](auto& row) { store->copyToPasteboard(row.path); });
    if (edition() == Edition::direct && isLocal) {
        menu.push_back(MenuItem::separator());
        append(EditorLauncher::openProjectTitle(), [this](auto&) { EditorLauncher::openFolder(*store, *project); });
    }
    return menu;
}

// Collapse All empties the whole set of expanded folders, whichever row the menu belongs to.
Menu FileTree::folderItems(const TreeRow& row) {
    Menu menu{
        item(row.isExpanded ? say("Collapse", "折叠") : say("Expand", "展开"), row, [this](auto& row) { toggle(row); }),
        item(say("Collapse All", "全部折叠"), row, [this](auto&) { project->files.expanded.set({}); }),
    };
    if (edition() == Edition::direct && isOnDisk(row, *project)) {
        menu.push_back(MenuItem::separator());
        menu.push_back(item(say("Open Terminal Here", "在这里打开终端"), row, [this](auto& row) {
            store->terminals->open(project->id, project->url.child(row.path));
        }));
    }
    return menu;
}

Menu FileTree::fileItems(const TreeRow& row) {
    const auto* change = row.change ? &*row.change : nullptr;
    Menu menu{item(say("Open", "打开"), row, [this](auto& row) { open(row); })};
    EditorLauncher::addMenuItem(*store, menu, project->url, row.path);
    // A file without a change has a history, and so does a changed one unless it is added or
    // untracked, as no commit holds it yet.
    if (!row.isIgnored && (!change || (change->kind != FileChange::Kind::added && change->kind != FileChange::Kind::untracked))) {
        menu.push_back(item(say("Show History", "查看历史"), row, [this](auto& row) {
            History::showHistoryOfFile(*store, row.path, *project);
        }));
    }
    if (edition() == Edition::direct) {
        menu.push_back(item(say("Insert Path into Terminal", "把路径插入终端"), row, [this](auto& row) {
            store->terminals->insertPath(row.path, *project);
        }));
    }
    // The change is copied into the closure, so the confirmation is about the one found when the
    // menu was built.
    if (const auto thrownAway = changeToRollBack(row, *project)) {
        menu.push_back(MenuItem::separator());
        menu.push_back(item(say("Rollback…", "回滚…"), row, [this, thrownAway](auto&) {
            RollingBack::confirmRollBack(*store, {*thrownAway}, *project);
        }));
    }
    return menu;
}

}  // namespace qorv
