/*
 * Turns raw folder changes into one call of `heard` that says whether Git's state changed or only
 * files did. One constructor watches a working tree with the Git folders in it, the other the Git
 * folders that lie elsewhere; each gives its `FolderWatch` a rule for how deep to go and a rule
 * for what a path means. What is ignored lives in `LeftOut`, which the watcher's callbacks and the
 * methods here share under its lock. The callbacks also note there when that knowledge may be out
 * of date, and `leaveOut` brings it up to date or asks for a new watch.
 */
#include "model/RepositoryWatch.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <algorithm>
#include <mutex>

namespace qorv {

struct RepositoryWatch::LeftOut {
    Ignored ignored;
    bool hasNewFolders = false, isDoubtful = false;
    std::mutex lock;

    bool holds(const QString& path) {
        std::lock_guard guard(lock);
        if (ignored.files.contains(path)) return true;
        if (ignored.folders.isEmpty()) return false;
        // Tries the path and then its parents: for "/w/build/x.o" that is the path itself,
        // "/w/build" and "/w". So a file counts as left out when any folder above it is ignored.
        for (qsizetype end = path.size(); end > 0; end = path.lastIndexOf('/', end - 1)) {
            if (ignored.folders.contains(path.first(end))) return true;
        }
        return false;
    }
    void doubt() {
        std::lock_guard guard(lock);
        isDoubtful = true;
    }
};

namespace {

enum class Meaning { nothing, file, gitState };

// Paths below a Git folder, without it.
Meaning meaningInGitFolder(QStringView path) {
    static const QStringList telling = {"HEAD", "index", "ORIG_HEAD", "MERGE_HEAD", "packed-refs"};
    // Comes first, or "refs/heads/main.lock" would count as a change of a branch.
    if (path.endsWith(u".lock")) return Meaning::nothing;
    // Outside of refs only the last name counts, so "worktrees/topic/HEAD" and "modules/lib/index"
    // tell something too. Without a slash `lastIndexOf` gives -1, and the whole path is the name.
    const bool tells = path.startsWith(u"refs/") || telling.contains(path.sliced(path.lastIndexOf(u'/') + 1));
    return tells ? Meaning::gitState : Meaning::nothing;
}

Depth depthInGitFolder(QStringView path) {
    if (path.startsWith(u"refs/")) return Depth::All;                    // a branch may be called "objects/new"
    const QStringView name = path.sliced(path.lastIndexOf(u'/') + 1);
    // "logs/HEAD" is still heard of, and counts as Git state by its last name.
    if (name == u"logs") return Depth::OnlyItself;
    return name == u"objects" || name == u"lfs" || name == u"hooks" ? Depth::Skip : Depth::All;
}

// The path below the folder, if it is there.
std::optional<QStringView> below(const QString& folder, const QString& path) {
    // The slash is checked so that "/w/repo-old/a" is not taken to be below "/w/repo". The size is
    // checked first, which keeps the index in range.
    if (path.size() <= folder.size() || path[folder.size()] != u'/' || !path.startsWith(folder)) return {};
    return QStringView(path).sliced(folder.size() + 1);
}

// Below the working tree's own Git folder, or that of a repository nested in it.
std::optional<QStringView> inGitFolder(const QString& workingTree, const QString& path) {
    static const QString folder = "/.git/";
    // The search starts where the working tree's path ends, so a ".git" further up in that path
    // doesn't count. With the tree "/w", "/w/lib/.git/HEAD" gives "HEAD".
    const qsizetype at = path.indexOf(folder, workingTree.size());
    if (at < 0) return {};
    return QStringView(path).sliced(at + folder.size());
}

std::function<void(Changes)> teller(RepositoryWatch::Heard heard, std::function<Meaning(const QString&)> meaning) {
    return [heard = std::move(heard), meaning = std::move(meaning)](const Changes& changes) {
        // When everything may have changed, there need not be any paths that tell, so this alone
        // counts as Git state and is passed on.
        bool files = false, gitState = changes.everything;
        for (const QString& path : changes.paths) {
            const Meaning found = meaning(path);
            files |= found == Meaning::file;
            gitState |= found == Meaning::gitState;
        }
        if (files || gitState) heard(gitState, changes.until);
    };
}

QStringList roots(const RepositoryWatch::GitFolders& folders) {
    if (folders.own == folders.shared) return {folders.own};
    // The shared folder is watched without its subfolders, so its refs have to be a root of their
    // own.
    return {folders.own, folders.shared, join(folders.shared, "refs")};
}

}  // namespace

std::optional<RepositoryWatch::GitFolders> RepositoryWatch::gitFoldersElsewhere(const Location& repo,
                                                                                const Location& gitDirectory) {
    const QString own = gitDirectory.path();
    // None for a remote repository, and for one whose Git folder is in its usual place, where the
    // watch of the working tree covers it.
    if (repo.isRemote() || own == join(realPath(repo.path()), ".git")) return {};
    const files::Contents shared = files::read(join(own, "commondir"), 65536);
    // Only a linked worktree has a "commondir". Without one, as in a submodule, the folder shares
    // with nobody and stands for both.
    if (shared.state != files::ReadState::Read) return GitFolders{own, own};
    const QString path = dropLineEnd(pathFromBytes(shared.bytes));
    // The path in it may be relative to the own folder: "../.." in "/r/.git/worktrees/topic" leads
    // to "/r/.git".
    return GitFolders{own, standardPath(path.startsWith('/') ? path : join(own, path))};
}

// The callbacks hold copies of the `leftOut` pointer and not `this`, so they don't depend on where
// the watch object is.
RepositoryWatch::RepositoryWatch(const QString& workingTree, Ignored ignored, Heard hear)
    : leftOut(std::make_shared<LeftOut>(std::move(ignored))), heard(std::move(hear)),
      watch({workingTree},
            [workingTree, leftOut = leftOut](const QString& folder) {
                if (const auto inside = inGitFolder(workingTree, folder)) return depthInGitFolder(*inside);
                // `inGitFolder` needs a slash after ".git", so the folder itself arrives here.
                if (folder.endsWith("/.git")) return Depth::All;
                return leftOut->holds(folder) ? Depth::Skip : Depth::Now;
            },
            [leftOut = leftOut, tell = teller(heard, [workingTree, leftOut = leftOut](const QString& path) {
                const auto inside = inGitFolder(workingTree, path);
                const Meaning meaning = inside                                              ? meaningInGitFolder(*inside)
                                        : path.endsWith("/.git") || leftOut->holds(path) ? Meaning::nothing
                                                                                         : Meaning::file;
                const bool namesIgnored = path.endsWith("/.gitignore") || (inside && *inside == u"info/exclude");
                // A new HEAD or index may bring other ignore files with it, so Git's state raises
                // doubt as well as the ignore files do.
                if (meaning == Meaning::gitState || namesIgnored) leftOut->doubt();
                return meaning;
            })](const Changes& changes) {
                // `holds` takes the same lock, which is not recursive, so the guard may only begin
                // after the check. The flag is set before `tell`, so whoever hears of the change
                // already finds the watch doubtful.
                if (!std::ranges::all_of(changes.newFolders, [&](const QString& folder) { return leftOut->holds(folder); })) {
                    std::lock_guard guard(leftOut->lock);
                    leftOut->hasNewFolders = true;
                }
                tell(changes);
            }) {}

bool RepositoryWatch::isDoubtful() const {
    std::lock_guard guard(leftOut->lock);
    return leftOut->isDoubtful || leftOut->hasNewFolders;
}

bool RepositoryWatch::leaveOut(const Ignored& now) {
    std::lock_guard guard(leftOut->lock);
    leftOut->isDoubtful = false;
    // The folders decided what the watch entered, so other folders need a new watch. New folders
    // are not forgotten here either: once there is one, the answer stays false for as long as this
    // watch lives. Files are only looked up when a change comes in, so they can be exchanged in
    // place.
    if (leftOut->hasNewFolders || leftOut->ignored.folders != now.folders) return false;
    leftOut->ignored.files = now.files;
    return true;
}

void RepositoryWatch::hearOfIgnoredFiles() {
    std::lock_guard guard(leftOut->lock);
    // Ignored folders stay left out, since the watch has not entered them.
    leftOut->ignored.files.clear();
}

// A folder ends with a slash: the disk is not asked here, which may be one that never answers.
void RepositoryWatch::follow(const QStringList& shown) {
    QStringList folders;
    for (const QString& path : shown) {
        const bool isFolder = path.endsWith('/');
        const QString itself = isFolder ? path.chopped(1) : path, folder = isFolder ? itself : parentPath(itself);
        // What is not left out is heard of by the main watch already. Of an ignored "/w/build/a.o"
        // the folder "/w/build" is followed, and several files in it add it once.
        if (leftOut->holds(itself) && !folders.contains(folder)) folders.append(folder);
    }
    // The same list again keeps the running watch, so calling this often costs little.
    if (std::exchange(followedFolders, folders) == folders) return;
    followed.reset();
    if (folders.isEmpty()) return;
    followed = std::make_unique<FolderWatch>(folders, [](const QString&) { return Depth::OnlyItself; },
                                             teller(heard, [](const QString&) { return Meaning::file; }));
}

RepositoryWatch::RepositoryWatch(const GitFolders& folders, Heard hear)
    : leftOut(std::make_shared<LeftOut>()), heard(std::move(hear)),
      watch(roots(folders),
            [folders](const QString& folder) {
                // Checked before anything else, because the own folder of a linked worktree
                // usually lies inside the shared one.
                if (folder == folders.own) return Depth::All;
                if (folder == folders.shared) return Depth::OnlyItself;
                const auto inside = below(folders.own, folder);
                return inside ? depthInGitFolder(*inside) : Depth::All;
            },
            teller(heard, [folders](const QString& path) {
                // The own folder goes first: "/r/.git/worktrees/topic/HEAD" is below both, and
                // only as "HEAD" of the own one does it count.
                if (const auto own = below(folders.own, path)) return meaningInGitFolder(*own);
                // What the other worktrees have checked out or staged is their own business.
                const auto shared = below(folders.shared, path);
                const bool tells = shared && (shared->startsWith(u"refs/") || *shared == u"packed-refs");
                return tells ? meaningInGitFolder(*shared) : Meaning::nothing;
            })) {}

}  // namespace qorv
