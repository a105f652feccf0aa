// What is under way in a repository, whichever window it comes from. There are three locks:
//
// - The activity is what the user watches: "Pulling…". There is at most one, and it refuses the next by its title.
// - `enter` is for whoever writes files, the index or HEAD: one at a time, first come, first served. A fetch does without,
//   so the user goes on ticking and committing meanwhile.
// - `keepStill` is for Git's own work in the files. Until it ends they are not what the user has: a hook puts aside what is not
//   committed, a rebase goes from commit to commit. No window reads or writes them, and each looks again at the end.
//
//     const auto alone = co_await RepositoryWork::enter({project->url});
//
// Main thread only.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/gate.h"
#include "platform/tasks/job.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/taskslot.h"
#include "platform/tasks/timers.h"

#include <QList>

#include <atomic>
#include <optional>
#include <vector>

namespace qorv {

namespace process {
class Helpers;
}

class RepositoryWork {
   public:
    // One for each place. It is never forgotten: a window may close while its work goes on.
    static std::shared_ptr<RepositoryWork> of(const Location& repository);

    struct Activity {
        QString title;
        bool canStop = false;
        bool changesFiles = false;                 // it is inside `enter`
        bool sends = false;                        // commits to a server: whoever quits waits for it
        bool isStopping = false;                   // hooks may still be tidying up
        QString helper = {};                       // that Git waits for: "post-checkout", "git-lfs"
        QString pleaseWait() const;                // "Wait for “Pulling…” to finish"
        bool operator==(const Activity&) const = default;
    };
    Observed<std::optional<Activity>> activity;

    // False: there is one already, and nothing happens. The body begins when the background fetch has ended. A window that
    // closes takes its body along, but only once the engine function that is running has ended.
    bool run(const QString& title, bool canStop, std::weak_ptr<void> owner, MakeTask body);
    // Stops the activity, if it can be stopped. While Git changes files, only its hooks and filters are stopped. The hooks of a
    // push may bring back what they have put aside; a second call ends them.
    void stop();
    void changeActivity(std::optional<bool> canStop, std::optional<bool> changesFiles);
    std::shared_ptr<std::atomic<bool>> beginSending();       // for an `InterruptScope`

    Observed<bool> isCommitting = false;
    Observed<bool> isCommitSlow = false;           // a hook may hang, so that somebody wants to stop it
    std::shared_ptr<void> beginCommit();           // committing until the last copy goes
    // Interrupts the hooks, and gives them time to bring back what they have put aside. A second call ends them and Git. There is
    // no commit then.
    void stopCommit();
    Observed<bool> isStoppingCommit = false;
    std::shared_ptr<std::atomic<bool>> commitStop() const { return stopOfCommit; }         // for a `StopScope`
    std::shared_ptr<std::atomic<bool>> commitEnd() const { return endOfCommit; }           // for an `InterruptScope`

    using Hold = std::vector<Gate::Hold>;
    static Task<Hold> enter(QList<Location> repositories);                   // waits for all of them, and for the Git of others
    static std::optional<Hold> tryEnter(const QList<Location>& repositories);      // none: one of them is busy

    // A text is on its way to its file until the last copy goes. Whoever enters waits for it, but not for ever: its disk may have
    // fallen silent.
    [[nodiscard]] std::shared_ptr<void> awaitText();

    // Holds until the last copy goes. Hold it only around the engine's call: a refresh waits until the repository moves again, so
    // waiting for one inside would never end. What a Git of others stashes may be meant to come back at once.
    enum class Whose { Ours, Others };
    [[nodiscard]] std::shared_ptr<void> keepStill(Whose git = Whose::Ours);
    bool isStill() const { return stillHolds.peek() > 0; }
    bool isStillForUs() const { return isStill() && whoseGit == Whose::Ours; }
    qint64 endedForUs() const { return endOfOurs; }            // in seconds since 1970: when Git has last worked for this program
    QString whatKeepsStill() const;                // "Checking out topic…"
    QString pleaseWait() const { return Activity{whatKeepsStill()}.pleaseWait(); }
    // Lets the user stop hooks and filters until the last copy goes. For a `HelperScope`.
    std::shared_ptr<process::Helpers> watchHelpers();
    int timesStill() const { return stillTimes; }  // how often the repository has been still so far
    Task<> movesAgain() const;
    // Texts that are being written right now must reach their files before Git begins.
    static Signal<const RepositoryWork&>& stilled();
    static Signal<const RepositoryWork&>& moved(); // it may be read and written again

    // The work can't go on until the user has answered a question. Holds until the last copy goes.
    [[nodiscard]] std::shared_ptr<void> awaitUser();
    bool awaitsUser() const { return questions > 0; }

    bool isChanging() const;                       // quitting has to wait for it; a fetch doesn't count
    static bool isAnyChanging();

    TaskSlot gitElsewhere;                         // watches a Git of other programs that has put files aside, or may do so

    Job backgroundFetch;
    static void stopTalkingToServers();            // ends fetches and pushes of all repositories; returns at once
    std::optional<double> fetchedAt;               // in `awakeAndAsleep()`: when the last fetch began

   private:
    Gate gate;
    Job running;                                   // the activity
    std::shared_ptr<std::atomic<bool>> stopOfCommit, endOfCommit, endOfSending;
    Timer slowCommit;
    Observed<int> stillHolds = 0, textsOnTheirWay = 0;
    qint64 endOfOurs = 0;
    int stillTimes = 0, questions = 0;
    Whose whoseGit = Whose::Ours;                  // that keeps it still, or has begun to
    std::weak_ptr<process::Helpers> helpers;
    Timer helperWatch;
};

}  // namespace qorv
