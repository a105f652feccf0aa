// What the selected commits changed. One commit is compared with its first parent; several are put together, file by file.

#include "git/Changes.h"
#include "git/GitRef.h"
#include "git/Log.h"
#include "model/ChangeTree.h"
#include "model/Project.h"
#include "platform/tasks/quietly.h"

#include <algorithm>

namespace qorv {

// `then` runs at once when no commit is selected, and otherwise only if the selection is still the
// same after loading. A load that was overtaken never calls it.
void Project::loadCommitDetails(std::function<void()> then) {
    detailsTask.cancel();
    const std::optional<Commit> commit = selectedCommit();
    if (!commit) {
        showCommitFiles({}, {}, {});
        if (then) then();
        return;
    }
    const QList<Commit> several = selectedCommits();
    if (several.isEmpty()) loadCommitBranches(commit->hash);
    // Everything is captured by value, because the task outlives this call and its locals.
    detailsTask.replace(weak_from_this(), [=, this]() -> Task<> {
        const bool isWanted = several.isEmpty() ? co_await loadOneCommit(*commit) : co_await loadSeveralCommits(several);
        if (isWanted && then) then();
    });
}

// Files and message are fetched side by side, so the wait is that of the slower one. Both are
// shown in one go.
Task<bool> Project::loadOneCommit(Commit commit) {
    auto [files, message] =
        co_await together(background([&, repo = url] { return quietly([&] { return Git::changesOf(commit, repo); }); }),
                          background([&, repo = url] { return Git::message(commit.hash, repo); }));
    if (selectedCommitID.peek() != commit.hash) co_return false;
    showCommitFiles(std::move(files), std::move(message), {});
    co_return true;
}

Task<bool> Project::loadSeveralCommits(QList<Commit> selected) {
    const QList<Git::CombinedFile> files =
        co_await background([&, repo = url] { return quietly([&] { return Git::combinedChanges(selected, repo); }); });
    // The selection may have changed meanwhile. The hashes are compared in order, so the same
    // commits in another order count as a different selection.
    const bool isWanted = std::ranges::equal(selected, selectedCommits(), {}, &Commit::hash, &Commit::hash);
    if (!isWanted) co_return false;

    QMap<QString, Git::CombinedFile> byPath;
    QList<FileChange> changes;
    for (const Git::CombinedFile& file : files) {
        // The list keeps Git's order for showing, and the map finds the combined file again by its
        // path.
        byPath[file.change.path] = file;
        changes.append(file.change);
    }
    QStringList subjects;
    // One line per commit, such as "1a2b3c4  Fix the margin".
    for (const Commit& commit : selected) subjects.append(commit.hash.first(7) + "  " + commit.subject);
    showCommitFiles(std::move(changes), subjects.join('\n'), std::move(byPath));
    co_return true;
}

// The order matters: `commitFileToShow` reads the files and `combined`, so both must be in place
// before it is asked. It also reads the former selection, which is therefore replaced last.
void Project::showCommitFiles(QList<FileChange> files, QString message, CombinedFiles together) {
    commitFilesOf = selectedCommitID.peek();
    commitFiles.set(std::move(files));
    commitBody.set(std::move(message));
    combined.set(std::move(together));
    selectedCommitFileID.set(commitFileToShow());
}

// The file whose history the log shows, under the name that it had then; else the one that was shown; else the first in the list.
std::optional<QString> Project::commitFileToShow() const {
    const QList<FileChange>& files = commitFiles.peek();
    const auto find = [&](auto matches) -> std::optional<QString> {
        const auto found = std::ranges::find_if(files, matches);
        return found == files.end() ? std::nullopt : std::optional(ChangeTree::rowID(*found));
    };
    if (history.peek() && !combined.peek() && selectedCommitID.peek()) {
        const QString& path = history.peek()->path;
        // If the log follows b.txt and this commit knew it as a.txt, a.txt is looked for. Without
        // an entry the present path serves.
        const QString name = historyPaths.value(*selectedCommitID.peek(), path);
        if (auto same = find([&](const FileChange& file) { return file.path == name; })) return same;
        // The commit that renamed the file lists it under the new name, with the former one as its
        // old path.
        if (auto moved = find([&](const FileChange& file) { return file.oldPath == name || file.path == path; })) return moved;
    }
    const std::optional<QString>& shown = selectedCommitFileID.peek();
    // With nothing shown before, no row matches and the search goes on.
    if (find([&](const FileChange& file) { return ChangeTree::rowID(file) == shown; })) return shown;
    // Takes the first file as the rows are laid out, which need not be the first in `files`. Rows
    // without a file are passed over.
    for (const ChangeRow& row : ChangeTree::fileRows(files, "c", 0, false, {})) {
        if (row.file()) return row.id;
    }
    return {};
}

void Project::loadCommitBranches(const QString& hash) {
    // Emptied first, so that the branches of the commit before never stand beside this one.
    commitBranches.set({});
    branchesTask.replace(weak_from_this(), [this, hash]() -> Task<> {
        QStringList branches = co_await background([&, repo = url] { return Git::refsContaining(hash, repo); });
        if (selectedCommitID.peek() == hash) commitBranches.set(std::move(branches));
    });
}

}  // namespace qorv
