// Finds the lines that were left out of a file in what has become of it, also after commits were taken back or when they come out
// of a stash.

#pragma once

#include "git/committing/PickedLines.h"
#include "git/committing/SeenChange.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <QHash>
#include <QSet>

namespace qorv {

// Serves all files of a repository, as long as HEAD stays where it is. Blocks, and may throw what `versionsToCommit` throws.
class FollowedLines {
   public:
    FollowedLines(const QString& head, const Location& repo) : head(head), repo(repo) {}

    SeenChange in(const FileChange&, const WorkingTree::Sides&, const SeenChange& before);
    // A file that was left out whole may have got changes from commits that were taken back. These go along: then only a part
    // stays out. None: all of it does.
    std::optional<SeenChange> partOfWhole(const FileChange&, const SeenChange& before);

    // HEAD is now before the commit that the change was seen against, and the commits between them have changed the file.
    bool wasTakenBack(const SeenChange& before);

    // Whoever has committed the file since has also decided about what it had from commits that were taken back.
    void forgetCommitted(SeenChange&) const;

   private:
    SeenChange withoutWaiting(const FileChange&, const WorkingTree::Sides&, const SeenChange& before);
    SeenChange inTakenBack(const FileChange&, const SeenChange& before);
    SeenChange withBack(const FileChange&, const WorkingTree::Sides&, SeenChange part);
    bool leaveOutOfTakenBack(const WorkingTree::Sides&, const SeenChange& other, SeenChange& part) const;
    QList<SeenChange> besideTakenBack(const FileChange&, const WorkingTree::Sides&, const SeenChange& before);
    QList<SeenChange> seenBesideTakenBack(const SeenChange& before);
    bool isCommitTakenBack(const SeenChange& before);
    bool isSameInHead(const SeenChange& before) const;

    const QString head;
    const Location& repo;
    QHash<QString, QSet<QString>> takenBack;       // the files in commits that were taken back, by the last of these
};

}  // namespace qorv
