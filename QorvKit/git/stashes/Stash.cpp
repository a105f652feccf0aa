#include "git/stashes/Stash.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Repositories.h"
#include "git/Said.h"
#include "git/WorkingTree.h"
#include "git/branches/AssumedFiles.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/UnknownFiles.h"
#include "git/committing/AnnouncedFiles.h"
#include "git/committing/IndexEntries.h"
#include "git/committing/UneditedFiles.h"
#include "git/comparing/EditLimits.h"
#include "git/comparing/SideBytes.h"
#include "git/history/Changes.h"
#include "git/history/Log.h"
#include "git/rewriting/Patches.h"
#include "git/status/FilesAside.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

#include <algorithm>
#include <ranges>

namespace qorv {

namespace {

// "On main: half a feature", or "WIP on main: 1a2b3c4 Subject" for a stash without a message of its own.
struct MessageParts {
    QString place, text;
};
std::optional<MessageParts> partsOf(const QString& message) {
    for (const QString& start : {u"WIP on "_qs, u"On "_qs}) {
        const qsizetype end = message.indexOf(": ");
        if (message.startsWith(start) && end >= start.size())
            return MessageParts{message.sliced(start.size(), end - start.size()), message.sliced(end + 2)};
    }
    return {};
}

}  // namespace

std::optional<QString> StashEntry::branch() const {
    const auto parts = partsOf(message);
    return parts && !parts->place.contains(' ') ? std::optional(parts->place) : std::nullopt;  // "(no branch)"
}

QString StashEntry::shortMessage() const {
    const auto parts = partsOf(message);
    return parts && !parts->text.isEmpty() ? parts->text : message;
}

namespace Git {

QList<StashEntry> stashes(const Location& repo) {
    const QByteArray output = runData({"stash", "list", "-z", "--format=%H%x1f%P%x1f%ct%x1f%gs%x1e"}, repo);
    QList<StashEntry> entries;
    for (const QByteArrayView record : logRecords(output)) {
        const auto parts = fields(record, 0x1f, 4);
        if (parts.size() != 4) continue;
        const QStringList parents = QString::fromLatin1(parts[1]).split(' ');
        entries.append({.hash = QString::fromLatin1(parts[0]),
                        .index = int(entries.size()),
                        .message = trimmedText(parts[3]),
                        .date = QDateTime::fromSecsSinceEpoch(parts[2].toLongLong(), Qt::UTC),
                        .base = parents.first(),
                        .untracked = parents.size() > 2 ? std::optional(parents[2]) : std::nullopt});
    }
    return entries;
}

namespace {

// Where it stands now.
StashEntry locate(const StashEntry& entry, const Location& repo) {
    for (const StashEntry& listed : stashes(repo))
        if (listed.hash == entry.hash) return listed;
    throw WorkingTree::Failure{{say("That stash is no longer in the list.", "这个贮藏已经不在列表里了。")}};
}

// Git keeps the new files of a stash in a commit that has nothing else.
QList<FileChange> untrackedFiles(const StashEntry& entry, const Location& repo) {
    if (!entry.untracked) return {};
    QList<FileChange> files = changesSince(emptyTree(*entry.untracked), entry.untracked, repo);
    for (FileChange& file : files) file.kind = FileChange::Kind::untracked;
    return files;
}

}  // namespace

// While another program locks the index, `git stash` does nothing and says nothing, or in later versions no reason. This
// waits for the lock, or fails with the reason.
static void waitForIndex(const Location& repo) { runData({"update-index", "--force-write-index"}, repo); }

QString alsoInStash(const StashEntry& entry) {
    return fill(say("Your local changes are also in git's stash: “%1”.", "你的本地改动也保存在贮藏里：“%1”。"), entry.shortMessage());
}

// Makes a stash. It is in the list before Git sets the files back, which may fail half-way.
static void push(const QStringList& command, const QList<StashEntry>& before, const Location& repo) {
    try {
        runData(command, repo);
    } catch (Failure& failure) {
        const QList<StashEntry> after = stashes(repo);
        if (after != before && !after.isEmpty()) failure.text += '\n' + alsoInStash(after.first());
        const bool hasReason = failure.isOutput && !says(failure, Said::indexNotWritten);
        if (hasReason || after != before) throw;
        waitForIndex(repo);
        runData(command, repo);
    }
}

std::optional<StashEntry> stash(const QString& message, bool includeUntracked, const Location& repo) {
    const AssumedAside assumed(repo);
    const AnnouncedAside aside(repo);
    refuseWhatAStashForgets(repo);
    WorkingTree::acceptUneditedFiles(repo);
    const QList<StashEntry> before = stashes(repo);
    QStringList command = {"stash", "push", "--quiet"};
    if (includeUntracked) command << "--include-untracked";
    const QString text = trim(message).toString();
    if (!text.isEmpty()) command << "--message" << text;

    const Shield shield;
    push(command, before, repo);
    const QList<StashEntry> after = stashes(repo);
    const bool isNew = !after.isEmpty() && (before.isEmpty() || after.first().hash != before.first().hash);
    return isNew ? std::optional(after.first()) : std::nullopt;
}

// Applies a stash or changes nothing: Git writes new files first, and if it then refuses the others, the new ones would be in the
// way next time.
static void applyWhole(const QString& stash, const Location& repo) {
    // Most stashes have no new files.
    const QStringList fresh =
        quietly([&] { return namesIn(runData({"ls-tree", "-r", "--name-only", "--full-tree", "-z", stash + "^3"}, repo)); });
    refuseToOverwrite(fresh, repo);
    refuseLossByApplying(stash, repo);
    try {
        runData({"stash", "apply", "--quiet", stash}, repo);
    } catch (const Failure& failure) {
        if (isBlockedByLocalChanges(failure.text)) removeUnknown(fresh, repo);
        if (!failure.isOutput) waitForIndex(repo);
        throw;
    }
}

// Git has staged the new files of the stash as they are on the disk; renamed ones got what has come in under the old name. These
// stay as they are.
static void keepAsGitAdded(WorkingTree::IndexEntryMap& again, const QString& stash, const Location& repo) {
    const auto added = WorkingTree::indexEntries(again.keys(), repo);
    const auto edited = WorkingTree::changesBetween(stash + "^2", stash, repo);
    again.removeIf([&](const auto& entry) {
        const auto& now = added[entry.key()];
        return now && (!edited.contains(entry.key()) || edited[entry.key()].to != now);
    });
}

// Applies a stash and stages again what was staged. Git's own `--index` would forget what the user has staged since.
void bringBack(const QString& stash, const Location& repo) {
    const AnnouncedAside aside(repo);
    const auto staged = WorkingTree::changesBetween(stash + "^1", stash + "^2", repo);
    const WorkingTree::IndexEntryMap present = WorkingTree::indexEntries(staged.keys(), repo);
    WorkingTree::IndexEntryMap again, fresh;
    for (const auto& [path, change] : staged.asKeyValueRange())
        if (present.value(path) == change.from || !change.to) (change.from ? again : fresh).insert(path, change.to);

    const Shield shield;
    applyWhole(stash, repo);
    if (!fresh.isEmpty()) keepAsGitAdded(fresh, stash, repo);
    again.insert(fresh);
    // What was staged of files that have moved on goes on top of them.
    QStringList moved;
    for (const auto& [path, change] : staged.asKeyValueRange())
        if (change.from && change.to && present.value(path) && present[path] != change.from && present[path] != change.to)
            moved.append(path);
    for (const QString& path : patch(moved, stash + "^1", stash + "^2", PatchPlace::index, repo))
        again.insert(path, present[path]);
    if (!again.isEmpty()) WorkingTree::writeIndexEntries(again, repo);
    if (!again.isEmpty() || !moved.isEmpty()) WorkingTree::refreshIndex(repo);
}

void applyStash(const StashEntry& entry, bool pop, const Location& repo) {
    locate(entry, repo);
    const Shield shield;
    bringBack(entry.hash, repo);
    if (pop) dropStash(entry, repo);
}

void dropStash(const StashEntry& entry, const Location& repo) {
    runData({"stash", "drop", "--quiet", fill("stash@{%1}", locate(entry, repo).index)}, repo);
}

void storeStash(const StashEntry& entry, const Location& repo) {
    runData({"stash", "store", "--quiet", "--message", entry.message, entry.hash}, repo);
}

StashEntry listStash(const QString& hash, const QString& message, const Location& repo) {
    const QString place = quietly([&] { return currentBranch(repo); }).value_or("(no branch)");
    const StashEntry entry{.hash = hash, .message = fill("On %1: %2", place, message)};
    storeStash(entry, repo);
    return entry;
}

// Only on this machine.
static Location stashLog(const Location& gitDirectory) {
    const auto common = HostFiles::readRegularFile(gitDirectory.child("commondir"));     // of a linked worktree
    const QString folder = common ? join(gitDirectory.path(), dropLineEnd(pathFromBytes(*common))) : gitDirectory.path();
    return Location::folder(folder).child("logs/refs/stash");
}

// Of a line of a log: "… <a@example.org> 1700000000 +0100", and behind a tab what was done.
static qint64 timeOf(QByteArrayView line) {
    const QByteArrayView who = fields(line, '\t', 2)[0];
    const qsizetype zone = who.lastIndexOf(' '), time = who.first(std::max<qsizetype>(zone, 0)).lastIndexOf(' ');
    return time < 0 ? 0 : who.sliced(time + 1, zone - time - 1).toLongLong();
}

std::optional<StashEntry> leftAside(const Location& gitDirectory) {
    if (gitDirectory.isRemote()) return {};
    const auto log = HostFiles::readRegularFile(stashLog(gitDirectory));
    if (!log || log->isEmpty()) return {};
    const QByteArrayView last = records(*log, '\n').back();
    const auto halves = fields(last, '\t', 2), names = fields(halves[0], ' ', 3);
    if (halves.size() < 2 || names.size() < 3) return {};
    const StashEntry entry{.hash = QString::fromLatin1(names[1]), .message = trimmedText(halves[1])};
    return entry.shortMessage().startsWith(asideMark) ? std::optional(entry) : std::nullopt;
}

// Without asking Git, which may be slow. What a host has nobody can say.
static bool mayHaveStashes(const Location& repo) {
    return repo.isRemote() || files::exists(stashLog(Location::folder(gitFolder(repo.path()))).path());
}

// By their hashes, since another Git may take one back while it is looked into. Scripts that call each other stash one after
// another.
static QStringList latestStashes(const Location& repo) {
    const QByteArray latest = runData({"stash", "list", "--format=%H", "--max-count=3"}, repo);
    return QString::fromLatin1(latest).split('\n', Qt::SkipEmptyParts);
}

std::optional<QByteArray> beforeStash(const QString& path, const QByteArray& was, const std::optional<QByteArray>& now,
                                      const Location& repo) {
    if (!mayHaveStashes(repo)) return {};
    const qint64 limit = std::max(mostEditedBytes, qint64(was.size()));
    const auto isKept = [&](const SideBytes& version, const std::optional<QByteArray>& onDisk) {
        const auto stored = version.ifRead();
        return stored && onDisk ? isStoredAs(*stored, *onDisk, path, repo) : !stored && !onDisk;
    };
    const auto before = [&](const QString& stash, const SideBytes& stashed) -> std::optional<QByteArray> {
        if (!stashed.exists()) {                   // it may have been new
            const bool wasNew = isKept(readBlob(stash + "^3", path, repo, limit), was);
            return wasNew ? std::optional(QByteArray()) : std::nullopt;
        }
        const SideBytes first = readBlob(stash + "^1", path, repo, limit);
        const bool hasChanges = first.ifRead() != stashed.ifRead();              // else it has those of other files only
        if (!hasChanges || !isKept(stashed, was)) return {};
        return first.exists() ? runData({"cat-file", "--filters", stash + "^1:" + path}, repo) : QByteArray();
    };
    try {
        const QStringList stashes = latestStashes(repo);
        if (stashes.isEmpty()) return {};
        const auto [stashed, staged] = readBlobs({stashes.first(), path}, {":0", path}, repo, limit);
        if ((!stashed.exists() && now) || !isKept(staged, now)) return {};
        auto found = before(stashes.first(), stashed);
        for (const QString& stash : stashes.mid(1))
            if (!found) found = before(stash, readBlob(stash, path, repo, limit));
        return found;
    } catch (const Error&) {                       // a filter has failed, or the host
    }
    return {};
}

// All working trees of a repository share one list. A stash that was made in this one has set its files back, which its own log
// tells.
static bool hasSetBack(const QByteArray& log, qint64 stashed) {
    constexpr qint64 longest = 10;                 // seconds between both
    return !log.isEmpty() &&
           std::ranges::any_of(records(log, '\n') | std::views::reverse | std::views::take(8), [&](const QByteArrayView line) {
        const qint64 since = timeOf(line) - stashed;
        return line.endsWith("reset: moving to HEAD") && since >= 0 && since < longest;
    });
}

QStringList youngStashes(const QByteArray& list, const std::optional<QByteArray>& log, qint64 after, qint64 now) {
    constexpr qint64 longest = 30;                 // seconds
    QStringList all;
    if (list.isEmpty()) return all;
    for (const QByteArrayView line : records(list, '\n') | std::views::reverse) {
        const qint64 time = timeOf(line);
        if (now - time > longest || time <= after) break;
        const auto names = fields(line, ' ', 3);
        if (names.size() == 3 && (!log || hasSetBack(*log, time))) all.append(QString::fromLatin1(names[1]));
    }
    return all;
}

QStringList youngStashes(qint64 after, const Location& repo) {
    const Location gitDirectory = Location::folder(gitFolder(repo.path()));
    const auto list = HostFiles::readRegularFile(stashLog(gitDirectory));
    const QStringList all = youngStashes(list.value_or(QByteArray()), {}, after, QDateTime::currentSecsSinceEpoch());
    const auto has = [&](const char* name) { return files::exists(gitDirectory.child(name).path()); };
    // Git notes no reset of a detached HEAD.
    const bool isOnBranch = HostFiles::readRegularFile(gitDirectory.child("HEAD")).value_or(QByteArray()).startsWith("ref:");
    if (all.isEmpty() || (!has("commondir") && !has("worktrees")) || !isOnBranch || isUsingFiles(repo)) return all;
    const auto log = HostFiles::readRegularFile(gitDirectory.child("logs/HEAD"));
    return youngStashes(*list, log.value_or(QByteArray()), after, QDateTime::currentSecsSinceEpoch());
}

StashedFile fileInStash(const QString& stash, const QString& path, const Location& repo) {
    try {
        const auto [before, stashed] = readBlobs({stash + "^1", path}, {stash, path}, repo, mostEditedBytes);
        const auto onDisk = [&](const QString& commit) { return runData({"cat-file", "--filters", commit + ':' + path}, repo); };
        if (!stashed.exists()) {                   // it may have been new
            const bool isNew = readBlob(stash + "^3", path, repo, mostEditedBytes).state == SideBytes::State::read;
            return isNew ? StashedFile{{}, onDisk(stash + "^3")} : StashedFile();
        }
        if (before.ifRead() == stashed.ifRead()) return {};
        return {before.exists() ? std::optional(onDisk(stash + "^1")) : std::nullopt, onDisk(stash)};
    } catch (const Error&) {                       // it has just been taken back, or a filter has failed
        return {};
    }
}

QList<FileChange> stashChanges(const StashEntry& entry, const Location& repo) {
    auto [changes, untracked] = inParallel([&] { return changesSince(entry.base, entry.hash, repo); },
                                           [&] { return untrackedFiles(entry, repo); });
    addUntracked(changes, untracked);
    return changes;
}

}  // namespace Git
}  // namespace qorv
