#include "git/files/RollBack.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/committing/Staging.h"
#include "git/committing/UneditedFiles.h"
#include "git/files/Backups.h"
#include "git/files/Folders.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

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

QStringList foldersInPlaceOf(const QStringList& files, const QStringList& restored) {
    QStringList folders;
    for (const QString& path : restored) {
        for (const QString& folder : ancestorPaths(path)) {
            const bool isNew =
                std::ranges::any_of(files, [&](const QString& file) { return folder == file || isInside(folder, file); });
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

// The index entries that a roll-back changes. Where a file comes back in place of a folder, Git also drops the staged files of
// that folder.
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

// The working tree, if the user's settings have it elsewhere (`core.worktree`): backups have to be made of the files that Git
// writes.
std::optional<Location> filesElsewhere(const Location& repo) {
    if (const auto host = repo.sshTarget()) {
        const QString script =
            "t=$(git rev-parse --show-toplevel) || exit\nif [ . -ef \"$t\" ]; then echo .; else printf '%s\\n' \"$t\"; fi";
        const QString top = runOnHost(script, 1, repo).first();
        return top == "." ? std::nullopt : std::optional(host->location(top));
    }
    const QString top = dropLineEnd(pathFromBytes(Git::runData({"rev-parse", "--show-toplevel"}, repo)));
    return files::sameItem(top, repo.path()) ? std::nullopt : std::optional(Location::folder(top));
}

// Whether the path leads over a link: then the repository has no such file.
bool isBehind(const QStringList& inTheWay, const QString& path) {
    return std::ranges::any_of(inTheWay, [&path](const QString& link) { return isInside(path, link); });
}

// The folders that Git will make for files that come back. Undo has to take them away again: even an empty one would keep what an
// earlier step has moved from returning to its place.
QStringList missingFolders(const Record& record) {
    QSet<QString> found;
    for (const Entry& entry : record.entries) {
        if (entry.backup) continue;
        for (const QString& folder : ancestorPaths(entry.path)) found.insert(folder);
    }
    QStringList folders(found.begin(), found.end());
    std::ranges::sort(folders, std::greater());    // the deepest first
    const auto present = stamps(folders, record.files());
    QStringList missing;
    for (qsizetype i = 0; i < folders.size(); i++)
        if (!present[i]) missing.append(folders[i]);
    return missing;
}

Record backUp(const Plan& plan, const QStringList& inTheWay, const std::optional<Location>& elsewhere, const Location& repo) {
    const IndexSnapshot index{.before = indexBefore(plan.restored + plan.untracked + inTheWay, repo)};
    Record record{.root = repo, .elsewhere = elsewhere, .directory = makeUndoFolder(repo), .index = index};
    QStringList paths = plan.restored + plan.deleted + inTheWay, behind;
    paths.removeIf([&](const QString& path) {
        if (isBehind(inTheWay, path)) behind.append(path);
        return isBehind(inTheWay, path);
    });
    try {
        const auto copies = copy(paths, *record.directory, false, record.files());
        for (qsizetype i = 0; i < paths.size(); i++) record.entries.append({.path = paths[i], .backup = copies[i]});
        for (const QString& path : behind) record.entries.append({.path = path});
        record.createdFolders = missingFolders(record);
    } catch (...) {
        record.discard();
        throw;
    }
    return record;
}

// By way of the index, since `git checkout` compares each path that it is given with every file there is.
void change(const Plan& plan, const Record& record) {
    const IndexEntryMap& before = record.index->before;
    if (plan.toHead) resetIndex(before.keys(), record.root);
    QStringList written = plan.restored;
    written.removeIf([&before](const QString& path) { return isSkipped(before.value(path)); });
    writeFilesFromIndex(written, record.root);
    deleteFiles(plan.deleted, record.files());
}

// If this fails, undo will take everything for changed by others, and keep the copies.
void noteResult(Record& record, const Plan& plan) {
    const QStringList changed = plan.restored + plan.deleted, inTheWay = filesInTheWay(plan.restored, record.files());
    const QSet<QString> known(changed.begin(), changed.end());
    QList<Entry*> entries;
    QStringList paths;
    for (Entry& entry : record.entries) {
        if (!known.contains(entry.path) || isBehind(inTheWay, entry.path)) continue;
        entries.append(&entry);
        paths.append(entry.path);
    }
    const auto after = stamps(paths, record.files());
    for (qsizetype i = 0; i < paths.size(); i++) entries[i]->after = after[i];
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
    const auto elsewhere = filesElsewhere(repo);
    const QStringList inTheWay = filesInTheWay(plan.restored, elsewhere.value_or(repo));
    RolledBack result{backUp(plan, inTheWay, elsewhere, repo)};
    const Shield shield;
    const auto attempt = [&result](const auto& step) {
        try {
            step();
        } catch (const Error& error) {
            if (!result.error) result.error = error;
        }
    };
    attempt([&] { change(plan, result.record); });
    attempt([&] { noteResult(result.record, plan); });
    // A file that gave way to a folder has no stamp. It comes back when the folder is empty again.
    for (const QString& folder : foldersInPlaceOf(inTheWay, plan.restored))
        if (!result.record.createdFolders.contains(folder)) result.record.createdFolders.append(folder);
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

// `rollBack` takes staged and conflicted changes to the last commit.
RolledBack byStage(const QList<FileChange>& changes, const auto& rollBack, const Location& repo) {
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
        append(done, rollBack(toHead, repo));
    } catch (const Error& error) {
        if (!done) throw;
        if (!done->error) done->error = error;
    }
    return *done;
}

// Or Git may call them changed right away.
RolledBack accepted(const RolledBack& done, const QList<FileChange>& changes, const Location& repo) {
    quietly([&] { acceptUneditedFiles(repo, touchedPaths(changes)); });
    return done;
}

}  // namespace

RolledBack rollBackToHead(const QList<FileChange>& changes, const Location& repo) {
    QList<FileChange> tracked = changes;
    tracked.removeIf([](const FileChange& change) { return !isTracked(change); });
    if (tracked.isEmpty()) throw nothingToRollBack();
    return accepted(carryOut(planToHead(tracked, repo), repo), tracked, repo);
}

RolledBack rollBackByStage(const QList<FileChange>& changes, const Location& repo) {
    return accepted(byStage(changes, rollBackToHead, repo), changes, repo);
}

RolledBack setAside(const QList<FileChange>& changes, const Location& repo) {
    const auto withNewOnes = [](const QList<FileChange>& staged, const Location& repo) {
        Plan plan = planToHead(staged, repo);
        // A folder in the place of such a file goes as a whole.
        const QSet<QString> files(plan.restored.begin(), plan.restored.end());
        for (const QString& path : plan.untracked)
            if (std::ranges::none_of(ancestorPaths(path), [&](const QString& folder) { return files.contains(folder); }))
                plan.deleted.append(path);
        return carryOut(plan, repo);
    };
    return byStage(changes, withNewOnes, repo);
}

}  // namespace qorv::WorkingTree
