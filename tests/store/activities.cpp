// What runs in a repository, and who waits for whom.

#include "git/Git.h"
#include "store/Staging.h"
#include "store/committing/Committing.h"
#include "store/sync/Activity.h"
#include "store/sync/Fetching.h"
#include "store/syncing_fixture.h"
#include "support/sshd.h"

#include <sys/stat.h>

namespace qorv {
namespace {

struct Activities : test::SyncingTest {
    bool waitForActivity() const {
        return test::waitFor([&] { return project->work->activity.peek().has_value(); });
    }
};

TEST_F(Activities, TellWhatTheyHaveFetched) {
    openPushed();
    Fetching::fetch(*store, *project);
    EXPECT_EQ(project->work->activity.peek(), (RepositoryWork::Activity{"Fetching…", true}));
    settle();
    EXPECT_EQ(toast(), "Fetched · up to date");
    theyPush("b");
    theyPush("c");
    Fetching::fetch(*store, *project);
    settle();
    EXPECT_EQ(toast(), "Fetched · ↓2 to pull");
    EXPECT_EQ(project->status.peek().behind, 2);

    repository.git({"remote", "add", "other", "/nowhere"});
    Fetching::fetch(*store, *project);
    settle();
    EXPECT_EQ(toast(), "Fetched · ↓2 to pull · nothing came from other");
    repository.git({"remote", "set-url", "other", shared.path()});
    repository.git({"remote", "set-url", "origin", "/nowhere"});
    Fetching::fetch(*store, *project);
    settle();
    EXPECT_EQ(dialog(), "Nothing could be fetched from origin");
    repository.git({"remote", "remove", "other"});
    Fetching::fetch(*store, *project);
    settle();
    EXPECT_EQ(dialog(), "Fetch failed");

    repository.git({"remote", "remove", "origin"});
    Fetching::fetch(*store, *project);
    settle();
    EXPECT_EQ(toast(), "This repository has no remote to fetch from");
}

// A second window shows the same place by a project of its own.
TEST_F(Activities, RefuseEachOtherInAllWindowsButNoCommit) {
    openPushed({{"a", "2\n"}});
    repository.git({"remote", "set-url", "origin", "host:repository"});
    repository.git({"config", "core.sshCommand", "sleep 30; :"});
    const auto other = AppStore::make();
    const auto same = std::make_shared<Project>(project->url);
    other->attach(same);
    Fetching::fetch(*store, *project);
    Fetching::fetch(*other, *same);
    EXPECT_EQ(other->toast.peek(), "Wait for “Fetching…” to finish");

    project->commitMessage.set("Second");
    Committing::commit(*store);
    ASSERT_TRUE(test::waitFor([&] { return project->lastCommit.peek().has_value(); }));
    EXPECT_TRUE(project->work->activity.peek());
    store->dismissToast();
    project->work->stop();                         // at once, and without a word
    settle();
    EXPECT_EQ(dialog() + toast(), "");
}

// Git there can't be called off. Another repository is selected, so the message names the one that it is about.
TEST_F(Activities, SayThatTheyMayGoOnAtAHost) {
    const test::Host host;
    openPushed();
    repository.write(".git/hooks/pre-push", "#!/bin/sh\ntouch .git/begun; sleep 4\n");
    ASSERT_EQ(chmod(repository.path(".git/hooks/pre-push").toUtf8(), 0755), 0);
    repository.commit("Second", "a", "2\n");
    const auto there = std::make_shared<Project>(host.location(repository.path()));
    store->attach(there);
    Activity::run(*store, *there, "Pushing…", Activity::Stop::offered, [](std::shared_ptr<Project> kept) -> Task<> {
        co_await Activity::attempt([repo = kept->url] { Git::runData({"push", "--quiet"}, repo); });
    });
    ASSERT_TRUE(test::waitFor([&] { return repository.has(".git/begun"); }));
    there->work->stop();
    EXPECT_TRUE(test::waitFor([&] { return toast().startsWith(there->name.peek() + ": No longer waiting · Git may go on at "); }))
        << toast().toStdString();
    EXPECT_TRUE(test::waitFor([&] { return onServer("main") == repository.head(); }));
}

TEST_F(Activities, BlameWhoeverHasRefusedALogin) {
    const auto advice = [](const char* said) { return Activity::advice({.text = said, .isOutput = true}).value_or(QString()); };
    EXPECT_TRUE(advice("fatal: unable to access 'x': CONNECT tunnel failed, response 407").startsWith("It is the proxy"));
    EXPECT_TRUE(advice("fatal: Authentication failed for 'https://x/'").startsWith("The server did not take"));
    EXPECT_TRUE(advice("fatal: unable to access 'https://x/': The requested URL returned error: 403").contains("does not allow"));
}

TEST_F(Activities, KeepARepositoryStillForItsHookOnAHost) {
    const test::Host host;
    openPushed();
    repository.write(".git/hooks/pre-push", "#!/bin/sh\ntouch .git/begun; while [ ! -e .git/go ]; do sleep 0.05; done\n");
    ASSERT_EQ(chmod(repository.path(".git/hooks/pre-push").toUtf8(), 0755), 0);
    repository.commit("Second", "a", "2\n");
    const auto there = std::make_shared<Project>(host.location(repository.path()));
    store->attach(there);
    Activity::run(*store, *there, "Pushing…", Activity::Stop::offered, [](std::shared_ptr<Project> kept) -> Task<> {
        co_await Activity::send(kept, [repo = kept->url] { Git::runData({"push", "--quiet"}, repo); });
    });
    EXPECT_TRUE(test::waitFor([&] { return repository.has(".git/begun"); }));
    EXPECT_TRUE(there->work->isStill()) << "it may have put files aside";
    repository.write(".git/go", "");
    EXPECT_TRUE(test::waitFor([&] { return !there->work->activity.peek(); }));
    EXPECT_FALSE(there->work->isStill());
    EXPECT_EQ(onServer("main"), repository.head());
}

TEST_F(Activities, LetNobodyElseChangeFiles) {
    openPushed({{"a", "2\n"}}, true);
    const auto release = std::make_shared<std::atomic<bool>>(false);
    Activity::run(*store, *project, "Working…", Activity::Stop::offered, [release](std::shared_ptr<Project> kept) -> Task<> {
        co_await Activity::change(*kept, [release] {
            while (!*release) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        });
    });
    ASSERT_TRUE(test::waitFor([&] { return project->work->activity.peek()->changesFiles; }));
    Committing::commit(*store);
    EXPECT_EQ(toast(), "Wait for “Working…” to finish");
    EXPECT_FALSE(project->work->isCommitting.peek());
    store->dismissToast();
    Staging::stageFiles(*store, {{project, project->allChanges()}}, true);
    EXPECT_EQ(toast(), "Wait for “Working…” to finish");
    project->work->stop();
    EXPECT_FALSE(test::waitFor([&] { return !project->work->activity.peek(); }, std::chrono::milliseconds(50)));
    *release = true;
    settle();
    EXPECT_FALSE(project->work->isChanging());
}

}  // namespace
}  // namespace qorv
