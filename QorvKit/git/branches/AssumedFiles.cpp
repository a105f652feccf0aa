/*
 * Handles files that Git has been told to overlook. `AssumedUnchanged` takes their marks off for
 * as long as it lives; `AssumedAside` holds one and, while the marks are off, also puts the edits
 * aside. `unlistedEdits` leaves the marks alone and compares hashes of the files with the index.
 */
#include "git/branches/AssumedFiles.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/committing/IndexEntries.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"

namespace qorv::Git {

namespace {

using WorkingTree::IndexEntryMap;

// Files with one of these letters in `ls-files -v`: small ones mark what is assumed to be unchanged, "S" what is not checked out.
QStringList marked(const QByteArray& letters, const Location& repo) {
    // Each record is a letter, a space and the path, as in "h conf/local.ini"; hence the cut after
    // two characters.
    const QByteArray listed = runData({"ls-files", "-v", "-z"}, repo);
    QStringList paths;
    for (const QByteArrayView record : records(listed))
        if (record.size() > 2 && letters.contains(record.front())) paths.append(pathFromBytes(record.sliced(2)));
    return paths;
}

void mark(const char* option, const QStringList& paths, const Location& repo) {
    if (!paths.isEmpty()) runData({"update-index", option, "-z", "--stdin"}, repo, {.input = WorkingTree::joined(paths)});
}

}  // namespace

AssumedUnchanged::AssumedUnchanged(const Location& repo) : repo(repo), paths(marked("h", repo)) {
    mark("--no-assume-unchanged", paths, repo);
}

AssumedUnchanged::~AssumedUnchanged() {
    if (paths.isEmpty()) return;
    // A destructor must not throw, and stopping half-way would leave files without their marks.
    const Shield shield;
    quietly([&] {
        const IndexEntryMap now = WorkingTree::indexEntries(paths, repo);
        // Files may have left the index meanwhile. Git fails on a path that it cannot mark, so
        // these go first.
        paths.removeIf([&](const QString& path) { return !now[path]; });
        mark("--assume-unchanged", paths, repo);
    });
}

QList<FileChange> AssumedUnchanged::edits() const {
    if (paths.isEmpty()) return {};
    WorkingTree::refreshIndex(repo);
    const QSet<QString> edited = WorkingTree::unstagedChanges(repo);
    QList<FileChange> edits;
    // Goes through `paths`, so ordinary edits of the user stay out.
    for (const QString& path : paths)
        if (edited.contains(path)) edits.append({.path = path, .stage = FileChange::Stage::unstaged});
    return edits;
}

AssumedAside::AssumedAside(const Location& repo) : repo(repo), assumed(repo) {
    // Needs `assumed` to be built already: only without the marks does Git see these edits.
    // Without edits `aside` stays empty, and the destructor has nothing to do.
    if (const auto edits = assumed.edits(); !edits.isEmpty())
        aside = putAside(edits, QString(asideMark) + "files assumed to be unchanged", repo);
}

AssumedAside::~AssumedAside() {
    // Runs before the members are destroyed, so the edits are back before `assumed` sets the marks
    // again.
    if (aside) quietly([&] { putBackWhole(*aside, repo); });
}

QList<FileChange> unlistedEdits(const Location& localRepo) {
    QStringList present = marked("hsS", localRepo);
    // The list for `hash-object` has one path per line, so a name with a newline cannot be in it.
    // Files that are not there could not be hashed.
    present.removeIf([&](const QString& path) { return path.contains('\n') || !files::isFile(localRepo.child(path).path()); });
    if (present.isEmpty()) return {};
    QByteArray list;
    for (const QString& path : present) list += pathToBytes(path) + '\n';
    const QByteArray output = runData({"hash-object", "--stdin-paths"}, localRepo, {.input = list});
    const auto versions = records(output, '\n');
    const IndexEntryMap entries = WorkingTree::indexEntries(present, localRepo);
    QList<FileChange> edits;
    // Hashes come back in the order of the paths, so both share an index. What follows the comma
    // in an index entry is compared with the hash; a file without an entry counts as edited.
    for (qsizetype i = 0; i < qMin(present.size(), qsizetype(versions.size())); i++)
        if (entries[present[i]].value_or(QString()).section(',', 1) != QString::fromLatin1(versions[size_t(i)]))
            edits.append({.path = present[i]});
    return edits;
}

}  // namespace qorv::Git
