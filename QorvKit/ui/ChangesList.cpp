/*
 * Lays out a project's changes with the commit composer beside or below them, and above both a
 * banner for a running operation or for the distance to the upstream. The body measures its room
 * first, because the composer needs the height and width. Ticks, keys and selections go to the
 * store together with the project.
 */
#include "ui/ChangesList.h"

#include "platform/keys.h"
#include "platform/language.h"
#include "store/AppStore.h"
#include "ui/ChangedFiles.h"
#include "ui/CommitPanel.h"
#include "ui/EmptyListState.h"
#include "ui/OperationBanner.h"
#include "ui/SyncBar.h"

namespace qorv {

using namespace view;

View ChangesList::body() {
    return SizeReader([this](QSizeF room) { return VStack({.spacing = 0}, {banner(), filesAndComposer(room)}); });
}

View ChangesList::filesAndComposer(QSizeF room) {
    // An amend keeps the composer even when there are no changes, since the last commit can be
    // altered without any.
    if (project->allChanges().isEmpty() && !project->amend) return files();
    const bool across = store->settings.layout == WindowLayout::Preset::listTop;
    const CommitPanel composer{.project = project, .columnHeight = room.height(), .across = across, .rowWidth = room.width()};
    const Views parts{files().expand(), View(composer).id(project->id)};
    return across ? HStack({.spacing = 0}, parts) : VStack({.spacing = 0}, parts);
}

View ChangesList::banner() const {
    const auto& status = *project->status;
    // A running operation comes before the sync state: during a rebase with 2 commits ahead, only
    // the operation banner shows.
    if (status.operation) return OperationBanner{.project = project, .operation = *status.operation};
    return status.upstream && (status.ahead > 0 || status.behind > 0) ? View(SyncBar{.project = project}) : nothing;
}

View ChangesList::files() {
    return ChangedFiles{
        .folders = {project, &Project::collapsed, &Project::selectedChangeID},
        .changes = project->allChanges(),
        .whenEmpty = emptyState(),
        .onSelect = [this] { store->followSelectedChange(*project); },
        .multiSelection = project->selectedChangeIDs,
        .inclusion = [this](const FileChange& change) { return project->inclusion(change); },
        .onToggleInclusion = [this](const ChangeRow& row) { store->toggleIncluded(row, *project); },
        .onKey = [this](const InputEvent& event) {
            // Space counts as handled whatever the toggling does; other keys are left to the list.
            if (event.key == Key::Space) store->toggleIncluded(*project);
            return event.key == Key::Space;
        },
        .dragURLs = [this](const ChangeRow& row) { return project->existingFiles(store->actionChanges(row, *project)); },
    };
}

View ChangesList::emptyState() const {
    // The order matters: an error shows even if nothing has loaded, and the tree is called clean
    // only after loading, so that it does not claim so too early.
    if (const auto& error = *project->errorMessage) {
        return EmptyListState("exclamationmark.triangle", say("Could not read repository", "无法读取仓库"), *error);
    }
    if (!project->hasLoaded) return Spacer();
    const QString log = shownKeys(store->shortcutLabel("view.log"));
    // Without keys for the log, the hint leaves out the sentence that would name them.
    const QString hint = log.isEmpty() ? say("Nothing to compare.", "没有改动。")
                                       : fill(say("Nothing to compare. Press %1 to browse history.", "没有改动。按 %1 查看提交历史。"), log);
    return EmptyListState("checkmark.seal", say("Working tree clean", "工作区很干净"), hint);
}

}  // namespace qorv
