// While a project amends, its next commit takes the place of the last one, whose message stands in the box.

#include "git/branches/ContainingBranches.h"
#include "git/branches/History.h"
#include "git/history/Log.h"
#include "platform/text/language.h"
#include "store/AppStore.h"

namespace qorv {

namespace {

struct LastCommit {
    QString hash, message;
    QStringList pushedTo;                          // remote branches that have it
};

LastCommit lastCommit(const Location& repo) {
    while (true) {
        const QString hash = Git::headCommit(repo);
        const LastCommit last{hash, Git::message(hash, repo), Git::remoteBranchesContaining(hash, repo)};
        if (Git::headCommit(repo) == hash) return last;      // else somebody has committed meanwhile
    }
}

}  // namespace

void AppStore::setAmend(bool on, Project* of) {
    auto* project = of ? of : selectedProject();
    if (!project || project->amend.peek() == on) return;
    if (on && activeGroup()) return showToast(say("Open the repository’s own list to amend its last commit", "请在仓库自己的列表里修改它的上次提交"));
    if (!on) {
        const auto draft = project->amendDraft;
        endAmending(*project);
        if (draft && project->commitMessage.peek() == draft->filled) project->commitMessage.set(draft->before);
        return;
    }
    if (const auto& operation = project->status.peek().operation) {
        return showToast(fill(say("A %1 is in progress · finish it first", "正在进行 %1 · 请先完成它"), gitCommand(*operation)));
    }
    spawn(shared_from_this(), [this, kept = project->shared_from_this()]() -> Task<> {
        // A commit of ours would be the last one by the time the message is there.
        const auto alone = co_await RepositoryWork::enter({kept->url});
        std::optional<LastCommit> last;
        try {
            last = co_await background([repo = kept->url] { return lastCommit(repo); });
        } catch (const Error&) {
        }
        if (!last) co_return showToast(say("There is no commit to amend yet", "还没有可以修改的提交"));
        if (kept->amend.peek()) co_return;
        kept->amend.set(true);
        kept->amendPushedTo.set(last->pushedTo);
        kept->amendDraft = {.before = kept->commitMessage.peek(), .filled = last->message, .hash = last->hash};
        kept->commitMessage.set(last->message);
        if (kept.get() == selectedProject()) revealChanges();
    });
}

void AppStore::endAmending(Project& project) {
    project.amend.set(false);
    project.amendPushedTo.set({});
    project.amendDraft.reset();
}

}  // namespace qorv
