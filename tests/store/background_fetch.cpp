// What is fetched without being asked for.

#include "store/sync/BackgroundFetch.h"

#include "model/Project.h"
#include "store/sync/Pulling.h"
#include "store/syncing_fixture.h"

namespace qorv {
namespace {

using namespace std::chrono_literals;

struct BackgroundFetches : test::SyncingTest {
    BackgroundFetch fetching{*store};

    bool hasFetched(const QString& commit) const {
        return test::waitFor([&] { return repository.git({"rev-parse", "origin/main"}) == commit; });
    }
    // The remote becomes an SSH address, and the command Git runs for it sleeps; the colon then
    // takes the arguments that Git adds, so a fetch hangs for half a minute.
    void slowDown() const {
        repository.git({"remote", "set-url", "origin", "host:repository"});
        repository.git({"config", "core.sshCommand", "sleep 30; :"});
    }
};

TEST_F(BackgroundFetches, ComeWhenTheyAreDue) {
    openPushed();
    project->work->fetchedAt.reset();
    const QString first = theyPush("b");
    FakeClock clock;
    fetching.setOn(true);
    clock.advance(6s);
    EXPECT_TRUE(hasFetched(first));
    settle();
    EXPECT_EQ(toast(), "");

    const QString second = theyPush("c");
    clock.advance(60s);
    settle();
    // The last fetch is only about a minute old, so nothing is due; moving its time back by 601
    // makes the next step fetch.
    EXPECT_NE(repository.git({"rev-parse", "origin/main"}), second);
    *project->work->fetchedAt -= 601;
    clock.advance(60s);
    EXPECT_TRUE(hasFetched(second));
    settle();
}

TEST_F(BackgroundFetches, GiveWayToTheUser) {
    openPushed();
    const QString theirs = theyPush("b");
    slowDown();
    project->work->fetchedAt.reset();
    {
        // The fake clock ends with this block, and the pull below runs on real time.
        FakeClock clock;
        fetching.setOn(true);
        clock.advance(6s);
        ASSERT_TRUE(project->work->backgroundFetch.running());
    }
    QCoreApplication::processEvents();
    // The fetch that is running still sleeps at the old address; the pull has to take its place
    // instead of waiting.
    repository.git({"remote", "set-url", "origin", shared.path()});
    Pulling::pull(*store, *project);
    settle();
    EXPECT_EQ(toast(), "Pulled 1 commit from origin/main");
    EXPECT_FALSE(project->work->fetchedAt);        // due again
}

}  // namespace
}  // namespace qorv
