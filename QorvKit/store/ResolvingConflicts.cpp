// Settling one file in conflict: as it stands, or with one side's version of it.

#include "git/conflicts/Conflicts.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "remote/HostFiles.h"
#include "store/AppStore.h"

namespace qorv {

// Nothing in the file tells whether somebody has decided.
static DialogRequest aboutUndecided(const QString& path, const QString& problem) {
    return {
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("Is %1 resolved?", "%1 解决了吗？"), shownPath(lastName(path))),
        .message = fill(say("%1. Once marked as resolved, it is committed as it is on disk now.", "%1。标记为已解决后，会按磁盘上现在的样子提交。"), problem),
        .confirmTitle = say("Mark as Resolved", "标记为已解决"),
        .cancelTitle = say("Cancel", "取消"),
    };
}

void AppStore::markResolved(const QString& path, Project& project) {
    if (!viewer->saveEdits()) return;
    spawn(shared_from_this(), [this, path, kept = project.shared_from_this()]() -> Task<> {
        const auto [conflict, hasMarkers] = co_await background([path, repo = kept->url] {
            const Git::Conflict found = Git::conflict(path, repo);
            const auto bytes = HostFiles::readRegularFile(repo.child(path));
            return std::pair(found, bytes && Git::hasConflictMarkers(*bytes, found.texts.markerLength));
        });
        if (!hasMarkers && !conflict.problem) co_return settleConflict(path, *kept, {});
        if (!hasMarkers) {
            DialogRequest question = aboutUndecided(path, *conflict.problem);
            question.onConfirm = [this, path, kept] { settleConflict(path, *kept, {}); };
            co_return presentDialog(std::move(question));
        }
        presentDialog({
            .style = DialogRequest::Style::caution,
            .symbol = "exclamationmark.triangle",
            .title = fill(say("%1 still has conflict markers", "%1 里还有冲突标记"), shownPath(lastName(path))),
            .message = say("Lines starting with <<<<<<< or >>>>>>> are still in the file. Mark it as resolved anyway?",
                           "文件里还有以 <<<<<<< 或 >>>>>>> 开头的行。仍然标记为已解决？"),
            .confirmTitle = say("Mark as Resolved", "标记为已解决"),
            .cancelTitle = say("Cancel", "取消"),
            .onConfirm = [this, path, kept] { settleConflict(path, *kept, {}); },
        });
    });
}

void AppStore::takeSide(ConflictSide side, const QString& path, Project& project) {
    bool ours = side == ConflictSide::ours;
    const QString title = ours ? say("Keep HEAD’s version of %1?", "保留 HEAD 版本的 %1？")
                               : say("Take the incoming version of %1?", "采用传入版本的 %1？");
    // Where one side has deleted the file, its version is none.
    const auto reason = isShown(path, project.url) ? viewer->conflict.peek().problem : std::nullopt;
    presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.triangle.merge",
        .title = fill(title, shownPath(lastName(path))),
        .message = (reason ? fill(say("%1. ", "%1。"), *reason) : QString()) +
                   say("The other side’s changes to this file are dropped, and so are edits made to it during the merge.",
                       "另一边对这个文件的改动会被丢弃，合并过程中对它的编辑也会丢弃。"),
        .confirmTitle = ours ? say("Keep HEAD’s", "保留 HEAD 的") : say("Take Incoming", "采用传入的"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, this, kept = project.shared_from_this()] { settleConflict(path, *kept, side); },
    });
}

void AppStore::settleConflict(const QString& path, Project& project, std::optional<ConflictSide> side) {
    spawn(shared_from_this(), [this, path, side, kept = project.shared_from_this()]() -> Task<> {
        const QString name = shownPath(lastName(path));
        const auto alone = co_await RepositoryWork::enter({kept->url});
        try {
            co_await background([path, side, repo = kept->url] {
                side ? Git::takeSide(*side, path, repo) : Git::markResolved({path}, repo);
            });
        } catch (const Error& error) {
            const QString title = side ? fill(say("Could not resolve %1", "无法解决 %1"), name)
                                       : say("Could not mark it as resolved", "无法标记为已解决");
            co_return showError(title, error);
        }
        kept->refresh();
        if (side) updateViewer();
        showToast(fill(side ? say("Resolved %1", "已解决 %1") : say("Marked %1 as resolved", "已将 %1 标记为已解决"), name));
    });
}

}  // namespace qorv
