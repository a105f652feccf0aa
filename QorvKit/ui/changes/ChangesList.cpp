/*
 * Puts together the view of a working tree: a banner, the list of changes and the commit panel.
 * The list itself is a general one; what is special to local changes, such as ticks, deletion,
 * rollback and conflicts, is handed to it as callbacks. Menu and dragging both ask for the changes
 * that belong to a row, so they act on the same files. The size of the room is read at the top,
 * because the panel derives its limits from it.
 */
#include "ui/changes/ChangesList.h"

#include "git/conflicts/Conflicts.h"
#include "model/ChangeList.h"
#include "model/ViewerModel.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/ChangeTargets.h"
#include "store/CommandKeys.h"
#include "store/DeletingFiles.h"
#include "store/IgnoringFiles.h"
#include "store/ResolvingConflicts.h"
#include "store/RollingBack.h"
#include "store/Viewing.h"
#include "store/committing/CommitProblems.h"
#include "store/rewriting/Conflicts.h"
#include "ui/changes/ChangedFiles.h"
#include "ui/changes/CommitPanel.h"
#include "ui/changes/OperationBanner.h"
#include "ui/changes/SyncBar.h"
#include "ui/controls/EmptyListState.h"

namespace qorv {

using namespace view;

View ChangesList::body() {
    return SizeReader([this](QSizeF room) { return VStack({.spacing = 0}, {banner(), filesAndComposer(room)}); });
}

View ChangesList::filesAndComposer(QSizeF room) {
    // While somebody writes a message the field stays, even if there are no changes for a moment.
    const bool hasComposer = canHaveCommit(*project) || project->messageBox.isBeingWritten;
    // With this layout the panel stands to the right of the list, otherwise below it. The parts
    // and their order are the same in both cases.
    const bool across = store->settings.regions.layout == WindowLayout::Preset::listTop;
    const CommitPanel composer{.project = project, .columnHeight = room.height(), .across = across, .rowWidth = room.width()};
    const Views parts{files().expand(), hasComposer ? View(composer).id(project->id).priority(1) : nothing};
    return across ? HStack({.spacing = 0}, parts) : VStack({.spacing = 0}, parts);
}

// An operation in progress goes before the sync bar, so the two do not show together. Without one,
// the bar needs an upstream and a difference: 2 ahead and 0 behind shows it, 0 and 0 does not.
View ChangesList::banner() const {
    const auto& status = *project->status;
    if (status.operation) return OperationBanner{.project = project, .operation = *status.operation};
    return status.upstream && (status.ahead > 0 || status.behind > 0) ? View(SyncBar{.project = project}) : nothing;
}

// The list and the selection are the project's own, so this component keeps nothing between two
// builds. The ticks are read from what the project shows at the time a row is built.
View ChangesList::files() {
    return ChangedFiles{
        .project = project,
        .list = &project->changes,
        .selection = &Project::selectedChangeID,
        .whenEmpty = emptyState(),
        .onSelect = [this] { Viewing::followSelectedChange(*store, *project); },
        .multiSelection = project->selectedChangeIDs,
        .inclusion = [this](const ChangeRow& row) { return project->changes.shown->inclusion(row); },
        .onToggleInclusion = [this](const ChangeRow& row) { toggleIncluded(*store, row, *project); },
        .onKey = [this](const InputEvent& event) { return handleKey(event); },
        .actions = [this](const ChangeRow& row) { return actions(row); },
        .dragURLs = [this](const ChangeRow& row) { return project->existingFiles(actionChanges(row, *project)); },
    };
}

// The list asks here before it looks at its own keys. True uses up the key even if there was
// nothing to toggle or delete, so it does not go on to the folders.
bool ChangesList::handleKey(const InputEvent& event) const {
    switch (event.key) {
        case Key::Space: toggleIncluded(*store, *project); return true;
        case Key::Backspace:
        case Key::Delete: DeletingFiles::deleteSelectedNewFiles(*store); return true;
        default: return false;
    }
}

// ---------------------------------------------------------------------------------------------------- The menu of a row

Menu ChangesList::actions(const ChangeRow& row) const {
    const auto* change = row.file();
    AppStore& owner = *store;
    // The changes the row stands for, which can be more than one. The items below pick from these.
    const auto chosen = actionChanges(row, *project);
    QStringList conflicts;
    for (const FileChange& file : chosen) {
        if (file.kind == FileChange::Kind::conflicted) conflicts.append(file.path);
    }
    const bool isOnConflict = change && change->kind == FileChange::Kind::conflicted;
    // Of three chosen files with one in conflict, a click on that one gives the conflict menu for
    // its path alone, and a click on another gives the usual menu. A folder has the conflict menu
    // if all its chosen files are in conflict. The test for empty comes first, as 0 of 0 would
    // count as all.
    if (!conflicts.isEmpty() && (isOnConflict || conflicts.size() == chosen.size())) return conflictItems(conflicts);
    Menu menu{MenuItem::separator()};
    // Adds nothing for an empty list, and counts the files that the action really gets: if 3 of 5
    // chosen files qualify, the title says 3. The item holds copies of the changes and a share of
    // the project, so both last until it runs.
    const auto add = [&](const QList<FileChange>& changes, const QString& one, const QString& several, auto action) {
        if (changes.isEmpty()) return;
        menu.push_back({.title = changes.size() == 1 ? one : fill(several, int(changes.size())),
                        .run = [=, &owner, project = project] { action(owner, changes, *project); }});
    };
    add(rollable(chosen), say("Rollback…", "回滚…"), say("Rollback %1 Files…", "回滚 %1 个文件…"), &RollingBack::confirmRollBack);
    add(newFiles(chosen), say("Delete…", "删除…"), say("Delete %1 Files…", "删除 %1 个文件…"), &DeletingFiles::confirmDeleteNewFiles);
    menu.push_back(MenuItem::separator());
    IgnoringFiles::addIgnoreItems(owner, menu, ignoreTargets(row, *project), *project);
    return menu;
}

// The menu of files in conflict: settles all selected ones after one question.
Menu ChangesList::conflictItems(const QStringList& paths) const {
    // The items hold the store and the project, not this component, which may be built anew while
    // the menu is open.
    AppStore& owner = *store;
    const auto item = [&](const QString& title, auto run) {
        return MenuItem{.title = title, .run = run};
    };
    const auto take = [&](ConflictSide side, const QString& title) {
        return item(title, [=, &owner, project = project] {
            // A single path takes another way than several, though the title is the same.
            if (paths.size() == 1) ResolvingConflicts::takeSide(owner, side, paths.first(), *project);
            else Conflicts::takeSide(owner, side, paths, *project);
        });
    };
    return {
        item(say("Mark as Resolved", "标记为已解决"),
             [=, &owner, project = project] { Conflicts::markResolved(owner, paths, *project); }),
        MenuItem::separator(),
        take(ConflictSide::ours, say("Keep HEAD’s Version", "保留 HEAD 的版本")),
        take(ConflictSide::theirs, say("Take Incoming Version", "采用传入的版本")),
    };
}

// ---------------------------------------------------------------------------------------------------- Without changes

View ChangesList::emptyState() const {
    // The order matters: an error is told before anything else, and until the first load the place
    // stays blank. Otherwise the tree would be called clean before its state is known.
    if (const auto& error = *project->errorMessage) return UnreadableState(*error, project->url);
    if (!project->hasLoaded) return Spacer();
    // The label can be empty; then the hint leaves out the sentence about the key.
    const QString log = shownKeys(CommandKeys::shortcutLabel(*store, "view.log"));
    const QString hint = log.isEmpty() ? say("Nothing to compare.", "没有改动。")
                                       : fill(say("Nothing to compare. Press %1 to browse history.", "没有改动。按 %1 查看提交历史。"), log);
    return EmptyListState("checkmark.seal", say("Working tree clean", "工作区很干净"), hint);
}

}  // namespace qorv
