// A list of changed files as the panels show it, with what the next commit takes of them: the local changes of a project are one,
// a comparison another, the files of the selected commits a third.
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

struct ChangesShown;
struct TreeChanges;

struct ChangesAsked {                              // what the user and Git said last
    RepoStatus status = {};                        // of a comparison its files alone
    Git::KnownCounts counts = {};                  // of lines, which a status comes without
    QString filter = {};
    bool isFlat = false;                           // files by name, without folders
    QSet<QString> closed = {};                     // ids of rows
    bool hasSections = true;                       // by what Git knows of the files, with ticks; not so those of a commit
    bool usesStagingArea = false;
    CommitChoices choices = {};
    bool amends = false;                           // the next commit takes the place of the last one
    // Files on their way into the index (true) or out of it, by path: shown as they will be. The first status that has them where
    // they were going ends it.
    QHash<QString, bool> staging = {};
    struct Tick {
        bool include;
        QList<FileChange> files;
    };
    QList<Tick> ticks = {};                        // of thousands of files: a worker takes them in

    bool isStaging() const { return usesStagingArea && status.isSplit; }    // the index decides what is committed, not the ticks
    const QList<FileChange>& changes() const { return isStaging() ? status.halves : status.changes; }
    TickRules rules() const { return {status, isStaging(), isStaging() ? CommitChoices{staging, {}} : choices, amends}; }
    QList<FileChange> take(const Tick&);           // gives back the new files that Git has to be told of
    bool ticksSame(const ChangesAsked&) const;     // quick: the very same ticks
    bool onlyFolds(const ChangesShown&) const;
    qsizetype size() const { return std::max({changes().size(), status.changes.size(), choices.ticks.size()}); }
};

struct ChangesShown {                              // what the panels draw
    ChangesAsked of = {};
    QList<FileChange> files = {};                  // those that the filter leaves
    QList<ChangeRow> rows = {};
    QList<ChangeRow> open = {};                    // the same with nothing closed: the order in which one goes from file to file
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
    QList<FileChange> tick(const ChangesAsked::Tick&);         // gives back the new files that Git has to be told of now
    // What a tick of these rows means, as they are shown now: unless all files are ticked, it ticks them. Of few files `then` is
    // called at once. Thousands are gathered by a worker, and later ticks wait for that.
    void meaning(const QSet<QString>& rows, std::weak_ptr<void> owner, std::function<void(const ChangesAsked::Tick&)> then);

   private:
    Listening flatness;
    Job gathering;
};

}  // namespace qorv
