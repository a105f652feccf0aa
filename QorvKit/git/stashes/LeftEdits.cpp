/*
 * Finds the stashes that a step has left behind, and joins a stash with files that have changed
 * since it was made. Later lists are compared with the hashes noted before the step, so a
 * StashesBefore has to be made first. Bringing back works path by path, on the disk and then in
 * the index; what clashes in either goes into a smaller stash.
 */
#include "git/stashes/LeftEdits.h"

#include "git/Repositories.h"
#include "git/rewriting/JoinedVersions.h"
#include "git/rewriting/Snapshot.h"
#include "git/stashes/Stash.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "remote/FilesAsideThere.h"
#include "remote/HostFiles.h"

#include <ranges>

namespace qorv::Git {

using WorkingTree::IndexEntryMap;

StashesBefore::StashesBefore(const Location& repo) : repo(repo) {
    for (const StashEntry& entry : stashes(repo)) hashes.insert(entry.hash);
    const auto directory = hashes.isEmpty() ? std::nullopt : gitDirectory(repo);
    // The stash of a stopped operation may be in the list already. Taken out of the set, it counts
    // as added later.
    if (const auto stopped = directory ? autostash(*directory) : std::nullopt) hashes.remove(*stopped);
}

std::optional<StashEntry> StashesBefore::added() const {
    for (const StashEntry& entry : quietly([&] { return stashes(repo); }) | std::views::reverse)
        if (!hashes.contains(entry.hash)) return entry;
    return {};
}

LeftEdits StashesBefore::left() const {
    LeftEdits left{.unmerged = quietly([&] { return unmergedFiles(repo); }), .stash = added()};
    if (left.stash) left.files = quietly([&] { return stashChanges(*left.stash, repo); });
    return left;
}

std::optional<StashEntry> bringBackWhatFits(const StashEntry& entry, const Location& repo) {
    const Shield shield;
    const EditedFiles kept = editsIn(entry.hash, repo);
    const QStringList paths = kept.base.keys();
    const JoinedVersions edited = joinVersions(kept.base, versionsOnDisk(paths, repo), kept.edited, repo);
    QSet<QString> rest(edited.clashing.begin(), edited.clashing.end());
    for (const QString& path : writeVersions(edited.versions, repo)) rest.insert(path);

    const IndexEntryMap index = WorkingTree::indexEntries(paths, repo);
    const JoinedVersions staged = joinVersions(kept.base, index, kept.staged, repo);
    IndexEntryMap again = staged.versions;
    // A file that has failed on the disk keeps its index entry, and one whose joined version is
    // already in the index needs no writing.
    again.removeIf([&](const auto& version) { return rest.contains(version.key()) || version.value() == index[version.key()]; });
    for (const QString& path : staged.clashing) rest.insert(path);
    if (const auto directory = gitDirectory(repo); directory && !currentOperation(*directory))
        WorkingTree::writeIndexEntries(again, repo);
    WorkingTree::refreshIndex(repo);

    // If one of three files does not fit, a new stash gets that one; if none of the three fits,
    // the old stash simply stays.
    if (!rest.isEmpty() && rest.size() == paths.size()) return entry;
    std::optional<StashEntry> left;
    if (!rest.isEmpty()) {
        left = StashEntry{.hash = stashOf(some(kept, rest.values()), repo), .message = entry.message};
        // Stored before the old one is dropped, so a failure in between still leaves the edits in
        // the list.
        storeStash(*left, repo);
    }
    dropStash(entry, repo);
    return left;
}

std::optional<QString> autostash(const Location& gitDirectory) {
    for (const char* name : autostashFiles)
        if (const auto hash = HostFiles::readRegularFile(gitDirectory.child(name))) return QString::fromLatin1(hash->trimmed());
    return {};
}

}  // namespace qorv::Git
