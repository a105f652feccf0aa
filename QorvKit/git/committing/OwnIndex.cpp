#include "git/committing/OwnIndex.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/Scratch.h"

#include <unistd.h>

namespace qorv::WorkingTree {

namespace {

// The index is made beside that of the repository, and not in a temporary folder, which others may empty. It takes a process for
// what the shell itself can't do, and no more: one takes as long as Git needs for a fifth of the commit.
//
// A stop ends Git and its hooks, but not this script. So at the end it looks whether there is a commit, and brings the index up
// to date with it. It also does that when Git has made the commit and then failed, as in its last hook. Our commit is recognised
// by its tree.
//
// What is known of the index and the last commit was read before the index was locked. If another program has committed or staged
// something since, ours would take that back, so it has to be read again. The name of the last commit mostly stands in a file,
// which the shell reads itself. And Git never writes into the file of the index but puts another one in its place: as long as it
// is the one that this program still has open, nothing was staged.
//
// The hooks after the commit expect the index in its place, as in a terminal. Those that go on to another repository would take
// this index for the one there. So where there are any, Git finds scripts of ours in the place of all hooks. The first one after
// the commit finishes the index before it starts its hook.
//
// Git may also tidy up after the commit. It would throw away old objects that only the repository's own index still has.
//
// With a sparse checkout the index may hold a whole folder as one entry. `update-index` would put its files beside that entry,
// and the commit would have them twice, so it gets an index without such entries.
const char script[] = R"sh(finish='@RESTORE@ mv -f "$next" "$index.lock" && mv -f "$index.lock" "$index" 2>/dev/null'
putHooksAside() {
    hooks=$(git rev-parse --git-path hooks)
    [ -x "$hooks/post-commit" ] || [ -x "$hooks/post-rewrite" ] || return
    aside=$next.hooks
    rm -rf "$aside"
    mkdir "$aside" && cat >"$aside/post-commit" <<'@END@' && chmod +x "$aside/post-commit" || exit
#!/bin/sh
export GIT_CONFIG_PARAMETERS="$QORVEL_SETTINGS"
hook=$QORVEL_HOOK_FOLDER/${0##*/}
case $0 in
    */post-commit)
        next=${0%.hooks/*}
        index=${next%/*}/index
        eval "$QORVEL_FINISH" || { rm -f "$next"; : >"$next.hooks/failed"; }
        [ ! -d .git ] || index=.git/index
        GIT_INDEX_FILE=$index ;;
    */post-rewrite) unset GIT_INDEX_FILE ;;
esac
unset QORVEL_SETTINGS QORVEL_HOOK_FOLDER QORVEL_FINISH
[ ! -x "$hook" ] || exec "$hook" "$@"
@END@
    for hook in "$hooks"/*; do
        case $hook in *.sample | */post-commit) continue ;; esac
        [ ! -f "$hook" ] || [ ! -x "$hook" ] || cp "$aside/post-commit" "$aside/${hook##*/}" || exit
    done
    export QORVEL_SETTINGS="$GIT_CONFIG_PARAMETERS" QORVEL_HOOK_FOLDER="$hooks" QORVEL_FINISH="$finish"
}
look() {
    head=-
    { read -r head <.git/HEAD && read -r head <".git/${head#ref: }"; } 2>/dev/null
    case $head in *[!0-9a-f]*) head=$(git rev-parse --verify --quiet HEAD) ;; esac
}
run() {
    index=.git/index
    [ -d .git ] || index=$(git rev-parse --git-path index) || exit
    case $index in /*|[A-Za-z]:*) ;; *) index=$PWD/$index ;; esac
    next=${index%/*}/next-index.lock
    locked= own= aside=
    trap '[ -z "$own$aside" ] || rm -rf "$own" "$aside"; [ -z "$locked" ] || rm -f "$next" "$index.lock"' EXIT
    trap : HUP INT TERM PIPE
    for try in 1 2 3 4 5 6 7 8 9 10; do
        if (set -C; : >"$index.lock") 2>/dev/null; then locked=1; break; fi
        [ -e "$index.lock" ] || [ -w "${index%/*}" ] || break      # else somebody has let go of it just now
        sleep 0.2 2>/dev/null || sleep 1
    done
    if [ -z "$locked" ]; then
        if [ -e "$index.lock" ]
        then echo "fatal: Unable to create '$index.lock': File exists." >&2
        else echo "This file could not be made: $index.lock" >&2; fi
        exit 128
    fi
    look
    [ "$head" = @LAST@ ] || exit @OUTDATED@
    [ "$index" -ef @SEEN@ ] || [ "$(git -c diff.orderFile=/dev/null @COMPARE@ | cksum)" = "@STAGED@" ] || exit @OUTDATED@
    [ ! -e "${index%/*}/MERGE_HEAD" ] && [ ! -e "${index%/*}/CHERRY_PICK_HEAD" ] || exit @MERGING@
    [ ! -e "$next.lock" ] || rm -f "$next.lock"                    # of a Git that was killed: nobody else is here

    @LISTS@
    export GIT_INDEX_FILE="$next"
    @PREPARE@
    putHooksAside
    git -c gc.pruneExpire=never ${aside:+-c "core.hooksPath=$aside"} commit --cleanup=whitespace --file=- "$@" <"$lists/message"
    status=$?
    look
    if [ $status != 0 ]; then
        [ "$head" != @LAST@ ] || exit $status
        [ ! -e "$next" ] || [ "$(git rev-parse "$head^{tree}")" = "$(git write-tree)" ] || exit $status
    fi
    trap '' HUP INT TERM PIPE
    echo "$head"
    if [ -e "$next" ]; then eval "$finish" && locked= || echo outdated
    elif [ -e "$aside/failed" ]; then echo outdated
    else locked=; fi
    exit 0
}; run)sh";

const QString update = "git -c index.sparse=false update-index -z ";

// What the script exits with where Git doesn't.
constexpr int cannotAdd = 90, isMerging = 91, isOutdated = 92;

// Lists of paths and the like, as files for the script. A host gets them as one input, which `part` cuts into its parts, since
// each file would be an exchange of its own.
class Lists {
   public:
    explicit Lists(const Location& repo) {
        if (!repo.isRemote()) here.emplace(repo);
    }
    void add(const char* name, const QByteArray& list) {
        if (here) {
            here->folder.write(name, list);
        } else {
            cuts += fill("part %1 %2 %3\n", name, input.size(), list.size());
            input += list;
        }
    }
    QString commands() const {
        if (here) return "lists=" + quoteShell(here->folder.url.path());
        return R"sh(own=$(mktemp -d "${TMPDIR:-/tmp}/qorvel.XXXXXX") || exit
    lists=$own
    cat >"$own/input"
    part() { tail -c "+$(($2 + 1))" "$own/input" | head -c "$3" >"$own/$1"; }
)sh" + cuts;
    }

    QByteArray input;

   private:
    std::optional<ScratchFolder> here;
    QString cuts;
};

// The commands for what there is.
struct Steps {
    QString prepare, restore;
};

Steps stepsFor(const OwnIndex& index, qsizetype nameLength, Lists& lists) {
    Steps steps;
    const auto prepare = [&](const char* name, const QByteArray& list, const QString& command, const QString& failure = {}) {
        if (list.isEmpty()) return;
        lists.add(name, list);
        steps.prepare += fill("%1 <\"$lists/%2\" || exit %3\n", command, name, failure);
    };
    // The folder of the lists may be gone by the time that the hooks have ended, so they are opened before.
    auto restore = [&, file = 3](const char* name, const QByteArray& list, const QString& command) mutable {
        if (list.isEmpty()) return;
        lists.add(name, list);
        steps.prepare += fill("exec %1<\"$lists/%2\"\n", ++file, name);
        steps.restore += fill("%1 <&%2 && ", command, file);
    };
    if (index.folder) {
        steps.prepare = fill("mv -f %1 \"$next\" || exit\n", quoteShell(hostPath(index.folder->child("index"))));
    } else {
        // A copy saves Git from reading every file again: it knows their times, and judges by the one of the index itself.
        steps.prepare = "if [ -e \"$index\" ]; then cp -p \"$index\" \"$next\"; else rm -f \"$next\"; fi || exit\n";
        prepare("committed", indexInfo(index.committed, nameLength).lines, update + "--index-info");
        prepare("present", joined(index.present), update + "--add --remove --ignore-skip-worktree-entries --stdin",
                QString::number(cannotAdd));
        prepare("gone", joined(index.gone), update + "--force-remove --stdin");
    }
    const IndexInfo staged = indexInfo(index.staged, nameLength);
    restore("staged", staged.lines, update + "--index-info");
    restore("skipped", joined(staged.skipped), update + "--skip-worktree --stdin");
    restore("announced", joined(staged.announced),
            "git reset --quiet --intent-to-add --pathspec-from-file=- --pathspec-file-nul");
    return steps;
}

// Of the repository's objects.
qsizetype lengthOfNames(const OwnIndex& index) {
    for (const IndexEntryMap& entries : {index.staged, index.committed})
        for (const auto& entry : entries)
            if (entry) return entry->section(',', 1, 1).section(' ', 0, 0).size();
    return 40;
}

}  // namespace

QString onlyWhole() {
    return say("A merge or cherry-pick is in progress. It can only be committed whole.", "正在进行合并或拣选，只能整个提交。");
}

OwnIndex indexFor(const QStringList& ticked, const IndexEntryMap& partial, const QMap<QString, EntryChange>& staged,
                  const Location& repo) {
    const QSet<QString> taken(ticked.begin(), ticked.end());
    OwnIndex index;
    for (const auto& [path, change] : staged.asKeyValueRange())
        if (!taken.contains(path)) index.committed.insert(path, change.from);
    if (!index.committed.isEmpty()) index.staged = indexState(index.committed.keys(), repo);
    index.committed.insert(partial);
    for (const QString& path : ticked) {
        if (partial.contains(path)) continue;
        // Where nothing is staged in place of a file, the user stopped tracking it, though it may still lie there.
        const EntryChange change = staged.value(path);
        (change.from && !change.to && !change.inConflict ? index.gone : index.present).append(path);
    }
    return index;
}

std::optional<MadeCommit> commitFrom(const OwnIndex& index, const Start& start, const QByteArray& message,
                                     const QStringList& arguments, const Location& repo) {
    Lists lists(repo);
    lists.add("message", message);
    const Steps steps = stepsFor(index, lengthOfNames(index), lists);
    const QString commands = QString(script)
                                 .replace("@MERGING@", QString::number(isMerging))
                                 .replace("@OUTDATED@", QString::number(isOutdated))
                                 .replace("@SEEN@", fill("/proc/%1/fd/%2", getpid(), start.index.get()))
                                 .replace("@COMPARE@", stagedCommand({}).join(' '))
                                 .replace("@STAGED@", posixChecksum(start.staged))
                                 .replace("@LAST@", quoteShell(start.last.value_or(QString())))
                                 .replace("@RESTORE@", steps.restore)
                                 .replace("@PREPARE@", steps.prepare)
                                 .replace("@LISTS@", lists.commands());
    const QStringList command = {"-c", "i18n.commitEncoding=UTF-8", "-c", "alias.commit-own-index=!" + commands,
                                 "commit-own-index", "--quiet"};
    QByteArray output;
    try {
        output = Git::runData(command + arguments, repo, {.input = lists.input, .outlivesUs = true});
    } catch (const Git::Failure& failure) {
        if (failure.code == cannotAdd) return {};
        if (failure.code == isMerging) throw Failure{{onlyWhole()}};
        if (failure.code == isOutdated) throw OutdatedIndex();
        throw;
    }
    MadeCommit made;
    for (const QString& line : decode(output).split('\n', Qt::SkipEmptyParts)) {
        if (line == "outdated") made.hasOutdatedIndex = true;
        if (Git::isObjectName(line.toLatin1())) made.hash = line;
    }
    return made;
}

}  // namespace qorv::WorkingTree
