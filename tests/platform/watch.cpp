/*
 * Watches a temporary folder while shell scripts change it, and checks which paths are told. The
 * watch calls back on a thread of its own. That callback collects paths and flags under the mutex
 * and wakes the test, which waits with hears or waitUntil, or looks once with heard. As a watch
 * needs time to start, a test first waits for a sign of life or sleeps a little before it makes
 * the changes that count.
 */
#include "platform/files/watch.h"

#include "platform/processes/descriptor.h"
#include "platform/processes/process.h"
#include "support/folder.h"

#include <gtest/gtest.h>

#include <QSet>

#include <condition_variable>
#include <mutex>
#include <semaphore>
#include <thread>

#include <ctime>

#include <fcntl.h>

using namespace qorv;
using namespace std::chrono_literals;

namespace {

class Watched : public testing::Test {
   protected:
    // The new watch is made before the old one is dropped, so for a moment both may call back into
    // the same fields.
    void watch(const QStringList& roots, std::function<Depth(const QString&)> plan = [](const QString&) { return Depth::All; }) {
        watcher = std::make_unique<FolderWatch>(roots, std::move(plan), [this](Changes changes) {
            std::lock_guard lock(mutex);
            calls++;
            // Stays set once it is, so a test that waits for it a second time clears it first.
            everything |= changes.everything;
            for (const QString& path : changes.paths) seen.insert(path);
            news.notify_all();
        });
    }
    // Watches the folder, and returns when it does.
    void watchFolder(std::function<Depth(const QString&)> plan = [](const QString&) { return Depth::All; }) {
        watch({folder.path()}, std::move(plan));
        // When the watch begins is not known, and a single change could come too early to be
        // heard. So the file is made anew until one is told, over at least 50 seconds (1000 times
        // 50 ms).
        for (int tries = 0; tries < 1000 && !heard("ready"); tries++) {
            run("rm -f ready; touch ready");
            std::this_thread::sleep_for(50ms);
        }
        EXPECT_TRUE(heard("ready"));
        std::this_thread::sleep_for(600ms);        // all of it has been told, and the next change comes at once
        // Forgets the changes of the start, so that what is seen and counted from here on comes
        // from the test.
        std::lock_guard lock(mutex);
        seen.clear();
        calls = 0;
    }
    // Runs in the watched folder and returns when the script has ended. A script that fails also
    // fails the test.
    void run(const QString& script) {
        auto result = process::run(
            {.program = "/bin/sh", .args = {"-c", script}, .folder = folder.path(), .environment = processEnvironment()});
        EXPECT_EQ(result.exit, process::Exit{}) << result.err.constData();
    }
    bool waitUntil(const std::function<bool()>& condition) {
        // The condition runs with the mutex held, so it reads the fields directly. Calling heard
        // in it would lock the mutex twice and hang.
        std::unique_lock lock(mutex);
        return news.wait_for(lock, 60s, condition);
    }
    bool hears(const QString& name) {
        return waitUntil([&] { return seen.contains(folder.path(name)); });
    }
    bool heard(const QString& name) {
        std::lock_guard lock(mutex);
        return seen.contains(folder.path(name));
    }

    test::Folder folder;
    std::mutex mutex;
    std::condition_variable news;
    QSet<QString> seen;
    int calls = 0;
    bool everything = false;
    // Last, so that it goes first: its callback uses the mutex and the fields above.
    std::unique_ptr<FolderWatch> watcher;
};

}  // namespace

TEST_F(Watched, HearsOfWhatIsMadeInNewFolders) {
    watchFolder();
    // The folders and the file come so fast that a watch on a/b/c can be set after d is made. Then
    // d has to be found by looking into the new folder.
    run("mkdir -p a/b/c; touch a/b/c/d");
    EXPECT_TRUE(hears("a/b/c/d"));
    run("echo more >> a/b/c/d; mkdir a/e");
    std::this_thread::sleep_for(300ms);
    run("rm a/b/c/d; chmod 700 a/e; printf x > \"$(printf 'a/e/caf\\351')\"");
    // Octal 351 is the byte E9, which is no valid UTF-8 here. It is told as the lone surrogate
    // DCE9, that is DC00 + E9.
    EXPECT_TRUE(hears(QString("a/e/caf") + QChar(0xdce9)));
}

TEST_F(Watched, TellsEveryKindOfChange) {
    // Made before the watch starts, so that what is told later is the change and not the making.
    run("mkdir in; echo x > in/written; echo x > in/removed; echo x > in/renamed; echo x > in/mode; echo x > in/untouched");
    watchFolder();
    run("echo y >> in/written; rm in/removed; mv in/renamed in/new; chmod +x in/mode; cat in/untouched");
    for (const char* name : {"in/written", "in/removed", "in/renamed", "in/new", "in/mode"}) EXPECT_TRUE(hears(name)) << name;
    EXPECT_FALSE(heard("in/untouched"));
}

TEST_F(Watched, FollowsRenamedAndForgetsRemovedFolders) {
    run("mkdir -p old/in gone/in replaced other/in");
    watchFolder();
    // With -T the folder other takes the place of the empty folder replaced, instead of being
    // moved into it.
    run("mv old new; rm -r gone; mv -T other replaced");
    EXPECT_TRUE(hears("new/in"));
    EXPECT_TRUE(hears("gone"));
    std::this_thread::sleep_for(300ms);
    // The names are now out of step with what was watched at first: new was old, replaced was
    // other, and gone is a new folder with a former name. A path kept from before would give
    // old/in/file.
    run("touch new/in/file replaced/in/file; mkdir -p gone/in; touch gone/in/file");
    EXPECT_TRUE(hears("new/in/file"));
    EXPECT_TRUE(hears("gone/in/file"));
    EXPECT_TRUE(hears("replaced/in/file"));
    EXPECT_FALSE(heard("old/in/file"));
}

TEST_F(Watched, ManyFilesComeInFewCalls) {
    watchFolder();
    run("mkdir many; cd many; for d in 0 1 2 3 4 5 6 7 8 9; do mkdir $d; (cd $d; seq 1000 | xargs touch); done");
    // The folder many, ten folders in it and 1000 files in each of them make 10,011 paths. If the
    // system dropped events on the way, being told to look at everything is right too.
    EXPECT_TRUE(waitUntil([&] { return everything || seen.size() == 1 + 10 + 10'000; })) << seen.size();
    EXPECT_LT(calls, 100);
}

TEST_F(Watched, LookAtEverythingWhenChangesWereLost) {
    watchFolder();
    // Begins at zero, so the first callback of the slow watch stays in acquire until the test
    // releases it. The loss is then expected at the fixture's own watcher, as one stuck callback
    // holds up the reading for both.
    std::binary_semaphore busy(0);
    bool held = false;
    FolderWatch slow({folder.path()}, [](const QString&) { return Depth::All; }, [&](const Changes&) {
        if (!std::exchange(held, true)) busy.acquire();            // nobody reads events meanwhile
    });
    std::this_thread::sleep_for(100ms);
    // More than 20,000 new files, while inotify queues 16,384 events unless it is set otherwise.
    run("touch first; seq 20000 | xargs touch; mkdir -p late/in");
    busy.release();
    EXPECT_TRUE(waitUntil([&] { return everything; }));
    EXPECT_TRUE(watcher->complete());
    for (int tries = 0; tries < 100 && !heard("late/in/file"); tries++) {       // as soon as it watches all folders again
        run("touch late/in/file");
        std::this_thread::sleep_for(100ms);
    }
    EXPECT_TRUE(heard("late/in/file"));
}

TEST_F(Watched, KeepsToThePlan) {
    run("mkdir -p git/objects/aa git/refs/heads git/lfs/x");
    // Skip leaves out a folder with all below it. OnlyItself tells of the entries of git/lfs, such
    // as 3, but not of what is in its folder x.
    watchFolder([this](const QString& path) {
        if (path == folder.path("git/objects")) return Depth::Skip;
        return path == folder.path("git/lfs") ? Depth::OnlyItself : Depth::All;
    });
    run("touch git/objects/aa/1 git/lfs/x/2 git/lfs/3 git/refs/heads/main");
    // The files that must not be told are touched before this one, so waiting for it gives them
    // the time to show up.
    EXPECT_TRUE(hears("git/refs/heads/main"));
    EXPECT_TRUE(hears("git/lfs/3"));
    EXPECT_FALSE(heard("git/objects/aa/1"));
    EXPECT_FALSE(heard("git/lfs/x/2"));
}

TEST_F(Watched, TellsOfNewFoldersThatItDoesNotEnter) {
    run("mkdir -p known/deep");
    QStringList found;
    // With Depth::Now the folders that exist at the start are entered, known/deep too. One made
    // later is told by its path and in newFolders, but what happens in it is not.
    FolderWatch careful({folder.path()}, [](const QString&) { return Depth::Now; }, [&](const Changes& changes) {
        std::lock_guard lock(mutex);
        for (const QString& path : changes.paths) seen.insert(path);
        found += changes.newFolders;
        news.notify_all();
    });
    EXPECT_TRUE(waitUntil([&] { return seen.contains(folder.path()); }));
    std::this_thread::sleep_for(600ms);            // the first walk enters all that it finds
    run("mkdir known/new");
    EXPECT_TRUE(hears("known/new"));
    run("touch known/new/unheard known/deep/heard");
    EXPECT_TRUE(hears("known/deep/heard"));
    EXPECT_FALSE(heard("known/new/unheard"));
    EXPECT_EQ(found, QStringList(folder.path("known/new")));
}

TEST_F(Watched, SharesFoldersAmongWatches) {
    run("mkdir -p in/deep");
    FolderWatch other({folder.path("in")}, [](const QString&) { return Depth::All; }, [](Changes) {});
    // Three watches cover the folder in, and the third goes at once. inotify has one watch per
    // folder, however often it is asked for, so dropping the third must not end it for the other
    // two.
    watchFolder();
    { FolderWatch third({folder.path("in")}, [](const QString&) { return Depth::All; }, [](Changes) {}); }
    std::this_thread::sleep_for(50ms);
    run("touch in/deep/file");
    EXPECT_TRUE(hears("in/deep/file"));
}

TEST_F(Watched, SaysWhenItCannotSeeEverything) {
    watchFolder();
    EXPECT_TRUE(watcher->complete());
    // A root that isn't there doesn't throw. It is told as a change of everything, and the watch
    // is not complete.
    watch({folder.path("missing")});
    EXPECT_TRUE(waitUntil([&] { return everything; }));
    EXPECT_FALSE(watcher->complete());
    run("mkdir root");
    everything = false;
    watch({folder.path("root")});
    std::this_thread::sleep_for(100ms);
    run("rm -r root");
    EXPECT_TRUE(waitUntil([&] { return everything; }));
    EXPECT_FALSE(watcher->complete());
}

// As when all of somebody's repositories are cloned anew, or put back from a backup.
TEST_F(Watched, MissesItsFolderWhenOneAboveItIsReplaced) {
    run("mkdir -p code/app");
    watch({folder.path("code/app")});
    // A watch tells of its root when it starts, so this waits for the start without any change on
    // the disk.
    EXPECT_TRUE(hears("code/app"));
    EXPECT_FALSE(watcher->lostRoot());
    // The watched folder moves along with its parent and gets no event of its own, while its path
    // now leads to a new folder.
    run("mv code old; mkdir -p code/app");
    EXPECT_TRUE(waitUntil([&] { return everything; }));
    EXPECT_TRUE(watcher->lostRoot());
}

// The system keeps a removed folder, and its watch, for whoever has a file of it open.
TEST_F(Watched, MissesItsFolderWhileAFileOfItIsOpen) {
    run("mkdir app; touch app/file");
    watch({folder.path("app")});
    EXPECT_TRUE(hears("app"));
    // Stays open to the end of the test, so the loss has to be noticed while the removed folder is
    // still kept.
    const Descriptor file(open(qPrintable(folder.path("app/file")), O_PATH | O_CLOEXEC));
    run("rm -r app; mkdir app");
    EXPECT_TRUE(waitUntil([&] { return everything; }));
    EXPECT_TRUE(watcher->lostRoot());
}

TEST_F(Watched, MissesItsFolderWhenALinkLeadsElsewhere) {
    run("mkdir -p first/code/app second/code/app; ln -s first current; ln -s current/code code");
    // The first path goes through one link, the second through two. The first round leaves current
    // leading to second, so in the next round code leads there from the start.
    for (const QString root : {"current/code/app", "code"}) {
        SCOPED_TRACE(root.toStdString());
        everything = false;
        watch({folder.path(root)});
        EXPECT_TRUE(hears(root));
        // A change beside the links must not count as a loss.
        run("touch other");
        EXPECT_FALSE(watcher->lostRoot());
        run(root == "code" ? "ln -sfn second/code code" : "ln -s second next; mv -T next current");
        EXPECT_TRUE(waitUntil([&] { return everything; }));
        EXPECT_TRUE(watcher->lostRoot());
    }
}

TEST_F(Watched, MayBeDroppedWhileItTells) {
    watch({folder.path()}, [](const QString&) { return Depth::All; });
    std::this_thread::sleep_for(300ms);
    std::unique_ptr<FolderWatch> own;
    std::atomic<bool> dropped = false;
    own = std::make_unique<FolderWatch>(QStringList{folder.path()}, [](const QString&) { return Depth::All; },
                                        [&](const Changes& changes) {
        // The first call may come before own has been assigned, so it waits for the file.
        if (!changes.paths.contains(folder.path("file"))) return;
        // Destroys the watch on the thread that is calling back, so its destructor can't wait for
        // this call to end. The next line still uses the captures, so the callback has to outlive
        // its watch until it returns.
        own = nullptr;
        dropped = true;
    });
    std::this_thread::sleep_for(50ms);
    run("touch file");
    EXPECT_TRUE(hears("file"));
    for (int tries = 0; tries < 100 && !dropped; tries++) std::this_thread::sleep_for(10ms);
    EXPECT_TRUE(dropped);
}

TEST_F(Watched, AnIdleOneUsesNoProcessorTime) {
    run("seq 500 | xargs mkdir");
    watchFolder();
    clock_t before = clock();
    std::this_thread::sleep_for(1s);
    // clock() counts the processor time of all threads of the process. A 200th of a second is 5 ms
    // in one second of waiting, too little for going through 500 folders again and again.
    EXPECT_LT(clock() - before, CLOCKS_PER_SEC / 200);
}
