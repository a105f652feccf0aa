// The file tree of a project. Listing files costs time in a large repository, so it is done only when the status tells of files
// that came or went, or when somebody says so.

#include "git/Files.h"
#include "model/ChangeList.h"
#include "model/FileTreeIndex.h"
#include "model/Project.h"
#include "model/RowIds.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

using namespace std::chrono_literals;

namespace {

constexpr int mostMatches = 200;

// None: the repository could not be asked, which is not the same as having no files.
std::optional<QStringList> listed(QStringList (*list)(const Location&), const Location& repo) {
    return quietly([&] { return std::optional(list(repo)); });
}

}  // namespace

void Project::reloadTree() {
    if (!hasLoaded.peek()) return;
    if (treeTask.running()) {                      // whose end tells what is still outdated: it may fail
        treeReloadQueued = true;
        return;
    }
    if (!isTreeOutdated()) return;
    if (!treeIndex) isLoadingTree.set(true);
    treeTask.replace(weak_from_this(), [this]() -> Task<> {
        do {
            treeReloadQueued = false;
            co_await reloadTreeOnce();
        } while (treeReloadQueued && isTreeOutdated());
        endWork();
    });
}

bool Project::needsFileList() const { return !treeIndex || treeForceReload || treeStamp != status.peek().files; }

// No status tells of ignored files.
bool Project::isTreeOutdated() const { return showsIgnored || needsFileList(); }

Task<> Project::reloadTreeOnce() {
    const bool isFirst = !treeIndex;
    std::optional<QStringList> files = treeFiles, ignored = QStringList();
    if (needsFileList()) {
        if (!isFirst) fileIndexStale = true;
        treeForceReload = false;
        treeStamp = status.peek().files;
        files = co_await listFiles();
    }
    if (showsIgnored) {
        ignored = co_await background([repo = url] { return listed(Git::ignoredPaths, repo); });
    }
    if (files && ignored) {
        co_await rebuildTree(*files, *ignored);
    } else {
        treeStamp.reset();                         // keep what is there, and try again at the next occasion
    }
    isLoadingTree.set(false);
    if (isFirst && treeIndex && treeSelectedID.peek()) treeRevealToken.set(treeRevealToken.peek() + 1);
}

Task<> Project::rebuildTree(QStringList files, QStringList ignored) {
    const auto onDisk = treeIndex ? std::optional(treeIndex->onDisk) : std::nullopt;
    auto made = co_await background([=, known = treeFiles, knownIgnored = treeIgnored, root = treeRoot(), expanded = treeExpanded.peek()] {
        const bool isSame = onDisk && files == known && ignored == knownIgnored && FileTreeIndex::read(onDisk->keys(), root) == *onDisk;
        if (isSame) return std::shared_ptr<FileTreeIndex>();
        auto index = std::make_shared<FileTreeIndex>(files, ignored);
        for (QStringList next; !(next = index->unread(expanded)).isEmpty();) index->add(FileTreeIndex::read(next, root));
        index->rows(expanded, {});                 // sorts the open folders
        return index;
    });
    if (!made) co_return;
    std::swap(treeIndex, made);
    std::swap(treeFiles, files);
    treeIgnored = ignored;
    freeOnWorker(std::pair(std::move(made), std::move(files)));
    treeVersion.set(treeVersion.peek() + 1);
    if (!treeFilter.peek().isEmpty()) applyTreeFilter();
    readOpenFolders();
}

std::optional<QString> Project::treeRoot() const { return url.isRemote() ? std::nullopt : std::optional(url.path()); }

// Those that were opened since the index was made.
void Project::readOpenFolders() {
    if (!treeIndex || treeIndex->unread(treeExpanded.peek()).isEmpty()) return;
    openFoldersTask.replace(weak_from_this(), [this, index = treeIndex]() -> Task<> {
        for (QStringList next; !(next = index->unread(treeExpanded.peek())).isEmpty();) {
            index->add(co_await background([next, root = treeRoot()] { return FileTreeIndex::read(next, root); }));
            treeVersion.set(treeVersion.peek() + 1);
        }
    });
}

Task<std::shared_ptr<const Fuzzy::Candidates>> Project::searchableFiles() {
    const auto kept = shared_from_this();          // the task that asks may belong to somebody else
    const std::optional<QStringList> files = co_await listFiles();
    co_return co_await searchable(files ? *files : fileIndex.value_or(QStringList()));
}

// Made once for all who ask, and whatever becomes of them: whoever types on must not begin it anew.
Task<std::shared_ptr<const Fuzzy::Candidates>> Project::searchable(QStringList paths) {
    if (!lastSearchable || !lastSearchable->paths.isSharedWith(paths)) {
        lastSearchable.emplace(paths, Shared<std::shared_ptr<const Fuzzy::Candidates>>(shared_from_this(), [paths]() -> Task<std::shared_ptr<const Fuzzy::Candidates>> {
            co_return co_await background([&] {
                QStringList files = paths;
                files.removeIf([](const QString& path) { return path.endsWith('/'); });      // other repositories
                return std::make_shared<const Fuzzy::Candidates>(std::move(files));
            });
        }));
    }
    const auto made = lastSearchable->made;
    co_return co_await made;
}

// Nothing when the files cannot be listed; they stay stale then. Whoever asks after a change never gets a listing that began before.
Task<std::optional<QStringList>> Project::listFiles() {
    if (fileIndex && !fileIndexStale) co_return fileIndex;
    if (fileIndexStale || !fileListing) {
        fileIndexStale = false;
        const Job earlier = fileListing ? fileListing->job() : Job();
        fileListing.emplace(shared_from_this(), [this, earlier]() -> Task<std::optional<QStringList>> {
            if (earlier.running()) co_await earlier.ended();
            auto files = co_await background([repo = url] { return listed(Git::treePaths, repo); });
            if (files) {
                freeOnWorker(std::exchange(fileIndex, files));
            } else {
                fileIndexStale = true;
            }
            co_return files;
        });
    }
    const auto listing = *fileListing;
    co_return co_await listing;
}

QList<TreeRow> Project::treeRows() const {
    treeVersion.get();                             // stands for the index, which changes as a whole
    status.get();                                  // not the list: a letter of its filter changes nothing here
    if (!treeIndex) return {};
    const TreeChanges& marked = *changes.shown.peek().inTree;
    if (trimBlanks(*treeFilter).isEmpty()) return treeIndex->rows(treeExpanded, marked);
    return FileTreeIndex::matchRows(treeMatches, marked, treeIndex->ignoredFiles);
}

void Project::applyTreeFilter() {
    treeFilterTask.cancel();
    const QString text = trimBlanks(treeFilter.peek()).toString();
    isFilteringTree.set(!text.isEmpty() && treeIndex);
    if (!isFilteringTree.peek()) return treeMatches.set({});
    treeFilterTask.replace(weak_from_this(), [this, text, paths = treeIndex->paths]() -> Task<> {
        const auto files = co_await (showsIgnored ? searchable(paths) : searchableFiles());
        treeMatches.set(co_await background([&] { return files->rank(text, mostMatches); }));
        isFilteringTree.set(false);
        const QList<Fuzzy::Ranked>& matches = treeMatches.peek();
        const auto isSelected = [&](const Fuzzy::Ranked& match) { return RowIds::file(match.path) == treeSelectedID.peek(); };
        if (std::ranges::any_of(matches, isSelected)) co_return;
        treeSelectedID.set(matches.isEmpty() ? std::nullopt : std::optional(RowIds::file(matches.first().path)));
    });
}

bool Project::revealInTree(const QString& path, bool flash) {
    const bool isFile = !treeIndex || treeIndex->paths.contains(path), isFolder = !isFile && treeIndex->hasFolder(path);
    if (!isFile && !isFolder) return false;
    if (!treeFilter.peek().isEmpty()) {
        treeFilter.set({});
        applyTreeFilter();
    }
    QSet<QString> expanded = treeExpanded.peek();
    for (const QString& folder : ancestorPaths(path)) expanded.insert(folder);
    if (isFolder) expanded.insert(path);
    treeExpanded.set(std::move(expanded));
    const QString row = isFolder ? RowIds::folder(path) : RowIds::file(path);
    treeSelectedID.set(row);
    treeRevealToken.set(treeRevealToken.peek() + 1);
    if (flash) {
        treeFlashID.set(row);
        treeFlash = after(900ms, [this] { treeFlashID.set({}); });
    }
    return true;
}

}  // namespace qorv
