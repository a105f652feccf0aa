// A list of changed files as the panels show it, with what the next commit takes of them: the local changes of a project are one, a
// comparison another.
//
//     project->changes.filter("src/");
//     const QList<ChangeRow>& rows = project->changes.listed().rows;
//
// Views, menus and actions go by what is shown, never by two states at once: what is ticked is what one sees.

#pragma once

#include "git/status/LineCounts.h"
#include "model/ChangeTree.h"
#include "model/ListMaker.h"
#include "model/NextCommit.h"

namespace qorv {

struct TreeChanges;

struct ChangesAsked {                              // what the user and Git said last
    RepoStatus status = {};                        // of a comparison its files alone
    Git::KnownCounts counts = {};                  // of lines, which a status comes without
    QString filter = {};
    bool isFlat = false;                           // files by name, without folders
    QSet<QString> closed = {};                     // ids of rows
    bool usesStagingArea = false;
    CommitChoices choices = {};
    struct Tick {
        bool include;
        QList<FileChange> files;
    };
    QList<Tick> ticks = {};                        // of thousands of files: a worker adds them to the choices

    bool isStaging() const { return usesStagingArea && status.isSplit; }         // the index decides what is committed, not the ticks
    const QList<FileChange>& changes() const { return isStaging() ? status.halves : status.changes; }
    TickRules rules() const { return {status, isStaging(), choices}; }
    qsizetype size() const { return std::max({changes().size(), status.changes.size(), choices.ticks.size()}); }
};

struct ChangesShown {                              // what the panels draw
    ChangesAsked of = {};
    QList<FileChange> files = {};                  // those that the filter leaves
    QList<ChangeRow> rows = {};
    NextCommit commit = {};
    std::shared_ptr<const TreeChanges> inTree = {};                      // for the tree of all files
    QList<ChangesAsked::Tick> toTrack = {};        // new files that Git has to be told of, by the ticks that came last

    Inclusion inclusion(const ChangeRow&) const;
    // Quick, since equal lists are the same ones.
    bool listsSame(const ChangesShown&) const;
    bool operator==(const ChangesShown&) const;
};

class ChangeList : public ListMaker<ChangesAsked, ChangesShown> {
   public:
    ChangeList();                                  // follows the preference for flat lists

    void filter(const QString& part);
    void close(const QSet<QString>& rows);         // these, and opens all others
    void unfold(const QString& path);              // opens what hides the file

   private:
    Listening flatness;
};

}  // namespace qorv
