/*
 * Stages again what was staged before a merge or rebase, for which Git sets local changes aside
 * and then brings back the files alone. The constructor records the index before the operation,
 * and the destructor compares it with the index afterwards. If the operation has stopped, the
 * destructor may keep Git's stash in the list instead, and ofStopped later rebuilds the record
 * from that stash.
 */
#include "git/branches/StagedAgain.h"

#include "git/Repositories.h"
#include "git/Revisions.h"
#include "git/branches/History.h"
#include "git/branches/Patches.h"
#include "git/branches/Snapshot.h"
#include "git/branches/Stash.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

#include <algorithm>

namespace qorv::Git {

namespace {

// Where Git keeps the local changes until a merge or rebase comes to its end. Then it forgets them,
// though only the files are back.
std::optional<QString> autostash(const Location& gitDirectory) {
    // The first file found wins. It holds the hash with a line end, which has to go.
    for (const char* name : {"MERGE_AUTOSTASH", "rebase-merge/autostash", "rebase-apply/autostash"})
        if (const auto hash = HostFiles::readRegularFile(gitDirectory.child(name))) return QString::fromLatin1(hash->trimmed());
    return {};
}

// stagedLeft recognises a stash by exactly this text.
const char message[] = "Staged before a merge or rebase";

void keep(const QString& stash, const Location& repo) {
    const QString place = currentBranch(repo).value_or("(no branch)");
    storeStash({.hash = stash, .message = fill("On %1: %2", place, message)}, repo);
}

void keepWhatIsNotOnDisk(const QMap<QString, WorkingTree::EntryChange>& staged, const Location& gitDirectory,
                         const Location& repo) {
    const auto stash = autostash(gitDirectory);
    if (!stash) return;
    // In a stash, "^2" is the index and the stash itself the files. A file staged as one version
    // and then edited to another has its staged version nowhere on the disk, so the stash is kept
    // for it.
    const QStringList edited = WorkingTree::changesBetween(*stash + "^2", *stash, repo).keys();
    if (std::ranges::any_of(edited, [&](const QString& path) { return staged.contains(path); })) keep(*stash, repo);
}

}  // namespace

static WorkingTree::IndexEntryMap editedNewFiles(const QMap<QString, WorkingTree::EntryChange>& staged, const Location& repo) {
    if (staged.isEmpty()) return {};
    QStringList paths = WorkingTree::unstagedChanges(repo).values();
    // An entry without "from" is new since HEAD. Its version on the disk is needed because Git
    // adds such a file again with the later edits, and stageAgain must recognise that.
    paths.removeIf([&](const QString& path) { return !staged.contains(path) || staged[path].from; });
    return paths.isEmpty() ? WorkingTree::IndexEntryMap() : versionsOnDisk(paths, repo);
}

// Has to be made while the index is still as the user left it. "edited" is computed from "staged",
// so the class must declare "staged" first.
StagedAgain::StagedAgain(const Location& repo)
    : repo(repo), staged(WorkingTree::stagedChanges("HEAD", repo)), edited(editedNewFiles(staged, repo)) {}

StagedAgain StagedAgain::ofStopped(const Location& repo) {
    const auto directory = gitDirectory(repo);
    const auto stash = directory ? autostash(*directory) : std::nullopt;
    // With nothing staged, the destructor has nothing to do.
    if (!stash) return {repo, {}, {}, {}};
    WorkingTree::IndexEntryMap edited;
    for (const auto& [path, change] : WorkingTree::changesBetween(*stash + "^2", *stash, repo).asKeyValueRange())
        edited.insert(path, change.to);
    return {repo, stash, WorkingTree::changesBetween(*stash + "^1", *stash + "^2", repo), edited};
}

// False: some did not fit, and are in the stash.
bool StagedAgain::stageAgain() const {
    const WorkingTree::IndexEntryMap present = WorkingTree::indexEntries(staged.keys(), repo);
    WorkingTree::IndexEntryMap again;
    EditedFiles moved;
    for (const auto& [path, change] : staged.asKeyValueRange()) {
        if (present[path] == change.to) continue;
        // Git has added a new file once more, as the disk has it.
        const bool isAdded = !change.from && present[path];
        if (isAdded && !edited.contains(path)) continue;     // all of it was staged
        // The staged entry can be written directly if it is a deletion, if the index still has the
        // version of the old commit, or if Git has added a new file from the disk. Otherwise the
        // operation changed the file: with 1 committed, 2 staged and 3 brought by the merge, the
        // patch from 1 to 2 is applied to 3.
        if (!change.to || present[path] == change.from || (isAdded && present[path] == edited[path])) {
            again.insert(path, change.to);
        } else {
            moved.base.insert(path, change.from);
            moved.staged.insert(path, change.to);
        }
    }
    bool isWhole = true;
    if (!moved.base.isEmpty()) {
        moved.edited = moved.staged;
        const QString copy = stashOf(moved, repo);
        const QStringList clashing = patch(moved.base.keys(), copy + "^1", copy + "^2", PatchPlace::index, repo);
        // A three-way patch that clashes can leave conflict entries in the index, so the entry
        // from before the patch is written over them below.
        for (const QString& path : clashing) again.insert(path, present[path]);
        isWhole = clashing.isEmpty();
        // With a stash from ofStopped no copy is needed: the answer false keeps the destructor
        // from dropping that one.
        if (!isWhole && !stash) keep(copy, repo);
    }
    if (!again.isEmpty()) WorkingTree::writeIndexEntries(again, repo);
    WorkingTree::refreshIndex(repo);
    return isWhole;
}

StagedAgain::~StagedAgain() {
    if (staged.isEmpty()) return;
    const Shield shield;
    // An exception that left a destructor would end the program.
    quietly([&] {
        const auto directory = gitDirectory(repo);
        if (!directory) return;
        // It is too early to stage while the operation is still going on.
        if (currentOperation(*directory)) {
            if (!stash) keepWhatIsNotOnDisk(staged, *directory, repo);
            return;
        }
        if (!unmergedFiles(repo).isEmpty()) return;          // Git keeps its stash then
        if (stageAgain() && stash) dropStash({.hash = *stash}, repo);
    });
}

std::optional<QString> stagedAside(const Location& gitDirectory, const Location& repo) {
    const auto stash = autostash(gitDirectory);
    if (!stash) return {};
    // The hash is looked up in the list, so the answer is empty if Git's stash was not stored
    // there.
    for (const StashEntry& entry : quietly([&] { return stashes(repo); }))
        if (entry.hash == *stash) return entry.shortMessage();
    return {};
}

std::optional<QString> stagedLeft(const Location& repo) {
    const QList<StashEntry> all = quietly([&] { return stashes(repo); });
    if (all.isEmpty() || all.first().shortMessage() != message) return {};
    // The stash counts while the parent of its base is HEAD; after a further commit it no longer
    // does.
    const bool isOfNow = resolveCommit(all.first().base + '^', repo) == resolveCommit("HEAD", repo);
    return isOfNow ? std::optional(all.first().shortMessage()) : std::nullopt;
}

}  // namespace qorv::Git
