// What it takes to undo one change that we made to files or to the index.

#pragma once

#include "git/committing/IndexEntries.h"
#include "platform/files/location.h"

#include <QDateTime>
#include <QList>

#include <optional>

namespace qorv::WorkingTree {

// Tells whether somebody changed a file since. Stamps of hosts have a checksum, those of this computer have none.
struct Stamp {
    qint64 size = 0;
    QDateTime modified = {};
    std::optional<QString> checksum = {};
    bool operator==(const Stamp&) const = default;
};

struct Entry {
    QString path;
    std::optional<Location> backup = {};           // what it was before; none: there was no such file
    bool moved = false;                            // the backup is the item itself, not a copy
    std::optional<Stamp> after = {};               // once the change was made; none: no such file any more
    bool isOnlyCopy = false;                       // what the change left is nowhere else, so that undo must not delete it
};

struct Record {
    Location root;                                 // of the repository
    std::optional<Location> elsewhere = {};        // where its files lie, if not below `root` (core.worktree)
    QList<Entry> entries = {};
    std::optional<Location> directory = {};        // holds the backups
    QList<Location> moreDirectories = {};
    std::optional<IndexSnapshot> index = {};       // of the paths whose entries the change may have touched
    std::optional<QString> stagedUpon = {};        // where it only stages: the last commit then, empty before the first
    QStringList createdFolders = {};               // to go again when they are empty; a file of `entries` may need their place

    const Location& files() const { return elsewhere ? *elsewhere : root; }
    // The backups hold work that was thrown away: the trash shall have them under this name. Never fails.
    void label(const QString& name) const;
    void retire() const;                           // nobody can undo it any more: to the trash with what has a label; never fails
    void discard() const;                          // deletes the backups; never fails
};

}  // namespace qorv::WorkingTree
