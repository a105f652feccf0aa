#include "git/RollBack.h"

#include "git/Backups.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "git/Staging.h"
#include "git/WorkingTree.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"

#include <algorithm>

namespace qorv::WorkingTree {

namespace {

using Kind = FileChange::Kind;

Failure nothingToRollBack() { return {{say("Nothing here can be rolled back.", "这里没有可以回滚的内容。")}}; }

// What a roll-back does, worked out before it begins.
struct Plan {
    bool toHead = false;                           // else to what is staged
    QStringList restored, deleted, untracked;      // untracked: out of the index
};

// Files and links where a restored file needs a folder. Git would replace them without a word.
QStringList filesInTheWay(const QStringList& paths, const Location& repo) {
    QSet<QString> folders;
    for (const QString& path : paths)
        for (const QString& folder : ancestorPaths(path)) folders.insert(folder);
    QStringList found(folders.begin(), folders.end());
    found.sort();
    if (found.isEmpty()) return found;
    if (!repo.isRemote()) {
        found.removeIf([&](const QString& path) {
            const auto item = files::info(repo.child(path).path());
            return !item || item->kind == files::Kind::Folder;
        });
        return found;
    }
    const QString script = "for f in" + shellWords(found) + "; do if [ -L \"$f\" ] || { [ -e \"$f\" ] && [ ! -d \"$f\" ]; }; then echo 1; else echo 0; fi; done";
    const QStringList answers = runOnHost(script, found.size(), repo);
    QStringList inTheWay;
    for (qsizetype i = 0; i < found.size(); i++)
        if (answers[i] == "1") inTheWay.append(found[i]);
    return inTheWay;
}

QStringList foldersInPlaceOf(const QStringList& files, const QStringList& restored) {
    QStringList folders;
    for (const QString& path : restored) {
        for (const QString& folder : ancestorPaths(path)) {
            const bool isNew = std::ranges::any_of(files, [&](const QString& file) { return folder == file || isInside(folder, file); });
            if (isNew && !folders.contains(folder)) folders.prepend(folder);
        }
    }
    return folders;                                // the deepest first
}

void deleteFiles(const QStringList& paths, const Location& repo) {
    if (paths.isEmpty()) return;
    if (repo.isRemote()) {
        runOnHost("rm -f --" + shellWords(paths), 0, repo);
    } else {
        for (const QString& path : paths) files::removeItem(repo.child(path).path());
    }
}

// What the index has of all that a roll-back changes there. Where a file comes back, Git drops staged files of a folder.
IndexEntryMap indexBefore(const QStringList& paths, const Location& repo) {
    IndexEntryMap entries = indexState(paths, repo);
    QSet<QString> missing;
    for (const auto& [path, entry] : entries.asKeyValueRange())
        if (!entry) missing.insert(path);
    if (missing.isEmpty()) return entries;
    QStringList below = trackedPaths(".", repo);
    below.removeIf([&missing](const QString& path) {
        return std::ranges::none_of(ancestorPaths(path), [&missing](const QString& folder) { return missing.contains(folder); });
    });
    entries.insert(indexState(below, repo));
    return entries;
}

Record backUp(const Plan& plan, const QStringList& inTheWay, const Location& repo) {
    const IndexSnapshot index{.before = indexBefore(plan.restored + plan.untracked + inTheWay, repo)};
    Record record{.root = repo, .directory = makeUndoFolder(repo), .index = index};
    const QStringList paths = plan.restored + plan.deleted + inTheWay;
    try {
        const auto copies = copy(paths, *record.directory, false, repo);
        for (qsizetype i = 0; i < paths.size(); i++) record.entries.append({.path = paths[i], .backup = copies[i]});
    } catch (...) {
        record.discard();
        throw;
    }
    return record;
}

// By way of the index, since `git checkout` compares each path that it is given with every file there is.
void change(const Plan& plan, const IndexEntryMap& before, const Location& repo) {
    if (plan.toHead) resetIndex(before.keys(), repo);
    writeFilesFromIndex(plan.restored, repo);
    deleteFiles(plan.deleted, repo);
}

// Without this part of the record, undo finds everything changed and keeps the copies.
void noteResult(Record& record, const QStringList& paths) {
    const auto after = stamps(paths, record.root);
    for (qsizetype i = 0; i < paths.size(); i++) record.entries[i].after = after[i];
    record.index->after = indexState(record.index->before.keys(), record.root);
}

// Git may refuse before it touches anything, as while the index is locked.
bool hasChangedNothing(const Record& record) {
    if (record.index->before != record.index->after) return false;
    QStringList paths;
    for (const Entry& entry : record.entries) paths.append(entry.path);
    try {
        return std::ranges::equal(record.entries, stamps(backupPlaces(paths), *record.directory), {}, &Entry::after);
    } catch (const Error&) {
        return false;
    }
}

RolledBack carryOut(const Plan& plan, const Location& repo) {
    const QStringList inTheWay = filesInTheWay(plan.restored, repo);
    RolledBack result{backUp(plan, inTheWay, repo)};
    const Shield shield;
    const auto attempt = [&result](const auto& step) {
        try {
            step();
        } catch (const Error& error) {
            if (!result.error) result.error = error;
        }
    };
    attempt([&] { change(plan, result.record.index->before, repo); });
    attempt([&] { noteResult(result.record, plan.restored + plan.deleted); });
    // Of a file that gave way to a folder there is nothing to stamp: it comes back once the folder is empty again.
    result.record.createdFolders = foldersInPlaceOf(inTheWay, plan.restored);
    if (result.error && hasChangedNothing(result.record)) {
        result.record.discard();
        throw *result.error;
    }
    return result;
}

Plan planToHead(const QList<FileChange>& changes, const Location& repo) {
    const QSet<QString> committed = headPaths(touchedPaths(changes), repo);
    Plan plan{.toHead = true};
    for (const FileChange& change : changes) {
        const bool wasRenamed = change.kind == Kind::renamed && change.oldPath && committed.contains(*change.oldPath);
        if (wasRenamed) plan.restored.append(*change.oldPath);
        if (committed.contains(change.path)) {
            plan.restored.append(change.path);
        } else {
            plan.untracked.append(change.path);
            if (wasRenamed) plan.deleted.append(change.path);
        }
    }
    return plan;
}

bool isTracked(const FileChange& change) { return change.kind != Kind::untracked && !change.isSubmodule; }

// One record for what two others did, the first of which may be missing.
void append(std::optional<RolledBack>& all, const RolledBack& more) {
    if (!all) {
        all = more;
        return;
    }
    Record& record = all->record;
    record.entries += more.record.entries;
    if (more.record.directory) record.moreDirectories.append(*more.record.directory);
    record.index->before.insert(more.record.index->before);
    record.index->after.insert(more.record.index->after);
    record.createdFolders += more.record.createdFolders;
    if (!all->error) all->error = more.error;
}

}  // namespace

RolledBack rollBackToHead(const QList<FileChange>& changes, const Location& repo) {
    QList<FileChange> tracked = changes;
    tracked.removeIf([](const FileChange& change) { return !isTracked(change); });
    if (tracked.isEmpty()) throw nothingToRollBack();
    return carryOut(planToHead(tracked, repo), repo);
}

RolledBack rollBackByStage(const QList<FileChange>& changes, const Location& repo) {
    QList<FileChange> toHead, toIndex;
    QSet<QString> pathsToHead;
    for (const FileChange& change : changes) {
        if (!isTracked(change) || (change.stage != FileChange::Stage::staged && change.kind != Kind::conflicted)) continue;
        toHead.append(change);
        pathsToHead.insert(change.path);
    }
    for (const FileChange& change : changes)
        if (isTracked(change) && !isAnnounced(change) && !pathsToHead.contains(change.path)) toIndex.append(change);
    if (toHead.isEmpty() && toIndex.isEmpty()) throw nothingToRollBack();

    std::optional<RolledBack> done;
    if (!toIndex.isEmpty()) done = carryOut({.restored = touchedPaths(toIndex)}, repo);
    if (toHead.isEmpty()) return *done;
    try {
        append(done, rollBackToHead(toHead, repo));
    } catch (const Error& error) {
        if (!done) throw;
        if (!done->error) done->error = error;
    }
    return *done;
}

}  // namespace qorv::WorkingTree
