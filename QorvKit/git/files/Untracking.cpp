/*
 * Stops Git from tracking paths whose files stay on disk, and adds patterns to ignore files.
 * `appendPatterns` reads the file, works out the new bytes and has them written only while the
 * file is still as it was read. `untrack` builds on it: it notes the index entries first, then
 * adds the pattern and drops the entries, and keeps the index before and after in the same
 * `Record`, so that `undo` can take back both. `excludeFile` only finds where `info/exclude`
 * really lies, by a script when the repository is on a host.
 */
#include "git/files/Untracking.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/comparing/SideBytes.h"
#include "git/files/Backups.h"
#include "git/files/IgnoreFile.h"
#include "git/files/Rewriting.h"
#include "git/files/Undoing.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv::WorkingTree {

namespace {

using HostFiles::Expected;

const QString gitignore = ".gitignore";

// None: there is no such file. One that is a link may lead anywhere, such as to a file that a shell runs at its start, and Git
// reads no such `.gitignore` either.
std::optional<QByteArray> readIgnoreFile(const Location& file) {
    const SideBytes contents = readWorkingFile(file, LinkContents::None, 16 << 20);
    if (contents.state == SideBytes::State::read) return contents.bytes;
    // Something that has attributes does exist, even if it was read as absent. Returning none for
    // it would make `appendPatterns` start from an empty text.
    if (contents.state == SideBytes::State::absent && !HostFiles::attributes(file)) return {};
    throw Failure{{fill(say("“%1” is not an ordinary file, or cannot be read.", "“%1”不是普通文件，或者无法读取。"), file.name())}};
}

Location folderOf(const Location& file) {
    const auto host = file.sshTarget();
    const QString folder = parentPath(file.path());
    return host ? host->location(folder) : Location::folder(folder);
}

// Prints where the file really is, and where it should be. Older systems follow only one link.
const QString excludeScript = R"sh(f=$(git rev-parse --git-path info/exclude) || exit 4
case $f in /*|[A-Za-z]:[/\\]*) ;; *) f=$PWD/$f;; esac
own=$(cd -- "${f%/*/*}" && pwd -P)/info/exclude
link=$(readlink -- "$f") && case $link in /*) ;; *) link=${f%/*}/$link ;; esac
readlink -f -- "$f" 2>/dev/null || printf '%s\n' "${link:-$own}"
printf '%s\n' "$own")sh";

}  // namespace

std::optional<Record> appendPatterns(const QStringList& patterns, const Location& file, const Location& repo) {
    const auto old = readIgnoreFile(file);
    const auto bytes = Git::appendingIgnoreLines(patterns, old.value_or(QByteArray()));
    if (!bytes) return {};
    // A missing file and an empty one give the same new bytes, but not the same expectation: a
    // file that appears after the reading must end in the failure below.
    const Expected expected = old ? Expected::checksum(posixChecksum(*old)) : Expected::absent();
    const auto record = rewrite(file.name(), folderOf(file), *bytes, expected, repo);
    if (!record) throw Failure{{fill(say("%1 changed meanwhile. Try again.", "%1 刚刚被改过，请再试一次。"), file.name())}};
    return record;
}

ExcludeFile excludeFile(const Location& repo) {
    if (const auto host = repo.sshTarget()) {
        const QStringList paths = runOnHost(excludeScript, 2, repo);
        return {host->location(paths[0]), paths[0] != paths[1]};
    }
    const QString told = dropLineEnd(pathFromBytes(Git::runData({"rev-parse", "--git-path", "info/exclude"}, repo)));
    const QString path = told.startsWith('/') ? told : join(repo.path(), told), place = realPath(path);
    // Only the folder two levels up is resolved. For `/r/.git/info/exclude` that is `/r/.git`, so
    // a linked `.git` is not elsewhere, but a link at `info` or `exclude` is.
    return {Location::folder(place), place != join(realPath(parentPath(parentPath(path))), "info/exclude")};
}

std::optional<Untracked> untrack(const QString& path, bool isDirectory, bool stageNewGitignore, const Location& repo) {
    const QStringList tracked = trackedPaths(path, repo);
    if (tracked.isEmpty()) return {};
    // Must be asked before `addToIndex`, after which `.gitignore` would count as tracked.
    const bool isNew = trackedPaths(gitignore, repo).isEmpty();
    const QStringList staged = isNew && stageNewGitignore ? QStringList(gitignore) : QStringList();
    const IndexEntryMap before = indexState(tracked + staged, repo);

    const Shield shield;
    Record record =
        appendPatterns({ignorePattern(path, isDirectory)}, repo.child(gitignore), repo).value_or(Record{.root = repo});
    try {
        IndexEntryMap gone;
        for (const QString& each : tracked) gone.insert(each, std::nullopt);
        writeIndexEntries(gone, repo);
        addToIndex(staged, repo);
        record.index = {before, indexState(before.keys(), repo)};
    } catch (const Error&) {
        // The index may be partly written by now, so `undo` needs its present state, not the
        // intended one.
        record.index = {before, quietly([&] { return indexState(before.keys(), repo); })};
        // A `rest` shares the folders of the record, so the record is discarded only when all was
        // put back.
        if (!undo(record).rest) record.discard();
        throw;
    }
    return Untracked{record, int(tracked.size()), isNew};
}

}  // namespace qorv::WorkingTree
