/*
 * Remembers what was staged before a merge or rebase and writes it to the index again afterwards.
 * The constructors compare versions while these are still known, from the index or from the
 * commits of an autostash; the destructor decides what to do with them. If the operation has
 * stopped, it keeps the autostash in the list. If it is over and the files are back without
 * conflicts, each staged version is set directly or patched onto what the step has made.
 */
#include "git/stashes/StagedAgain.h"

#include "git/Repositories.h"
#include "git/Revisions.h"
#include "git/rewriting/Patches.h"
#include "git/rewriting/Snapshot.h"
#include "git/stashes/Stash.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

#include <algorithm>

namespace qorv::Git {

namespace {

void keep(const QString& stash, const Location& repo) { listStash(stash, "Staged before a merge or rebase", repo); }

void keepWhatIsNotOnDisk(const QMap<QString, WorkingTree::EntryChange>& staged, const Location& gitDirectory,
                         const Location& repo) {
    const auto stash = autostash(gitDirectory);
    if (!stash) return;
    // The second parent of a stash is the index, the stash itself the disk. Where these are the
    // same for the staged files, the disk has it all and nothing needs keeping.
    const QStringList edited = WorkingTree::changesBetween(*stash + "^2", *stash, repo).keys();
    if (std::ranges::any_of(edited, [&](const QString& path) { return staged.contains(path); })) keep(*stash, repo);
}

}  // namespace

static WorkingTree::IndexEntryMap editedNewFiles(const QMap<QString, WorkingTree::EntryChange>& staged, const Location& repo) {
    if (staged.isEmpty()) return {};
    QStringList paths = WorkingTree::unstagedChanges(repo).values();
    // Leaves only files that are staged as new and were edited since. For them the index will
    // later show the disk version, and stageAgain has to recognize it.
    paths.removeIf([&](const QString& path) { return !staged.contains(path) || staged[path].from; });
    return paths.isEmpty() ? WorkingTree::IndexEntryMap() : versionsOnDisk(paths, repo);
}

static std::optional<StashEntry> listed(const QString& hash, const Location& repo) {
    for (const StashEntry& entry : quietly([&] { return stashes(repo); }))
        if (entry.hash == hash) return entry;
    return {};
}

StagedAgain::StagedAgain(const Location& repo, const std::optional<QString>& stash, const Changes& staged,
                         const WorkingTree::IndexEntryMap& edited)
    : repo(repo), stash(stash), staged(staged), edited(edited) {
    // `before` stays empty here. The destructor returns on the same condition, so areFilesBack
    // never reads it then.
    if (staged.isEmpty()) return;
    // The list has it since the operation stopped. From now on its being there tells that Git could not bring the files back.
    if (const auto entry = stash ? listed(*stash, repo) : std::nullopt) quietly([&] { dropStash(*entry, repo); });
    before.emplace(repo);
}

StagedAgain::StagedAgain(const Location& repo) : StagedAgain(repo, WorkingTree::stagedChanges("HEAD", repo)) {}

StagedAgain::StagedAgain(const Location& repo, const Changes& staged)
    : StagedAgain(repo, {}, staged, editedNewFiles(staged, repo)) {}

// Reads from the autostash what the index can no longer tell: from first to second parent is what
// was staged, from there to the stash what was edited later. `edited` has more than new files
// here, but stageAgain asks it only about added ones.
StagedAgain StagedAgain::ofStopped(const Location& repo) {
    const auto directory = gitDirectory(repo);
    const auto stash = directory ? autostash(*directory) : std::nullopt;
    if (!stash) return {repo, {}, {}, {}};
    WorkingTree::IndexEntryMap edited;
    for (const auto& [path, change] : WorkingTree::changesBetween(*stash + "^2", *stash, repo).asKeyValueRange())
        edited.insert(path, change.to);
    return {repo, stash, WorkingTree::changesBetween(*stash + "^1", *stash + "^2", repo), edited};
}

// A known autostash that is in the list again, or a new stash since the start, means that Git
// could not bring the files back.
bool StagedAgain::areFilesBack() const { return stash ? !listed(*stash, repo) : !before->added(); }

void StagedAgain::stageAgain() const {
    const WorkingTree::IndexEntryMap present = WorkingTree::indexEntries(staged.keys(), repo);
    WorkingTree::IndexEntryMap again;
    EditedFiles moved;
    for (const auto& [path, change] : staged.asKeyValueRange()) {
        if (present[path] == change.to) continue;
        // Git has added the new file as it is on the disk.
        const bool isAdded = !change.from && present[path];
        if (isAdded && !edited.contains(path)) continue;     // the disk has nothing but what was staged
        // Say 1 was committed and 2 staged. If the index has 1 again, 2 is simply written. If the
        // step has made it 3, the change from 1 to 2 is patched onto 3. A staged deletion is
        // repeated without a patch.
        if (!change.to || present[path] == change.from || (isAdded && present[path] == edited[path])) {
            again.insert(path, change.to);
        } else {
            moved.base.insert(path, change.from);
            moved.staged.insert(path, change.to);
        }
    }
    if (!moved.base.isEmpty()) {
        // The patch runs between the two parents, so the disk version plays no part and may equal
        // the staged one.
        moved.edited = moved.staged;
        const QString copy = stashOf(moved, repo);
        const QStringList clashing = patch(moved.base.keys(), copy + "^1", copy + "^2", PatchPlace::index, repo);
        // Where the patch clashes, the index gets back what it had before, and the staged version
        // stays in the listed stash.
        for (const QString& path : clashing) again.insert(path, present[path]);
        if (!clashing.isEmpty()) keep(copy, repo);
    }
    if (!again.isEmpty()) WorkingTree::writeIndexEntries(again, repo);
    WorkingTree::refreshIndex(repo);
}

StagedAgain::~StagedAgain() {
    if (staged.isEmpty()) return;
    const Shield shield;
    // Nothing may be thrown out of a destructor, which may also run because the step has failed.
    quietly([&] {
        const auto directory = gitDirectory(repo);
        if (!directory) return;
        if (currentOperation(*directory)) return keepWhatIsNotOnDisk(staged, *directory, repo);
        // Where the files clash, the stash of Git has the staged versions, too.
        if (unmergedFiles(repo).isEmpty() && areFilesBack()) stageAgain();
    });
}

// An autostash is in the list during a stop only if it was put there, so one that is not listed
// gives no message.
std::optional<QString> stagedAside(const Location& gitDirectory, const Location& repo) {
    const auto stash = autostash(gitDirectory);
    const auto entry = stash ? listed(*stash, repo) : std::nullopt;
    return entry ? std::optional(entry->shortMessage()) : std::nullopt;
}

}  // namespace qorv::Git
