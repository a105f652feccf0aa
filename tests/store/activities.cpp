// What runs in a repository, and who waits for whom.

#include "git/Git.h"
#include "git/branches/History.h"
#include "platform/files/files.h"
#include "store/Staging.h"
#include "store/committing/Committing.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"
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

// Git can't be called off where nobody tells which programs run. Another repository is selected, so the message names the one
// that it is about.
TEST_F(Activities, SayThatTheyMayGoOnAtAHost) {
    const test::Host host;
    const test::Folder tools;
    tools.write("ps", "#!/bin/sh\nexit 1\n");
    ASSERT_EQ(chmod(tools.path("ps").toUtf8(), 0755), 0);
    files::writeAtomic(host.home() + "/.profile", "export PATH=" + tools.path().toUtf8() + ":$PATH\n");
    openPushed();
    repository.write(".git/hooks/pre-push", "#!/bin/sh\ntouch .git/begun; until [ -e .git/go ]; do sleep 0.1; done\n");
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
    repository.write(".git/go", "");
    EXPECT_TRUE(test::waitFor([&] { return onServer("main") == repository.head(); }));
}

TEST_F(Activities, BlameWhoeverIsToBlame) {
    const auto told = [](const char* said) { return advice({.text = said, .isOutput = true}).value_or(QString()); };
    EXPECT_TRUE(told("fatal: unable to access 'x': CONNECT tunnel failed, response 407").startsWith("It is the proxy"));
    EXPECT_TRUE(told("fatal: unable to access 'https://me@x.org/a/': Failed to connect to 127.0.0.1 port 7890 after 0 ms: "
                     "Couldn't connect to server")
                    .contains("a proxy, which can't be reached"));
    EXPECT_TRUE(told("fatal: unable to access 'https://me@x.org:8/a/': Failed to connect to x.org port 8 after 0 ms: "
                     "Couldn't connect to server")
                    .startsWith("The server can't be reached"));
    EXPECT_TRUE(told("fatal: Authentication failed for 'https://x/'").startsWith("The server did not take"));
    EXPECT_TRUE(told("fatal: unable to access 'https://x/': The requested URL returned error: 403").contains("does not allow"));
}

// Hooks on a host, which may put files aside: a repository stands still for them, and for nothing else.
struct HooksThere : Activities {
    static constexpr char waitForGo[] = R"sh(#!/bin/sh
: >%1/begun
while [ -e %1/begun -a ! -e %1/go ]; do sleep 0.05; done
)sh";
    const test::Folder here, atServer;             // where the hooks of both say that they have begun, and wait

    void writeHook(const test::Repository& repo, const QString& path, const QString& text) const {
        repo.write(path, text.toUtf8());
        ASSERT_EQ(chmod(repo.path(path).toUtf8(), 0755), 0);
    }
    std::shared_ptr<Project> push(const test::Host& host, bool succeeds = true) const {
        repository.commit("Next", "a", QByteArray::number(host.target().port.value_or(0)));
        const auto there = std::make_shared<Project>(host.location(repository.path()));
        store->attach(there);
        Activity::run(*store, *there, "Pushing…", Activity::Stop::offered, [=](std::shared_ptr<Project> kept) -> Task<> {
            const auto pushed = co_await Activity::send(kept, [repo = kept->url] { Git::runData({"push", "--quiet"}, repo); });
            EXPECT_EQ(bool(pushed), succeeds);
        });
        return there;
    }
    static bool begins(const test::Folder& hook) {
        return test::waitFor([&] { return hook.has("begun"); });
    }
};

TEST_F(HooksThere, KeepARepositoryStillAndNoServerDoes) {
    openPushed();
    const QString asUsual = R"sh([ "$0 $1 $(wc -l)$(git config core.hooksPath)" = ".git/hooks/pre-push origin 1" ])sh";
    writeHook(repository, ".git/hooks/pre-push", fill(waitForGo, here.path()) + asUsual);
    writeHook(shared, "hooks/pre-receive", fill(waitForGo, atServer.path()));
    for (const char* shell : test::hostShells) {
        SCOPED_TRACE(shell);
        const test::Host host({.shell = shell});
        const auto there = push(host);
        EXPECT_TRUE(begins(here));
        EXPECT_TRUE(there->work->isStill()) << "it may have put files aside";
        here.write("go", "");
        EXPECT_TRUE(begins(atServer));
        EXPECT_TRUE(test::waitFor([&] { return !there->work->isStill(); }));
        EXPECT_TRUE(there->work->activity.peek());
        atServer.write("go", "");
        EXPECT_TRUE(test::waitFor([&] { return !there->work->activity.peek(); }));
        EXPECT_EQ(onServer("main"), repository.head());
        for (const test::Folder* hook : {&here, &atServer})
            for (const char* file : {"go", "begun"}) hook->remove(file);
    }
}

TEST_F(HooksThere, BringEverythingBackWhenThePushIsStopped) {
    openPushed();
    const QString hook = R"sh(#!/bin/sh
mv a %1/a
trap 'kill $!; sleep 0.3; mv %1/a a; exit 1' INT
sleep 60 & : >%1/begun
wait
)sh";
    writeHook(repository, ".git/hooks/pre-push", fill(hook, here.path()));
    const test::Host host;
    const auto there = push(host, false);
    EXPECT_TRUE(begins(here));
    there->work->stop();
    EXPECT_TRUE(test::waitFor([&] { return !there->work->activity.peek(); }));
    EXPECT_FALSE(there->work->isStill());
    EXPECT_TRUE(repository.has("a"));
    EXPECT_NE(onServer("main"), repository.head());
}

// They wait for those of a commit, say.
TEST_F(HooksThere, DoNotBeginWhenTheirPushIsStoppedBefore) {
    openPushed();
    writeHook(repository, ".git/hooks/pre-push", "#!/bin/sh\n: >" + here.path() + "/begun\n");
    const test::Host host;
    const auto commit = RepositoryWork::of(host.location(repository.path()))->keepStill();
    const auto there = push(host, false);
    EXPECT_FALSE(test::waitFor([&] { return here.has("begun"); }, std::chrono::seconds(2)));
    there->work->stop();
    EXPECT_TRUE(test::waitFor([&] { return !there->work->activity.peek(); }));
    EXPECT_FALSE(here.has("begun"));
    EXPECT_NE(onServer("main"), repository.head());
    EXPECT_EQ(Git::headCommit(there->url), repository.head()) << "the line to the host does not work any more";
}

// It goes on there, also where the change is one that keeps everything still.
TEST_F(HooksThere, KeepARepositoryStillWhenTheirLineIsCut) {
    const test::Host host;
    openPushed();
    writeHook(repository, ".git/hooks/pre-push", fill(waitForGo, here.path()));
    writeHook(repository, ".git/hooks/post-checkout", fill(waitForGo, here.path()));
    const auto there = std::make_shared<Project>(host.location(repository.path()));
    store->attach(there);
    using Run = Task<Activity::Ended<QByteArray>> (*)(std::shared_ptr<Project>, QStringList);
    const Run send = [](auto project, auto arguments) {
        return Activity::send(project, [=, repo = project->url] { return Git::runData(arguments, repo); });
    };
    const Run change = [](auto project, auto arguments) {
        return Activity::change(*project, [=, repo = project->url] { return Git::runData(arguments, repo); });
    };
    const std::pair<Run, QStringList> commands[] = {{send, {"push", "--quiet", "origin", "HEAD:refs/heads/topic"}},
                                                    {change, {"checkout", "--quiet", "-b", "topic"}}};
    for (const auto& [run, arguments] : commands) {
        SCOPED_TRACE(arguments.first().toStdString());
        Activity::run(*store, *there, "Working…", Activity::Stop::offered, [=](std::shared_ptr<Project> kept) -> Task<> {
            EXPECT_TRUE((co_await run(kept, arguments)).problem);
        });
        EXPECT_TRUE(begins(here));
        host.cutConnections();
        EXPECT_TRUE(test::waitFor([&] { return !there->work->activity.peek(); }));
        EXPECT_TRUE(there->work->isStill());
        here.write("go", "");
        EXPECT_TRUE(test::waitFor([&] { return !there->work->isStill(); }));
        for (const char* file : {"go", "begun"}) here.remove(file);
    }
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
