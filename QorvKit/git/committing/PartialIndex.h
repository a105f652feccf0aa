// An index made step by step for one commit, where one script cannot make it: some files go without lines that the user left out,
// or folders and links have taken each other's places. The real index and the files stay as they are.

#pragma once

#include "git/committing/Committing.h"
#include "git/committing/FileVersions.h"
#include "git/committing/OwnIndex.h"
#include "remote/Scratch.h"

namespace qorv::WorkingTree {

// Puts it into the folder, as "index". `staged` is what the real one has. The environment leads Git to it.
Environment buildIndex(const OwnIndex& plan, const QList<PartialFile>& partial, const QMap<QString, EntryChange>& staged,
                       const Scratch& folder, const Location& repo);

// What an index would have of the file without the lines that are left out. Stores that version.
QString entryWithout(const PartialFile& file, const FileVersions& versions, const Location& repo);

}  // namespace qorv::WorkingTree
