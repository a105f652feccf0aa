// One repository as one window shows it. It follows the disk by itself, and every panel of the window reads its fields; a view
// that has read an `Observed` one is built anew when that changes. What is loaded arrives later, and only if it is still wanted.
//
// The window's store makes a project, sets its callbacks, then calls `refresh`. Main thread only.

#pragma once

#include "git/committing/CommitResult.h"
#include "git/conflicts/ConflictBase.h"
#include "git/status/RebaseStop.h"
#include "git/status/RepoStatus.h"
#include "model/Comparison.h"
#include "model/MessageBox.h"
#include "model/RepositoryWork.h"
#include "platform/files/location.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/taskslot.h"

#include <QImage>
#include <QSet>
#include <QUuid>

namespace qorv {

class ChangeList;
class CommitLog;
class Following;
class ProjectFiles;
class Ticks;
struct DiffRequest;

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
    const std::shared_ptr<RepositoryWork> work;    // under way in the repository, from any window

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

    // ---- Changes of the working tree ----

    Observed<std::optional<QString>> selectedChangeID;                 // the one shown
    Observed<QSet<QString>> selectedChangeIDs;     // all that are selected together
    Observed<ConflictBase> conflictBase = ConflictBase::head;

   private:
    const std::unique_ptr<ChangeList> ownedChanges, ownedCompared, ownedCommitFiles;

   public:
    ChangeList& changes;                           // model/ChangeList.h
    void filterFiles(const QString& part);         // in both lists: the local changes, and those of a comparison

    // What the list shows. A file may be there twice: its staged half, then the other. Constant, since a loop over a list that
    // can change would copy thousands of files.
    const QList<FileChange>& allChanges() const;
    bool isStaging() const;                        // the index decides what is committed, not the ticks
    QStringList existingFiles(const QList<FileChange>&) const;         // full paths; empty for remote repositories
    DiffRequest diffRequest(const FileChange&, bool ignoreWhitespace) const;
    std::optional<FileChange> changeShownBy(const DiffRequest&) const; // none: the request shows no local change

    // ---- The next commit ----

   private:
    const std::unique_ptr<Ticks> ownedTicks;

   public:
    Ticks& ticks;                                  // model/Ticks.h: what it takes of the changes
    Observed<QString> commitMessage;               // as it stands in the box
    MessageBox messageBox{commitMessage};
    Listening keepingDraft;                        // see keepDraft
    Observed<std::optional<WorkingTree::CommitResult>> lastCommit;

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
    TaskSlot compareTask;

    // ---- Set by the store ----

    std::function<void(Project&)> onRefreshed;     // after every refresh, and when a comparison has been loaded
    std::function<bool()> isVisibleProvider = [] { return true; };     // whether the window can be seen
    std::function<bool()> isLookedAt = [] { return true; };            // whether it is the selected one, or in the selected group

   private:
    void followList();
    std::optional<QString> commitFileToShow() const;

    std::vector<Listening> reactions;

    TaskSlot unpushedTask;

    TaskSlot iconTask;
    bool iconLooked = false;
};

}  // namespace qorv
