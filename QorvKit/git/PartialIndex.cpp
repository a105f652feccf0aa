/*
 * Builds a separate index in a scratch folder, for a commit that takes only some of the changes.
 * Partly ticked files are composed and stored as objects first, so one that no longer fits its
 * picked lines stops the work before the new index is begun. That index is then set to the last
 * commit, the ticked files are added to it, and the entries of the partial files are finally
 * pointed at their stored objects.
 */
#include "git/PartialIndex.h"

#include "git/FileVersions.h"
#include "git/Git.h"
#include "git/IndexEntries.h"
#include "git/Staging.h"
#include "git/WorkingTree.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"

namespace qorv::WorkingTree {

namespace {

// Stores the file without the changes that the user left out. Answers with the name of the object.
QString storeWithout(const PartialFile& file, const Location& repo) {
    const auto [sides, keepsBytes] = versionsToCommit(file.change, repo);
    // Carries the left-out lines over to the text as it was read just now. If even one cannot be
    // placed again, the whole file fails, rather than a line being committed that the user
    // excluded.
    const auto [excluded, lost] = remap(file.excluded, sides.oldText, sides.newText, sides.hunks);
    const auto bytes = lost == 0 ? compose(sides, excluded) : std::nullopt;
    if (!bytes) {
        throw Failure{{fill(say("“%1” changed after its lines were picked. Look at it again before committing.",
                                "“%1”在选好行之后又改过了。请再看一眼再提交。"),
                            shownPath(lastName(file.change.path)))}};
    }
    return storeVersion(*bytes, file.change.path, keepsBytes, repo);
}

Location indexFile(const Location& repo) {
    const QString path = dropLineEnd(pathFromBytes(Git::runData({"rev-parse", "--git-path", "index"}, repo)));
    const auto target = repo.sshTarget();
    // A path such as C:/repo/.git/index has no leading slash, so it must be caught before the next
    // line takes it for one relative to the repository.
    if (target && hasDriveLetterPrefix(path)) return target->location(path);
    if (!path.startsWith('/')) return repo.child(path);
    return target ? target->location(path) : Location::folder(path);
}

// A copy of the real index saves Git from reading every file again, since it knows their times.
void startFromLastCommit(const std::optional<QString>& last, const QMap<QString, EntryChange>& staged, const Scratch& scratch,
                         const Location& repo, const Environment& environment) {
    // If the copy fails and there is no last commit either, the new index begins empty.
    if (!scratch.copy(indexFile(repo), "index") && last) Git::runData({"read-tree", *last}, repo, {.environment = environment});
    IndexEntryMap committed;
    // The copied index also holds what was staged. Putting each staged path back to its `from`
    // entry undoes that; without a `from`, the path was not in the last commit.
    for (const auto& [path, entry] : staged.asKeyValueRange()) committed.insert(path, entry.from);
    writeIndexEntries(committed, repo, environment);
}

}  // namespace

PartialIndex buildPartialIndex(const QList<FileChange>& whole, const QList<PartialFile>& partial, const std::optional<QString>& last,
                               const Scratch& scratch, const Location& repo) {
    QMap<QString, QString> objects;                // of the partial files
    QList<FileChange> changes = whole;
    for (const PartialFile& file : partial) {
        objects.insert(file.change.path, storeWithout(file, repo));
        changes.append(file.change);
    }

    const PartialIndex index{.environment = {{"GIT_INDEX_FILE", hostPath(scratch.url.child("index"))}}, .paths = touchedPaths(changes)};
    const QMap<QString, EntryChange> staged = stagedChanges(last, repo);
    startFromLastCommit(last, staged, scratch, repo, index.environment);
    // Must be read before addToIndex, while the entries are still those of the last commit. They
    // supply the mode of a partial file that has no entry afterwards.
    const IndexEntryMap committed = indexEntries(objects.keys(), repo, index.environment);

    QStringList present;
    IndexEntryMap entries;
    for (const QString& path : index.paths) {
        const EntryChange change = staged.value(path);
        // Such a path must stay out of `present`, or a file still on the disk would be tracked
        // again.
        if (change.from && !change.to && !change.inConflict)
            entries.insert(path, std::nullopt);
        else
            present.append(path);
    }
    addToIndex(present, repo, index.environment);

    const IndexEntryMap added = indexEntries(objects.keys(), repo, index.environment);
    for (const auto& [path, object] : objects.asKeyValueRange()) {
        const std::optional<QString> entry = added[path] ? added[path] : committed[path];
        const auto mode = entry ? ordinaryMode(*entry) : "100644";
        if (!mode) throw Failure{{fill(say("“%1” can only be committed whole.", "“%1”只能整个提交。"), shownPath(lastName(path)))}};
        entries.insert(path, *mode + ',' + object);
    }
    // Has to follow addToIndex, so that the composed objects replace the full content of the
    // partial files.
    writeIndexEntries(entries, repo, index.environment);
    return index;
}

}  // namespace qorv::WorkingTree
