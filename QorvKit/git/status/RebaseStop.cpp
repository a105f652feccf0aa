/*
 * Works out from the notes in Git's folder whether a rebase, or a series of picks or reverts, has
 * stopped, and why. Rebases by merging, rebases by patches and picks leave different notes, so
 * `rebaseStop` chooses among three readers. The other functions act on such a stop: they set
 * half-written files back to the index, have the commit applied after all, or take it out of Git's
 * list.
 */
#include "git/status/RebaseStop.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Repositories.h"
#include "git/WorkingTree.h"
#include "git/rewriting/JoinedVersions.h"
#include "git/rewriting/Snapshot.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

namespace qorv::Git {

using Reason = RebaseStop::Reason;
using WorkingTree::IndexEntryMap;

namespace {

// A missing file gives an empty string, like an empty one. Where its presence matters, callers
// read it directly.
QString noted(const Location& folder, const char* name) {
    return decode(HostFiles::readRegularFile(folder.child(name)).value_or(QByteArray())).trimmed();
}

QStringList commands(const Location& folder, const char* name) {
    QStringList lines = noted(folder, name).split('\n', Qt::SkipEmptyParts);
    lines.removeIf([](const QString& line) { return line.startsWith('#'); });
    return lines;
}

// "pick <commit> Subject", as Git writes its list, and "merge -C <commit> branch # Subject".
QString commitOf(const QString& command) {
    // In `merge -C <commit> topic` the second word is an option, so the third is taken. `exec
    // make` or `break` has no object name there and gives an empty string.
    const bool hasOption = command.section(' ', 1, 1).startsWith('-');
    const QString commit = command.section(' ', hasOption ? 2 : 1, hasOption ? 2 : 1);
    return isObjectName(commit.toLatin1()) ? commit : QString();
}

RebaseStop stopOfMerges(const Location& folder) {
    const QStringList done = commands(folder, "done");
    const QString stopped = noted(folder, "stopped-sha"), last = done.isEmpty() ? QString() : done.last(),
                  next = commands(folder, "git-rebase-todo").value(0);
    RebaseStop stop{.commit = stopped};
    if (!stopped.isEmpty()) {
        // Every string starts with the empty one, so the next line must name a commit first.
        // Comparing only the start allows for a shortened name in the list.
        stop.isNext = !commitOf(next).isEmpty() && stopped.startsWith(commitOf(next));
        const bool isEditing = HostFiles::readRegularFile(folder.child("amend")).has_value();
        stop.reason = stop.isNext ? Reason::notApplied : isEditing ? Reason::editing : Reason::applying;
        return stop;
    }
    const QString word = last.section(' ', 0, 0);
    // Without `stopped-sha` the last line done decides. `exec make test` gives a command with
    // `make test` as `what`, `break` or no line at all a pause, and `pick <commit>` a commit that
    // was not applied.
    stop.isNext = !last.isEmpty() && next == last;
    stop.commit = commitOf(last);
    stop.reason = word == "exec" ? Reason::command : stop.commit.isEmpty() ? Reason::pause : Reason::notApplied;
    if (stop.reason == Reason::command) stop.what = last.section(' ', 1);
    return stop;
}

// Whether the commit had a conflict that is settled now: Git remembers the versions that it was about.
bool wasInConflict(const QString& commit, const Location& repo) {
    const auto changes = WorkingTree::changesBetween(commit + '^', commit, repo);
    const QByteArray output = runData({"ls-files", "--resolve-undo", "-z"}, repo);
    for (const QByteArrayView record : records(output)) {
        const auto halves = fields(record, '\t', 2);         // "100644 <object> 3", a tab and the path
        const auto change = halves.size() == 2 ? changes.find(pathFromBytes(halves[1])) : changes.end();
        // Stage 3 is the side of the commit being applied. Only if it equals what this commit made
        // of the file was the conflict about it. A deleted file has no such version.
        if (change == changes.end() || !halves[0].endsWith('3') || !change->to) continue;
        if (halves[0].contains(change->to->section(',', 1).toLatin1())) return true;
    }
    return false;
}

RebaseStop stopOfPatches(const Location& folder, const Location& repo) {
    RebaseStop stop{.commit = noted(folder, "original-commit")};
    // A conflict that was settled in favour of what was there also brings nothing new. The last
    // test finds it, and the reason stays `applying`.
    if (!stop.commit.isEmpty() && unmergedFiles(repo).isEmpty() && bringsNothingNew(repo) && !wasInConflict(stop.commit, repo))
        stop.reason = Reason::notApplied;
    return stop;
}

// Git notes which commit comes next, but not whether the user has already committed that one by hand. A picked commit has the
// author and the time of the old one, and a revert names what it reverts.
RebaseStop stopOfPicks(RepoOperation operation, const Location& folder, const Location& repo) {
    RebaseStop stop{.reason = Reason::notApplied, .commit = commitOf(commands(folder, "todo").value(0))};
    if (stop.commit.isEmpty()) return {Reason::pause};
    // HEAD is where Git last noted it, so nothing has been committed since.
    if (WorkingTree::head(repo) == noted(folder, "abort-safety")) return stop;
    const auto log = [&](const char* format, const QString& commit) { return run({"log", "-1", format, commit, "--"}, repo); };
    const char* const origin = "--format=%an%n%ae%n%at";
    // The message of a revert holds the full name of the commit, so `%H` writes out one that the
    // list may have shortened.
    const bool isMade = operation == RepoOperation::revert
                            ? log("--format=%B", "HEAD").contains(log("--format=%H", stop.commit).trimmed())
                            : log(origin, "HEAD") == log(origin, stop.commit);
    return isMade ? RebaseStop{Reason::pause} : stop;
}

// `change`: a shell command that prints the new list. The old one is the file "$1".
void editList(const QString& change, const QString& line, const Location& repo) {
    // Git appends the path of its list to the editor command, which makes it `$1` of the function.
    // The new list replaces the old one only if the command succeeds. The line travels in the
    // environment, so the shell doesn't interpret quotes or `$` in a subject.
    const QString editor = fill("change() { %1 >\"$1.new\" && mv \"$1.new\" \"$1\"; }; change", change);
    runData({"rebase", "--edit-todo"}, repo, {.environment = {{"GIT_SEQUENCE_EDITOR", editor}, {"QORV_LINE", line}}});
}

bool isOfPatches(const Location& gitDirectory) {
    return HostFiles::readRegularFile(gitDirectory.child("rebase-apply/original-commit")).has_value();
}

}  // namespace

std::optional<RebaseStop> rebaseStop(const Location& repo) {
    const auto directory = gitDirectory(repo);
    const Underway now = directory ? underway(*directory) : Underway();
    if (now.operation != RepoOperation::rebase && !now.isPaused) return {};
    RebaseStop stop = now.operation != RepoOperation::rebase ? stopOfPicks(*now.operation, directory->child("sequencer"), repo)
                      : isOfPatches(*directory)              ? stopOfPatches(directory->child("rebase-apply"), repo)
                                                             : stopOfMerges(directory->child("rebase-merge"));
    // Without a commit `what` stays as the reader set it, say to the failed command.
    if (!stop.commit.isEmpty())
        stop.what = quietly([&] { return run({"log", "-1", "--format=%s", stop.commit, "--"}, repo).trimmed(); });
    return stop;
}

void clearHalf(const QString& from, const QString& to, const Location& repo) {
    const QStringList paths = WorkingTree::changesBetween(from, to, repo).keys();
    const IndexEntryMap committed = WorkingTree::indexEntries(paths, repo), present = versionsOnDisk(paths, repo);
    const IndexEntryMap before = versionsIn(from, paths, repo), after = versionsIn(to, paths, repo),
                        applied = joinVersions(before, committed, after, repo).versions;
    // Git may have been stopped after it had deleted a file, or before it had written any of it.
    const auto isHalf = [&](const QString& path) {
        // With `A` in the index and `B` as the outcome of the commit, a file that is missing,
        // empty or `B` goes back to `A`. One that holds `C` is left alone.
        const auto& now = present[path];
        return !now || WorkingTree::isEmptyFile(now) || now == applied.value(path);
    };
    IndexEntryMap written;
    for (const QString& path : paths)
        if (present[path] != committed[path] && isHalf(path)) written.insert(path, committed[path]);
    writeVersions(written, repo);
    WorkingTree::refreshIndex(repo);
}

void clearHalfApplied(const Location& repo) {
    const auto stop = rebaseStop(repo);
    if (!stop || stop->reason != Reason::notApplied || stop->isNext) return;
    // A pick stops at new files of the user, which may happen to be just what it would write.
    if (currentOperation(gitDirectory(repo).value()) != RepoOperation::rebase) return;
    clearHalf(stop->commit + '^', stop->commit, repo);
}

void applyOnceMore(const RebaseStop& stop, const Location& repo) {
    // With `isNext` Git tries the commit again by itself, and a second line would repeat it.
    if (stop.reason != Reason::notApplied || stop.isNext) return;
    const Location directory = gitDirectory(repo).value();
    const RepoOperation operation = currentOperation(directory).value_or(RepoOperation::rebase);
    if (operation == RepoOperation::cherryPick) return void(runData({"cherry-pick", stop.commit}, repo));
    if (operation == RepoOperation::revert) return void(runData({"revert", "--no-edit", stop.commit}, repo));
    // `--no-commit` leaves the outcome in the index, so that no commit is made here.
    if (isOfPatches(directory)) return void(runData({"cherry-pick", "--no-commit", stop.commit}, repo));
    editList("{ printf '%s\\n' \"$QORV_LINE\"; cat \"$1\"; }", commands(directory.child("rebase-merge"), "done").last(), repo);
}

void leaveOut(const RebaseStop& stop, const Location& repo) {
    // `sed` counts commands in its hold space, one `x` for each. Of `# note`, `pick a` and `pick
    // b` it deletes `pick a`, where the count is `x`. At `pick b` it is `xx`, and comments are not
    // counted.
    if (stop.reason == Reason::notApplied && stop.isNext) editList("sed '/^[^#]/{x;s/^/x/;/^x$/{x;d;};x;}' \"$1\"", {}, repo);
}

}  // namespace qorv::Git
