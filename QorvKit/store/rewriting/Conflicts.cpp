/*
 * Settles files in conflict, either as they stand on disk or with one side's version.
 * `markResolved` and `takeSide` only ask, and on a yes both end in `settle`, which does the work
 * in Git, refreshes the project and reports. The dialogs hold the project by shared pointer, so it
 * stays alive while a question is open.
 */
#include "store/rewriting/Conflicts.h"

#include "model/Following.h"
#include "model/Project.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/ResolvingConflicts.h"
#include "store/Viewing.h"

namespace qorv::Conflicts {

// "a.txt", "12 files"
static QString named(const QStringList& paths) {
    // `paths` must not be empty, since the first name is read even if the count is shown instead.
    return counted(paths.size(), shownPath(lastName(paths.first())), say("%1 files", "%1 个文件"));
}

void markResolved(AppStore& store, const QStringList& paths, Project& project) {
    // A single file takes its own way, without the question about several.
    if (paths.size() == 1) return ResolvingConflicts::markResolved(store, paths.first(), project);
    AwaitedDialog::withoutField(store, [&store, paths, kept = project.shared_from_this()]() -> Task<> {
        // Typed text is saved first, because both the search for markers and the later commit go
        // by what is on disk. If that does not succeed, no question is asked.
        if (!co_await store.viewer->typed->saveAndWait({kept->url})) co_return;
        const int withMarkers = co_await background([paths, repo = kept->url] { return Git::countWithMarkers(paths, repo); });
        // Made for a count of 0 as well, but the message below uses it only if there are markers.
        const QString markers = counted(withMarkers, say("One of them still has conflict markers. ", "其中 1 个文件里还有冲突标记。"),
                                        say("%1 of them still have conflict markers. ", "其中 %1 个文件里还有冲突标记。"));
        store.presentDialog({
            .style = DialogRequest::Style::caution,
            .symbol = "exclamationmark.triangle",
            .title = fill(say("Are %1 resolved?", "%1都解决了吗？"), named(paths)),
            .message = (withMarkers > 0 ? markers : QString()) +
                       say("Once marked as resolved, they are committed as they are on disk now.", "标记为已解决后，会按磁盘上现在的样子提交。"),
            .confirmTitle = say("Mark as Resolved", "标记为已解决"),
            .cancelTitle = say("Cancel", "取消"),
            .onConfirm = [&store, paths, kept] { settle(store, paths, *kept, {}); },
        });
    });
}

void takeSide(AppStore& store, ConflictSide side, const QStringList& paths, Project& project,
              const std::optional<QString>& reason) {
    const bool isOurs = side == ConflictSide::ours;
    const QString title = isOurs ? say("Keep HEAD’s version of %1?", "保留 HEAD 版本的 %1？")
                                 : say("Take the incoming version of %1?", "采用传入版本的 %1？");
    // The side that loses: keeping `ours` drops the incoming changes, taking the other drops those
    // of HEAD. It fills the start of the sentence below.
    const QString whose = isOurs ? say("The incoming", "传入方") : say("HEAD’s", "HEAD ");
    const QString dropped =
        fill(paths.size() == 1 ? say("%1 changes to this file are dropped, and so are edits made to it during the merge.",
                                     "%1对这个文件的改动会被丢弃，合并过程中对它的编辑也会丢弃。")
                               : say("%1 changes to these files are dropped, and so are edits made to them during the merge.",
                                     "%1对这些文件的改动会被丢弃，合并过程中对它们的编辑也会丢弃。"),
             whose);
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.triangle.merge",
        .title = fill(title, named(paths)),
        .message = (reason ? fill(say("%1. ", "%1。"), *reason) : QString()) + dropped,
        .confirmTitle = isOurs ? say("Keep HEAD’s", "保留 HEAD 的") : say("Take Incoming", "采用传入的"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store, kept = project.shared_from_this()] { settle(store, paths, *kept, side); },
    });
}

void settle(AppStore& store, const QStringList& paths, Project& project, std::optional<ConflictSide> side) {
    spawn(store.shared_from_this(), [&store, paths, side, kept = project.shared_from_this()]() -> Task<> {
        const QString name = named(paths);
        // Held until the coroutine ends, so the change and the refresh after it both happen within
        // it.
        const auto alone = co_await RepositoryWork::enter({kept->url});
        try {
            co_await background([paths, side, repo = kept->url] {
                // Tests whether a side was given, not which one. Without a side the files are
                // marked as they are.
                side ? Git::takeSide(*side, paths, repo) : Git::markResolved(paths, repo);
            });
        } catch (const Error& error) {
            kept->following.refresh();             // some may be settled
            const QString title = side ? fill(say("Could not resolve %1", "无法解决 %1"), name)
                                       : say("Could not mark it as resolved", "无法标记为已解决");
            co_return store.showError(title, error);
        }
        kept->following.refresh();
        // Only taking a side changes what the files contain; marking leaves the text shown as it
        // was.
        if (side) Viewing::updateViewer(store);
        store.showToast(fill(side ? say("Resolved %1", "已解决 %1") : say("Marked %1 as resolved", "已将 %1 标记为已解决"), name));
    });
}

}  // namespace qorv::Conflicts
