// Settling one file in conflict: as it stands, or with one side's version of it.

#include "store/ResolvingConflicts.h"

#include "git/conflicts/Conflicts.h"
#include "model/Project.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "remote/HostFiles.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/Viewing.h"
#include "store/rewriting/Conflicts.h"

namespace qorv::ResolvingConflicts {

static void settleConflict(AppStore&, const QString& path, Project&, std::optional<ConflictSide> side);

// Nothing in the file tells whether somebody has decided.
static DialogRequest aboutUndecided(const QString& path, const QString& problem) {
    // Comes without onConfirm, which the caller has to set before showing it.
    return {
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("Is %1 resolved?", "%1 解决了吗？"), shownPath(lastName(path))),
        .message = fill(say("%1. Once marked as resolved, it is committed as it is on disk now.",
                            "%1。标记为已解决后，会按磁盘上现在的样子提交。"),
                        problem),
        .confirmTitle = say("Mark as Resolved", "标记为已解决"),
        .cancelTitle = say("Cancel", "取消"),
    };
}

// Saves what was typed, then looks at the conflict and the file in the background. Without markers
// and without a problem the file is settled at once. A problem alone leads to one question, and
// markers lead to another, whether or not there is a problem too.
void markResolved(AppStore& store, const QString& path, Project& project) {
    AwaitedDialog::withoutField(store, [&store, path, kept = project.shared_from_this()]() -> Task<> {
        // The check below reads the file on disk, so the typed text must have arrived there. If
        // saving fails, nothing is marked.
        if (!co_await store.viewer->typed->saveAndWait({kept->url})) co_return;
        // The markers are sought in the length that belongs to this conflict. A file that cannot
        // be read counts as one without markers, so then the conflict's problem alone decides
        // whether to ask.
        const auto [conflict, hasMarkers] = co_await background([path, repo = kept->url] {
            const Git::Conflict found = Git::conflict(path, repo);
            const auto bytes = HostFiles::readRegularFile(repo.child(path));
            return std::pair(found, bytes && Git::hasConflictMarkers(*bytes, found.texts.markerLength));
        });
        if (!hasMarkers && !conflict.problem) co_return settleConflict(store, path, *kept, {});
        if (!hasMarkers) {
            // The question asks for a decision and not for a repair: confirming settles the file
            // just as the direct way does.
            DialogRequest question = aboutUndecided(path, *conflict.problem);
            question.onConfirm = [&store, path, kept] { settleConflict(store, path, *kept, {}); };
            co_return store.presentDialog(std::move(question));
        }
        store.presentDialog({
            .style = DialogRequest::Style::caution,
            .symbol = "exclamationmark.triangle",
            .title = fill(say("%1 still has conflict markers", "%1 里还有冲突标记"), shownPath(lastName(path))),
            .message = say("Lines starting with <<<<<<< or >>>>>>> are still in the file. Mark it as resolved anyway?",
                           "文件里还有以 <<<<<<< 或 >>>>>>> 开头的行。仍然标记为已解决？"),
            .confirmTitle = say("Mark as Resolved", "标记为已解决"),
            .cancelTitle = say("Cancel", "取消"),
            .onConfirm = [&store, path, kept] { settleConflict(store, path, *kept, {}); },
        });
    });
}

void takeSide(AppStore& store, ConflictSide side, const QString& path, Project& project) {
    // Where one side has deleted the file, its version is none.
    const auto reason = Viewing::isShown(store, path, project.url) ? store.viewer->conflict.peek().problem : std::nullopt;
    // The reason is at hand while the viewer shows this very file; for another one, none is passed
    // on.
    Conflicts::takeSide(store, side, {path}, project, reason);
}

// An empty side means the file as it stands, which is what the three calls in markResolved pass.
static void settleConflict(AppStore& store, const QString& path, Project& project, std::optional<ConflictSide> side) {
    Conflicts::settle(store, {path}, project, side);
}

}  // namespace qorv::ResolvingConflicts
