/*
 * Puts lines that the user has written into files in conflict into stash entries, and settles
 * these once the step that resets the files has ended. The constructor keeps the files with lines
 * found in neither side and lists up to two entries, split by whether joinVersions has a version
 * for the path. The destructor compares the disk with what the constructor read, and from that
 * drops an entry, writes it back or leaves it in the list.
 */
#include "git/conflicts/OwnLines.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/rewriting/JoinedVersions.h"
#include "git/rewriting/Snapshot.h"
#include "git/stashes/LeftEdits.h"
#include "git/stashes/Stash.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

#include <algorithm>

namespace qorv::Git {

using WorkingTree::IndexEntryMap;

namespace {

// Looks at the start of the line only, so a label after the marker, as in "<<<<<<< HEAD", makes no
// difference.
bool isMarker(QByteArrayView line) {
    return std::ranges::any_of(std::initializer_list<const char*>{"<<<<<<<", "|||||||", "=======", ">>>>>>>"},
                               [&](const char* marker) { return line.startsWith(marker); });
}

using Sides = QMap<QString, QStringList>;          // the objects of each file in conflict

// `which`: "--unmerged", or "--resolve-undo" for those that were marked as resolved.
Sides sidesOf(const char* which, const Location& repo) {
    Sides sides;
    const QByteArray output = runData({"ls-files", which, "-z"}, repo);
    for (const QByteArrayView record : records(output)) {
        const auto halves = fields(record, '\t', 2);         // "100644 <object> 3", a tab and the path
        // Git prints a record for each stage, so a path gathers up to three objects, the common
        // base among them.
        if (halves.size() == 2) sides[pathFromBytes(halves[1])] += QString::fromLatin1(halves[0]).section(' ', 1, 1);
    }
    return sides;
}

// Whether the file has lines that neither side has. Choosing between the sides, or putting their lines in order, loses nothing
// worth keeping.
bool hasOwnLines(const QString& path, const QStringList& sides, const Location& repo) {
    const auto present = HostFiles::readRegularFile(repo.child(path));
    if (!present) return false;
    QSet<QByteArray> known;
    for (const QString& side : sides) {
        const QByteArray bytes = quietly([&] { return runData({"cat-file", "blob", side}, repo); });
        for (const QByteArray& line : bytes.split('\n')) known.insert(line.trimmed());
    }
    known.insert({});                              // markers end with a line feed, where the versions may have none
    // Both sides of the comparison are trimmed, so a change of indentation or of line endings
    // alone doesn't count as a line of the user's own.
    return std::ranges::any_of(present->split('\n'), [&](const QByteArray& line) {
        return !known.contains(line.trimmed()) && !isMarker(line);
    });
}

std::optional<StashEntry> listed(const EditedFiles& files, const QString& message, const Location& repo) {
    if (files.base.isEmpty()) return {};
    return listStash(stashOf(files, repo), message, repo);
}

}  // namespace

OwnLines::OwnLines(const Location& repo, const QStringList& settled) : repo(repo) {
    Sides sides = sidesOf("--unmerged", repo);
    // A file marked as resolved has no unmerged entries left, so its objects come from what Git
    // keeps for undoing that.
    if (!settled.isEmpty())
        for (const auto& [path, objects] : sidesOf("--resolve-undo", repo).asKeyValueRange())
            if (settled.contains(path)) sides.insert(path, objects);
    QStringList paths = sides.keys();
    paths.removeIf([&](const QString& path) { return !hasOwnLines(path, sides[path], repo); });
    // Both entries stay empty then, and the destructor returns at once.
    if (paths.isEmpty()) return;
    edited = versionsOnDisk(paths, repo);
    const IndexEntryMap committed = versionsIn("HEAD", paths, repo);
    // The files as Git wrote them, with conflict markers.
    const IndexEntryMap written = quietly([&] { return versionsIn("AUTO_MERGE", paths, repo); });
    const JoinedVersions joined = joinVersions(written, committed, edited, repo);
    EditedFiles outside, inside;
    for (const QString& path : paths) {
        const bool isOutside = joined.versions.contains(path);
        EditedFiles& files = isOutside ? outside : inside;
        // Base and staged are both HEAD's version, so the entry differs from HEAD only in its
        // edited files.
        files.base.insert(path, committed[path]);
        files.staged.insert(path, committed[path]);
        files.edited.insert(path, isOutside ? joined.versions[path] : edited[path]);
    }
    apart = listed(outside, "Written beside conflicts", repo);
    within = listed(inside, "Written into conflicts", repo);
}

OwnLines::~OwnLines() {
    if (!apart && !within) return;
    const Shield shield;
    quietly([&] {
        // Unchanged files mean that the step has reset nothing: the lines are still in place and
        // the entries are redundant. Otherwise `within` stays in the list.
        const bool isRefused = versionsOnDisk(edited.keys(), repo) == edited;
        if (apart) isRefused ? dropStash(*apart, repo) : void(bringBackWhatFits(*apart, repo));
        if (within && isRefused) dropStash(*within, repo);
    });
}

}  // namespace qorv::Git
