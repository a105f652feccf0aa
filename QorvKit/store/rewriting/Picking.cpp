/*
 * Applies commits to the checked-out branch again, or undoes them by new commits, along one shared
 * course. The two entry points differ just in the Way they hand to run(): the Git calls and the
 * wording. run() drops merges, lets `choose` narrow the rest and `apply` carry it out, then shows
 * where HEAD has moved or hands the problem to HeadMoves together with a way to try again.
 */
#include "store/rewriting/Picking.h"

#include "git/rewriting/Replaying.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/rewriting/HeadMoves.h"
#include "store/sync/Activity.h"

namespace qorv::Picking {

namespace {

// What picking and reverting do differently.
struct Way {
    RepoOperation operation;
    QStringList (*choose)(const QStringList& commits, const Location& repo);
    HeadMove (*apply)(const QStringList& commits, const Location& repo);
    // `one` is filled with a shortened hash, `many` with a number; the others are shown as they
    // stand.
    QString title, onlyMerges, nothing, one, many;
};

struct Done {
    QStringList commits;                           // none: there was nothing to do
    HeadMove move;
};

// Two or more parents make a merge. A root commit has no parent and stays in. The order of the
// input is kept.
QStringList withoutMerges(const QList<Commit>& commits) {
    QStringList hashes;
    for (const Commit& commit : commits) {
        if (commit.parents.size() < 2) hashes.append(commit.hash);
    }
    return hashes;
}

// A single commit is named by the first 7 characters of its hash, several by their number.
QString report(const Way& way, const QStringList& done, qsizetype leftOut) {
    const QString what = done.size() == 1 ? fill(way.one, done.first().left(7)) : fill(way.many, done.size());
    return leftOut > 0 ? what + fill(say(" · %1 left out", " · 略过 %1 个"), leftOut) : what;
}

void run(AppStore& store, Project& project, const QList<Commit>& commits, const Way& way) {
    if (!Activity::canChange(store, project)) return;
    const QStringList hashes = withoutMerges(commits);
    if (hashes.isEmpty()) return store.showToast(way.onlyMerges);
    Activity::run(store, project, way.title, Activity::Stop::refused,
                  [=, &store, count = commits.size()](std::shared_ptr<Project> kept) -> Task<> {
        const auto done = co_await Activity::change(*kept, [=, repo = kept->url]() -> Done {
            // Choosing and applying share one change, so that nothing else comes between the
            // choice and its use. An empty choice never reaches `apply`.
            const QStringList wanted = way.choose(hashes, repo);
            return wanted.isEmpty() ? Done() : Done{wanted, way.apply(wanted, repo)};
        });
        if (!done) {
            // Trying again starts from the full list, so that what is still wanted is chosen anew.
            const Action again = [=, &store] { run(store, *kept, commits, way); };
            co_return co_await HeadMoves::report(store, kept, {way.operation, *done.problem, again});
        }
        if (done->commits.isEmpty()) co_return store.showToast(way.nothing);
        // `count` is the number of commits handed in, merges too: of 5 given, 1 is a merge and 1
        // is dropped by `choose`, so 3 are done and 5 - 3 = 2 are reported as left out.
        HeadMoves::showMoved(store, *kept, report(way, done->commits, count - done->commits.size()), done->move);
    });
}

}  // namespace

void cherryPick(AppStore& store, Project& project, const QList<Commit>& commits) {
    run(store, project, commits, {.operation = RepoOperation::cherryPick,
                                  .choose = Git::commitsToPick,
                                  .apply = Git::cherryPick,
                                  .title = say("Cherry-picking…", "正在拣选…"),
                                  .onlyMerges = say("Merge commits can't be cherry-picked", "合并提交不能拣选"),
                                  .nothing = say("The current branch already has these changes", "当前分支已经有这些改动"),
                                  .one = say("Cherry-picked %1", "已拣选 %1"),
                                  .many = say("Cherry-picked %1 commits", "已拣选 %1 个提交")});
}

void revert(AppStore& store, Project& project, const QList<Commit>& commits) {
    run(store, project, commits, {.operation = RepoOperation::revert,
                                  .choose = Git::commitsToRevert,
                                  .apply = Git::revert,
                                  .title = say("Reverting…", "正在还原…"),
                                  .onlyMerges = say("Merge commits can't be reverted here", "合并提交不能在这里还原"),
                                  .nothing = say("Only commits of the current branch can be reverted", "只能还原当前分支上的提交"),
                                  .one = say("Reverted %1", "已还原 %1"),
                                  .many = say("Reverted %1 commits", "已还原 %1 个提交")});
}

}  // namespace qorv::Picking
