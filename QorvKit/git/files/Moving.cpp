/*
 * Renames or moves an item together with its index entries, and checks names typed for it. move
 * refuses targets that are taken, plans the new entries, makes missing folders and then takes one
 * of three ways: a plain rename for untracked items, a rename and an index write for tracked ones,
 * and `git mv` where submodules are involved. The plan is read before anything moves. If the index
 * can't be written afterwards, the item goes back and the new folders are removed.
 */
#include "git/files/Moving.h"

#include "git/WorkingTree.h"
#include "git/files/Backups.h"
#include "git/files/Folders.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::WorkingTree {

namespace {

// Both names lead to the same file: a change of letter case on a disk that ignores it.
bool isOneItem(const QString& a, const QString& b, const Location& repo) {
    if (lower(a) != lower(b)) return false;
    if (!repo.isRemote()) return files::sameItem(repo.child(a).path(), repo.child(b).path());
    const QString script =
        "inode() { set -f; set -- $(ls -di -- \"$1\"); echo \"$1\"; }\n[ \"$(inode%1)\" = \"$(inode%2)\" ] && echo 1 || echo 0";
    return runOnHost(fill(script, shellWords({a}), shellWords({b})), 1, repo).first() == "1";
}

// Renames in two steps: a disk that takes "readme" and "README" for the same name would see nothing to do.
const QString renameScript = R"sh(trap '' HUP
exists() { [ -e "$1" ] || [ -L "$1" ]; }
rename() {
  t=$1.qorvel-rename-$$
  mv -n -- "$1" "$t" || return
  if ! exists "$2" && mv -n -- "$t" "$2" && ! exists "$t"; then return; fi
  mv -n -- "$t" "$1"
  return 1
}
rename%1%2)sh";

// On a host, "readme" first gets a temporary name, so the test for "README" no longer finds the
// item itself. If something else has that name, the item goes back.
void renameItem(const QString& from, const QString& to, const Location& repo) {
    if (repo.isRemote())
        runOnHost(fill(renameScript, shellWords({from}), shellWords({to})), 0, repo);
    else
        files::moveItem(repo.child(from).path(), repo.child(to).path());
}

// An entry begins with its mode, and 160000 is Git's mode for a submodule.
bool isSubmodule(const std::optional<QString>& entry) { return entry && entry->startsWith("160000,"); }

// Moves the item and its index entries. `git mv` would do both, but refuses a folder with a deleted file or a conflict in it.
void moveWithEntries(const QString& from, const QString& to, const IndexEntryMap& after, const Location& repo) {
    renameItem(from, to, repo);
    try {
        writeIndexEntries(after, repo);
    } catch (const Error&) {
        renameItem(to, from, repo);
        throw;
    }
    quietly([&] { refreshIndex(repo); });
}

IndexSnapshot moveWithSubmodules(const QString& from, const QString& to, IndexSnapshot index, const Location& repo) {
    // `git mv` also rewrites .gitmodules and stages it, so undo needs its entry as well.
    const QStringList paths = index.before.keys() + QStringList(".gitmodules");
    index.before = indexState(paths, repo);
    moveSubmodules(from, to, repo);
    try {
        writeIndexEntries(index.after, repo);
    } catch (const Error&) {
        // The first call brings back the submodules and the files, the second the entries that
        // were taken out of the index for the move.
        moveSubmodules(to, from, repo);
        writeIndexEntries(index.before, repo);
        throw;
    }
    quietly([&] { refreshIndex(repo); });
    // Read anew, since the plan knows nothing of the new .gitmodules.
    index.after = quietly([&] { return indexState(paths, repo); });  // if it fails, undo takes everything for changed by others
    return index;
}

// Index entries that are in the way of the new names: deleted files that are still in it. The index can't hold a file and a
// folder of the same name.
QStringList entriesInTheWay(const QSet<QString>& names, const QString& to, const Location& repo) {
    QSet<QString> folders;
    for (const QString& name : names)
        for (const QString& folder : ancestorPaths(name)) folders.insert(folder);
    QStringList found = trackedPaths(to, repo) + ancestorPaths(to);
    // Moving file "a" to "b" has to drop a tracked "b/c", which would lie below a file. Moving a
    // folder "a" with "a/x" to "b" has to drop a tracked "b", but "b/y" may stay.
    found.removeIf([&](const QString& path) {
        return !folders.contains(path) &&
               std::ranges::none_of(ancestorPaths(path), [&](const QString& folder) { return names.contains(folder); });
    });
    return found;
}

// What the index has at the old and the new names, and what it will have. Empty: Git tracks nothing there.
IndexSnapshot entriesToMove(const QString& from, const QString& to, const Location& repo) {
    const auto newName = [&](const QString& path) { return to + path.sliced(from.size()); };
    const QStringList tracked = trackedPaths(from, repo);
    if (tracked.isEmpty()) return {};
    QSet<QString> names;
    for (const QString& path : tracked) names.insert(newName(path));
    const QStringList going = tracked + entriesInTheWay(names, to, repo);
    IndexSnapshot index{.before = indexState(going + names.values(), repo)};
    // None takes a path out of the index. Each new name then gets the old entry as it was, so
    // staged contents stay staged.
    for (const QString& path : going) index.after.insert(path, std::nullopt);
    for (const QString& path : tracked) index.after.insert(newName(path), index.before[path]);
    return index;
}

}  // namespace

QString movedPath(const QString& path, const QString& from, const QString& to) {
    // The slash keeps "src2/a" as it is when "src" moves to "lib", while "src/a" becomes "lib/a".
    return path == from || path.startsWith(from + '/') ? to + path.sliced(from.size()) : path;
}

Record move(const QString& from, const QString& to, const Location& repo) {
    if (from == to) throw Failure{{say("The new path is the same as the old one.", "新路径和原来的一样。")}};
    const auto present = stamps({from, to}, repo);
    if (!present[0]) throw Failure{{fill(say("“%1” is no longer there.", "“%1”已经不在了。"), shownPath(from))}};
    // A target that exists may be the item itself, as when "readme" becomes "README".
    if (present[1] && !isOneItem(from, to, repo))
        throw Failure{{fill(say("“%1” already exists.", "“%1”已经存在。"), shownPath(to))}};

    if (const QStringList inTheWay = filesInTheWay({to}, repo); !inTheWay.isEmpty())
        throw Failure{{fill(say("“%1” is not a folder in this repository.", "“%1”不是这个仓库里的文件夹。"), shownPath(inTheWay.first()))}};

    QStringList folders = ancestorPaths(to);
    // Deepest first, since removeEmptyFolders goes in this order and "a" is only empty once "a/b"
    // is gone.
    std::ranges::reverse(folders);
    // Asked before makeFolder runs, so that the record names only folders that were not there yet.
    const auto known = stamps(folders, repo);
    // The item itself at its new place serves as the backup, so undo moves it back instead of
    // copying it.
    Record record{.root = repo, .entries = {{.path = from, .backup = repo.child(to), .moved = true}}};
    for (qsizetype i = 0; i < folders.size(); i++)
        if (!known[i]) record.createdFolders.append(folders[i]);

    IndexSnapshot index = entriesToMove(from, to, repo);
    const bool hasSubmodule =
        std::ranges::any_of(index.before, isSubmodule);
    const Shield shield;
    makeFolder(parentPath(to), repo);
    try {
        if (hasSubmodule)
            index = moveWithSubmodules(from, to, index, repo);
        else if (index.before.isEmpty())
            renameItem(from, to, repo);
        else
            moveWithEntries(from, to, index.after, repo);
    } catch (const Error&) {
        removeEmptyFolders(record.createdFolders, repo);
        throw;
    }
    if (!index.before.isEmpty()) record.index = index;
    return record;
}

void moveSubmodules(const QString& from, const QString& to, const Location& repo) {
    // The entries of submodules stay, since `git mv` only moves what is tracked. The others stay
    // out when it succeeds, and moveWithSubmodules then writes them under their new names.
    IndexEntryMap others = indexState(trackedPaths(from, repo), repo);
    others.removeIf([](const auto& entry) { return isSubmodule(*entry); });
    IndexEntryMap none;
    for (const QString& path : others.keys()) none.insert(path, {});
    writeIndexEntries(none, repo);
    try {
        git({"mv"}, {from, to}, {}, repo);
    } catch (const Error&) {
        writeIndexEntries(others, repo);
        throw;
    }
}

QString normalizedPath(const QString& text) {
    // "./src/" becomes "src", and "/" becomes empty, which validateName turns down.
    QStringView path = trimBlanks(text);
    while (path.startsWith(u"./")) path = path.sliced(2);
    while (path.endsWith(u'/')) path.chop(1);
    return path.toString();
}

std::optional<QString> validateName(const QString& text, const QString& current,
                                    const std::function<bool(const QString&)>& exists) {
    const QString path = normalizedPath(text);
    if (path.isEmpty()) return say("Type a name", "请输入名字");
    if (path == current) return {};
    // Empty parts are kept, so "a//b" and "/a" are turned down below.
    const QStringList names = path.split('/');
    const auto isNoName = [](const QString& name) { return name.isEmpty() || name == "." || name == ".."; };
    if (std::ranges::any_of(names, isNoName))
        return say("Use a path inside the project, like src/Main.kt", "请填写项目里的路径，例如 src/Main.kt");
    // Letter case doesn't matter here, since ".GIT" leads to the same folder on a disk that
    // ignores it.
    if (std::ranges::any_of(names, [](const QString& name) { return lower(name) == ".git"; }))
        return say("Nothing can go into .git", "不能放进 .git");
    if (path.startsWith(current + '/')) return say("A folder cannot go inside itself", "不能把文件夹移到它自己里面");
    if (!exists(path)) return {};
    return fill(say("“%1” already exists", "“%1”已经存在"), shownPath(path));
}

}  // namespace qorv::WorkingTree
