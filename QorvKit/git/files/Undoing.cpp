#include "git/files/Undoing.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/files/Backups.h"
#include "git/files/Folders.h"
#include "git/files/Moving.h"
#include "git/files/PuttingBack.h"
#include "git/rewriting/Snapshot.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/trash.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "remote/HostFiles.h"
#include "remote/SSHLocation.h"

#include <algorithm>

namespace qorv::WorkingTree {

namespace {

std::optional<Stamp> stampHere(const QString& path) {
    return stamps({lastName(path)}, Location::folder(parentPath(path))).first();
}

void putBackHere(const Entry& entry, const QString& target) {
    const bool isTaken = files::info(target).has_value();
    if (!entry.backup) {
        if (isTaken) files::removeItem(target);
        return;
    }
    const QString backup = entry.backup->path();
    if (isTaken) {
        files::replaceItem(backup, target);
    } else if (entry.moved) {
        takeBack(backup, target);
    } else {
        files::makeFolders(parentPath(target));
        files::copyItem(backup, target);
    }
    // A new time, since build tools go by it: the old one may be older than what they have made of the file meanwhile.
    if (!entry.moved && files::info(target)->kind == files::Kind::File) files::touch(target);
}

void putBackKeeping(const Entry& entry, const QString& target) {
    const QString kept = putInTrash(target);
    try {
        putBackHere(entry, target);
    } catch (const Error&) {
        takeBack(kept, target);
        throw;
    }
}

// The file is as it was before the change already, say since the user has undone an edit in the text.
bool isBack(const Entry& entry, const std::optional<Stamp>& now, const std::optional<Stamp>& before, const QString& target) {
    if (!now || !before || now->size != before->size || entry.moved) return false;
    if (files::isExecutableFile(target) != files::isExecutableFile(entry.backup->path())) return false;
    const auto there = HostFiles::readRegularFile(Location::folder(target));
    return there && there == HostFiles::readRegularFile(*entry.backup);
}

Fate undoHere(const Entry& entry, const Location& root) {
    const QString target = root.child(entry.path).path();
    const auto now = stampHere(target);
    if (!now && !entry.backup) return {.kind = Fate::Kind::restored};
    const auto before = entry.backup ? stampHere(entry.backup->path()) : std::nullopt;
    if (now != entry.after) {
        if (!isBack(entry, now, before, target)) return {.kind = Fate::Kind::changed};
        return {.kind = Fate::Kind::restored, .now = now, .before = before};
    }
    if (entry.backup && !before) return copyGone(entry);
    try {
        now && entry.isOnlyCopy ? putBackKeeping(entry, target) : putBackHere(entry, target);
        return {.kind = Fate::Kind::restored, .now = stampHere(target), .before = before};
    } catch (const Error& error) {
        return failed(error);
    }
}

// Submodules that the index has in another place now. Only Git can move them back, since it writes the path of its folder into
// each. What was deleted has no such place, and comes back as it is.
QStringList submodulesIn(const Record& record) {
    QStringList paths;
    if (!record.index) return paths;
    const IndexEntryMap& after = record.index->after;
    const bool isDeleted = !after.isEmpty() && std::ranges::none_of(after, [](const auto& entry) { return entry.has_value(); });
    if (isDeleted) return paths;
    for (const auto& [path, state] : record.index->before.asKeyValueRange())
        if (state && state->startsWith("160000,")) paths.append(path);
    return paths;
}

Fate moveBackWithGit(const Entry& entry, const Location& root) {
    try {
        const QString place = relativePath(entry.backup->path(), root.path());
        const auto now = stamps({entry.path, place}, root);
        if (now[0]) return {.kind = Fate::Kind::changed};
        if (!now[1]) return copyGone(entry);
        makeFolder(parentPath(entry.path), root);
        moveSubmodules(place, entry.path, root);
        return {.kind = Fate::Kind::restored, .now = stamps({entry.path}, root).first(), .before = now[1]};
    } catch (const Error& error) {
        return failed(error);
    }
}

// Where the index may have entries of it, or of what is in it.
QStringList placesOf(const Entry& entry, const Location& root) {
    if (!entry.moved) return {entry.path};
    return {entry.path, relativePath(entry.backup->path(), root.path())};
}

// Gathers what became of each path: its file and its staged version go back together, or neither does.
class Report {
   public:
    explicit Report(const Record& record) : record(record), rest(record) {
        rest.entries.clear();
        rest.index.reset();
    }

    void add(const Entry& entry, const Fate& fate) {
        note(fate.error);
        if (fate.kind == Fate::Kind::restored) {
            outcome.restored.insert(entry.path, fate.now);
            outcome.before.insert(entry.path, fate.before);
            return;
        }
        (fate.kind == Fate::Kind::failed ? failedPaths : stalePaths).insert(entry.path);
        for (const QString& place : placesOf(entry, record.files())) leftPlaces.insert(place);
        if (fate.kind != Fate::Kind::copyGone) rest.entries.append(entry);
    }
    void addStaleIndex(const QString& path) {
        stalePaths.insert(path);
        staleIndex.insert(path);
        for (const QString& folder : ancestorPaths(path)) staleIndex.insert(folder);
        keepIndex(path);
    }
    bool hasStaleIndex(const Entry& entry) const {
        const auto isStale = [this](const QString& place) { return staleIndex.contains(place); };
        return std::ranges::any_of(placesOf(entry, record.files()), isStale);
    }
    void addFailedIndex(const QStringList& paths, const Error& error) {
        note(error);
        for (const QString& path : paths) {
            failedPaths.insert(path);
            keepIndex(path);
        }
    }
    void addIndex() { outcome.hasIndexBack = true; }
    // Takes out what has to stay because its file does.
    void keepWithFiles(IndexEntryMap& wanted) {
        const auto isLeft = [this](const QString& place) { return leftPlaces.contains(place); };
        wanted.removeIf([&](const auto& entry) {
            const bool stays = isLeft(entry.key()) || std::ranges::any_of(ancestorPaths(entry.key()), isLeft);
            if (stays) keepIndex(entry.key());
            return stays;
        });
    }
    UndoOutcome result() {
        outcome.failed = int(failedPaths.size());
        outcome.stale = int((stalePaths - failedPaths).size());
        if (!rest.entries.isEmpty() || rest.index) outcome.rest = rest;
        return outcome;
    }

   private:
    void note(const std::optional<Error>& error) {
        if (error && !outcome.error) outcome.error = error;
    }
    void keepIndex(const QString& path) {
        if (!rest.index) rest.index.emplace();
        const auto& [before, after] = *record.index;
        rest.index->before.insert(path, before[path]);
        if (after.contains(path)) rest.index->after.insert(path, after[path]);
    }

    const Record& record;
    UndoOutcome outcome;
    Record rest;
    QSet<QString> stalePaths, failedPaths, leftPlaces;
    QSet<QString> staleIndex;                      // with the folders of these files
};

void undoFiles(const QList<Entry>& entries, const Record& record, Report& report) {
    const QStringList submodules = submodulesIn(record);
    const auto holdsSubmodule = [&submodules](const Entry& entry) {
        return entry.moved && std::ranges::any_of(submodules, [&entry](const QString& path) {
            return path == entry.path || isInside(path, entry.path);
        });
    };
    QList<Entry> plain;
    for (const Entry& entry : entries) {
        if (report.hasStaleIndex(entry))
            report.add(entry, {.kind = Fate::Kind::changed});
        else if (holdsSubmodule(entry))
            report.add(entry, moveBackWithGit(entry, record.root));
        else if (record.root.isRemote())
            plain.append(entry);
        else
            report.add(entry, undoHere(entry, record.files()));
    }
    if (plain.isEmpty()) return;
    const QList<Fate> fates = putBackThere(plain, record.files());
    for (qsizetype i = 0; i < plain.size(); i++) report.add(plain[i], fates[i]);
}

// Somebody may have committed it since, in a terminal say. Taken out of the index, the next commit would reverse it.
QSet<QString> committedSince(const Record& record) {
    const auto last = record.stagedUpon ? head(record.root) : std::nullopt;
    if (!last || last == record.stagedUpon) return {};
    const QString before = record.stagedUpon->isEmpty() ? Git::emptyTree(*last) : *record.stagedUpon;
    QSet<QString> paths;
    for (const auto& [path, change] : quietly([&] { return changesBetween(before, *last, record.root); }).asKeyValueRange())
        if (change.to == record.index->after.value(path)) paths.insert(path);
    return paths;
}

// The entries that the change has replaced, where its own are still there. To be asked before any file goes back: Git tells a
// file that was only announced by its place on the disk.
IndexEntryMap replacedEntries(const Record& record, Report& report) {
    IndexEntryMap wanted;
    if (!record.index) return wanted;
    const auto& [before, after] = *record.index;
    try {
        const IndexEntryMap now = indexState(before.keys(), record.root);
        const QSet<QString> committed = committedSince(record);
        for (const auto& [path, entry] : before.asKeyValueRange()) {
            const bool isKnown = after.contains(path);
            if (now[path] == entry || (isKnown && after[path] == entry)) continue;
            if (isKnown && now[path] == after[path] && !committed.contains(path))
                wanted.insert(path, entry);
            else
                report.addStaleIndex(path);
        }
    } catch (const Error& error) {
        report.addFailedIndex(before.keys(), error);
    }
    return wanted;
}

void undoIndex(const IndexEntryMap& wanted, const Location& repo, Report& report) {
    if (wanted.isEmpty()) return;
    try {
        writeIndexEntries(wanted, repo);
        report.addIndex();
        quietly([&] { refreshIndex(repo); });
    } catch (const Error& error) {
        report.addFailedIndex(wanted.keys(), error);
    }
}

// Git writes a file anew with the same text, as when a merge is taken back. Its new time must not count as somebody else's edit.
void acceptNewTimes(Record& record) {
    if (!record.index) return;
    const IndexEntryMap& after = record.index->after;
    const auto isKnown = [&after](const Entry& entry) { return entry.after && !entry.moved && after.value(entry.path); };
    QStringList paths;
    for (const Entry& entry : record.entries)
        if (isKnown(entry)) paths.append(entry.path);
    if (paths.isEmpty()) return;
    const auto stampsNow = stamps(paths, record.files());
    QMap<QString, Stamp> written;
    for (qsizetype next = 0; const Entry& entry : record.entries) {
        if (!isKnown(entry)) continue;
        if (const auto& now = stampsNow[next++]; now && now != entry.after) written.insert(entry.path, *now);
    }
    if (written.isEmpty()) return;
    const IndexEntryMap versions = Git::versionsOnDisk(written.keys(), record.root);
    for (Entry& entry : record.entries)
        if (written.contains(entry.path) && versions.value(entry.path) == after[entry.path]) entry.after = written[entry.path];
}

}  // namespace

UndoOutcome undo(const Record& former) {
    const Shield shield;
    Record record = former;
    quietly([&] { acceptNewTimes(record); });
    Report report(record);
    IndexEntryMap index = replacedEntries(record, report);
    // Files that gave way to a folder can come back only after that folder has gone.
    QList<Entry> first, last;
    for (const Entry& entry : record.entries) (record.createdFolders.contains(entry.path) ? last : first).append(entry);
    undoFiles(first, record, report);
    removeEmptyFolders(record.createdFolders, record.files());
    undoFiles(last, record, report);
    report.keepWithFiles(index);
    undoIndex(index, record.root, report);
    return report.result();
}

namespace {

// What a record has touched.
struct Touched {
    QSet<QString> paths;                           // files of its entries, and folders that it has made
    QSet<QString> moved;                           // whatever was below them has gone with them
    QMap<QString, QString> oldNames;               // of what was moved within the working tree, by the new name

    explicit Touched(const Record& record) : paths(record.createdFolders.begin(), record.createdFolders.end()) {
        const QString root = record.files().path();
        for (const Entry& entry : record.entries) {
            paths.insert(entry.path);
            if (!entry.moved) continue;
            moved.insert(entry.path);
            if (isInside(entry.backup->path(), root)) oldNames.insert(relativePath(entry.backup->path(), root), entry.path);
        }
    }
    // Where an older record will look for what lies at this path now. None: this record doesn't concern the file.
    std::optional<QString> formerPlace(const QString& path) const {
        if (paths.contains(path)) return {};
        for (const QString& place : ancestorPaths(path) + QStringList(path)) {
            if (moved.contains(place)) return {};
            if (const auto old = oldNames.find(place); old != oldNames.end()) return *old + path.sliced(place.size());
        }
        return path;
    }
};

}  // namespace

void follow(Record& older, UndoOutcome& news) {
    for (Entry& entry : older.entries) {
        if (!news.restored.contains(entry.path) || older.createdFolders.contains(entry.path)) continue;
        // The file was edited between the two changes, and that version is in no other backup: the older undo has to keep it.
        if (entry.after != news.before.value(entry.path)) entry.isOnlyCopy = true;
        entry.after = news.restored[entry.path];
    }
    const Touched touched(older);
    UndoOutcome left;
    for (const auto& [path, stamp] : news.restored.asKeyValueRange()) {
        const auto place = touched.formerPlace(path);
        if (!place) continue;
        left.restored.insert(*place, stamp);
        left.before.insert(*place, news.before.value(path));
    }
    news = left;
}

ForcedUndo undoAnyway(const Record& rest) {
    QStringList paths;
    for (const Entry& entry : rest.entries) paths.append(entry.path);
    Record accepted = rest, replaced{.root = rest.root, .elsewhere = rest.elsewhere};
    if (!paths.isEmpty()) {
        const auto present = stamps(paths, rest.files());
        replaced.directory = makeUndoFolder(rest.root);
        const auto copies = copy(paths, *replaced.directory, false, rest.files());
        for (qsizetype i = 0; i < paths.size(); i++) {
            accepted.entries[i].after = present[i];
            accepted.entries[i].isOnlyCopy = false;
            replaced.entries.append({.path = paths[i], .backup = copies[i], .isOnlyCopy = true});
        }
    }
    if (rest.index) {
        accepted.index->after = indexState(rest.index->before.keys(), rest.root);
        accepted.stagedUpon.reset();
        replaced.index = {accepted.index->after, rest.index->before};
    }
    const UndoOutcome outcome = undo(accepted);
    for (Entry& entry : replaced.entries) entry.after = outcome.restored.value(entry.path);
    return {outcome, replaced};
}

}  // namespace qorv::WorkingTree
