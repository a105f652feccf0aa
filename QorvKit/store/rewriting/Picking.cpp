#include "store/rewriting/Picking.h"

#include "git/Replaying.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/rewriting/HeadMoves.h"
#include "store/sync/Activity.h"

namespace qorv::Picking {

namespace {

struct Done {
    QStringList commits;                           // none: there was nothing to do
    HeadMove move;
};

QStringList withoutMerges(const QList<Commit>& commits) {
    QStringList hashes;
    for (const Commit& commit : commits) {
        if (commit.parents.size() < 2) hashes.append(commit.hash);
    }
    return hashes;
}

QString leftOut(qsizetype count) { return count > 0 ? fill(say(" · %1 left out", " · 略过 %1 个"), count) : QString(); }

}  // namespace

void cherryPick(AppStore& store, Project& project, const QList<Commit>& commits) {
    if (!Activity::canChange(store, project)) return;
    const QStringList hashes = withoutMerges(commits);
    if (hashes.isEmpty()) return store.showToast(say("Merge commits can't be cherry-picked", "合并提交不能拣选"));
    Activity::run(store, project, say("Cherry-picking…", "正在拣选…"), Activity::Stop::refused, [&store, hashes, count = commits.size(), kept = project.shared_from_this()]() -> Task<> {
        const auto picked = co_await Activity::change(*kept, [hashes, repo = kept->url]() -> Done {
            const QStringList wanted = Git::commitsToPick(hashes, repo);
            return wanted.isEmpty() ? Done() : Done{wanted, Git::cherryPick(wanted, repo)};
        });
        if (!picked) co_return co_await HeadMoves::report(store, kept, {RepoOperation::cherryPick, *picked.problem});
        const QStringList& done = picked->commits;
        if (done.isEmpty()) co_return store.showToast(say("The current branch already has these changes", "当前分支已经有这些改动"));
        const QString message = done.size() == 1 ? fill(say("Cherry-picked %1", "已拣选 %1"), done.first().left(7))
                                                 : fill(say("Cherry-picked %1 commits", "已拣选 %1 个提交"), done.size());
        HeadMoves::showMoved(store, *kept, message + leftOut(count - done.size()), picked->move);
    });
}

void revert(AppStore& store, Project& project, const QList<Commit>& commits) {
    if (!Activity::canChange(store, project)) return;
    const QStringList hashes = withoutMerges(commits);
    if (hashes.isEmpty()) return store.showToast(say("Merge commits can't be reverted here", "合并提交不能在这里还原"));
    Activity::run(store, project, say("Reverting…", "正在还原…"), Activity::Stop::refused, [&store, hashes, count = commits.size(), kept = project.shared_from_this()]() -> Task<> {
        const auto reverted = co_await Activity::change(*kept, [hashes, repo = kept->url]() -> Done {
            const QStringList wanted = Git::commitsToRevert(hashes, repo);
            return wanted.isEmpty() ? Done() : Done{wanted, Git::revert(wanted, repo)};
        });
        if (!reverted) co_return co_await HeadMoves::report(store, kept, {RepoOperation::revert, *reverted.problem});
        const QStringList& done = reverted->commits;
        if (done.isEmpty()) co_return store.showToast(say("Only commits of the current branch can be reverted", "只能还原当前分支上的提交"));
        const QString message = done.size() == 1 ? fill(say("Reverted %1", "已还原 %1"), done.first().left(7))
                                                 : fill(say("Reverted %1 commits", "已还原 %1 个提交"), done.size());
        HeadMoves::showMoved(store, *kept, message + leftOut(count - done.size()), reverted->move);
    });
}

}  // namespace qorv::Picking
