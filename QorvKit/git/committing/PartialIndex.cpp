/*
 * Turns files that go into a commit without some of their lines into Git objects and index
 * entries, and can build a whole index in a folder of its own. For each file the left-out lines
 * are found again in its present versions, the remaining text is stored as an object, and its name
 * is joined to a file mode. Those entries reach the index through the `committed` map of an
 * OwnIndex. The objects must be stored before an index names them.
 */
#include "git/committing/PartialIndex.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/committing/FollowedLines.h"
#include "git/committing/IndexEntries.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"

namespace qorv::WorkingTree {

namespace {

// `bytes`: the file without the changes that the user left out. Answers with the name of the object.
QString store(const std::optional<QByteArray>& bytes, bool keepsBytes, const PartialFile& file, const Location& repo) {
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
    // Has to come before the test for a slash: "C:/repo/.git/index" has none in front and would be
    // taken for a path inside the repository.
    if (target && hasDriveLetterPrefix(path)) return target->location(path);
    if (!path.startsWith('/')) return repo.child(path);
    return target ? target->location(path) : Location::folder(path);
}

// A copy of the real index saves Git from reading every file again, since it knows their times.
void startFromLastCommit(const IndexEntryMap& committed, const Scratch& scratch, const Location& repo,
                         const Environment& environment) {
    // Without a copy the index is filled from the last commit, and before the first commit it
    // stays empty.
    if (!scratch.copy(indexFile(repo), "index"))
        if (const auto last = head(repo)) Git::runData({"read-tree", *last}, repo, {.environment = environment});
    writeIndexEntries(committed, repo, environment);
}

QString withMode(const std::optional<QString>& entry, const QString& object, const QString& path) {
    // A file without an entry gets "100644", so a new one becomes "100644,<object>".
    const auto mode = entry ? ordinaryMode(*entry) : "100644";
    if (!mode) throw Failure{{fill(say("“%1” can only be committed whole.", "“%1”只能整个提交。"), shownPath(lastName(path)))}};
    return *mode + ',' + object;
}

// Of the file as it lies there now, whatever it was when its lines were left out. None: it can only go whole, and may.
std::optional<QString> storePart(const PartialFile& file, const QString& head, const Location& repo) {
    FileChange change = file.change;
    // A file that seemed to go whole as deleted may lie there again, so it is read like an edited
    // one. If that fails, the answer is none.
    if (file.seemsWhole && change.kind == FileChange::Kind::deleted) change.kind = FileChange::Kind::modified;
    FileVersions versions;
    try {
        versions = versionsToCommit(change, repo);
    } catch (const Failure&) {
        if (!file.seemsWhole) throw;
        return {};
    }
    const SeenChange now = FollowedLines(head, repo).in(change, versions.sides, file.seen);
    return store(toCommit(now, versions.sides, repo), versions.keepsBytes, file, repo);
}

}  // namespace

IndexEntryMap partialEntries(const QList<PartialFile>& partial, const QMap<QString, EntryChange>& staged,
                             const std::optional<QString>& head, const Location& repo) {
    if (partial.isEmpty()) return {};
    const auto storeSome = [&](qsizetype from, qsizetype to) {
        QList<std::optional<QString>> objects;
        for (const PartialFile& file : partial.sliced(from, to - from))
            objects.append(storePart(file, head.value_or(QString()), repo));
        return objects;
    };
    QStringList paths;
    for (const PartialFile& file : partial) paths.append(file.change.path);
    const auto [stored, modes] = inParallel([&] { return inStretches(partial.size(), 1, storeSome); },
                                            [&] { return modesOnDisk(paths, repo); });
    // Asked only when the disk has not told the mode of each path, as for a file that is gone.
    const IndexEntryMap before = modes.size() < paths.size() ? indexEntries(paths, repo) : IndexEntryMap();
    QList<std::optional<QString>> objects;
    for (const auto& some : stored) objects += some;
    IndexEntryMap entries;
    for (qsizetype i = 0; i < paths.size(); i++) {
        const QString& path = paths[i];
        // Without an entry here, `indexFor` takes the path as a whole one, into `present` or
        // `gone`.
        if (!objects[i]) continue;
        // A staged change may have altered the mode or removed the entry, so the one from before
        // it counts.
        const auto last = staged.contains(path) ? staged[path].from : before.value(path);
        entries.insert(path, modes.contains(path) ? modes[path] + ',' + *objects[i] : withMode(last, *objects[i], path));
    }
    return entries;
}

// `folder` has to outlast the commit's start, since `commitFrom` moves the file "index" out of it.
Environment buildIndex(const OwnIndex& plan, const Scratch& folder, const Location& repo) {
    const Environment environment = {{"GIT_INDEX_FILE", hostPath(folder.url.child("index"))}};
    startFromLastCommit(plan.committed, folder, repo, environment);
    addToIndex(plan.present, repo, environment);
    IndexEntryMap gone;
    for (const QString& path : plan.gone) gone.insert(path, std::nullopt);
    writeIndexEntries(gone, repo, environment);
    return environment;
}

QString entryWithout(const PartialFile& file, const FileVersions& versions, const Location& repo) {
    const QString& path = file.change.path;
    // The lines are not searched for again here: `file.seen` has to fit these very versions, or
    // `store` throws.
    const QString object = store(withoutLeftOut(file.seen, versions.sides), versions.keepsBytes, file, repo);
    return withMode(indexEntries({path}, repo)[path], object, path);
}

}  // namespace qorv::WorkingTree
