/*
 * Runs the work of a project as one activity at a time, and says when a change may begin. Code
 * that changes files or HEAD asks canChange first and then calls run, which has its own check for
 * a running activity. However the body ends, by return, stop or error, a guard refreshes the
 * project.
 */
#include "store/sync/Activity.h"

#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/ProjectFiles.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "remote/SSHConnection.h"
#include "store/AppStore.h"

namespace qorv::Activity {

QString noLongerWaiting(const Location& repo) {
    return fill(say("No longer waiting · Git may go on at %1", "不再等待 · Git 可能仍在 %1 上继续"), repo.sshTarget()->address());
}

// The count for a local repository is 0, so the comparison in run never holds there, and
// noLongerWaiting can rely on an SSH target.
static int leftBehind(const Location& repo) {
    const auto host = repo.sshTarget();
    return host ? SSHConnection::connection(*host).leftBehind() : 0;
}

bool run(AppStore& store, Project& project, const QString& title, Stop stop,
         std::function<Task<>(std::shared_ptr<Project>)> body) {
    if (const auto& running = project.work->activity.peek()) {
        store.showToast(running->pleaseWait());
        return false;
    }
    const auto owner = store.shared_from_this();
    const ErrandScope part(errand(project, title));
    return project.work->run(title, stop == Stop::offered, owner,
                             [&store, weak = store.weak_from_this(), kept = project.shared_from_this(),
                              body = std::move(body)]() -> Task<> {
        const auto ended = guard(store.shared_from_this(), [kept] { refresh(*kept); });
        // The count may already hold commands from earlier: 2 before and 2 after say nothing, 2
        // before and 3 after mean that one was left going on the host since this activity began.
        const int before = leftBehind(kept->url);
        try {
            co_await body(kept);
        } catch (const Cancelled&) {
            if (leftBehind(kept->url) > before && !weak.expired()) store.showToast(noLongerWaiting(kept->url));
            throw;
        }
    });
}

Errand errand(const Project& project, const QString& title) {
    return Errand::current().about({project.url.projectKey(), title + ' ' + project.status.peek().branch.value_or(QString())});
}

std::optional<QString> whatPreventsChange(const Project& project) {
    if (const auto& operation = project.status.peek().operation) {
        return fill(say("Finish or abort the %1 first", "请先完成或中止当前的%1"), operationName(*operation));
    }
    if (const auto& running = project.work->activity.peek()) return running->pleaseWait();
    if (project.work->isCommitting.peek() || project.work->isStill()) return project.work->pleaseWait();
    return {};
}

// More than a question: on yes it also saves the text typed in the viewer. Call whatPreventsChange
// to only ask.
bool canChange(AppStore& store, Project& project) {
    if (const auto reason = whatPreventsChange(project)) {
        store.showToast(*reason);
        return false;
    }
    store.viewer->typed->save();                   // whoever enters the repository waits for it
    return true;
}

void refresh(Project& project) {
    project.files.markStale();
    project.log.isStale = true;
    project.following.refresh();
}

}  // namespace qorv::Activity
