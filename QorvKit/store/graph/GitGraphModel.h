// The branches and the commit graph of one repository, shown above the window. It stays with its project when it is closed:
// opened again, it shows the same branch, filter and search.

#pragma once

#include "model/CommitLog.h"
#include "store/graph/BranchRows.h"
#include "view/focustoken.h"

#include <QUuid>

#include <memory>

namespace qorv {

class AppStore;
class Project;

class GitGraphModel : public std::enable_shared_from_this<GitGraphModel> {
   public:
    std::weak_ptr<AppStore> store;

    // ---- The repository ----

    Observed<std::optional<QUuid>> projectID;
    std::shared_ptr<Project> project() const;      // none: it was taken out of the window
    Observed<std::shared_ptr<CommitLog>> log;      // none before the first opening

    void open(Project&);                           // shows it as it is now, and takes the keyboard
    void reset();                                  // what was read goes; what was chosen stays
    void projectDidRefresh(Project&);              // reads again what has changed in Git

    Observed<FocusToken> graphFocusToken, branchFocusToken, filesFocusToken;
    void focusGraph();
    void focusBranches();
    void focusFiles();                             // of the commit whose details are shown

    // ---- Branches ----

    Observed<std::shared_ptr<const SortedRefs>, Always> refs = std::make_shared<const SortedRefs>();
    Observed<QStringList> recentCheckouts;
    QSet<QString> checkedOut;                      // full names, in all worktrees
    Observed<BranchListState> list;
    Observed<std::optional<QString>> selectedBranchID = std::optional<QString>("scope:all");
    Observed<QSet<QString>> selectedBranchIDs;
    Derived<QList<BranchRow>> rows{[this] { return branchRows(**refs, recentCheckouts, list); }};

    void select(const BranchRow&);                 // and shows its history, if it has one
    void fold(const BranchRow&);                   // opens or closes a folder or section; all are open while the list is filtered
    void selectNext(int step);                     // the history so many further down
    void selectBranches(const QSet<QString>& ids); // and shows their histories together
    void toggleFavorite(const GitRef&);
    void followRename(const QString& from, const QString& to);     // full names: what was chosen stays chosen
    Git::UpstreamDistance distance(const GitRef&); // from its upstream; counted when it is first asked for
    bool isUpdatable(const GitRef&) const;         // from its upstream, without a checkout
    const GitRef* selectedBranchToUpdate() const;

    // ---- Commits ----

    Observed<QStringList> scope = LogQuery::allBranches();                   // as in `LogQuery::refs`
    Observed<QString> text;
    Observed<std::optional<LogAuthor>> author;
    Observed<bool> searchedPart = false;           // there are older commits that were not searched
    QList<Commit> linked;                          // see `LinkedRows`; empty outside a search

    bool isSearching() const;
    void search(const QString& text, const std::optional<LogAuthor>&);
    QString scopeTitle() const;
    QString summary() const;                       // "All branches · 400+ commits"

   private:
    void showScope(const QStringList& refs, const QString& rowID);
    void showCommits();
    void findMatches();
    void forgetSearched();
    void loadRefs();
    void leaveGoneBranches(const QList<GitRef>& all);
    void revealHead();
    void countDistances();
    std::optional<QString> commitToSelect() const;

    std::optional<QString> revealedHead;
    QString headCommit;                            // when the refs were read
    TaskSlot readingRefs;

    Observed<QHash<QString, Git::UpstreamDistance>> distances;
    QSet<QString> countedBranches;                 // or being counted
    QStringList branchesToCount;
    TaskSlot counting;

    struct Searched {
        QStringList scope;
        Shared<QList<Commit>> commits;             // still being read, perhaps: the next letter typed waits for the same
    };
    std::optional<Searched> searched;
    TaskSlot searching;
};

}  // namespace qorv
