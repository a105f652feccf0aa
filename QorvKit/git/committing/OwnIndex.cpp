#include "git/committing/OwnIndex.h"

#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"

namespace qorv::WorkingTree {

namespace {

// Gets its input as one file, which `part` cuts into parts. Ends with the status 90 when the files could not be added.
//
// A stop ends Git and its hooks, but not this script. So at the end it looks whether there is a commit, and brings the index up
// to date with it. It also does that when Git has made the commit and then failed, as in its last hook. Our commit is recognised
// by its tree.
//
// With a sparse checkout the index may hold a whole folder as one entry. `update-index` would put its files beside that entry,
// and the commit would have them twice, so it gets an index without such entries.
const char script[] = R"sh(update() { git -c index.sparse=false update-index -z "$@"; }
run() {
    index=$(git rev-parse --git-path index) || exit
    case $index in /*|[A-Za-z]:*) ;; *) index=$PWD/$index ;; esac
    own=$(mktemp -d "${TMPDIR:-/tmp}/qorvel.XXXXXX") || exit
    locked=
    trap 'rm -rf "$own"; [ -z "$locked" ] || rm -f "$index.lock"' EXIT
    trap : HUP INT TERM PIPE
    for try in 1 2 3 4 5 6 7 8 9 10; do
        if (set -C; : >"$index.lock") 2>/dev/null; then locked=1; break; fi
        [ -e "$index.lock" ] || [ -w "${index%/*}" ] || break      # else somebody has let go of it just now
        sleep 0.2 2>/dev/null || sleep 1
    done
    if [ -z "$locked" ]; then
        if [ -e "$index.lock" ]
        then echo "Another program is using the repository, or has crashed there. In that case, remove this file: $index.lock" >&2
        else echo "This file could not be made: $index.lock" >&2; fi
        exit 128
    fi

    cat >"$own/input"
    part() { tail -c "+$(($2 + 1))" "$own/input" | head -c "$3" >"$own/$1"; }
    @PARTS@
    export GIT_INDEX_FILE
    if [ "$QORVEL_INDEX" ]; then
        mv "$QORVEL_INDEX" "$own/made" || exit
        unset QORVEL_INDEX
        GIT_INDEX_FILE=$own/made/index
    else
        # A copy saves Git from reading every file again: it knows their times, and judges by the one of the index itself.
        GIT_INDEX_FILE=$own/index
        if [ -e "$index" ]; then cp -p "$index" "$own/index" || exit; fi
        [ ! -s "$own/committed" ] || update --index-info <"$own/committed" || exit
        update --add --remove --ignore-skip-worktree-entries --stdin <"$own/present" || exit 90
        [ ! -s "$own/gone" ] || update --force-remove --stdin <"$own/gone" || exit
    fi

    last=$(git rev-parse --verify --quiet HEAD)
    git commit --cleanup=whitespace --file="$own/message" "$@"
    status=$?
    made=$(git rev-parse --verify --quiet HEAD)
    if [ $status != 0 ]; then
        [ "$made" != "$last" ] && [ "$(git rev-parse "$made^{tree}")" = "$(git write-tree)" ] || exit $status
    fi
    trap '' HUP INT TERM PIPE
    git rev-list --parents --no-walk HEAD --
    cp -p "$GIT_INDEX_FILE" "$index.lock" &&
    GIT_INDEX_FILE=$index.lock &&
    { [ ! -s "$own/staged" ] || update --index-info <"$own/staged"; } &&
    { [ ! -s "$own/skipped" ] || update --skip-worktree --stdin <"$own/skipped"; } &&
    { [ ! -s "$own/announced" ] || )sh"
                      R"sh(git reset --quiet --intent-to-add --pathspec-from-file="$own/announced" --pathspec-file-nul; } &&
    mv -f "$index.lock" "$index" 2>/dev/null && locked= || echo outdated
    exit 0
}; run)sh";

// Collects the parts of the input, and the shell commands that cut them apart again. Most parts are empty, and need no command.
struct Input {
    QByteArray bytes;
    QString cuts;

    void add(const char* name, const QByteArray& part) {
        cuts += part.isEmpty() ? fill(": >\"$own/%1\"\n", name) : fill("part %1 %2 %3\n", name, bytes.size(), part.size());
        bytes += part;
    }
};

// Of the repository's objects.
qsizetype lengthOfNames(const OwnIndex& index) {
    for (const IndexEntryMap& entries : {index.staged, index.committed})
        for (const auto& entry : entries)
            if (entry) return entry->section(',', 1, 1).section(' ', 0, 0).size();
    return 40;
}

}  // namespace

OwnIndex indexFor(const QStringList& ticked, const QMap<QString, EntryChange>& staged, const Location& repo) {
    const QSet<QString> taken(ticked.begin(), ticked.end());
    OwnIndex index;
    for (const auto& [path, change] : staged.asKeyValueRange())
        if (!taken.contains(path)) index.committed.insert(path, change.from);
    if (!index.committed.isEmpty()) index.staged = indexState(index.committed.keys(), repo);
    for (const QString& path : ticked) {
        // Where nothing is staged in place of a file, the user stopped tracking it, though it may still lie there.
        const EntryChange change = staged.value(path);
        (change.from && !change.to && !change.inConflict ? index.gone : index.present).append(path);
    }
    return index;
}

std::optional<MadeCommit> commitFrom(const OwnIndex& index, const QByteArray& message, const QStringList& arguments,
                                     const Location& repo) {
    const qsizetype nameLength = lengthOfNames(index);
    const IndexInfo staged = indexInfo(index.staged, nameLength);
    Input input;
    input.add("message", message);
    input.add("committed", indexInfo(index.committed, nameLength).lines);
    input.add("present", joined(index.present));
    input.add("gone", joined(index.gone));
    input.add("staged", staged.lines);
    input.add("skipped", joined(staged.skipped));
    input.add("announced", joined(staged.announced));

    const QString alias = "alias.commit-own-index=!" + QString(script).replace("@PARTS@", input.cuts);
    const QStringList command = {"-c", "i18n.commitEncoding=UTF-8", "-c", alias, "commit-own-index", "--quiet"};
    const Environment environment = {{"QORVEL_INDEX", index.folder ? hostPath(*index.folder) : QString()}};
    QByteArray output;
    try {
        output = Git::runData(command + arguments, repo, {.environment = environment, .input = input.bytes, .outlivesUs = true});
    } catch (const Git::Failure& failure) {
        if (failure.code == 90) return {};
        throw;
    }
    MadeCommit made;
    for (const QString& line : decode(output).split('\n', Qt::SkipEmptyParts)) {
        if (line == "outdated") made.hasOutdatedIndex = true;
        if (Git::isObjectName(line.section(' ', 0, 0).toLatin1())) made.commits = line.split(' ');
    }
    return made;
}

}  // namespace qorv::WorkingTree
