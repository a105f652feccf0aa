// What the next commit takes of the changed files, and what decides about it.

#pragma once

#include "git/status/Inclusion.h"
#include "git/status/RepoStatus.h"
#include "model/CommitChoices.h"

namespace qorv {

// In numbers, as the panels show it.
struct NextCommit {
    int files = 0, inPart = 0;                     // `files` counts those in part, too
    int additions = 0, deletions = 0;
    bool hasConflict = false;                      // it would hold the marks of one
    bool isEmpty = true;                           // some submodules alone make none
    QHash<QString, Inclusion> folders = {};        // by row; sections too
    bool operator==(const NextCommit&) const = default;
};

// Made once for a whole list, on any thread.
class TickRules {
   public:
    TickRules(const RepoStatus&, bool isStaging, const CommitChoices&, bool amends = false);

    // Whether a change goes into the next commit. Who wants to know asks here, and nowhere else.
    struct Answer {
        Inclusion inclusion = Inclusion::off;
        bool isFixed = false;                      // whatever is ticked
        SeenChange without = {};                   // the lines that stay out. None of a file in part: all that is not staged yet
    };
    Answer of(const FileChange&) const;
    bool includes(const FileChange& change) const { return of(change).inclusion != Inclusion::off; }
    NextCommit sumUp(const QList<FileChange>& all, const QList<FileChange>& listed) const;

    // Ticks or unticks files. Git learns of a new file when it is ticked, and forgets it again: those it
    // has to be told of are given back.
    QList<FileChange> tick(bool include, const QList<FileChange>&, CommitChoices&) const;
    CommitChoices withoutDefaults(const QList<FileChange>&) const;       // the choices without ticks that say nothing new

   private:
    bool isOfGit(const FileChange&) const;
    bool isDefault(const FileChange&) const;
    std::optional<bool> ownTick(const FileChange&) const;
    SeenChange linesLeftOut(const FileChange&) const;

    bool isStaging, isInCommit, amends;
    CommitChoices choices;
};

}  // namespace qorv
