/*
 * Recognizes Git's refusal to overwrite untracked files by its text, and offers to delete them and
 * repeat what was refused. offerToDelete() returns at once with whether it took the case; the
 * deletion follows on confirmation, as a step of Undo that can be taken back.
 */
#include "store/branches/FilesInTheWay.h"

#include "git/branches/LocalChanges.h"
#include "git/files/Deleting.h"
#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/DeletingFiles.h"
#include "store/Undo.h"

namespace qorv::FilesInTheWay {

namespace {

// Exactly 1000 files are still offered. With 1001 the caller is told false and shows Git's own
// message instead.
constexpr int mostDeleted = 1000;                  // a folder of packages, say, is faster gone by other means

// The record is handed over even when there is an error, because some files may be gone by then
// and Undo needs it to bring those back.
UndoableChange::Done remove(const QStringList& paths, const QString& summary, const Location& repo) {
    const WorkingTree::Deleted deleted = WorkingTree::deleteItems(paths, repo);
    if (deleted.error) return {deleted.record, summary, deleted.error};
    if (deleted.notDeleted.isEmpty()) return {deleted.record, summary};
    // Names just the first file that is left, even if there are several.
    const Error rest{fill(say("“%1” could not be deleted.", "无法删除“%1”。"), shownPath(deleted.notDeleted.first()))};
    return {deleted.record, summary, rest};
}

// The paths are taken from the list that the dialog showed, not read again, so nothing is deleted
// that the user was not asked about.
void removeAndGoOn(AppStore& store, Project& project, const QList<FileChange>& files, const Action& again) {
    const QString summary = DeletingFiles::deletedSummary(files, project.url.isRemote());
    QStringList paths;
    for (const FileChange& file : files) paths.append(file.path);
    Undo::change(store,
                 {.steps = {{project.shared_from_this(), [=, repo = project.url] { return remove(paths, summary, repo); }}},
                  .failureTitle = say("Could not delete", "删除失败"),
                  .then = again});
}

}  // namespace

// `again` runs later and from another place, so it must own what it needs.
bool offerToDelete(AppStore& store, Project& project, const QString& title, const Error& problem, Action again) {
    if (!Git::areUnknownFilesInTheWay(problem.text)) return false;
    QList<FileChange> files;
    for (const QString& path : Git::overwrittenFiles(problem.text))
        files.append({.path = path, .kind = FileChange::Kind::untracked});
    // No paths could be read from the message, or there are too many to handle here.
    if (files.isEmpty() || files.size() > mostDeleted) return false;

    const auto [items, hidden] = DialogRequest::fileItems(files, 6);
    // Decides the wording: locally the files go to the Trash, over SSH Undo is the only way back.
    const bool isRemote = project.url.isRemote();
    const QString message =
        say("Git does not track these files here, and would overwrite them.", "Git 在这里没有跟踪这些文件，会覆盖它们。") + ' ' +
        fill(isRemote ? say("Delete them and go on? There is no Trash over SSH: %1 brings them back while Qorvel stays open.",
                            "要删除它们并继续吗？SSH 上没有回收站：Qorvel 退出之前，可以用 %1 恢复。")
                      : say("Move them to the Trash and go on?", "要把它们移到回收站并继续吗？"),
             Undo::undoKeys(store));
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "trash",
        .title = title,
        .message = message,
        .items = items,
        .hiddenCount = hidden,
        .confirmTitle = isRemote ? say("Delete and Go On", "删除后继续") : say("Move to Trash and Go On", "移到回收站后继续"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store, again = std::move(again), kept = project.shared_from_this()] {
            removeAndGoOn(store, *kept, files, again);
        },
    });
    // The dialog is up but unanswered. True tells the caller to stay silent, not that the files
    // are gone.
    return true;
}

}  // namespace qorv::FilesInTheWay
