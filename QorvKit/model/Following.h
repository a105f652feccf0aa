// Keeps a project up to date with the disk. Changes come in bursts: the first one starts a refresh after a short delay, which
// gathers the others. What changes while a refresh runs leads to one more: at once if the user has done something, else after the
// delay.

#pragma once

#include "git/status/LineCounts.h"
#include "git/status/RepoStatus.h"
#include "model/CommitChoices.h"
#include "model/GitElsewhere.h"
#include "model/RepositoryWatch.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"

#include <QHash>

#include <memory>
#include <optional>

namespace qorv {

class Project;

class Following {
   public:
    explicit Following(Project&);
    ~Following();

    // What a refresh does with a status; without choices those so far stay.
    void show(const RepoStatus&, const std::optional<CommitChoices>& = {});
    // Refreshes now, or once more after the refresh that is running. Also begins to watch the folder. A host may never answer: a
    // refresh that has waited there for `patience` seconds is given up for the next one.
    void refresh(double patience = 30);
    void refreshForUser() { refresh(3); }          // the user asks because nothing comes
    void scheduleRefresh();                        // a little later, once for a whole burst of changes
    Task<> upToDate() const;                       // waits until every refresh and tick that was asked for has ended
    void startWatching();
    void stopWatching();
    // Work that a refresh has set off, such as listing the files, has ended: the pause before the next refresh is counted from
    // now. `begun`, in `seconds()`, tells which refresh that was.
    void endWork(double begun);
    void followIgnored();
    // Something has changed in that repository. The next status tells what, but comes later.
    static Signal<const Location&>& heard();

    struct Renamed {
        std::optional<QString> head;               // the commit in which the files still have their old names
        QHash<QString, QString> names;             // the new names by the old ones
    };
    Renamed renamed;  // where files with typed texts went. Git names them by the last commit, also when they are renamed again

   private:
    Task<> reload();
    Task<RepoStatus> readStatus();
    Task<bool> lacksWhatIsAside(const RepoStatus&) const;
    Task<> takeIn(RepoStatus next);
    Task<> findGitDirectory();
    void countLines();
    void learnWhyStopped();
    void learnIgnored();
    void freshenIndex();
    Task<> followPurpose(const RepoStatus& now);
    void markLogStale();
    Task<> watchGitFolders();
    void watchAgain(bool wasAway);
    void startPolling();
    static bool isItsTurn(const std::shared_ptr<Project>&);
    void heardChange(bool gitStateChanged, double until);
    RepositoryWatch::Heard teller();               // `heardChange`, to be called on the watcher's thread
    Task<bool> handOver(RepoStatus next);  // gives the status to the list, and waits until that shows it; false: nothing was new

    Project& project;
    std::unique_ptr<RepositoryWatch> watch;
    std::unique_ptr<RepositoryWatch> gitWatch;     // of Git folders that lie elsewhere
    std::optional<RepositoryWatch::GitFolders> gitFolders;
    std::unique_ptr<GitElsewhere> gitElsewhere;
    Timer pollTimer;
    int pollTicks = 0;
    Job refreshTask;
    TaskSlot counting, learningWhy;
    Git::KnownCounts lineCounts;
    bool refreshQueued = false, changedMeanwhile = false;                // while a refresh runs
    bool hasBegunToRead = false;                   // the refresh that runs has begun to read
    int timesStillBefore = 0;                      // how often the repository had been still when it began
    bool heardOfGit = false;                       // what Git keeps, such as refs, has changed since the last refresh began
    bool heardOfFiles = false;                     // files have changed since the last refresh began
    bool isSeenByRefresh = false;  // the running refresh began after all changes heard of, so only its failure would miss them
    TaskSlot findingIgnored, freshening;
    double askedForIgnored = 0;                    // in `seconds()`
    bool freshenedIndex = false;
    Timer scheduledRefresh;
    // In `seconds()`; `lastRefresh`: when the last one had ended, with the work that it has set off.
    double refreshBegan = 0, lastRefresh = 0;
    double effortBefore = 0;                       // how long the refresh before the last one took, in seconds
};

}  // namespace qorv
