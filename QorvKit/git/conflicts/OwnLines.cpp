#include "git/conflicts/OwnLines.h"

#include "git/branches/History.h"
#include "git/branches/JoinedVersions.h"
#include "git/branches/LeftEdits.h"
#include "git/branches/Snapshot.h"
#include "git/branches/Stash.h"
#include "git/comparing/SideBytes.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

#include <algorithm>

namespace qorv::Git {

using WorkingTree::IndexEntryMap;

namespace {

bool isMarker(QByteArrayView line) {
    return std::ranges::any_of(std::initializer_list<const char*>{"<<<<<<<", "|||||||", "=======", ">>>>>>>"},
                               [&](const char* marker) { return line.startsWith(marker); });
}

// Lines that neither side has. Who has only picked from them, or put them in order, has written nothing.
bool hasOwnLines(const QString& path, const Location& repo) {
    const auto present = HostFiles::readRegularFile(repo.child(path));
    if (!present) return false;
    QSet<QByteArray> known;
    for (const char* side : {":1", ":2", ":3"}) {
        const QByteArray bytes = quietly([&] { return readBlob(side, path, repo, HostFiles::mostBytes).bytes; });
        for (const QByteArray& line : bytes.split('\n')) known.insert(line.trimmed());
    }
    known.insert({});                              // markers end with a line feed, where the versions may have none
    return std::ranges::any_of(present->split('\n'), [&](const QByteArray& line) {
        return !known.contains(line.trimmed()) && !isMarker(line);
    });
}

std::optional<StashEntry> listed(const EditedFiles& files, const QString& message, const Location& repo) {
    if (files.base.isEmpty()) return {};
    const QString place = currentBranch(repo).value_or("(no branch)");
    const StashEntry entry{.hash = stashOf(files, repo), .message = fill("On %1: %2", place, message)};
    storeStash(entry, repo);
    return entry;
}

}  // namespace

OwnLines::OwnLines(const Location& repo) : repo(repo) {
    QStringList paths = unmergedFiles(repo);
    paths.removeIf([&](const QString& path) { return !hasOwnLines(path, repo); });
    if (paths.isEmpty()) return;
    edited = versionsOnDisk(paths, repo);
    const IndexEntryMap committed = versionsIn("HEAD", paths, repo);
    // As Git has written them, with its markers.
    const IndexEntryMap written = quietly([&] { return versionsIn("AUTO_MERGE", paths, repo); });
    const JoinedVersions joined = joinVersions(written, committed, edited, repo);
    EditedFiles outside, inside;
    for (const QString& path : paths) {
        const bool isOutside = joined.versions.contains(path);
        EditedFiles& files = isOutside ? outside : inside;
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
        const bool isRefused = versionsOnDisk(edited.keys(), repo) == edited;
        if (apart) isRefused ? dropStash(*apart, repo) : void(bringBackWhatFits(*apart, repo));
        if (within && isRefused) dropStash(*within, repo);
    });
}

}  // namespace qorv::Git
