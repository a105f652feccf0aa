/*
 * Keeps the tree of a project's files in step with the repository and searches it. A reload lists
 * the files when the stamp of the status has changed or a new listing is forced, then builds an
 * index in the background and swaps it in whole. Raising `version` tells the rows of it. Filtering
 * and revealing work on that index and move the selection. The reload and the searches share one
 * listing, so whoever knows of a change the status misses must call `markStale` before asking.
 */
#include "model/ProjectFiles.h"

#include "git/Files.h"
#include "model/ChangeList.h"
#include "model/FileTreeIndex.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/RowIds.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "remote/BrokenLine.h"

#include <algorithm>

namespace qorv {

ProjectFiles::ProjectFiles(Project& project) : project(project) {}

using namespace std::chrono_literals;

namespace {

constexpr int mostMatches = 200;

}  // namespace

void ProjectFiles::reload() {
    if (!project.hasLoaded.peek()) return;
    if (reloading.running()) {                     // whose end tells what is still outdated: it may fail
        reloadQueued = true;
        return;
    }
    if (!isOutdated()) return;
    if (!index) isLoading.set(true);
    reloading.replace(project.weak_from_this(), [this, begun = seconds()]() -> Task<> {
        do {
            // Calls that come during a run only set this flag, so three of them cost one further
            // round, and none if nothing is outdated by then. It is cleared before the round, so
            // that a call during it counts again.
            reloadQueued = false;
            co_await reloadOnce();
        } while (reloadQueued && isOutdated());
        project.following.endWork(begun);
    });
}

// Without an index the stamp says nothing, so that is asked first.
bool ProjectFiles::needsFileList() const { return !index || forceReload || stamp != project.status.peek().files; }

// No status tells of ignored files.
bool ProjectFiles::isOutdated() const { return showsIgnored || needsFileList(); }

Task<> ProjectFiles::reloadOnce() {
    const bool isFirst = !index;
    // If only the ignored files have to be looked at, the list behind the present index serves
    // again.
    std::optional<QStringList> files = indexedFiles;
    if (needsFileList()) {
        // For the first index a listing that a search has already made will do. Later the stamp or
        // the flag says that it is out of date.
        if (!isFirst) isStale = true;
        forceReload = false;
        // Flag and stamp are settled before the wait. A change that arrives during the listing
        // then still differs from them and causes another round.
        stamp = project.status.peek().files;
        files = co_await listFiles();
    }
    try {
        QStringList ignored;
        if (files && showsIgnored) ignored = co_await background([repo = project.url] { return Git::ignoredPaths(repo); });
        if (files) {
            co_await rebuild(*files, ignored);
            problem.clear();
        }
    } catch (const Error& error) {
        // Once there is a tree it stays as it is, and this failure is not reported.
        if (isFirst) problem = error.text;
        files.reset();
    }
    if (!files) stamp.reset();                     // keep what is there, and try again at the next occasion
    isLoading.set(false);
    // A row selected before there was an index could not be scrolled to, so that is asked for now.
    if (isFirst && index && selectedID.peek()) revealToken.set(revealToken.peek() + 1);
}

Task<> ProjectFiles::rebuild(QStringList files, QStringList ignored) {
    const auto onDisk = index ? std::optional(index->onDisk) : std::nullopt;
    auto made = co_await background([=, known = indexedFiles, knownIgnored = indexedIgnored,
                                     repo = project.url, expanded = expanded.peek()] {
        return whollyAnswered(repo, [&] {
            // Equal lists are not enough, because folders that were read from disk may hold
            // something else by now. If these match too, an empty pointer comes back, and the
            // index and `version` stay untouched.
            const bool isSame = onDisk && files == known && ignored == knownIgnored &&
                                HostFiles::list(onDisk->keys(), repo) == *onDisk;
            if (isSame) return std::shared_ptr<FileTreeIndex>();
            auto index = std::make_shared<FileTreeIndex>(files, ignored);
            // Reading one open folder can bring another to light, so it asks again until none is
            // unread.
            for (QStringList next; !(next = index->unread(expanded)).isEmpty();) index->add(HostFiles::list(next, repo));
            index->rows(expanded, {});             // sorts the open folders
            return index;
        });
    });
    if (!made) co_return;
    // After the swaps `made` and `files` hold the old index and list. Freeing these can take long
    // in a large repository, so a worker does it.
    std::swap(index, made);
    std::swap(indexedFiles, files);
    indexedIgnored = ignored;
    freeOnWorker(std::pair(std::move(made), std::move(files)));
    version.set(version.peek() + 1);
    // The matches were ranked among the files of the old index.
    if (!filter.peek().isEmpty()) applyFilter();
    readOpenFolders();
}

// Those that were opened since the index was made.
void ProjectFiles::readOpenFolders() {
    if (!index || index->unread(expanded.peek()).isEmpty()) return;
    // Holds on to the index it began with, even if a rebuild swaps in another. The open folders
    // are read anew in each round, so one opened meanwhile is included.
    readingFolders.replace(project.weak_from_this(), [this, index = index]() -> Task<> {
        for (QStringList next; !(next = index->unread(expanded.peek())).isEmpty();) {
            index->add(co_await untilAnswered(project.url, [next, repo = project.url] { return HostFiles::list(next, repo); }));
            version.set(version.peek() + 1);
        }
    });
}

Task<std::shared_ptr<const Fuzzy::Candidates>> ProjectFiles::searchableFiles() {
    const auto kept = project.shared_from_this();  // the task that asks may belong to somebody else
    const std::optional<QStringList> files = co_await listFiles();
    co_return co_await searchable(files ? *files : lastListed.value_or(QStringList()));
}

// Made once for all who ask, and whatever becomes of them: one more letter in a search must not begin it anew.
Task<std::shared_ptr<const Fuzzy::Candidates>> ProjectFiles::searchable(QStringList paths) {
    // Asks whether both lists share their data, which takes no time however long they are. An
    // equal list with data of its own is prepared again.
    if (!lastSearchable || !lastSearchable->paths.isSharedWith(paths)) {
        using Made = std::shared_ptr<const Fuzzy::Candidates>;
        lastSearchable.emplace(paths, Shared<Made>(project.shared_from_this(), [paths]() -> Task<Made> {
            co_return co_await background([&] {
                QStringList files = paths;
                files.removeIf([](const QString& path) { return path.endsWith('/'); });      // other repositories
                return std::make_shared<const Fuzzy::Candidates>(std::move(files));
            });
        }));
    }
    // A copy, since a newer list may replace `lastSearchable` during the wait.
    const auto made = lastSearchable->made;
    co_return co_await made;
}

// Nothing when the files cannot be listed; they stay stale then. Whoever asks after a change never gets
// a listing that began before.
Task<std::optional<QStringList>> ProjectFiles::listFiles() {
    if (lastListed && !isStale) co_return lastListed;
    // Whoever comes while a listing runs joins it, unless the files were marked stale since. Then
    // a new one is begun.
    if (isStale || !lastListing) {
        isStale = false;
        const Job earlier = lastListing ? lastListing->job() : Job();
        lastListing.emplace(project.shared_from_this(), [this, earlier]() -> Task<std::optional<QStringList>> {
            // The earlier listing is left to end first, so that it can't overwrite `lastListed`
            // with older files afterwards.
            if (earlier.running()) co_await earlier.ended();
            try {
                QStringList files = co_await background([repo = project.url] {
                    return whollyAnswered(repo, [&] { return Git::treePaths(repo); });
                });
                freeOnWorker(std::exchange(lastListed, std::move(files)));
                problem.clear();
                co_return lastListed;
            } catch (const Error& error) {
                problem = error.text;
            }
            // Reached only after a failure. The next caller tries again, and `lastListed` keeps
            // the files known before.
            isStale = true;
            co_return std::nullopt;
        });
    }
    const auto listing = *lastListing;
    co_return co_await listing;
}

QList<TreeRow> ProjectFiles::rows() const {
    version.get();                                 // stands for the index, which changes as a whole
    project.status.get();                          // not the list: a letter of its filter changes nothing here
    if (!index) return {};
    const TreeChanges& marked = *project.changes.shown.peek().inTree;
    if (trimBlanks(*filter).isEmpty()) return index->rows(expanded, marked);
    return FileTreeIndex::matchRows(matches, marked, index->ignoredFiles);
}

void ProjectFiles::applyFilter() {
    filtering.cancel();
    const QString text = trimBlanks(filter.peek()).toString();
    // Without an index there is nothing to match yet. The rebuild that brings one applies the
    // filter again.
    isFiltering.set(!text.isEmpty() && index);
    if (!isFiltering.peek()) return matches.set({});
    filtering.replace(project.weak_from_this(), [this, text, paths = index->paths]() -> Task<> {
        // `listFiles` does not ask for ignored files, so when these are shown the paths of the
        // index are searched instead.
        const auto files = co_await (showsIgnored ? searchable(paths) : searchableFiles());
        matches.set(co_await background([&] { return files->rank(text, mostMatches); }));
        isFiltering.set(false);
        const QList<Fuzzy::Ranked>& found = matches.peek();
        const auto isSelected = [&](const Fuzzy::Ranked& match) { return RowIds::file(match.path) == selectedID.peek(); };
        // A selected file that still matches stays selected while the user types. Otherwise the
        // best match takes its place, or nothing if there is none.
        if (std::ranges::any_of(found, isSelected)) co_return;
        selectedID.set(found.isEmpty() ? std::nullopt : std::optional(RowIds::file(found.first().path)));
    });
}

bool ProjectFiles::reveal(const QString& path, bool flash) {
    // Before the first index any path is taken for a file, and the reload that makes the index
    // scrolls to it. `isFolder` can use the index because it is only asked when `isFile` is false,
    // which needs one.
    const bool isFile = !index || index->paths.contains(path), isFolder = !isFile && index->hasFolder(path);
    if (!isFile && !isFolder) return false;
    // Under a filter only matches have rows, so the path might have none.
    if (!filter.peek().isEmpty()) {
        filter.set({});
        applyFilter();
    }
    QSet<QString> open = expanded.peek();
    for (const QString& folder : ancestorPaths(path)) open.insert(folder);
    if (isFolder) open.insert(path);
    expanded.set(std::move(open));
    const QString row = isFolder ? RowIds::folder(path) : RowIds::file(path);
    selectedID.set(row);
    // Raised even if the row was already selected, so that the panel scrolls back to it.
    revealToken.set(revealToken.peek() + 1);
    if (flash) {
        flashID.set(row);
        flashing = after(900ms, [this] { flashID.set({}); });
    }
    return true;
}

}  // namespace qorv
