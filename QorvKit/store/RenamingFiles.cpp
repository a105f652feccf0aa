// Renaming a file or folder, or moving it to another one: both give it a new path.

#include "git/WorkingTree.h"
#include "git/files/Moving.h"
#include "model/FileTreeIndex.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/RowIds.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/Undo.h"
#include "store/Viewing.h"
#include "store/RenamingFiles.h"
#include "store/search/RecentFile.h"

namespace qorv::RenamingFiles {

static void followRename(AppStore&, const QString& from, const QString& to, bool isDirectory, Project&);

using WorkingTree::movedPath;

namespace {

TextRange nameIn(const QString& path, bool isDirectory) {
    const QString name = lastName(path);
    const QString chosen = isDirectory || stem(path).isEmpty() ? name : stem(path);
    return {path.size() - name.size(), chosen.size()};
}

// A test for paths that are taken, by a file or by a folder that holds one. Asked at every key, so it is made once.
std::function<bool(const QString&)> takenIn(const Project& project) {
    const QStringList files = project.files.index ? project.files.index->paths : QStringList();
    return [files, taken = std::make_shared<std::optional<QSet<QString>>>()](const QString& path) {
        if (!*taken) {
            taken->emplace();
            for (const QString& file : files) {
                (*taken)->insert(file);
                for (const QString& folder : ancestorPaths(file)) (*taken)->insert(folder);
            }
        }
        return (*taken)->contains(path);
    };
}

}  // namespace

void askRename(AppStore& store, const QString& path, bool isDirectory, Project& project) {
    const QString title = isDirectory ? say("Rename folder “%1”", "重命名文件夹“%1”") : say("Rename “%1”", "重命名“%1”");
    const auto problem = [path, isTaken = takenIn(project)](const QString& typed) {
        return WorkingTree::validateName(typed, path, isTaken);
    };
    store.presentDialog({
        .style = DialogRequest::Style::info,
        .symbol = "pencil",
        .title = fill(title, shownPath(lastName(path))),
        .message = say("Change the folders in the path to move it there.", "改路径里的文件夹，就会移到那里。"),
        .confirmTitle = say("Rename", "重命名"),
        .cancelTitle = say("Cancel", "取消"),
        .input = DialogRequest::Input{
            .placeholder = say("New path", "新路径"),
            .text = path,
            .selection = nameIn(path, isDirectory),
            .problem = problem,
        },
        .onConfirm = [=, &store, kept = project.shared_from_this()](const DialogRequest::Answer& answer) {
            const bool isSame = answer.text == trimBlanks(path);         // the dialog takes blanks off its ends
            const QString to = WorkingTree::normalizedPath(answer.text);
            if (to != path && !isSame) rename(store, path, to, isDirectory, *kept);
        },
    });
}

void rename(AppStore& store, const QString& from, const QString& to, bool isDirectory, Project& project) {
    const QString name = shownPath(lastName(to)), folder = parentPath(to);
    const bool staysInFolder = parentPath(from) == folder;
    const QString failureTitle = staysInFolder ? say("Could not rename", "无法重命名") : say("Could not move", "无法移动");
    // Not every caller has a text field that asks this. Whether the path is taken, the disk knows best.
    if (const auto problem = WorkingTree::validateName(to, from, [](const QString&) { return false; }))
        return store.showError(failureTitle, {*problem});

    const QString former = shownPath(lastName(from));
    const QString destination = former != name ? shownPath(to) : folder.isEmpty() ? project.name.peek() : shownPath(folder);
    const QString summary = staysInFolder ? fill(say("Renamed to %1", "已重命名为 %1"), name)
                                          : fill(say("Moved %1 to %2", "已把 %1 移到 %2"), former, destination);
    const auto run = [=, repo = project.url]() -> UndoableChange::Done { return {WorkingTree::move(from, to, repo), summary}; };
    const auto kept = project.shared_from_this();
    Undo::change(store, {.steps = {{kept, run}},
                         .failureTitle = failureTitle,
                         .then = [=, &store] { followRename(store, from, to, isDirectory, *kept); },
                         .thenBack = [=, &store] { followRename(store, to, from, isDirectory, *kept); }});
}

// Keeps the selected change selected, too: under its old name the list no longer has it.
static void followText(const QString& from, const QString& to, Project& project, AppStore& store) {
    store.viewer->typed->fileMoved(project.url, from, to);
    for (RecentFile& file : store.recent)
        if (file.projectID == project.id) file.path = movedPath(file.path, from, to);
    const auto& shown = store.viewer->request.peek();
    const bool isOfDisk = shown && shown->root == project.url && !std::holds_alternative<DiffRequest::Commit>(shown->source);
    std::optional<QString> before = project.browsedPath.peek();
    if (!before && isOfDisk) before = shown->path;
    const QString now = movedPath(before.value_or(QString()), from, to);
    if (!before || now == *before) return;
    if (project.files.selectedID.peek() == RowIds::file(*before)) project.files.selectedID.set(RowIds::file(now));
    if (&project == store.selectedProject()) Viewing::showFile(store, now, project);
    else project.browsedPath.set(now);             // for when it is selected again
}

// Follows files that Git lists as renamed. Answers with the commit that the list was compared with the last time.
static std::optional<QString> followListedNames(Project& project, AppStore& store) {
    Following::Renamed now{project.status.peek().headOID, {}};
    for (const FileChange& change : project.allChanges())
        if (change.oldPath) now.names.insert(*change.oldPath, change.path);
    const auto before = std::exchange(project.following.renamed, now);
    // With many files, what follows takes longer than a frame.
    if (now.names.isEmpty() && before.names.isEmpty()) return before.head;
    QHash<QString, FileChange::Kind> changed;
    for (const FileChange& change : project.allChanges()) changed.insert(change.path, change.kind);
    const auto follow = [&](const QString& from, const QString& to) {
        const bool isGone = from != to && !changed.contains(from);
        if (isGone && store.viewer->typed->lastText(project.url, from)) followText(from, to, project, store);
    };
    const bool isSameCommit = before.head == now.head;             // otherwise the last names may already be those in the commit
    for (const auto& [committed, path] : now.names.asKeyValueRange()) {
        follow(committed, path);
        if (isSameCommit && before.names.contains(committed)) follow(before.names[committed], path);
    }
    if (!isSameCommit) return before.head;
    for (const auto& [committed, path] : before.names.asKeyValueRange()) {
        const bool isThere = !now.names.contains(committed) && changed.value(committed) != FileChange::Kind::deleted;
        if (isThere) follow(path, committed);
    }
    return before.head;
}

// Files that Git doesn't list as renamed, but that may have moved all the same: where no commit has renamed them, those whose
// contents are known.
static QList<WorkingTree::KnownFile> filesToLookFor(const Project& project, bool isOtherCommit, const AppStore& store) {
    if (project.url.isRemote() && !isOtherCommit) return {};
    const auto& changes = project.status.peek().changes;
    auto typed = store.viewer->typed->files(project.url);
    typed.removeIf([&](const WorkingTree::KnownFile& file) {
        if (!isOtherCommit && file.contents.isEmpty()) return true;
        const auto change = std::ranges::find(changes, file.path, &FileChange::path);
        return change != changes.end() && change->kind != FileChange::Kind::deleted;
    });
    return typed;
}

void followTypedTexts(Project& project, AppStore& store, const std::function<void()>& then) {
    const auto before = followListedNames(project, store);
    const auto missed = filesToLookFor(project, before != project.status.peek().headOID, store);
    if (missed.isEmpty()) return then();
    spawn(store.shared_from_this(), [=, &store, kept = project.shared_from_this()]() -> Task<> {
        const auto moved = co_await background([=, now = kept->status.peek(), repo = kept->url] {
            return WorkingTree::movedByOthers(missed, before, now, repo);
        });
        for (const auto& [from, to] : moved.asKeyValueRange())
            if (store.viewer->typed->lastText(kept->url, from)) followText(from, to, *kept, store);
        then();
    });
}

// The tree and the viewer go along; so do the choices for the commit, with the next refresh.
static void followRename(AppStore& store, const QString& from, const QString& to, bool isDirectory, Project& project) {
    QSet<QString> expanded;
    for (const QString& folder : project.files.expanded.peek()) expanded.insert(movedPath(folder, from, to));
    for (const QString& folder : ancestorPaths(to)) expanded.insert(folder);
    project.files.expanded.set(expanded);
    project.files.selectedID.set(isDirectory ? RowIds::folder(to) : RowIds::file(to));
    project.files.revealToken.set(project.files.revealToken.peek() + 1);
    followText(from, to, project, store);
}

}  // namespace qorv::RenamingFiles
