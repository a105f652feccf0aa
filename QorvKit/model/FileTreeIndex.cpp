/*
 * Turns flat lists of paths into a tree of folders, and the tree into the rows that are visible.
 * The constructor hangs each file into its folder as a place in `paths`, so `paths` may grow at
 * its end but must not be reordered. `unread` and `add` take turns to fill in folders that were
 * listed only as a whole. `rows` walks down from the root and sorts a folder when it gets there,
 * while `matchRows` makes a flat list without any tree.
 */
#include "model/FileTreeIndex.h"

#include "model/RowIds.h"
#include "model/nameorder.h"
#include "platform/files/paths.h"

namespace qorv {

// What the rows are made with, and the rows made so far.
struct FileTreeIndex::Listing {
    // These are references, so a listing must not outlive the call of `rows` that makes it.
    const QSet<QString>& expanded;
    const TreeChanges& changes;
    QList<TreeRow> rows;
};

// "a/b/c" gives "a/b", and "c" gives the empty path of the root, where climbing ends.
static QStringView folderOf(QStringView path) { return path.first(std::max<qsizetype>(0, path.lastIndexOf('/'))); }

// The keys and pointers of `files` and `below` lead into `all`, which therefore must not be
// altered afterwards.
TreeChanges::TreeChanges(const QList<FileChange>& changes) : all(changes) {
    files.reserve(all.size());
    for (const FileChange& change : std::as_const(all)) {
        if (!files.contains(change.path)) files.insert(change.path, &change);
        // "a/b/c.txt" counts once for "a/b" and once for "a". The root gets no count, which
        // `appendRows` has to allow for.
        for (auto folder = folderOf(change.path); !folder.isEmpty(); folder = folderOf(folder)) below[folder]++;
    }
}

FileTreeIndex::FileTreeIndex(const QStringList& listed, const QStringList& ignoredListing) {
    paths.reserve(listed.size());
    Folder* folder = &all.emplace_back();
    // The root must be known before any other path: `folderAt` climbs until it finds a known
    // folder, at the latest this one.
    byPath.insert(folder->path, folder);
    // Neighbours in the list mostly share their folder.
    auto folderWith = [&](QStringView file) -> Folder& {
        const QStringView path = folderOf(file);
        if (path != folder->path) folder = &folderAt(path);
        return *folder;
    };
    auto addWholeFolder = [&](QStringView entry) {
        Folder& whole = folderAt(entry.chopped(1));
        whole.isIgnored = whole.needsListing = true;
    };
    for (const QString& path : listed) {
        if (path.endsWith('/')) {                  // another repository, into which Git does not look
            addWholeFolder(path);
        } else {
            // The place is taken before the path is appended, so it is the one that the path is
            // about to get.
            folderWith(path).files.push_back(int(paths.size()));
            paths.append(path);
        }
    }
    // With three listed files the places 0 to 2 are Git's, and whatever is appended from 3 on is
    // ignored. `sort` relies on this.
    ignoredFrom = paths.size();
    for (const QString& entry : ignoredListing) {
        if (entry.endsWith('/')) {
            addWholeFolder(entry);
        } else {
            addIgnoredFile(folderWith(entry), entry);
        }
    }
}

// Makes missing parents first: if only "src" is known, "src/a/b" adds "src/a" and then itself.
FileTreeIndex::Folder& FileTreeIndex::folderAt(QStringView path) {
    if (Folder* known = byPath.value(path)) return *known;
    return addFolder(folderAt(folderOf(path)), path.toString());
}

FileTreeIndex::Folder& FileTreeIndex::addFolder(Folder& parent, const QString& path) {
    Folder& folder = all.emplace_back(path);
    parent.folders.push_back(&folder);
    // The key is a view of the folder's own path, not of the argument, which may be gone soon. It
    // stays valid because a deque does not move its elements when it grows at the end.
    byPath.insert(folder.path, &folder);
    return folder;
}

void FileTreeIndex::addIgnoredFile(Folder& folder, const QString& path) {
    folder.files.push_back(int(paths.size()));
    paths.append(path);
    ignoredFiles.insert(path);
}

// ----------------------------------------------------------------------------------------------- Ignored folders on disk

QStringList FileTreeIndex::unread(const QSet<QString>& expanded) const {
    QStringList folders;
    for (const QString& path : expanded) {
        // An expanded folder inside an unread one is not known yet and is passed over. It turns up
        // in a later round, once its parent has been added.
        const Folder* folder = byPath.value(path);
        if (folder && folder->needsListing) folders.append(path);
    }
    return folders;
}

void FileTreeIndex::add(const FoldersOnDisk& found) {
    // The map is ordered by path, so "a" comes before "a/b", and one call can fill both although
    // only the first makes the second known.
    for (auto listing = found.cbegin(); listing != found.cend(); ++listing) {
        Folder* folder = byPath.value(listing.key());
        // An answer for a folder that has been read already is dropped, or its names would be
        // entered twice.
        if (!folder || !folder->needsListing) continue;
        folder->needsListing = false;
        // The new names go to the end, so the folder has to be sorted again and its file rows made
        // anew.
        folder->isSorted = false;
        onDisk.insert(listing.key(), listing.value());
        addNames(listing.value(), *folder);
    }
}

void FileTreeIndex::addNames(const HostFiles::Names& names, Folder& folder) {
    // A file may have been added to Git between its two lists.
    QSet<QStringView> known;
    // These views survive the growth of `paths` below: a list may move its strings, but their
    // characters stay where they are.
    for (const Folder* child : folder.folders) known.insert(fileName(child->path));
    for (int file : folder.files) known.insert(fileName(paths[file]));
    for (auto name = names.cbegin(); name != names.cend(); ++name) {
        if (known.contains(name.key())) continue;
        const QString path = folder.path + '/' + name.key();
        if (*name) {
            Folder& child = addFolder(folder, path);
            child.isIgnored = child.needsListing = true;
        } else {
            addIgnoredFile(folder, path);
        }
    }
}

// ------------------------------------------------------------------------------------------------------------------ Rows

bool FileTreeIndex::hasFolder(const QString& path) const {
    // The slash keeps "src" from matching "srcs/a". An ignored folder that has not been read has
    // no files here and gives false.
    return std::ranges::any_of(paths, [inside = path + u'/'](const QString& file) { return file.startsWith(inside); });
}

QList<TreeRow> FileTreeIndex::rows(const QSet<QString>& expanded, const TreeChanges& changes) {
    Listing listing{expanded, changes, {}};
    listing.rows.reserve(rowCount);
    appendRows(all.front(), 0, listing);
    rowCount = listing.rows.size();
    return listing.rows;
}

void FileTreeIndex::appendRows(Folder& folder, int depth, Listing& listing) {
    sort(folder);
    for (Folder* child : folder.folders) {
        // If "a" holds only "b", and "b" holds files, the row is named "a/b" and has the path of
        // "b", so `expanded` must name "a/b". An ignored folder ends the chain, since its contents
        // may still be unread.
        Folder* shown = child;                     // a chain of folders with nothing else in them takes one row
        while (!shown->isIgnored && shown->files.empty() && shown->folders.size() == 1) shown = shown->folders.front();
        listing.rows.append({
            .id = RowIds::folder(shown->path),
            .path = shown->path,
            .name = shown->path.sliced(folder.path.isEmpty() ? 0 : folder.path.size() + 1),
            .depth = depth,
            .isDirectory = true,
            .isExpanded = listing.expanded.contains(shown->path),
            .changedBelow = listing.changes.below.value(shown->path),
            .isIgnored = shown->isIgnored,
        });
        if (listing.rows.last().isExpanded) appendRows(*shown, depth + 1, listing);
    }
    // Spares a lookup for each file where nothing has changed below the folder.
    const bool mayHaveChanged = folder.path.isEmpty() || listing.changes.below.contains(folder.path);
    for (const TreeRow& file : folder.fileRows) {
        listing.rows.append(file);
        // Depth and change go into the copy, so the rows kept in `fileRows` hold nothing of this
        // one call.
        TreeRow& row = listing.rows.last();
        row.depth = depth;
        // The row gets a change of its own, and so does not depend on how long `changes` lives.
        if (const auto* change = mayHaveChanged ? listing.changes.files.value(row.path) : nullptr)
            row.change = std::make_shared<const FileChange>(*change);
    }
}

void FileTreeIndex::sort(Folder& folder) {
    if (folder.isSorted) return;
    folder.isSorted = true;
    sortByName(folder.folders, [](const Folder* child) { return fileName(child->path); });
    sortByName(folder.files, [this](int file) { return fileName(paths[file]); });
    folder.fileRows.clear();
    for (int file : folder.files) {
        const QString& path = paths[file];
        folder.fileRows.push_back(
            {.id = RowIds::file(path), .path = path, .name = fileName(path).toString(), .isIgnored = file >= ignoredFrom});
    }
}

// Needs no index, so what is ignored comes as a set and not from a place in `paths`. A match
// without a change gets a null one.
QList<TreeRow> FileTreeIndex::matchRows(const QList<Fuzzy::Ranked>& matches, const TreeChanges& changes,
                                        const QSet<QString>& ignored) {
    QList<TreeRow> rows;
    for (const Fuzzy::Ranked& match : matches) {
        const FileChange* change = changes.files.value(match.path);
        rows.append({
            .id = RowIds::file(match.path),
            .path = match.path,
            .name = fileName(match.path).toString(),
            .change = change ? std::make_shared<const FileChange>(*change) : nullptr,
            .positions = match.positions,
            .isIgnored = ignored.contains(match.path),
        });
    }
    return rows;
}

}  // namespace qorv
