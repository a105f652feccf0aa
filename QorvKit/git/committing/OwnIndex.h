// A commit of some files while others are staged. It is made from a temporary index (GIT_INDEX_FILE), and the real index is
// locked meanwhile, as `git commit` does it. In the end the real index gets the committed versions, and keeps what was staged of
// other files.
//
// One script does all of it, since it must end well even if this program is killed: Git reads the temporary index once more after
// the hooks, and if that were gone, the commit would delete every file.

#pragma once

#include "git/committing/IndexEntries.h"
#include "platform/files/location.h"

#include <QByteArray>
#include <QStringList>

#include <optional>

namespace qorv::WorkingTree {

struct OwnIndex {
    // How it differs from the repository's index. Files of others stay as in the last commit.
    IndexEntryMap committed = {};                  // staged files that stay out: their entries in the last commit
    IndexEntryMap staged = {};                     // and what is staged of them
    // `present` are committed as they are on the disk, `gone` as deleted, though they may still lie there.
    QStringList present = {}, gone = {};
    // A folder with a finished index, which the commit takes away. Then `committed`, `present` and `gone` are ignored.
    std::optional<Location> folder = {};
};

// For a commit of these paths, while the repository's index has staged so much.
OwnIndex indexFor(const QStringList& ticked, const QMap<QString, EntryChange>& staged, const Location& repo);

struct MadeCommit {
    QStringList commits;                           // the new one and its parents
    bool hasOutdatedIndex = false;                 // the repository's index could not be written any more
};

struct OutdatedIndex {};                           // another program has worked with the repository since it was made

// `last` is the commit checked out so far, `arguments` are those of `git commit`. None: nothing has changed, since the files
// can't be added this way: folders and links have taken each other's places. Throws when there is no commit.
std::optional<MadeCommit> commitFrom(const OwnIndex& index, const std::optional<QString>& last, const QByteArray& message,
                                     const QStringList& arguments, const Location& repo);

// Git refuses to commit a part while it merges, but cannot know that an index of ours is one.
QString onlyWhole();

}  // namespace qorv::WorkingTree
