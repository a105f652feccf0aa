#include "git/Stash.h"

#include "git/Changes.h"
#include "git/Git.h"
#include "platform/parallel.h"

namespace qorv::Git {

namespace {

// They lie in a commit of their own, which holds nothing else.
QList<FileChange> untrackedFiles(const StashEntry& entry, const Location& repo) {
    if (!entry.untracked) return {};
    QList<FileChange> files = changesSince(emptyTree(*entry.untracked), entry.untracked, repo);
    for (FileChange& file : files) file.kind = FileChange::Kind::untracked;
    return files;
}

}  // namespace

QList<FileChange> stashChanges(const StashEntry& entry, const Location& repo) {
    auto [changes, untracked] = inParallel([&] { return changesSince(entry.base, entry.hash, repo); },
                                           [&] { return untrackedFiles(entry, repo); });
    QSet<QString> known;
    for (const FileChange& change : changes) known.insert(change.path);
    untracked.removeIf([&](const FileChange& file) { return known.contains(file.path); });
    changes += untracked;
    sortByPath(changes);
    return changes;
}

}  // namespace qorv::Git
