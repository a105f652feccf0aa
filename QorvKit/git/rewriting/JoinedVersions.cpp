/*
 * Joins two sets of file versions by the three-way rule and brings such versions onto the disk,
 * with scratch indexes as the place to work in. joinVersions settles a file by its entries alone
 * while one side has left it as it was, and leaves the rest to patch. writeVersions compares what
 * is wanted with versionsOnDisk, writes only what differs and compares again, so its answer rests
 * on the files and not on exit codes.
 */
#include "git/rewriting/JoinedVersions.h"

#include "git/rewriting/Patches.h"
#include "git/rewriting/ScratchIndex.h"
#include "git/rewriting/Snapshot.h"

namespace qorv::Git {

using WorkingTree::IndexEntryMap;

JoinedVersions joinVersions(const IndexEntryMap& base, const IndexEntryMap& ours, const IndexEntryMap& theirs,
                            const Location& repo) {
    JoinedVersions joined;
    EditedFiles both;                              // changed on both sides
    for (const auto& [path, before] : base.asKeyValueRange()) {
        const auto our = ours.value(path), their = theirs.value(path);
        // With base A, ours B and theirs A or B, the answer is B; with ours A and theirs C it is
        // C. A missing entry is compared like a version, so a deletion on one side wins over an
        // untouched file.
        if (their == before || their == our) {
            joined.versions.insert(path, our);
        } else if (our == before) {
            joined.versions.insert(path, their);
        } else if (before && our && their) {
            // In the stash made of these, `^1` holds base, `^2` holds staged and the stash itself
            // holds edited. So theirs has to go into staged, for the patch from `^1` to `^2` to
            // bring its changes onto ours.
            both.base.insert(path, before);
            both.staged.insert(path, their);
            both.edited.insert(path, our);
        } else {
            // Both sides differ and one of the three is absent, as when one edits what the other
            // deletes: there are no three texts to merge.
            joined.clashing.append(path);
        }
    }
    if (both.base.isEmpty()) return joined;
    const QString trees = stashOf(both, repo);
    const ScratchIndex index(repo);
    index.read(trees);
    const QStringList paths = both.base.keys(),
                      clashing = patch(paths, trees + "^1", trees + "^2", PatchPlace::index, repo, index.environment());
    joined.versions.insert(WorkingTree::indexEntries(paths, repo, index.environment()));
    for (const QString& path : clashing) joined.versions.remove(path);
    joined.clashing += clashing;
    return joined;
}

IndexEntryMap versionsIn(const QString& commit, const QStringList& paths, const Location& repo) {
    const ScratchIndex index(repo);
    index.read(commit);
    return WorkingTree::indexEntries(paths, repo, index.environment());
}

QStringList writeVersions(const IndexEntryMap& versions, const Location& repo) {
    const IndexEntryMap present = versionsOnDisk(versions.keys(), repo);
    IndexEntryMap written;
    QStringList changed, fresh, gone;
    for (const auto& [path, version] : versions.asKeyValueRange()) {
        if (version == present[path]) continue;
        // A file to be deleted keeps its present entry here, since `git rm` has to find the path
        // in the scratch index.
        written.insert(path, version ? version : present[path]);
        (!version ? gone : present[path] ? changed : fresh).append(path);
    }
    if (written.isEmpty()) return {};
    const ScratchIndex index(repo);
    index.read("HEAD");                            // `.gitattributes` of HEAD say how Git converts the files
    WorkingTree::writeIndexEntries(written, repo, index.environment());
    const auto checkOut = [&](const QStringList& options, const QStringList& paths) {
        if (paths.isEmpty()) return;
        // A file that cannot be written must not end the whole step; the comparison at the end
        // finds it.
        runData(QStringList{"checkout-index", "--quiet", "-z", "--stdin"} + options, repo,
                {.okStatuses = {0, 1, 128}, .environment = index.environment(), .input = WorkingTree::joined(paths)});
    };
    checkOut({"--force"}, changed);
    checkOut({}, fresh);                           // without force: a folder of that name may hold new files
    for (const QStringList& some : batches(gone))
        runData(QStringList{literalPathspecs, "rm", "--quiet", "--force", "--"} + some, repo,
                {.environment = index.environment()});
    QStringList left;
    const IndexEntryMap now = versionsOnDisk(written.keys(), repo);
    for (const QString& path : written.keys())
        if (now[path] != versions[path]) left.append(path);
    return left;
}

}  // namespace qorv::Git
