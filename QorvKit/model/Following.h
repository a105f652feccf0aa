// How a project follows the disk. Changes come in bursts: the first is told at once, then a short delay gathers what follows,
// and whatever comes while a refresh runs costs one more: at once when the user has done something, else after the delay.

#pragma once

#include "git/status/LineCounts.h"
#include "git/status/RepoStatus.h"
#include "model/CommitChoices.h"
#include "model/GitElsewhere.h"
#include "model/RepositoryWatch.h"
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

    void show(const RepoStatus&, const std::optional<CommitChoices>& = {});  // as a refresh does. None: the choices so far
    // At once; while one runs, one more follows it. Also begins to watch. A host may never answer, and must not block the
    // repository for ever: one that has run there for so many seconds is given up.
    void refresh(double patience = 30);
    void refreshForUser() { refresh(3); }          // who asks has seen that nothing comes
    void scheduleRefresh();                        // a little later, once for a whole burst of changes
    Task<> upToDate() const;                       // waits until every refresh and tick that was asked for has ended
    void startWatching();
    void stopWatching();
    // Listing files and the like are a part of the refresh that has set them off, when it comes to the rest after it. What began
    // later, in `seconds()`, is none.
    void endWork(double begun);
    void followIgnored();

    struct Renamed {
        std::optional<QString> head;               // the commit that has the old names
        QHash<QString, QString> names;             // the new ones by those
    };
    Renamed renamed;                               // where typed texts went; Git tells by old names of the next renaming, too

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
    void heardChange(bool gitStateChanged, double until);
    RepositoryWatch::Heard teller();               // calls it from the watcher's thread
    Task<bool> handOver(RepoStatus next);          // to the list, until that shows it; whether it was another one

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
    bool isSeenByRefresh = false;                  // the refresh that runs sees all that was heard of, unless it fails
    TaskSlot findingIgnored, freshening;
    double askedForIgnored = 0;                    // in `seconds()`
    bool freshenedIndex = false;
    Timer scheduledRefresh;
    double refreshBegan = 0, lastRefresh = 0;      // in `seconds()`; `lastRefresh`: one ended with all that follows from it
};

}  // namespace qorv
