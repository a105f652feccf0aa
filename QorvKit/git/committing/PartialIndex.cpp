#include "git/committing/PartialIndex.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/committing/IndexEntries.h"
#include "platform/files/paths.h"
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
    if (target && hasDriveLetterPrefix(path)) return target->location(path);
    if (!path.startsWith('/')) return repo.child(path);
    return target ? target->location(path) : Location::folder(path);
}

// A copy of the real index saves Git from reading every file again, since it knows their times.
void startFromLastCommit(const IndexEntryMap& committed, const Scratch& scratch, const Location& repo,
                         const Environment& environment) {
    if (!scratch.copy(indexFile(repo), "index"))
        if (const auto last = head(repo)) Git::runData({"read-tree", *last}, repo, {.environment = environment});
    writeIndexEntries(committed, repo, environment);
}

QString withMode(const std::optional<QString>& entry, const QString& object, const QString& path) {
    const auto mode = entry ? ordinaryMode(*entry) : "100644";
    if (!mode) throw Failure{{fill(say("“%1” can only be committed whole.", "“%1”只能整个提交。"), shownPath(lastName(path)))}};
    return *mode + ',' + object;
}

}  // namespace

Environment buildIndex(const OwnIndex& plan, const QList<PartialFile>& partial, const QMap<QString, EntryChange>& staged,
                       const Scratch& folder, const Location& repo) {
    QMap<QString, QString> objects;                // of the partial files
    for (const PartialFile& file : partial) {
        const auto [sides, keepsBytes] = versionsToCommit(file.change, repo);
        objects.insert(file.change.path, store(toCommit(file.seen, sides, repo), keepsBytes, file, repo));
    }

    const Environment environment = {{"GIT_INDEX_FILE", hostPath(folder.url.child("index"))}};
    startFromLastCommit(plan.committed, folder, repo, environment);
    const IndexEntryMap before = indexEntries(objects.keys(), repo, environment);
    addToIndex(plan.present, repo, environment);

    IndexEntryMap entries;
    for (const QString& path : plan.gone) entries.insert(path, std::nullopt);
    const IndexEntryMap added = indexEntries(objects.keys(), repo, environment);
    for (const auto& [path, object] : objects.asKeyValueRange()) {
        const auto committed = staged.contains(path) ? staged[path].from : before[path];
        entries.insert(path, withMode(added[path] ? added[path] : committed, object, path));
    }
    writeIndexEntries(entries, repo, environment);
    return environment;
}

QString entryWithout(const PartialFile& file, const FileVersions& versions, const Location& repo) {
    const QString& path = file.change.path;
    const auto& [sides, keepsBytes] = versions;
    return withMode(indexEntries({path}, repo)[path], store(withoutLeftOut(file.seen, sides), keepsBytes, file, repo), path);
}

}  // namespace qorv::WorkingTree
