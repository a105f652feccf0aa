/*
 * Answers, for a row of the file tree, which actions make sense, and gives the target each of them
 * needs. A file is mostly judged by the change in its own row; a folder has none, so anyFile()
 * looks through the project's index for files below it. Nothing is changed here: the results are
 * handed back for others to act on.
 */
#include "ui/sidebar/TreeRowActions.h"

#include "model/FileTreeIndex.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/briefly.h"

namespace qorv {

using Kind = FileChange::Kind;

// Calls `fn` with each file that Git does not ignore, and what has become of it, until that gives true.
template <class F>
static bool anyFile(const QString& folder, const Project& project, F fn) {
    // Without an index the answer is false, which means "none found" and not "none there"; callers
    // have to tell the two apart if it matters.
    if (!project.files.index) return false;
    QHash<QString, Kind> changes;
    // A path listed twice keeps its later entry, because insert() replaces the earlier one.
    for (const auto& change : project.allChanges()) changes.insert(change.path, change.kind);
    return std::ranges::any_of(project.files.index->paths, [&](const QString& path) {
        if (!isInside(path, folder) || project.files.index->ignoredFiles.contains(path)) return false;
        auto change = changes.constFind(path);
        // No change at all is passed on as none, so that `fn` can tell unchanged files from
        // changed ones.
        return fn(change == changes.cend() ? std::nullopt : std::optional(*change));
    });
}

bool isOnDisk(const TreeRow& row, const Project& project) {
    if (!row.isDirectory) return !row.change || row.change->kind != Kind::deleted;
    if (project.url.isRemote()) return true;
    // If the check gives no answer in time, the folder counts as there.
    return briefly([path = join(project.url.path(), row.path)] { return files::exists(path); }).value_or(true);
}

std::optional<IgnoreTarget> ignoreTarget(const TreeRow& row, const Project& project) {
    // The index is asked for explicitly, since anyFile() is false without one and the folder would
    // pass for new. One unchanged file among untracked ones is enough to rule a folder out: its
    // change is none, which differs from untracked.
    const bool isNew = row.isDirectory ? row.changedBelow > 0 && project.files.index
                               && !anyFile(row.path, project, [](auto change) { return change != Kind::untracked; })
                                       : row.change && row.change->kind == Kind::untracked;
    if (row.isIgnored || !isNew) return {};
    return IgnoreTarget{row.path, row.isDirectory};
}

std::optional<FileChange> changeToRollBack(const TreeRow& row, const Project& project) {
    const auto& changes = project.allChanges();    // staged ones come first
    const auto found = std::ranges::find(changes, row.path, &FileChange::path);
    return found == changes.end() || rollable({*found}).isEmpty() ? std::nullopt : std::optional(*found);
}

bool canStopTracking(const TreeRow& row, const Project& project) {
    if (row.isIgnored || row.path == ".gitignore") return false;         // which would have to ignore itself
    // An unchanged file carries no change and so counts as tracked.
    const auto isTracked = [](std::optional<Kind> change) { return change != Kind::untracked && change != Kind::deleted; };
    return row.isDirectory ? anyFile(row.path, project, isTracked)
                           : isTracked(row.change ? std::optional(row.change->kind) : std::nullopt);
}

std::optional<FileMove> moveOnto(const TreeRow& row, const QStringList& files, const Project& project) {
    if (project.url.isRemote()) return {};         // a folder of that name may be here, too
    const QString folder = row.isDirectory ? row.path : parentPath(row.path);
    const QString root = project.url.path();
    for (const auto& file : files) {
        if (!isInside(file, root)) continue;
        // With the root /w/app, the file /w/app/src/a.txt gives from = src/a.txt. Dropped on the
        // folder docs it goes to docs/a.txt, and with an empty folder, which is the root, to
        // a.txt.
        const QString from = file.sliced(root.size() + 1), to = folder.isEmpty() ? lastName(from) : join(folder, lastName(from));
        // Moving src onto src itself or onto src/lib is skipped, and the next file gets its turn.
        if (to == from || folder == from || isInside(folder, from)) continue;        // there already, or into itself
        return FileMove{from, to, !project.files.index || !project.files.index->paths.contains(from)};
    }
    return {};
}

}  // namespace qorv
