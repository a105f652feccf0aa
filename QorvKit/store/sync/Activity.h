// How every action runs Git in a repository: as its one activity, whose title and Stop the user sees, and which is always
// followed by a refresh.
//
//     Activity::run(store, project, say("Fetching…", "正在获取…"), Activity::Stop::offered,
//                   [&store](std::shared_ptr<Project> kept) -> Task<> {
//         const auto fetched = co_await Activity::attempt([repo = kept->url] { return Git::fetchAll(repo); });
//         if (!fetched)
//             co_return store.showError(say("Could not fetch", "无法获取"), *fetched.problem, advice(*fetched.problem));
//         store.showToast(say("Fetched", "已获取"));
//     });
//
// What must not stay half-done is one engine function: when the window closes, the next one never comes. A dialog is the last
// thing that a body does, since its buttons begin the next activity.

#pragma once

#include "model/Project.h"
#include "platform/processes/helpers.h"
#include "platform/processes/interrupt.h"
#include "platform/tasks/background.h"
#include "platform/tasks/errand.h"

#include <functional>

namespace qorv {

class AppStore;

namespace Activity {

// What an engine function ended with.
template <class T>
struct Ended {
    std::optional<Stored<T>> result;
    std::optional<Error> problem;

    explicit operator bool() const { return !problem; }
    const Stored<T>& operator*() const { return *result; }
    const Stored<T>* operator->() const { return &*result; }
};

enum class Stop { offered, refused };

// The body gets the project, which it keeps; the store is safe to use inside. False: a toast says that another activity runs.
bool run(AppStore&, Project&, const QString& title, Stop, std::function<Task<>(std::shared_ptr<Project>)> body);

// What the user's errand is about, for dialogs that come late. `run` says it by itself.
Errand errand(const Project&, const QString& title);

// The guard of all that changes files or HEAD. False: the user has been told why not now.
bool canChange(AppStore&, Project&);
std::optional<QString> whatPreventsChange(const Project&);   // "Finish or abort the rebase first", or what runs

// On a worker. A stop passes through as `Cancelled`.
template <class F>
Task<Ended<std::invoke_result_t<F&>>> attempt(F engine) {
    using Result = std::invoke_result_t<F&>;
    Ended<Result> ended;
    try {
        if constexpr (std::is_void_v<Result>) {
            co_await background(std::move(engine));
            ended.result.emplace();
        } else {
            ended.result = co_await background(std::move(engine));
        }
    } catch (const Error& error) {
        ended.problem = error;
    }
    co_return ended;
}

// `attempt` for what is not to be stopped, but for its hooks and filters.
template <class F>
Task<Ended<std::invoke_result_t<F&>>> attemptWhole(std::shared_ptr<Project> project, F engine) {
    co_return co_await attempt([engine = std::move(engine), helpers = project->work->watchHelpers()]() mutable {
        const process::HelperScope scope(helpers);
        return engine();
    });
}

// `attempt` for what sends something to a server.
template <class F>
Task<Ended<std::invoke_result_t<F&>>> send(std::shared_ptr<Project> project, F engine) {
    co_return co_await attempt([engine = std::move(engine), insists = project->work->beginSending()]() mutable {
        const process::InterruptScope gently(insists);
        return engine();
    });
}

template <class F>
Task<Ended<std::invoke_result_t<F&>>> changeAlone(std::shared_ptr<Project> project, F engine) {
    project->work->changeActivity(false, {});
    const auto alone = co_await RepositoryWork::enter({project->url});
    project->work->changeActivity({}, true);
    const auto still = project->work->keepStill();
    co_return co_await attemptWhole(project, std::move(engine));
}

// `attempt` for what changes files, the index or HEAD: alone, no longer to be stopped, and its end is always told.
template <class F>
Task<Ended<std::invoke_result_t<F&>>> change(Project& project, F engine) {
    return shielded(changeAlone(project.shared_from_this(), std::move(engine)));
}

void refresh(Project&);                                      // after anything that Git may have changed
QString noLongerWaiting(const Location& repo);               // for a host where a command goes on that was called off

}  // namespace Activity
}  // namespace qorv
