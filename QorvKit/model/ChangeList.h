// A list of changed files as the panels show it, with what the next commit takes of them: the local changes of a project are one,
// a comparison another, the files of the selected commits a third.
//
//     project->changes.filter("src/");
//     const QList<ChangeRow>& rows = project->changes.listed().rows;
//
// Views, menus and actions go by what is shown. So a key never acts on rows that the user does not see yet.

#pragma once

#include "git/status/LineCounts.h"
#include "model/ChangeTree.h"
#include "model/ListMaker.h"
#include "model/NextCommit.h"

namespace qorv {

struct ChangesShown;
struct TreeChanges;

struct ChangesAsked {  // all that the list is made of: what Git has told, and what the user has chosen
    RepoStatus status = {};                        // of a comparison or commit only the files
    Git::KnownCounts counts = {};                  // added and removed lines of each file; they come later than the status
    QString filter = {};
    bool isFlat = false;                           // files by name, without folders
    QSet<QString> closed = {};                     // ids of rows
    bool hasSections = true;  // conflicts, changes and new files apart, with ticks; the files of a commit have neither
    bool usesStagingArea = false;
    CommitChoices choices = {};
    bool amends = false;                           // the next commit takes the place of the last one
    // Files that Git is staging (true) or unstaging, by path. They are shown as if that were done, until a status tells of it.
    QHash<QString, bool> staging = {};
    struct Tick {
        bool include;
        QList<FileChange> files;
    };
    QList<Tick> ticks = {};                        // those of thousands of files, which a worker is to carry out

    bool isStaging() const { return usesStagingArea && status.isSplit; }    // the index decides what is committed, not the ticks
    const QList<FileChange>& changes() const { return isStaging() ? status.halves : status.changes; }
    TickRules rules() const { return {status, isStaging(), isStaging() ? CommitChoices{staging, {}} : choices, amends}; }
    QList<FileChange> take(const Tick&);           // gives back the new files that Git has to be told of
    bool ticksSame(const ChangesAsked&) const;     // compares by shared memory, however many there are
    bool onlyFolds(const ChangesShown&) const;
    qsizetype size() const { return std::max({changes().size(), status.changes.size(), choices.ticks.size()}); }
};

struct ChangesShown {                              // what the panels draw
    ChangesAsked of = {};
    QList<FileChange> files = {};                  // those that pass the filter
    QList<ChangeRow> rows = {};
    QList<ChangeRow> open = {};                    // all rows, as if none were closed: in this order one steps from file to file
    NextCommit commit = {};
    std::shared_ptr<const TreeChanges> inTree = {};                      // for the tree of all files
    QList<ChangesAsked::Tick> toTrack = {};        // new files that Git has to add or forget, because of the last ticks

    Inclusion inclusion(const ChangeRow&) const;
    // Quick: lists that are equal share their memory.
    bool listsSame(const ChangesShown&) const;
    bool operator==(const ChangesShown&) const;
};

class ChangeList : public ListMaker<ChangesAsked, ChangesShown> {
   public:
    ChangeList();                                  // follows the preference for flat lists

    void filter(const QString& part);
    void close(const QSet<QString>& rows);         // closes these rows, and opens all others
    void unfold(const QString& path);              // opens the folders around the file
    QList<FileChange> tick(const ChangesAsked::Tick&);         // gives back the new files that Git has to be told of now
    // Tells `then` what Space on these rows does: it ticks all their files, or unticks them if all are ticked. For thousands of
    // files a worker finds that out, and the ticks that follow wait for it.
    void meaning(const QSet<QString>& rows, std::weak_ptr<void> owner, std::function<void(const ChangesAsked::Tick&)> then);

   private:
    Listening flatness;
    Job gathering;
};

}  // namespace qorv
