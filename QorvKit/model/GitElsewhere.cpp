#include "model/GitElsewhere.h"

#include "git/status/FilesAside.h"
#include "model/RepositoryWork.h"
#include "platform/tasks/mainthread.h"
#include "platform/tasks/tasks.h"

#include <algorithm>

namespace qorv {

namespace {

void waitForFiles(const Location& repository) {
    const auto work = RepositoryWork::of(repository);
    work->gitElsewhere.queue(work, [work = work.get(), repository]() -> Task<> {
        if (work->isStill()) co_return;            // our own work keeps it still
        std::shared_ptr<void> still;
        for (;;) {
            const auto aside = co_await background([repository] { return Git::filesAside(repository); });
            if (aside == Git::FilesAside::No) co_return;
            if (aside == Git::FilesAside::Perhaps) still.reset();
            else if (!still) still = work->keepStill(RepositoryWork::Whose::Others);
            co_await sleepFor(std::chrono::milliseconds(still ? 200 : 50));
        }
    });
}

// Hundreds of repositories may be opened together, and mostly Git runs in none of them.
void lookAtBeginning(const Location& repository) {
    static QList<Location> opened;
    static Job looking;
    opened.append(repository);
    if (looking.running()) return;
    looking = spawn([]() -> Task<> {
        while (!opened.isEmpty()) {
            co_await sleepFor(std::chrono::milliseconds(50));
            const auto found = co_await background([all = std::exchange(opened, {})] { return Git::whereGitRuns(all); });
            for (const Location& each : found) waitForFiles(each);
        }
    });
}

}  // namespace

// Git locks the index before the hooks of a commit begin, also when it has nothing to write there. A pull fetches first.
GitElsewhere::GitElsewhere(const Location& repository, const Location& gitDirectory)
    : watch({gitDirectory.path()}, [](const QString&) { return Depth::OnlyItself; }, [repository](const Changes& changes) {
          const auto isBegin = [](const QString& path) { return path.endsWith("/index.lock") || path.endsWith("/FETCH_HEAD"); };
          if (changes.everything || std::ranges::any_of(changes.paths, isBegin))
              onMain([repository] { waitForFiles(repository); });
      }) {
    lookAtBeginning(repository);
}

}  // namespace qorv
