/*
 * Deletes items in a way that can be undone: local ones go to the trash, those on a host into an
 * undo folder there. What has moved gets an entry in the returned record, what could not be moved
 * is listed in notDeleted, and files that were newly added leave the index as well. deleteNewFiles
 * first sorts out what the last commit has, then hands the rest to deleteItems.
 */
#include "git/files/Deleting.h"

#include "git/WorkingTree.h"
#include "git/committing/Staging.h"
#include "git/files/Backups.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/trash.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::WorkingTree {

namespace {

// Keeps the first error only, so a cause noted early isn't replaced by a more general message
// later.
void note(const Error& error, Deleted& done) {
    if (!done.error) done.error = error;
}

void moveToTrash(const QStringList& paths, Deleted& done) {
    for (const QString& path : paths) {
        const QString item = done.record.root.child(path).path();
        // A path with nothing there is neither recorded nor reported as left over.
        if (!files::info(item)) continue;
        try {
            done.record.entries.append({.path = path, .backup = Location::folder(putInTrash(item)), .moved = true});
        } catch (const Error& error) {
            // One failure doesn't end the loop; the remaining paths still get their turn.
            done.notDeleted.append(path);
            note(error, done);
        }
    }
}

// For each path whether it was moved ('1'), is still there ('e') or never was ('0').
QString moveThere(const QStringList& paths, const QStringList& places, const Location& folder, Deleted& done) {
    try {
        return bring("mv", paths, places, folder, done.record.root);
    } catch (const Error& error) {
        note(error, done);
    }
    // Some may have gone before the connection did, and the folder has the only copies. If nobody can tell, the record names
    // all: undo finds out which are still in their places.
    QString answers;
    try {
        // Looks into the undo folder instead of the repository: an item that has arrived at its
        // place there was moved.
        for (const auto& stamp : stamps(places, folder)) answers.append(stamp ? '1' : 'e');
    } catch (const Error&) {
        answers = QString(paths.size(), '1');
    }
    return answers;
}

void moveIntoRecord(const QStringList& paths, Deleted& done) {
    // If no folder can be made, this throws before anything has moved.
    const Location folder = makeUndoFolder(done.record.root);
    done.record.directory = folder;
    const QStringList places = backupPlaces(paths);
    const QString answers = moveThere(paths, places, folder, done);
    // With the answers "1e0" for a, b and c, a gets an entry, b goes to notDeleted and c to
    // neither.
    for (qsizetype i = 0; i < paths.size(); i++) {
        if (answers[i] == '1') done.record.entries.append({.path = paths[i], .backup = folder.child(places[i]), .moved = true});
        if (answers[i] == 'e') done.notDeleted.append(paths[i]);
    }
    if (!done.notDeleted.isEmpty()) {
        const QString text = say("“%1” could not be moved.", "无法移动“%1”。");
        note({fill(text, shownPath(done.notDeleted.first()))}, done);
    }
}

// With "src" among the items, "src/a.txt" matches through its parent folder, while "src2/a.txt"
// doesn't.
bool isAtOrBelow(const QString& path, const QSet<QString>& items) {
    return items.contains(path) ||
           std::ranges::any_of(ancestorPaths(path), [&items](const QString& folder) { return items.contains(folder); });
}

// Those at the paths, or below, that the last commit does not have.
IndexEntryMap stagedAdditions(const QStringList& paths, const Location& repo) {
    const QSet<QString> items(paths.begin(), paths.end());
    QStringList added;
    // Files that the last commit has are passed over and keep their index entries, so their
    // deletion remains an unstaged change.
    for (const auto& [path, change] : stagedChanges(head(repo), repo).asKeyValueRange())
        if (!change.from && change.to && isAtOrBelow(path, items)) added.append(path);
    return added.isEmpty() ? IndexEntryMap() : indexState(added, repo);
}

}  // namespace

Deleted deleteItems(const QStringList& paths, const Location& repo) {
    Deleted done{.record = {.root = repo}};
    if (paths.isEmpty()) return done;
    // Read before anything moves, so that a failure here leaves all items in place.
    const IndexEntryMap added = stagedAdditions(paths, repo);

    const Shield shield;
    if (repo.isRemote())
        moveIntoRecord(paths, done);
    else
        moveToTrash(paths, done);
    // What stays on disk stays in the index too.
    const QSet<QString> left(done.notDeleted.begin(), done.notDeleted.end());
    IndexSnapshot index;
    for (const auto& [path, entry] : added.asKeyValueRange()) {
        // If the folder "new" could not be moved, "new/a.txt" keeps its entry too.
        if (isAtOrBelow(path, left)) continue;
        index.before.insert(path, entry);
        index.after.insert(path, std::nullopt);
    }
    if (index.after.isEmpty()) return done;
    // Set before the index is written, so the record has the earlier entries even if writing
    // fails.
    done.record.index = index;
    try {
        writeIndexEntries(index.after, repo);
    } catch (const Error& error) {
        // The items have gone by now. Throwing would lose the record that undo needs, so the error
        // travels with it.
        note(error, done);
    }
    return done;
}

Deleted deleteNewFiles(const QList<FileChange>& changes, const Location& repo) {
    QList<FileChange> fresh = changes;
    fresh.removeIf([](const FileChange& change) {
        return change.kind != FileChange::Kind::added && change.kind != FileChange::Kind::untracked;
    });
    QStringList paths = touchedPaths(fresh), kept;
    // The kind of a change isn't enough: a file taken out of the index but left on disk is
    // untracked, yet the last commit still has it.
    const QSet<QString> committed = headPaths(paths, repo);
    paths.removeIf([&](const QString& path) {
        if (!committed.contains(path)) return false;
        kept.append(path);
        return true;
    });
    Deleted done = deleteItems(paths, repo);
    done.notDeleted = kept + done.notDeleted;
    // Once something was deleted, the kept files are only listed in notDeleted, without an error
    // of their own.
    if (!kept.isEmpty() && done.record.entries.isEmpty()) {
        const QString text = say("“%1” is in the last commit, so it is not a new file.", "“%1”在上次提交里，不是新增的文件。");
        note({fill(text, shownPath(kept.first()))}, done);
    }
    return done;
}

}  // namespace qorv::WorkingTree
