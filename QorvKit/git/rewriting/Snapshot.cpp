#include "git/rewriting/Snapshot.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/branches/UnknownFiles.h"
#include "git/rewriting/ScratchIndex.h"
#include "platform/tasks/parallel.h"

#include <QRandomGenerator>

namespace qorv::Git {

const Environment ourselves = {{"GIT_AUTHOR_NAME", "Qorvel"},
                               {"GIT_AUTHOR_EMAIL", "qorvel@localhost"},
                               {"GIT_COMMITTER_NAME", "Qorvel"},
                               {"GIT_COMMITTER_EMAIL", "qorvel@localhost"}};

namespace {

QString commitTree(const QString& tree, const QStringList& parents, const Location& repo) {
    QStringList arguments = {"commit-tree", "-m", "Before a reset"};
    for (const QString& parent : parents) arguments += {"-p", parent};
    return run(arguments << tree, repo, {.environment = ourselves}).trimmed();
}

QString treeOfFiles(const QStringList& paths, const Location& repo) {
    const ScratchIndex index(repo);
    WorkingTree::addToIndex(paths, repo, index.environment());
    return index.tree();
}

// Git's own stash has those of the last commit, even if they are not tracked any more, and none of the others.
QStringList filesToAdd(const QString& revision, const Location& repo) {
    const UnknownFiles unknown = unknownFilesInPlaceOf(revision, repo);
    QStringList files = unknown.sameKind + unknown.otherKind;
    if (files.isEmpty()) return {};
    const QStringList stashed = unknownFilesInPlaceOf("HEAD", repo).sameKind;
    files.removeIf([&](const QString& path) { return stashed.contains(path); });
    return files;
}

}  // namespace

std::optional<QString> snapshotBeforeReset(const QString& revision, const Location& repo) {
    refuseWhatAStashForgets(repo);
    const auto [stash, files] = inParallel([&] { return run({"stash", "create"}, repo).trimmed(); },
                                           [&] { return filesToAdd(revision, repo); });
    if (files.isEmpty()) return stash.isEmpty() ? std::nullopt : std::optional(stash);

    // Git makes a stash with chosen new files only by hand: its parents are HEAD, the index and the new files.
    const QString tree = (stash.isEmpty() ? "HEAD" : stash) + "^{tree}";
    const QString index = stash.isEmpty() ? commitTree(tree, {"HEAD"}, repo) : stash + "^2";
    return commitTree(tree, {"HEAD", index, commitTree(treeOfFiles(files, repo), {}, repo)}, repo);
}

EditedFiles some(const EditedFiles& files, const QStringList& paths) {
    EditedFiles found;
    for (const QString& path : paths) {
        found.base.insert(path, files.base.value(path));
        found.staged.insert(path, files.staged.value(path));
        found.edited.insert(path, files.edited.value(path));
    }
    return found;
}

EditedFiles editsIn(const QString& stash, const Location& repo) {
    EditedFiles files;
    for (const auto& [path, change] : WorkingTree::changesBetween(stash + "^1", stash, repo).asKeyValueRange()) {
        files.base.insert(path, change.from);
        files.staged.insert(path, change.from);
        files.edited.insert(path, change.to);
    }
    for (const auto& [path, change] : WorkingTree::changesBetween(stash + "^1", stash + "^2", repo).asKeyValueRange()) {
        files.base.insert(path, change.from);
        files.staged.insert(path, change.to);
        // It was staged, and taken back on the disk since.
        if (!files.edited.contains(path)) files.edited.insert(path, change.from);
    }
    const auto fresh = resolveCommit(stash + "^3", repo);
    if (!fresh) return files;
    for (const auto& [path, change] : WorkingTree::changesBetween(emptyTree(*fresh), *fresh, repo).asKeyValueRange()) {
        files.base.insert(path, std::nullopt);
        files.staged.insert(path, std::nullopt);
        files.edited.insert(path, change.to);
    }
    return files;
}

WorkingTree::IndexEntryMap versionsOnDisk(const QStringList& paths, const Location& repo) {
    const ScratchIndex index(repo);
    index.read("HEAD");
    WorkingTree::addToIndex(paths, repo, index.environment());
    return WorkingTree::indexEntries(paths, repo, index.environment());
}

// One script, since on a host each command costs a way there and back. Its arguments are the lengths of the three parts of its
// input, and a number: the same edits put aside twice in one second would be one commit, and to drop one stash would drop both.
static const char stashScript[] = R"sh(make() {
    number=$4
    scratch=$(mktemp -d "${TMPDIR:-/tmp}/qorvel.XXXXXX") || exit
    trap 'rm -rf "$scratch"' EXIT
    cat >"$scratch/input"
    export GIT_INDEX_FILE="$scratch/index"
    git read-tree HEAD || exit
    part() {
        [ "$2" = 0 ] || tail -c "+$(($1 + 1))" "$scratch/input" | head -c "$2" |
            git -c index.sparse=false update-index -z --index-info || exit
        shift 2
        tree=$(git write-tree) && git commit-tree -m "Own edits" -m "$number" "$@" "$tree"
    }
    base=$(part 0 "$1" -p HEAD) && staged=$(part "$1" "$2" -p "$base") && part "$(($1 + $2))" "$3" -p "$base" -p "$staged"
}; make)sh";

QString stashOf(const EditedFiles& files, const Location& repo) {
    const WorkingTree::IndexEntryMap parts[] = {files.base, files.staged, files.edited};
    qsizetype nameLength = 40;
    for (const auto& versions : parts)
        for (const auto& entry : versions)
            if (entry) nameLength = entry->section(',', 1).size();
    QStringList command = {"-c", "alias.make-stash=!" + QString(stashScript), "make-stash"};
    QByteArray input;
    for (const auto& versions : parts) {
        const QByteArray lines = WorkingTree::indexInfo(versions, nameLength).lines;
        command += QString::number(lines.size());
        input += lines;
    }
    command += QString::number(QRandomGenerator::global()->generate64());
    return run(command, repo, {.environment = ourselves, .input = input}).trimmed();
}

}  // namespace qorv::Git
