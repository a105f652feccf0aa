// A commit of some files while others are staged. It is made from a temporary index (GIT_INDEX_FILE), and the real index is
// locked meanwhile, as `git commit` does it. In the end the real index gets the committed versions, and keeps what was staged of
// other files.
//
// One script does all of it, since it must end well even if this program is killed: Git reads the temporary index once more after
// the hooks, and if that were gone, the commit would delete every file.

#pragma once

#include "git/committing/IndexEntries.h"
#include "platform/files/location.h"
#include "platform/processes/descriptor.h"

#include <QByteArray>
#include <QStringList>

#include <optional>

namespace qorv::WorkingTree {

struct OwnIndex {
    // How it differs from the repository's index.
    IndexEntryMap committed = {};                  // what the disk does not tell: files that go without some of their lines, and
                                                   // staged ones that stay out, as they are in the last commit
    IndexEntryMap staged = {};                     // what is staged of the latter
    // `present` are committed as they are on the disk, `gone` as deleted, though they may still lie there.
    QStringList present = {}, gone = {};
    // A folder with a finished index, which the commit takes away. Then `committed`, `present` and `gone` are ignored.
    std::optional<Location> folder = {};
};

// For a commit of these paths, while the repository's index has staged so much. `partial` has the entries of those that go
// without some of their lines.
OwnIndex indexFor(const QStringList& ticked, const IndexEntryMap& partial, const QMap<QString, EntryChange>& staged,
                  const Location& repo);

// What a commit is planned with.
struct Start {
    std::optional<QString> last;                   // the commit checked out so far
    QByteArray staged;                             // how the index differs from it, as `stagedCommand({})` tells it
    Descriptor index = {};                         // the file, opened before it was read; none on hosts
};

struct MadeCommit {
    QString hash;
    bool hasOutdatedIndex = false;                 // the repository's index could not be written any more
};

struct OutdatedIndex {};                           // another program has worked with the repository since it was made

// `arguments` are those of `git commit`. None: nothing has changed, since the files can't be added this way: folders and links
// have taken each other's places. Throws when there is no commit.
std::optional<MadeCommit> commitFrom(const OwnIndex& index, const Start& start, const QByteArray& message,
                                     const QStringList& arguments, const Location& repo);

// Git refuses to commit a part while it merges, but cannot know that an index of ours is one.
QString onlyWhole();

}  // namespace qorv::WorkingTree
