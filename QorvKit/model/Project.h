// One repository as one window shows it. It follows the disk by itself, and every panel of the window reads its fields; a view
// that has read an `Observed` one is built anew when that changes. What is loaded arrives later, and only if it is still wanted.
//
// The window's store makes a project, sets its callbacks, then calls `refresh`. Main thread only.

#pragma once

#include "canvas/CommitTicks.h"
#include "git/committing/CommitResult.h"
#include "git/comparing/DiffRequest.h"
#include "git/conflicts/ConflictBase.h"
#include "git/status/Inclusion.h"
#include "git/status/RebaseStop.h"
#include "git/status/RepoStatus.h"
#include "model/CommitChoices.h"
#include "model/Comparison.h"
#include "model/MessageBox.h"
#include "model/RepositoryWork.h"
#include "platform/files/location.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/tasks.h"

#include <QImage>
#include <QSet>
#include <QUuid>

namespace qorv {

class ChangeList;
struct ChangesAsked;
class CommitLog;
class Following;
class ProjectFiles;
class KeptChoices;
struct PickableChange;

enum class ProjectTab { changes, log };

// Always held by a `std::shared_ptr`: tasks end when their project goes.
class Project : public std::enable_shared_from_this<Project> {
   public:
    explicit Project(const Location& location);    // starts nothing
    ~Project();
    Project(const Project&) = delete;
    Project& operator=(const Project&) = delete;

    // ---- Identity ----

    const QUuid id = QUuid::createUuid();          // of this object; what is stored is the key
    const Location url;
    const QString key;
    Observed<QString> name;
    Observed<std::optional<QImage>> icon;
    const std::shared_ptr<RepositoryWork> work;    // under way in the repository, whoever began it

    void loadIcon(bool force);                     // looked for once, unless forced
    QString keySuffix(const QString& folder) const;                    // the title inside a group

    // ---- State and refresh ----

    Observed<RepoStatus> status;                   // the last one read, as soon as the list of changes shows it
    Observed<std::optional<Git::RebaseStop>> stop; // of its operation; it comes a moment later
    Observed<bool> hasLoaded = false;              // a refresh has ended, well or not
    Observed<bool> isRefreshing = false;
    Observed<std::optional<QString>> errorMessage; // why the last refresh failed
    Observed<bool> needsAccess = false;            // the folder may not be read; set by the store
    bool isDormant = false;                        // put to sleep by the store: no watching, no refreshing
    std::optional<Location> gitDirectory;          // found by the first refresh
    bool needsRefreshWhenVisible = false;          // a change was heard of while nobody could see the window

   private:
    const std::unique_ptr<Following> ownedFollowing;
    const std::unique_ptr<ProjectFiles> ownedFiles;

   public:
    Following& following;                          // model/Following.h
    ProjectFiles& files;                           // model/ProjectFiles.h
    QString branchTitle() const;                   // the branch, else seven characters of the commit

    // Linked worktrees, kept by the store.
    Observed<std::optional<QUuid>> worktreeOf;     // the project whose worktree this is
    Observed<bool> isDerived = false;              // the store added it by itself
    std::optional<QString> worktreesStamp;         // `files::stamp` of the list last read; none: never

    // ---- Panels ----

    Observed<ProjectTab> tab = ProjectTab::changes;
    Observed<bool> viewerClosed = false;           // by the user; picking a file or changing the tab opens it again

    // ---- Changes of the working tree, and what the next commit takes ----

    Observed<std::optional<QString>> selectedChangeID;                 // the one shown
    Observed<QSet<QString>> selectedChangeIDs;     // all that are selected together
    // Ticks that Git is still carrying out, by staging or adding files: until then no refresh forgets them.
    int ticksOnTheirWay = 0;
    Observed<ConflictBase> conflictBase = ConflictBase::head;

   private:
    const std::unique_ptr<ChangeList> ownedChanges, ownedCompared, ownedCommitFiles;

   public:
    ChangeList& changes;                           // model/ChangeList.h
    void filterFiles(const QString& part);         // in both lists: the local changes, and those of a comparison

    // What the list shows. A file may be there twice: its staged half, then the other. Constant, since a loop over a list that
    // can change would copy thousands of files.
    const QList<FileChange>& allChanges() const;
    QList<FileChange> includedChanges() const;
    bool isIncluded(const FileChange&) const;
    Inclusion inclusion(const FileChange&) const;
    bool isStaging() const;                        // the index decides what is committed, not the ticks

    void setIncluded(bool include, const QList<FileChange>&);          // ticks them, or stages them when the staging area is used
    // Ticks of thousands of files are still being carried out: until `upToDate` ends, the list shows the old ones.
    bool isTicking() const;
    const CommitChoices& choices() const;          // with the latest ticks, which the list may not show yet
    void choose(const CommitChoices&);
    // Only for these files: brings back what was chosen before.
    void restoreChoices(const CommitChoices&, const QStringList& paths);
    void forgetChoices(const QList<FileChange>&);  // drops the ticks and left-out lines of these files
    // The same after a commit of these files. What it has left out of them is ticked for the next commit, but stays out if this
    // one is amended. `asked`: the list as it was when the commit began.
    void goOnAfterCommit(const QList<FileChange>&, const ChangesAsked& asked);
    // Until the commit is complete in all repositories of a group, what it has left out stays out.
    void goOnWithoutLeftOut();
    void goOnWithLeftOut();
    QStringList existingFiles(const QList<FileChange>&) const;         // full paths; empty for remote repositories
    DiffRequest diffRequest(const FileChange&, bool ignoreWhitespace) const;

    CommitTicks commitTicks(const PickableChange&) const;              // for the viewer
    std::optional<FileChange> changeShownBy(const DiffRequest&) const; // none: the request shows no local change
    // Lines are left out of the next commit one by one. Not while `isStaging`.
    QSet<ChangeLine> leftOutLines(const PickableChange&) const;        // all, when the file is not ticked
    void toggleHunk(int hunk, const PickableChange&);
    void includeLines(bool include, const QSet<ChangeLine>&, const PickableChange&);
    void leaveOut(const QSet<ChangeLine>&, const PickableChange&);     // leaves out these lines of the file, and no others

    // ---- Writing the commit ----

    Observed<QString> commitMessage;               // as it stands in the box
    MessageBox messageBox{commitMessage};
    Listening keepingDraft;                        // see keepDraft
    Observed<std::optional<WorkingTree::CommitResult>> lastCommit;
    // What was asked for with `lastCommit`, for when it is taken back.
    struct Committed {
        CommitChoices choices;
        QStringList files;
        std::optional<MessageBox::Purpose> amended;
    };
    Committed committed;

    // ---- File tree ----

    Observed<std::optional<QString>> browsedPath;  // the file opened from the tree

    // ---- Log ----

   private:
    const std::unique_ptr<CommitLog> ownedLog;

   public:
    CommitLog& log;                                // model/CommitLog.h
    Observed<QSet<QString>> unpushed;              // hashes of commits that are on no remote
    Observed<bool> onGitHub = false;
    QMap<QString, QString> remotes;                // addresses by name; read with each history, as `unpushed` and `onGitHub` are
    ChangeList& commitFiles;                       // the files that the selected commits changed
    Observed<std::optional<QString>> selectedCommitFileID;

    void loadUnpushed();
    void reloadStaleLog();                         // reads the log again if it is shown and Git's state has changed since
    void toggleLogRef(const QString& fullName);
    void showCurrentBranch();
    void showAllBranches();
    void clearPushRange();                         // once the commits that it shows are pushed
    void loadCommitDetails(std::function<void()> then = {});           // `then` may show the file that was chosen

    // ---- Comparison ----

    struct CompareTitles {
        QString newer, older;
        bool operator==(const CompareTitles&) const = default;
    };
    Observed<std::optional<Comparison>> comparison;
    ChangeList& compared;
    Observed<std::optional<QString>> compareSelectedID;
    Observed<bool> isLoadingCompare = false;
    Observed<std::optional<QString>> compareError;
    Observed<std::optional<CompareCounts>> compareCounts;

    void loadComparison();                         // without one: ends what is loading
    void showCompared(const QList<FileChange>&);
    std::optional<FileChange> compareChange(const QString& path) const;
    std::optional<CompareTitles> compareRevisions() const;             // none for a stash
    Task<CommitChoices> choicesFor(const RepoStatus&) const;  // the choices, brought up to date with the files of this status
    TaskSlot compareTask;

    // ---- Set by the store ----

    std::function<void(Project&)> onRefreshed;     // after every refresh, and when a comparison has been loaded
    std::function<void()> onInclusionChanged;
    std::function<void(bool stage, const QList<FileChange>&)> onStage;
    std::function<void(bool track, const QList<FileChange>&)> onTrack; // adds new files to Git, or takes them out
    std::function<bool()> isVisibleProvider = [] { return true; };     // whether the window can be seen
    std::function<bool()> isLookedAt = [] { return true; };            // whether it is the selected one, or in the selected group

   private:
    void followList();
    void track(bool include, const QList<FileChange>&) const;
    const std::shared_ptr<KeptChoices> keptChoices;
    void rememberLeftOut();  // notes the left-out lines while the change can still be read: it may be gone with the next refresh
    TaskSlot remembering;

    std::optional<QString> commitFileToShow() const;

    std::vector<Listening> reactions;

    TaskSlot unpushedTask;

    TaskSlot iconTask;
    bool iconLooked = false;
};

}  // namespace qorv
