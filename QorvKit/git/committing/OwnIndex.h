// A commit of some files, made from a temporary index (GIT_INDEX_FILE). The repository's index is locked
// meanwhile, as `git commit` does it: when the commit is there, that index knows the new versions, and what was staged of other
// files still is.
//
// One script does all of it, since it must end well without us: Git reads the commit's index once more after the hooks, and one
// that is gone by then counts as empty, so that the commit would delete every file.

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
    QStringList present = {}, gone = {};           // files to commit: as the disk has them, or deleted though they may lie there
    // Made already, as "index" in a folder of its own, which is the script's from then on. Then the lists
    // above are not looked at.
    std::optional<Location> folder = {};
};

// For a commit of these paths, while the repository's index has staged so much.
OwnIndex indexFor(const QStringList& ticked, const QMap<QString, EntryChange>& staged, const Location& repo);

struct MadeCommit {
    QStringList commits;                           // the new one and its parents
    bool hasOutdatedIndex = false;                 // the repository's index could not be written any more
};

// `arguments` are those of `git commit`; the message is its input. None: these files cannot be added so simply, since folders and
// links have taken each other's places, and nothing has changed. Throws when there is no commit.
std::optional<MadeCommit> commitFrom(const OwnIndex& index, const QByteArray& message, const QStringList& arguments,
                                     const Location& repo);

}  // namespace qorv::WorkingTree
