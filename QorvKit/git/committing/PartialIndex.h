// What a commit has of files that go without lines that the user has left out, and an index made step by step where one script
// cannot make it: folders and links have taken each other's places. The real index and the files stay as they are.

#pragma once

#include "git/committing/Committing.h"
#include "git/committing/FileVersions.h"
#include "git/committing/OwnIndex.h"
#include "remote/Scratch.h"

namespace qorv::WorkingTree {

// The entries of these files for the next commit, by path; without those that go whole. `staged` is what the repository's index
// has, and `head` the last commit. Stores their versions.
IndexEntryMap partialEntries(const QList<PartialFile>& partial, const QMap<QString, EntryChange>& staged,
                             const std::optional<QString>& head, const Location& repo);

// Puts it into the folder, as "index". The environment leads Git to it.
Environment buildIndex(const OwnIndex& plan, const Scratch& folder, const Location& repo);

// What an index would have of the file without the lines that are left out, in the middle of a merge. Stores that version.
QString entryWithout(const PartialFile& file, const FileVersions& versions, const Location& repo);

}  // namespace qorv::WorkingTree
