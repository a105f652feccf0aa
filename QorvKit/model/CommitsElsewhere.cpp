#include "model/CommitsElsewhere.h"

#include "git/committing/RunningHooks.h"
#include "model/RepositoryWork.h"
#include "platform/tasks/mainthread.h"
#include "platform/tasks/tasks.h"

#include <algorithm>

namespace qorv {

namespace {

void waitForHooks(const Location& repository) {
    const auto work = RepositoryWork::of(repository);
    work->commitElsewhere.queue(work, [work = work.get(), repository]() -> Task<> {
        if (work->isStill()) co_return;            // that commit is from here
        std::shared_ptr<void> still;
        while (co_await background([repository] { return Git::areHooksRunning(repository); })) {
            if (!still) still = work->keepStill();
            co_await sleepFor(std::chrono::milliseconds(200));
        }
    });
}

}  // namespace

// Git locks the index before the hooks of a commit begin, also when it has nothing to write there.
CommitsElsewhere::CommitsElsewhere(const Location& repository, const Location& gitDirectory)
    : watch({gitDirectory.path()}, [](const QString&) { return Depth::OnlyItself; }, [repository](const Changes& changes) {
          const auto isLock = [](const QString& path) { return path.endsWith("/index.lock"); };
          if (changes.everything || std::ranges::any_of(changes.paths, isLock)) onMain([repository] { waitForHooks(repository); });
      }) {
    waitForHooks(repository);
}

}  // namespace qorv
