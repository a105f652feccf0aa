/*
 * Takes the user's edits out of the files, lets a step run, and joins them with its result.
 * Putting aside saves a base, a staged and an edited version of each file in a stash, then sets
 * the files back and records how to undo that. Bringing back splits the files: those that the step
 * has left alone are restored from the record, the others are joined by a second stash or a patch.
 * The first stash stays in the list until the edits are known to be in the files.
 */
#include "git/stashes/OwnEdits.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Repositories.h"
#include "git/WorkingTree.h"
#include "git/branches/AssumedFiles.h"
#include "git/branches/History.h"
#include "git/committing/IndexEntries.h"
#include "git/committing/UneditedFiles.h"
#include "git/files/Backups.h"
#include "git/files/RollBack.h"
#include "git/files/Undoing.h"
#include "git/rewriting/Patches.h"
#include "git/rewriting/Snapshot.h"
#include "git/stashes/Stash.h"
#include "git/status/RepoOperation.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

using Stage = FileChange::Stage;
using WorkingTree::IndexEntryMap;

// The text of an index entry begins with its mode, and 160000 is Git's mode for a submodule.
bool isSubmodule(const std::optional<QString>& entry) { return entry && entry->startsWith("160000,"); }

// Turns a thrown Error into a value, so that the caller can go on with what has to follow. Other
// exceptions pass through.
std::optional<Error> problemWith(const auto& action) {
    try {
        action();
    } catch (const Error& error) {
        return error;
    }
    return {};
}

// The base is what the file becomes once its edit is aside. Take A in the last commit, B in the
// index and C on the disk: a staged edit gives base A, staged B, edited C; an unstaged one gives
// base B, staged B, edited C.
EditedFiles versionsOf(const QList<FileChange>& edits, const Location& repo) {
    QStringList paths;
    for (const FileChange& edit : edits) paths.append(edit.path);
    EditedFiles files{.base = WorkingTree::indexEntries(paths, repo), .edited = versionsOnDisk(paths, repo)};
    files.staged = files.base;
    const auto staged = WorkingTree::stagedChanges("HEAD", repo);
    for (const FileChange& edit : edits)
        if (edit.stage == Stage::staged && staged.contains(edit.path)) files.base[edit.path] = staged[edit.path].from;
    // The index has an empty version of a file that was only announced (`--intent-to-add`); nobody has staged that.
    for (const auto& [path, state] : WorkingTree::indexState(paths, repo).asKeyValueRange())
        if (state && state->endsWith(",N")) files.staged[path] = std::nullopt;
    return files;
}

// A path that has no version still gets an entry, an empty one.
IndexEntryMap some(const QStringList& paths, const IndexEntryMap& versions) {
    IndexEntryMap found;
    for (const QString& path : paths) found.insert(path, versions.value(path));
    return found;
}

// A repository whose directory is not found counts as in operation, so that its index is left
// alone.
bool isInOperation(const Location& repo) {
    const auto directory = gitDirectory(repo);
    return !directory || currentOperation(*directory);
}

// `before` has the files as they were when the step began. A path has changed if its index entry
// is another one now, or if the disk differs from the index, since a step may write files without
// staging them.
QStringList changedSince(const IndexEntryMap& before, const Location& repo) {
    const IndexEntryMap now = WorkingTree::indexEntries(before.keys(), repo);
    const QSet<QString> edited = WorkingTree::unstagedChanges(repo);
    QStringList changed;
    for (const auto& [path, entry] : before.asKeyValueRange())
        if (now[path] != entry || edited.contains(path)) changed.append(path);
    return changed;
}

// If the user has renamed a file that the step has changed, the new name has to get those changes. The deletion and the new file
// are two edits here.
QStringList withNewNames(QStringList changed, const EditedFiles& files) {
    // With a renamed to b, a has a base and nothing staged, and b the reverse. If the step has
    // changed a, b is added. So is every other new file, as nothing here tells which of them was
    // a.
    const auto isDeleted = [&](const QString& path) { return files.base[path] && !files.staged[path]; };
    if (!std::ranges::any_of(changed, isDeleted)) return changed;
    for (const auto& [path, entry] : files.staged.asKeyValueRange())
        if (entry && !files.base[path] && !changed.contains(path)) changed.append(path);
    return changed;
}

// The step may have written a file anew with the same text. Its new time must not count as somebody else's edit.
void acceptNewTimes(WorkingTree::Record& record, const QStringList& changed) {
    // The changed files are left to join(). If the record kept them, undoing it would aim at the
    // versions from before the step.
    record.entries.removeIf([&](const WorkingTree::Entry& entry) { return changed.contains(entry.path); });
    QStringList paths;
    for (const WorkingTree::Entry& entry : record.entries) paths.append(entry.path);
    const auto now = WorkingTree::stamps(paths, record.files());
    for (qsizetype i = 0; i < paths.size(); i++)
        if (record.entries[i].after && now[i]) record.entries[i].after = now[i];
    if (!record.index) return;
    for (const QString& path : changed) {
        record.index->before.remove(path);
        record.index->after.remove(path);
    }
}

// Joins the edits with what the step has made of the same files.
void join(const QStringList& changed, const Aside& aside, const Location& repo) {
    if (changed.isEmpty()) return;
    if (isInOperation(repo)) {                     // the index may be in conflict, and is left alone
        // The first parent of the stash is the base, so this patch holds the staged and unstaged
        // edits together, and only the disk gets them.
        if (!patch(changed, aside.copy.hash + "^1", aside.copy.hash, PatchPlace::disk, repo).isEmpty()) throw Failure{};
        return;
    }
    const auto& [base, staged, edited] = aside.files;
    // This second stash has just the changed files and is not put in the list; the one in
    // `aside.copy` still has the whole set if joining fails.
    bringBack(stashOf({some(changed, base), some(changed, staged), some(changed, edited)}, repo), repo);
}

}  // namespace

Aside putAside(const QList<FileChange>& edits, const QString& message, const Location& repo) {
    const Shield shield;
    const EditedFiles files = versionsOf(edits, repo);
    const QString place = quietly([&] { return currentBranch(repo); }).value_or("(no branch)");
    const StashEntry copy{.hash = stashOf(files, repo), .message = fill("On %1: %2", place, message)};
    // In the list before a file is touched, so the edits can be found even if the program ends
    // during the next step.
    storeStash(copy, repo);
    WorkingTree::RolledBack done;
    const auto refusal = problemWith([&] { done = WorkingTree::setAside(edits, repo); });
    if (!refusal && !done.error) return {files, copy, done.record};
    // A file that could not be replaced cannot be put back either, and still has its edits.
    const auto areThere = [&] { return versionsOf(edits, repo) == files; };
    // The stash may go if the files have their edits: setAside threw and counts as having changed
    // nothing, the undo left no rest, or a comparison finds the same versions as before. Otherwise
    // it stays for the user.
    if (refusal || !WorkingTree::undo(done.record).rest || quietly(areThere)) dropStash(copy, repo);
    throw refusal ? *refusal : *done.error;
}

std::optional<Error> bringBack(const Aside& aside, const Location& repo) {
    const Shield shield;
    std::optional<Error> clash;
    WorkingTree::Record record = aside.record;
    bool isWhole = false;
    const auto problem = problemWith([&] {
        // Has to look before join and undo write anything, or their own writing would count as a
        // change of the step.
        QStringList changed = changedSince(aside.files.base, repo);
        if (!isInOperation(repo)) changed = withNewNames(changed, aside.files);
        acceptNewTimes(record, changed);
        // Caught on its own, so that the files that the step has left alone are restored even if
        // the others clash.
        clash = problemWith([&] { join(changed, aside, repo); });
        isWhole = !WorkingTree::undo(record).rest;
    });
    // `isWhole` is still false if something threw before the undo was through; stash and record
    // are then kept.
    if (!clash && !problem && isWhole) {
        aside.record.discard();
        return problemWith([&] { dropStash(aside.copy, repo); });
    }
    // the files show the conflicts, for the user to settle
    if (clash && isWhole && !isInOperation(repo) && !unmergedFiles(repo).isEmpty()) return clash;
    const QString kept = say("Some of your own changes clash with it. They are in git's stash: “%1”.",
                             "你自己的部分改动与它冲突，它们保存在贮藏里：“%1”。");
    return WorkingTree::Failure{{fill(kept, aside.copy.shortMessage())}};
}

void putBackWhole(const Aside& aside, const Location& repo) {
    const Shield shield;
    WorkingTree::Record record = aside.record;
    record.index.reset();
    QStringList paths;
    for (const WorkingTree::Entry& entry : record.entries) paths.append(entry.path);
    const auto now = WorkingTree::stamps(paths, record.files());
    // Whatever is on the disk now is declared to be expected, also in files that the step has
    // changed. With the old stamps it would look like somebody else's edit.
    for (qsizetype i = 0; i < paths.size(); i++) record.entries[i].after = now[i];
    if (WorkingTree::undo(record).rest) return;    // the stash has them
    aside.record.discard();
    dropStash(aside.copy, repo);
}

Carried carryEdits(const QList<FileChange>& edits, const QString& message, const std::function<void()>& step,
                   const Location& repo) {
    const Shield shield;
    if (edits.isEmpty()) return {.refusal = problemWith(step)};
    // If this throws, the step is not taken, and the error goes to the caller instead of into
    // `refusal`.
    const Aside aside = putAside(edits, asideMark + message, repo);
    const auto refusal = problemWith(step);
    return {refusal, bringBack(aside, repo)};
}

QList<FileChange> ownEdits(const Location& repo) {
    const auto staged = WorkingTree::stagedChanges("HEAD", repo);
    QList<FileChange> edits;
    for (const auto& [path, change] : staged.asKeyValueRange())
        if (!change.inConflict && !isSubmodule(change.from) && !isSubmodule(change.to))
            edits.append({.path = path, .stage = Stage::staged});
    QStringList others = WorkingTree::unstagedChanges(repo).values();
    // A file with staged and further unstaged changes is one edit, the staged one; versionsOf
    // reads its disk version anyway.
    others.removeIf([&](const QString& path) { return staged.contains(path); });
    for (const auto& [path, entry] : WorkingTree::indexEntries(others, repo).asKeyValueRange())
        // a file in conflict has no entry
        if (entry && !isSubmodule(entry)) edits.append({.path = path, .stage = Stage::unstaged});
    return edits;
}

Carried carryChanges(const QString& message, const std::function<void()>& step, const Location& repo) {
    // Lives until carryEdits has returned, so it covers the step and the bringing back.
    const AssumedUnchanged assumed(repo);
    WorkingTree::acceptUneditedFiles(repo);
    return carryEdits(ownEdits(repo), message, step, repo);
}

}  // namespace qorv::Git
