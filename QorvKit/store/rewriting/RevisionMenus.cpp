/*
 * Builds the menu items that act on a commit or on a ref, and decides which of them are enabled.
 * The commit menus first settle what was chosen, then find out from the listed commits which of
 * these the current branch has, and enable cherry-pick, revert, merge, rebase and drop by that.
 * The ref menu goes by the kind of the ref and by the known remotes. An Items object gathers the
 * entries in order; each entry keeps its own copies of what it acts on, so a later change of the
 * selection does not alter a menu that is open.
 */
#include "store/rewriting/RevisionMenus.h"

#include "git/branches/Branches.h"
#include "git/history/RefLabel.h"
#include "git/remotes/Upstream.h"
#include "model/CommitLog.h"
#include "model/Project.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Comparisons.h"
#include "store/assistant/Review.h"
#include "store/branches/Branches.h"
#include "store/branches/Checkout.h"
#include "store/branches/PullRequests.h"
#include "store/branches/Tags.h"
#include "store/export/Archives.h"
#include "store/rewriting/Dropping.h"
#include "store/rewriting/Merging.h"
#include "store/rewriting/Picking.h"
#include "store/rewriting/Resetting.h"
#include "store/sync/Pushing.h"

namespace qorv::RevisionMenus {

namespace {

// Of the listed commits, those that the branch has. None: HEAD is not among them, so nobody knows.
std::optional<QSet<QString>> onBranch(const std::optional<QString>& head, const QList<Commit>& listed) {
    if (!head) return {};
    QHash<QString, const Commit*> byHash;
    for (const Commit& commit : listed) {
        // The map points into `listed`, which must stay unchanged during the walk. Of rows with
        // the same hash the first one counts.
        if (!byHash.contains(commit.hash)) byHash.insert(commit.hash, &commit);
    }
    if (!byHash.contains(*head)) return {};
    QSet<QString> found;
    QStringList ahead{*head};
    while (!ahead.isEmpty()) {
        const QString hash = ahead.takeLast();
        // A parent outside the list has no entry and ends that line of the walk. A commit reached
        // a second time, as happens where two lines of a merge meet, is passed over, so the walk
        // stays short however many merges there are.
        const Commit* commit = byHash.value(hash);
        if (!commit || found.contains(hash)) continue;
        found.insert(hash);
        ahead += commit->parents;
    }
    return found;
}

// Works on its own copy, so the caller's list stays whole. The order is kept.
QList<Commit> only(QList<Commit> commits, const auto& isWanted) {
    commits.removeIf([&](const Commit& commit) { return !isWanted(commit); });
    return commits;
}

// "Cherry-Pick", or "Cherry-Pick 3 Commits" where several are selected: those that it applies to.
QString titleFor(const QString& one, const QString& many, qsizetype selected, qsizetype applicable) {
    return selected > 1 && applicable > 0 ? fill(many, applicable) : one;
}

// Builds the items of one menu: each holds the project, and does nothing once the window is gone.
class Items {
   public:
    // The project is kept alive by the entries themselves, since a menu may run one after the
    // builder is gone.
    Items(AppStore& store, Project& project) : store(store), kept(project.shared_from_this()) {}

    template <class F>
    void add(const QString& title, bool isEnabled, F run) {
        // Whether an entry is enabled is settled when the menu is built; the function just hands
        // back that value.
        menu.push_back({.title = title,
                        .run = [&store = store, kept = kept, run = std::move(run)] { run(store, *kept); },
                        .enabled = [isEnabled] { return isEnabled; }});
    }
    void add(Menu more) { std::ranges::move(more, std::back_inserter(menu)); }
    void separate() { menu.push_back(MenuItem::separator()); }
    // Moves the entries out, so it comes last.
    Menu take() { return std::move(menu); }

   private:
    AppStore& store;
    std::shared_ptr<Project> kept;
    Menu menu;
};

// Adds nothing, not even a disabled entry, when no pull request can be opened for the ref.
void addPullRequest(Items& items, const GitRef& ref, const QMap<QString, QString>& remotes) {
    if (!PullRequests::canOpen(ref, remotes)) return;
    items.add(say("Create Pull Request…", "创建拉取请求…"), true,
              [=](AppStore& store, Project& project) { PullRequests::open(store, project, ref, remotes); });
}

// Tags, the checked-out branch and a detached HEAD get none of this, not even the separator. For a
// ref "topic" while "main" is checked out the titles are "Merge topic into main" and "Rebase main
// onto topic": the second swaps the placeholders, as it is the current branch that moves.
void addJoining(Items& items, const GitRef& ref, const RepoStatus& status) {
    if (ref.kind == GitRef::Kind::tag || !status.branch || ref.isHead) return;
    const Merging::Target target{ref.name, ref.shortName};
    items.add(fill(say("Merge %1 into %2", "将 %1 合并到 %2"), ref.shortName, *status.branch), true,
              [target](AppStore& store, Project& project) { Merging::merge(store, project, target); });
    items.add(fill(say("Rebase %2 onto %1", "将 %2 变基到 %1"), ref.shortName, *status.branch), true,
              [target](AppStore& store, Project& project) { Merging::rebase(store, project, target); });
    items.separate();
}

// Pushing needs at least one remote, and the checked-out branch can't be deleted. Both entries
// stay visible but disabled then, so the menu keeps its shape.
void addLocalBranch(Items& items, const GitRef& ref, const QMap<QString, QString>& remotes) {
    items.add(say("Push…", "推送…"), !remotes.isEmpty(),
              [ref](AppStore& store, Project& project) { Pushing::pushBranch(store, project, ref); });
    addPullRequest(items, ref, remotes);
    items.separate();
    items.add(say("Rename…", "重命名…"), true,
              [ref](AppStore& store, Project& project) { Branches::askRename(store, project, ref); });
    items.add(say("Delete", "删除"), !ref.isHead,
              [ref](AppStore& store, Project& project) { Branches::remove(store, project, ref); });
    items.separate();
}

void addRemoteBranch(Items& items, const GitRef& ref, const QMap<QString, QString>& remotes) {
    addPullRequest(items, ref, remotes);
    // The known remotes are passed along because a slash alone does not tell where the remote's
    // name ends: both it and the branch may contain one.
    const auto place = Git::splitRemoteBranch(ref.shortName, remotes.keys());
    // "HEAD" under a remote points to a branch and is not one itself, so it isn't offered for
    // deletion; nor is a protected name.
    const bool canDelete = place && !Git::hasProtectedName(place->branch) && place->branch != "HEAD";
    // If the name could not be split, "origin" merely fills the title: canDelete is false then.
    items.add(fill(say("Delete from %1…", "从 %1 删除…"), place ? place->remote : "origin"), canDelete,
              [ref](AppStore& store, Project& project) { Branches::confirmRemoveFromRemote(store, project, ref); });
    items.separate();
}

// Each remote gets an entry of its own for pushing and another for deleting, with the local
// deletion between them. Two remotes make five entries; no remotes leave just "Delete". Nothing
// here looks up whether a remote has the tag.
void addTag(Items& items, const GitRef& ref, const QStringList& remotes) {
    const QString tag = ref.shortName;
    for (const QString& remote : remotes) {
        items.add(fill(say("Push to %1", "推送到 %1"), remote), true,
                  [=](AppStore& store, Project& project) { Tags::push(store, project, ref, remote); });
    }
    items.separate();
    items.add(say("Delete", "删除"), true, [=](AppStore& store, Project& project) { Tags::remove(store, project, tag); });
    for (const QString& remote : remotes) {
        items.add(fill(say("Delete from %1…", "从 %1 删除…"), remote), true,
                  [=](AppStore& store, Project& project) { Tags::confirmRemoveFromRemote(store, project, tag, remote); });
    }
    items.separate();
}

// The branch whose name stands in its row.
QString nameOf(const Commit& commit) {
    for (const RefLabel& label : RefLabel::labels(commit.refs))
        if (label.kind == RefLabel::Kind::local || label.kind == RefLabel::Kind::remote) return label.name;
    return commit.hash.left(7);
}

// `chosen` counts for cherry-pick and revert, `clicked` for the entries that take a single commit.
// `listed` serves just to find out what the branch has.
void addRewriting(Items& items, const RepoStatus& status, const Commit& clicked, const QList<Commit>& chosen,
                  const QList<Commit>& listed) {
    const auto known = onBranch(status.headOID, listed);
    // When that is unknown both tests say yes, so neither cherry-pick nor revert is ruled out by a
    // guess. They aren't opposites, and one can't be replaced by the negation of the other.
    const auto isMissing = [&](const Commit& commit) { return !known || !known->contains(commit.hash); };
    const auto isThere = [&](const Commit& commit) { return !known || known->contains(commit.hash); };
    const auto isMerge = [](const Commit& commit) { return commit.parents.size() > 1; };
    // Of 5 chosen commits with 1 merge, 3 that the branch has and 1 that it lacks, 1 can be picked
    // and 3 can be reverted. Both lists keep the order of `chosen`.
    const auto pickable = only(chosen, [&](const Commit& commit) { return !isMerge(commit) && isMissing(commit); });
    const auto revertable = only(chosen, [&](const Commit& commit) { return !isMerge(commit) && isThere(commit); });
    const bool isOne = chosen.size() <= 1;
    // Merging or rebasing onto a commit that the branch already has would bring it nothing. Both
    // also need a branch that is checked out.
    const bool canJoin = isOne && status.branch && isMissing(clicked);
    const QString branch = status.branch.value_or("HEAD");
    // The hash says what to merge, the name is for people. For a ref addJoining() puts its full
    // name in the first place instead.
    const Merging::Target target{clicked.hash, nameOf(clicked)};

    items.add(titleFor(say("Cherry-Pick", "拣选到当前分支 (Cherry-Pick)"),
                       say("Cherry-Pick %1 Commits", "拣选 %1 个提交 (Cherry-Pick)"), chosen.size(), pickable.size()),
              !pickable.isEmpty(),
              [pickable](AppStore& store, Project& project) { Picking::cherryPick(store, project, pickable); });
    items.add(titleFor(say("Revert Commit", "还原提交 (Revert)"), say("Revert %1 Commits", "还原 %1 个提交 (Revert)"),
                       chosen.size(), revertable.size()),
              !revertable.isEmpty(),
              [revertable](AppStore& store, Project& project) { Picking::revert(store, project, revertable); });
    items.add(fill(say("Merge into %1", "合并到 %1"), branch), canJoin,
              [target](AppStore& store, Project& project) { Merging::merge(store, project, target); });
    items.add(fill(say("Rebase %1 onto Here", "将 %1 变基到这里"), branch), canJoin,
              [target](AppStore& store, Project& project) { Merging::rebase(store, project, target); });
    // HEAD's own commit is ruled out. Unlike joining, a reset is offered for a commit that the
    // branch has, and with a detached HEAD too.
    items.add(fill(say("Reset %1 to Here…", "将 %1 重置到这里…"), branch), isOne && clicked.hash != status.headOID,
              [clicked](AppStore& store, Project& project) { Resetting::confirm(store, project, clicked); });
    // Exactly one parent: that rules out both a merge and the root commit.
    items.add(say("Drop Commit…", "丢弃提交…"), isOne && status.branch && clicked.parents.size() == 1 && isThere(clicked),
              [clicked](AppStore& store, Project& project) { Dropping::confirm(store, project, clicked); });
}

}  // namespace

// A click outside the selection acts on the clicked commit alone. The result is never empty, which
// the log's commitMenu() relies on when it takes the last one.
QList<Commit> chosenCommits(const Commit& clicked, const QSet<QString>& selection, const QList<Commit>& listed) {
    if (selection.size() < 2 || !selection.contains(clicked.hash)) return {clicked};
    const auto chosen = only(listed, [&](const Commit& commit) { return selection.contains(commit.hash); });
    return chosen.isEmpty() ? QList{clicked} : chosen;           // the others have left the branch since
}

// The entries before and after the rewriting part act on the clicked commit alone, even when
// several are chosen.
Menu commitMenu(AppStore& store, Project& project, const Commit& clicked, const QList<Commit>& chosen,
                const QList<Commit>& listed) {
    // Copied into the entries, as `clicked` is a reference that may be gone when one of them runs.
    const QString hash = clicked.hash, label = hash.left(7);
    Items items(store, project);
    items.add(say("New Branch Here…", "在此新建分支…"), true, [=](AppStore& store, Project& project) {
        Checkout::askNewBranch(store, project, {.from = label, .start = hash});
    });
    items.add(say("New Tag Here…", "在此新建标签…"), true,
              [=](AppStore& store, Project& project) { Tags::askNew(store, project, clicked); });
    items.add(say("Checkout Revision…", "检出此版本…"), true,
              [=](AppStore& store, Project& project) { Checkout::confirmDetached(store, project, hash, label); });
    items.separate();
    addRewriting(items, project.status.peek(), clicked, chosen, listed);
    items.separate();
    items.add(say("Export Archive…", "导出压缩包…"), true,
              [=](AppStore& store, Project& project) { Archives::askExport(store, project, hash, label); });
    items.add(Review::menuItem(store, hash, project));
    items.separate();
    items.add(say("Copy Hash", "复制哈希"), true, [=](AppStore& store, Project&) { store.copyToPasteboard(hash); });
    items.add(say("Copy Message", "复制提交信息"), true, [=](AppStore& store, Project&) { store.copyToPasteboard(clicked.subject); });
    return items.take();
}

// `listed` has to reach from HEAD down to the last chosen commit, or onBranch() could not tell
// whether the branch has it; hence downTo() is given both hashes. Before the first commit there is
// no HEAD, and its hash is passed as an empty string.
Menu commitMenu(AppStore& store, Project& project, const Commit& clicked, const CommitLog& log, const QList<Commit>& linked) {
    const QList<Commit> chosen = chosenCommits(clicked, log.selectedAll.peek(), log.selectedCommits());
    const QString head = project.status.peek().headOID.value_or(QString());
    return commitMenu(store, project, clicked, chosen, linked.isEmpty() ? log.downTo({chosen.last().hash, head}) : linked);
}

// An empty menu means that there is no pair to compare; otherwise the entry brings its own
// separator, so the caller can simply put this before the rest.
Menu compareSelected(AppStore& store, Project& project, const Commit& clicked, const CommitLog& log) {
    const auto& selected = log.selectedAll.peek();
    // A click outside the selection gives no pair, even if two others are selected.
    const auto pair = selected.contains(clicked.hash) ? Comparisons::selectedPair(selected, log.selectedCommits()) : std::nullopt;
    if (!pair) return {};
    Items items(store, project);
    const QString title = fill(say("Compare %1 with %2", "比较 %1 与 %2"), pair->first.hash.left(7), pair->second.hash.left(7));
    items.add(title, true, [pair](AppStore& store, Project& project) {
        Comparisons::compareCommits(store, pair->first, pair->second, project);
    });
    items.separate();
    return items.take();
}

// What joins the ref to the current branch comes first, then what suits its kind. Branches need
// the addresses of the remotes for a pull request, while tags need just the names.
Menu refItems(AppStore& store, Project& project, const GitRef& ref, const QMap<QString, QString>& remotes) {
    Items items(store, project);
    addJoining(items, ref, project.status.peek());
    switch (ref.kind) {
        case GitRef::Kind::local: addLocalBranch(items, ref, remotes); break;
        case GitRef::Kind::remote: addRemoteBranch(items, ref, remotes); break;
        case GitRef::Kind::tag: addTag(items, ref, remotes.keys()); break;
    }
    return items.take();
}

}  // namespace qorv::RevisionMenus
