/*
 * Turns what the viewer shows, a whole file or a span of its lines, into a path, a line range and
 * a revision for the log to start from. An empty answer means that no commit can be named for it.
 * The source of the request decides the way: a commit leads to itself or its parent, the index to
 * its base, the working tree to the last commit. Lines that `areWorkingLines` picks out cannot be
 * answered from the shown document; for them `historyOfWorkingLines` reads the file and compares
 * it itself, which belongs on a background thread.
 */
#include "store/HistoryFilters.h"

#include "git/Files.h"
#include "git/Git.h"
#include "git/comparing/Conversions.h"
#include "git/comparing/LineDiff.h"
#include "git/comparing/LineRange.h"
#include "git/history/Changes.h"
#include "model/Project.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/briefly.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "remote/HostFiles.h"

namespace qorv {

using Kind = FileChange::Kind;

namespace {

// Looks for the present path only, so the old name of a renamed file finds nothing.
std::optional<FileChange> changeAt(const QString& path, const Project& project) {
    const auto changes = project.allChanges();
    auto found = std::ranges::find(changes, path, &FileChange::path);
    return found == changes.end() ? std::nullopt : std::optional(*found);
}

// Versions in the index are no commits, and the empty tree stands for "nothing committed yet".
bool isCommit(const QString& base) { return !base.startsWith(':') && base != Git::emptyTree(base); }

// A request may outlive the refresh that took its new file from the list.
bool isNew(const DiffRequest& request, const Project& project) {
    return isNotCommitted(request.path, project) || (request.kind == Kind::untracked && !changeAt(request.path, project));
}

HistoryFilter::Lines counted(int first, int last) { return {LineNumber::ofIndex(first), LineNumber::ofIndex(last)}; }

}  // namespace

// A path that is missing from the changes counts as committed, since an unchanged file is not
// listed there.
bool isNotCommitted(const QString& path, const Project& project) {
    const auto change = changeAt(path, project);
    return change && (change->kind == Kind::added || change->kind == Kind::untracked);
}

QString committedPath(const QString& path, const Project& project) {
    const auto change = changeAt(path, project);
    return change ? change->oldPath.value_or(path) : path;
}

std::optional<HistoryFilter> historyOfFile(const DiffRequest& request, const Project& project) {
    const QString oldPath = request.oldPath.value_or(request.path);
    if (std::holds_alternative<DiffRequest::Staged>(request.source)) {
        // A file added in the index is in no commit yet. A renamed one is asked for by its old
        // name, the only one that the last commit knows.
        return request.kind == Kind::added ? std::nullopt : std::optional(HistoryFilter{oldPath});
    }
    if (const auto* commit = std::get_if<DiffRequest::Commit>(&request.source)) {
        if (request.kind == Kind::deleted) {
            // The commit that deletes a file no longer contains it, so its history starts at the
            // parent, under the old name. Without a parent there is nothing to start from.
            return commit->parent ? std::optional(HistoryFilter{.path = oldPath, .rev = *commit->parent}) : std::nullopt;
        }
        const auto isThere = [file = join(request.root.path(), request.path)] { return files::exists(file); };
        // Starting at HEAD also shows what happened to the file after this commit, but needs the
        // path to be there still. Remote repositories are not checked, and a check without an
        // answer counts as missing; both start at the commit itself.
        const bool isStillThere = !request.root.isRemote() && briefly(isThere).value_or(false);
        return HistoryFilter{.path = request.path, .rev = isStillThere ? "HEAD" : commit->hash};
    }
    return isNew(request, project) ? std::nullopt : std::optional(HistoryFilter{committedPath(request.path, project)});
}

std::optional<HistoryFilter> historyOfLines(const ChosenLines& chosen, const DiffRequest& request, const DiffDocument* shown,
                                            const Project& project) {
    const auto lines = counted(chosen.first, chosen.last);
    const bool isLeft = chosen.side == Side::left;
    const QString oldPath = request.oldPath.value_or(request.path);
    auto at = [&](const QString& path, const std::optional<QString>& revision) {
        // All answers for a fixed version pass through here, so a missing parent, a version in the
        // index and the empty tree each end without a filter.
        return revision && isCommit(*revision) ? std::optional(HistoryFilter{path, lines, *revision}) : std::nullopt;
    };
    if (const auto* commit = std::get_if<DiffRequest::Commit>(&request.source)) {
        // The left side shows the parent under the old name, the right side the commit under the
        // new one.
        return isLeft ? at(oldPath, commit->parent) : at(request.path, commit->hash);
    }
    if (const auto* staged = std::get_if<DiffRequest::Staged>(&request.source)) {
        // The right side is the index, which is no commit, so only lines on the left can have a
        // history.
        return isLeft && request.kind != Kind::added ? at(oldPath, staged->base) : std::nullopt;
    }
    const auto* worktree = std::get_if<DiffRequest::Worktree>(&request.source);
    if (!worktree || isNew(request, project)) return {};
    if (isLeft) return at(oldPath, worktree->base);
    // The hunks lead from the right side to the left one. Only if the left one is HEAD are the
    // resulting numbers those of the last commit, which the filter below starts from.
    if (worktree->base != "HEAD" || !shown || !shown->left) return {};
    const auto committed = lineRange(chosen.first, chosen.last, shown->hunks, shown->left->lineCount());
    if (!committed) return {};
    return HistoryFilter{committedPath(request.path, project), counted(committed->first, committed->second)};
}

bool areWorkingLines(const ChosenLines& chosen, const DiffRequest& request) {
    if (std::holds_alternative<DiffRequest::File>(request.source)) return true;
    const auto* worktree = std::get_if<DiffRequest::Worktree>(&request.source);
    // Against HEAD the shown hunks are enough, and against the empty tree there is no older text
    // to compare; both are left to `historyOfLines`.
    return worktree && chosen.side == Side::right && worktree->base != "HEAD" && worktree->base != Git::emptyTree(worktree->base);
}

std::optional<HistoryFilter> historyOfWorkingLines(const ChosenLines& chosen, const QString& path, const QString& committedPath,
                                                   const Location& repo) {
    const auto readDisk = [&] { return HostFiles::read(repo.child(path)); };
    const auto readStored = [&] { return quietly([&] { return Git::blobOrNone("HEAD", committedPath, repo); }); };
    const auto [onDisk, stored] = inParallel(readDisk, readStored);
    if (!onDisk || !stored) return {};
    // The stored text is first brought into the form it would have on disk. Otherwise a file with
    // other line endings on disk would seem changed in each line, and no chosen line would find
    // its counterpart.
    const QByteArray committed = Git::asOnDisk(*stored, *onDisk, path, repo);
    const auto hunks = Git::diff(committed, onDisk, false);
    // A failed comparison and lines that are new on disk both end without a filter, and the caller
    // then says that the lines are not committed yet.
    const auto lines = hunks ? lineRange(chosen.first, chosen.last, *hunks, lineCount(committed)) : std::nullopt;
    return lines ? std::optional(HistoryFilter{committedPath, counted(lines->first, lines->second)}) : std::nullopt;
}

}  // namespace qorv
