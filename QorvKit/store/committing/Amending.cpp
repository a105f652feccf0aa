// While a project amends, its next commit takes the place of the last one, whose message stands in the box.

#include "store/committing/Amending.h"

#include "git/history/LastCommit.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/GoneOn.h"
#include "store/Groups.h"
#include "store/committing/Committing.h"
#include "store/sync/Activity.h"

namespace qorv::Amending {

// Off takes effect at once. On takes a task: willAmend is true while the last commit is being
// read, and the box amends only once its message has come.
void setAmend(AppStore& store, bool on, Project* of) {
    auto* project = of ? of : store.selectedProject();
    if (!project || project->messageBox.amends() == on) return;
    if (on && Groups::activeGroup(store))
        return store.showToast(
            say("Open the repository’s own list to amend its last commit", "请在仓库自己的列表里修改它的上次提交"));
    if (!on) return project->messageBox.end();
    if (const auto& operation = project->status.peek().operation) {
        return store.showToast(fill(say("A %1 is in progress · finish it first", "正在进行%1 · 请先完成它"), operationName(*operation)));
    }
    // The message is already on its way; a second request would load and begin it twice.
    if (project->messageBox.willAmend.peek()) return;
    project->messageBox.willAmend.set(true);
    const QString asked = project->commitMessage.peek();
    spawn(store.shared_from_this(), [&store, asked, kept = project->shared_from_this()]() -> Task<> {
        // Clears the flag on every way out, also when reading fails. Committing::commit waits for
        // it to turn false and would otherwise wait for ever.
        const auto answered = guard(kept, [box = &kept->messageBox] { box->willAmend.set(false); });
        // A commit of ours would be the last one by the time the message is there.
        const auto alone = co_await RepositoryWork::enter({kept->url});
        const auto last = co_await Activity::attempt([repo = kept->url] { return Git::lastCommit(repo); });
        // In a repository without commits the failed reading is expected, so it gets a toast and
        // not an error.
        if (!last && kept->status.peek().isInitial)
            co_return store.showToast(say("There is no commit to amend yet", "还没有可以修改的提交"));
        if (!last) co_return store.showError(say("Could not read the last commit", "无法读取上次提交"), *last.problem);
        // The box may have got a purpose during the two waits above, and beginning again would
        // replace it.
        if (kept->messageBox.purpose.peek()) co_return;
        kept->messageBox.begin({.message = last->message, .hash = last->hash, .pushedTo = last->pushedTo}, asked);
        // The amendment holds for its project even if another is selected by now; only the hint is
        // left out.
        if (kept.get() != store.selectedProject()) co_return;
        leadThere(store, say("The message of the last commit can be changed now", "现在可以修改上次提交的说明了"),
                  [&store] { Committing::revealChanges(store); });
    });
}

}  // namespace qorv::Amending
