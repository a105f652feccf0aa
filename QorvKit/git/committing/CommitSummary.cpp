/*
 * Lets Git compare an index with the commit that the next one will follow, and keeps the beginning
 * of the output. For staged changes that is the repository's index. For ticked ones an index is
 * built in a scratch folder and handed to Git through the environment.
 */
#include "git/committing/CommitSummary.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/branches/History.h"
#include "git/committing/PartialIndex.h"
#include "git/committing/Staging.h"

namespace qorv::WorkingTree {

namespace {

// What an amended commit is compared with: the parent of the one that it replaces.
QString parentOf(const QString& commit, const Location& repo) {
    // The commit itself comes first, so 1 is its first parent. A root commit has none and is
    // compared with the empty tree: all its files show as added.
    return Git::withParents(commit, repo).value(1, Git::emptyTree(commit));
}

LimitedText summary(bool amend, const std::optional<QString>& last, const Location& repo, const Environment& environment = {}) {
    QStringList arguments = {"diff", "--cached", "--no-color", "--no-ext-diff", "--stat", "--patch", "-M"};
    // Before the first commit there is nothing to name, and Git shows all that is staged as new.
    if (last) arguments += amend ? parentOf(*last, repo) : *last;
    return Git::beginning(arguments, repo, environment);
}

}  // namespace

LimitedText stagedSummary(bool amend, const Location& repo) { return summary(amend, head(repo), repo); }

LimitedText tickedSummary(const QList<FileChange>& whole, const QList<PartialFile>& partial, bool amend, const Location& repo) {
    // Read once, so that the entries and the diff start from the same commit.
    const auto last = head(repo);
    const auto staged = stagedChanges(last, repo);
    QList<FileChange> changes = whole;
    for (const PartialFile& file : partial) changes.append(file.change);
    // Has to live until the diff has run, which reads the index built in it.
    const ScratchFolder scratch(repo);
    const OwnIndex index = indexFor(touchedPaths(changes), partialEntries(partial, staged, last, repo), staged, repo);
    return summary(amend, last, repo, buildIndex(index, scratch.folder, repo));
}

}  // namespace qorv::WorkingTree
