/*
 * Sets a filter field and its buttons above the file tree, and a message over the tree when it has
 * nothing to show. The body fetches the rows once and gives the same list to both halves.
 * Appearing reloads the files, and a change of the filter text runs applyFilter before the
 * selection is looked at.
 */
#include "ui/sidebar/FileTreePanel.h"

#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/RowIds.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/ProjectSettings.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/ViewedFile.h"
#include "store/WiderSettings.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/FileFilter.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/Spinner.h"
#include "ui/sidebar/FileTree.h"

namespace qorv {

using namespace view;

View FileTreePanel::body() {
    const auto rows = project->files.rows();
    return VStack({.spacing = 0}, {
        head(rows),
        files(rows),
    }).onAppear([this] { project->files.reload(); })
        .onChange(*project->files.filter, [this](const QString& before) { filterChanged(before); });
}

View FileTreePanel::head(const QList<TreeRow>& rows) {
    // A filter of blanks alone counts as none here and in files(), so the buttons and the tree
    // agree.
    const bool isFiltering = !trimBlanks(*project->files.filter).isEmpty();
    IconButton ignored{
        .symbol = "eye",
        .help = say("Show Ignored Files", "显示被忽略的文件"),
        .isOn = store->settings.projects.showIgnoredFiles,
        .size = 12,
        .action = [this] { WiderSettings::toggleIgnoredFiles(*store); },
    };
    IconButton locate{
        .symbol = "scope",
        .help = CommandKeys::titleWithShortcut(*store, say("Select Opened File", "定位当前文件"), "nav.locate"),
        .isActive = store->settings.projects.followFile,
        .size = 12,
        .action = [this] { ViewedFile::locateInTree(*store); },
    };
    // Off while filtering, when folding by Left and Right does nothing either, and when no row is
    // expanded.
    IconButton collapse{
        .symbol = "arrow.down.and.line.horizontal.and.arrow.up",
        .help = say("Collapse All", "全部折叠"),
        .size = 11,
        .isEnabled = !isFiltering && std::ranges::any_of(rows, &TreeRow::isExpanded),
        .action = [this] { project->files.expanded.set({}); },
    };
    View filter = View(FileFilter{.text = project->files.filter, .focusRows = [this] { store->focusTree(); }})
                      .padding({.left = 8, .top = 8, .right = 4, .bottom = 2});
    return HStack({.spacing = 1}, {
        filter.toolTip(say("Filter files — or click in the tree and just type", "筛选文件 — 也可以点一下文件树后直接打字")),
        HStack({.spacing = 1}, {
            ignored,
            View(locate).contextMenu([this] { return followMenu(); }),
            collapse,
        }).padding({.top = 6}),
    }).padding({.right = 6});
}

Menu FileTreePanel::followMenu() const {
    // A reference into the store's settings, so the closure that captures it can still be used
    // after this method has returned.
    auto& follows = store->settings.projects.followFile;
    const auto toggle = [&follows] { follows.set(!follows.peek()); };
    return {{.title = say("Always Select Opened File", "始终定位打开的文件"), .run = toggle, .checked = follows}};
}

// The list is there before its files, and stays while nothing is found: it has the keyboard, and the user goes on typing.
View FileTreePanel::files(const QList<TreeRow>& rows) {
    const bool isFiltering = !trimBlanks(*project->files.filter).isEmpty();
    const bool isRead = project->files.index != nullptr, isLoading = *project->files.isLoading;
    // The order matters: a problem shows once loading has stopped without an index, so a new
    // attempt brings back the busy state. Only with an index can an empty list mean that nothing
    // matches or that there are no files.
    View none = !isRead && !isLoading && !project->files.problem.isEmpty() ? UnreadableState(project->files.problem, project->url)
        : !isRead                     ? Busy{.isBusy = isLoading}.expand()
        : isFiltering                 ? noFilesMatch()
                                      : EmptyListState("folder", say("No files", "没有文件"));
    // The message lets clicks through to the tree below it. The model's own isFiltering is not the
    // local one, which tells whether there is filter text; while the model's is set, the message
    // is held back.
    return ZStack({
        FileTree{.project = project, .rows = rows, .isFiltering = isFiltering},
        rows.isEmpty() && !*project->files.isFiltering ? none.clickThrough() : nothing,
    });
}

void FileTreePanel::filterChanged(const QString& before) {
    project->files.applyFilter();
    const auto& selected = project->files.selectedID.peek();
    // When a filter is cleared, the selected file may sit in folded folders of the full tree, so
    // it is revealed. mid(2) takes the path out of the row ID and relies on a prefix of two
    // characters. Selected folders are left alone.
    if (!before.isEmpty() && project->files.filter.peek().isEmpty() && selected && RowIds::isFile(*selected))
        project->files.reveal(selected->mid(2), false);
}

}  // namespace qorv
