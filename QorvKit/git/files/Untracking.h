// Making Git forget files that stay on disk (`git rm --cached`), and hiding files from it.

#pragma once

#include "git/files/Record.h"

#include <optional>

namespace qorv::WorkingTree {

// Adds those lines that the file lacks; see `ignorePattern`. None: it has them all.
std::optional<Record> appendPatterns(const QStringList& patterns, const Location& file, const Location& repo);

// The file `info/exclude`, which ignores files for this clone alone. People share one file between clones by a link. But such a
// link may also come with an unpacked archive, and lead to a file that some program obeys.
struct ExcludeFile {
    Location place;                                // the file behind all links
    bool isElsewhere = false;
};
ExcludeFile excludeFile(const Location& repo);

struct Untracked {
    Record record;
    int files = 0;
    bool gitignoreIsNew = false;                   // Git did not track it before
};

// The path also gets a line in `.gitignore`, which is staged with the rest when it is new and the flag says so. None: Git tracks
// nothing there.
std::optional<Untracked> untrack(const QString& path, bool isDirectory, bool stageNewGitignore, const Location& repo);

}  // namespace qorv::WorkingTree
