/*
 * Passes the news of a full disk on a host to the windows that have a project there, as a toast.
 */
#include "store/hosts/HostNews.h"

#include "model/Project.h"
#include "platform/tasks/mainthread.h"
#include "remote/FullHosts.h"
#include "store/AppStore.h"

#include <algorithm>

namespace qorv::HostNews {

void listen(std::function<QList<std::shared_ptr<AppStore>>()> windows) {
    FullHosts::listen([windows = std::move(windows)](const SSHError& problem) {
        // `windows` is called only once on the main thread, so it gives the windows open at that
        // moment, not those at registration.
        onMain([windows, problem] {
            const auto isThere = [&](const auto& project) { return project->url.sshTarget() == problem.target; };
            for (const auto& store : windows())
                if (std::ranges::any_of(store->projects.peek(), isThere)) store->showToast(problem.text);
        });
    });
}

}  // namespace qorv::HostNews
