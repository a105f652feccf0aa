#include "platform/tasks/tasks.h"

#include "platform/files/files.h"
#include "platform/processes/process.h"
#include "platform/tasks/briefly.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/timers.h"
#include "platform/tasks/until.h"
#include "support/application.h"

#include <gtest/gtest.h>

#include <numeric>
#include <thread>

#include <pthread.h>
#include <unistd.h>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using test::application;
using test::waitFor;

// Runs a task to its end on the real event loop.
void finish(MakeTask make) {
    application();
    Job job = spawn(std::move(make));
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
}

// Blocks a worker until the test lets it go, and knows whether it was told to stop.
struct Latch {
    std::atomic<bool> entered = false, open = false, sawStop = false;
    int pass(int value) {
        entered = true;
        while (!open) std::this_thread::sleep_for(1ms);
        sawStop = stopRequested();
        return value;
    }
};

struct Owner : std::enable_shared_from_this<Owner> {
    QStringList& log;
    QString rows;
    explicit Owner(QStringList& log) : log(log) {}
    ~Owner() { log << "owner gone"; }
};

TEST(Tasks, BeginInOrderAfterTheCallerHasFinished) {
    application();
    QStringList log;
    auto task = [&log](QString name) { return [&log, name]() -> Task<> { log << name; co_return; }; };
    spawn(task("a"));
    Job last = spawn(task("b"));
    log << "caller";
    ASSERT_TRUE(waitFor([&] { return !last.running(); }));
    EXPECT_EQ(log, QStringList({"caller", "a", "b"}));
}

TEST(Tasks, GiveWhatAWorkerReturnsOrThrows) {
    finish([]() -> Task<> {
        auto thread = co_await background([] { return std::this_thread::get_id(); });
        EXPECT_NE(thread, std::this_thread::get_id());
        QString problem;
        try {
            co_await background([] { throw Error{"the disk is full"}; });
        } catch (const Error& error) {
            problem = error.text;
        }
        EXPECT_EQ(problem, "the disk is full");
        EXPECT_TRUE(isMainThread());
    });
}

// As on a network disk whose server is away.
TEST(Tasks, GoOnWhileAllWorkersWaitForSomethingSilent) {
    application();
    const auto silent = std::make_shared<Latch>();
    for (int i = 0; i < 4; i++)
        spawn([silent]() -> Task<> { co_await background([silent] { return silent->pass(0); }, Lane::Quiet); });
    bool done = false;
    spawn([&]() -> Task<> { done = co_await background([] { return true; }, Lane::Quiet); });
    EXPECT_TRUE(waitFor([&] { return done; }));
    silent->open = true;
}

TEST(Briefly, GivesUpOnASilentDisk) {
    const auto silent = std::make_shared<Latch>();
    EXPECT_EQ(briefly([silent] { return silent->pass(1); }), std::nullopt);
    silent->open = true;
    EXPECT_TRUE(waitFor([] { return briefly([] { return 1; }) == 1; }));
}

TEST(Tasks, CancelledBeforeTheyBeginStillRunTheirGuards) {
    application();
    QStringList log;
    auto owner = std::make_shared<Owner>(log);
    Job job = spawn(owner, [&log, owner = owner.get()]() -> Task<> {
        auto always = guard(owner->shared_from_this(), [&log] { log << "guard"; });
        log << "begun";
        co_await background([] { ADD_FAILURE() << "a cancelled task starts no work"; });
        log << "applied";
    });
    job.cancel();
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
    EXPECT_EQ(log, QStringList({"begun", "guard"}));
}

TEST(Tasks, CancelledDropAGoodResultAndTellTheWorker) {
    application();
    Latch latch;
    bool applied = false;
    Job job = spawn([&]() -> Task<> {
        co_await background([&] { return latch.pass(1); });
        applied = true;
    });
    ASSERT_TRUE(waitFor([&] { return latch.entered.load(); }));
    std::thread([&] { job.cancel(); }).join();
    EXPECT_FALSE(waitFor([&] { return !job.running(); }, 30ms)) << "the worker still uses what the task holds";
    latch.open = true;
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
    EXPECT_TRUE(latch.sawStop);
    EXPECT_FALSE(applied);
}

TEST(Tasks, UnwindWhenTheirOwnerIsGoneWithoutStoppingTheWorker) {
    application();
    QStringList log;
    Latch latch;
    auto owner = std::make_shared<Owner>(log);
    Job job = spawn(owner, [&latch, self = owner.get()]() -> Task<> {
        auto done = guard(self->shared_from_this(), [self] { self->rows = "done"; });
        self->rows = QString::number(co_await background([&] { return latch.pass(1); }));
    });
    ASSERT_TRUE(waitFor([&] { return latch.entered.load(); }));
    owner.reset();
    EXPECT_EQ(log, QStringList("owner gone")) << "a suspended task does not keep its owner";
    latch.open = true;
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
    EXPECT_FALSE(latch.sawStop);
}

TEST(Tasks, KeepTheirOwnerWhileTheyRun) {
    application();
    QStringList log;
    auto owner = std::make_shared<Owner>(log);
    Job job = spawn(owner, [&, self = owner.get()]() -> Task<> {
        co_await sleepFor(0ms);
        owner.reset();                             // such as: the task closes its own window
        self->rows = "still there";
        log << self->rows;
    });
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
    EXPECT_EQ(log, QStringList({"still there", "owner gone"}));
}

Task<int> number(int value, std::chrono::milliseconds time) {
    co_await sleepFor(time);
    co_return value;
}
Task<int> failure(QString text, std::chrono::milliseconds time) {
    co_await sleepFor(time);
    throw Error{text};
}

// However many tasks, workers and threads lie between the key and the question.
TEST(Errand, GoesWithAllThatComesOfIt) {
    application();
    std::vector<Errand> seen;
    const Errand asked = Errand().about({"app", "Pulling…"});
    const auto look = [] { return std::get<0>(inParallel([] { return Errand::current(); })); };
    Job last;
    {
        const ErrandScope whose(asked);
        last = spawn([&]() -> Task<> {
            seen.push_back(co_await background(look));
            const Answer<> answer;
            const Job inner = spawn([&seen, answer]() -> Task<> {
                seen.push_back(Errand::current());
                answer.give();
                co_return;
            });
            co_await answer;
            seen.push_back(Errand::current());
        });
    }
    ASSERT_TRUE(waitFor([&] { return !last.running(); }));
    ASSERT_EQ(seen.size(), 3u);
    for (const Errand& each : seen) {
        EXPECT_TRUE(each.isSameAs(asked));
        EXPECT_EQ(each.matter, asked.matter);
    }
    EXPECT_FALSE(Errand::current().isSameAs(asked));
}

TEST(Tasks, WaitUntilObservedValuesSaySo) {
    application();
    Observed<int> count = 0;
    int asked = 0;
    QStringList log;
    Job job = spawn([&]() -> Task<> {
        co_await until([&] { return ++asked, *count > 1; });
        log << "held";
        if (!co_await until([&] { return *count > 9; }, 20ms)) log << "gave up";
    });
    for (int value : {1, 2}) {
        EXPECT_TRUE(waitFor([&, value] { return asked == value; }));
        count.set(value);
    }
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
    EXPECT_EQ(log, QStringList({"held", "gave up"}));
    EXPECT_EQ(asked, 3);                           // not again while nothing changes
}

TEST(Together, GivesAllResultsInTheOrderOfTheCall) {
    finish([]() -> Task<> {
        auto [a, none, b] = co_await together(number(1, 5ms), sleepFor(1ms), number(2, 1ms));
        EXPECT_EQ(a * 10 + b, 12);
        std::vector<Task<int>> many;
        for (int i = 0; i < 20; i++) many.push_back(number(i, std::chrono::milliseconds(20 - i)));
        auto numbers = co_await together(std::move(many));
        EXPECT_TRUE(std::ranges::is_sorted(numbers));
        EXPECT_EQ(numbers.size(), 20u);
        EXPECT_TRUE((co_await together(std::vector<Task<int>>())).empty());
    });
}

TEST(Together, AFailureCancelsTheOthersAndWaitsForThem) {
    Latch latch;
    QString problem;
    bool othersWentOn = false;
    auto worker = [&]() -> Task<> {
        co_await background([&] { return latch.pass(1); });
        othersWentOn = true;
    };
    application();
    Job job = spawn([&]() -> Task<> {
        try {
            co_await together(worker(), failure("first", 10ms), failure("second", 20min));
        } catch (const Error& error) {
            EXPECT_TRUE(latch.open) << "returned before all had ended";
            problem = error.text;
        }
    });
    EXPECT_FALSE(waitFor([&] { return !job.running(); }, 50ms));
    latch.open = true;
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
    EXPECT_EQ(problem, "first");
    EXPECT_TRUE(latch.sawStop);
    EXPECT_FALSE(othersWentOn);
}

TEST(Together, IsCancelledAsAWhole) {
    application();
    Job job = spawn([]() -> Task<> { co_await together(sleepFor(1h), together(sleepFor(1h), sleepFor(1h))); });
    EXPECT_FALSE(waitFor([&] { return !job.running(); }, 10ms));
    job.cancel();
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
}

TEST(Shielded, RunsToItsEndAndKeepsTheOwner) {
    application();
    QStringList log;
    auto owner = std::make_shared<Owner>(log);
    auto save = []() -> Task<QString> {
        co_await sleepFor(20ms);
        bool stopped = co_await background([] { return stopRequested(); });
        co_await together(sleepFor(1ms), sleepFor(1ms));
        co_return stopped ? "stopped" : "saved";
    };
    Job job = spawn(owner, [&]() -> Task<> {
        log << co_await shielded(save());
        co_await sleepFor(0ms);
        log << "went on";
    });
    EXPECT_FALSE(waitFor([&] { return !job.running(); }, 5ms));
    job.cancel();
    owner.reset();
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
    EXPECT_EQ(log, QStringList({"saved", "owner gone"}));
}

TEST(Answer, TheFirstReplyCountsAndNoneIsACancel) {
    std::function<void(int)> reply;
    QStringList log;
    auto ask = [&]() -> Task<> {
        Answer<int> answer;
        reply = [answer](int n) { answer.give(n); };
        log << QString::number(co_await answer);
    };
    application();
    Job answered = spawn(ask);
    ASSERT_TRUE(waitFor([&] { return bool(reply); }));
    reply(1);
    reply(2);
    ASSERT_TRUE(waitFor([&] { return !answered.running(); }));
    Job dropped = spawn(ask);
    ASSERT_FALSE(waitFor([&] { return !dropped.running(); }, 10ms));
    reply = nullptr;                               // the dialog went away
    ASSERT_TRUE(waitFor([&] { return !dropped.running(); }));
    EXPECT_EQ(log, QStringList("1"));
    finish([]() -> Task<> {
        co_await Answer<>();                       // never asked at all
        ADD_FAILURE();
    });
}

TEST(Shared, ServesOthersWhenOneWaiterIsCancelled) {
    application();
    int runs = 0;
    Shared<int> job([&runs]() -> Task<int> {
        runs++;
        co_await sleepFor(20ms);
        co_return 7;
    });
    int sum = 0;
    auto wait = [&]() -> Task<> { sum += co_await job; };
    Job first = spawn(wait), second = spawn(wait);
    EXPECT_FALSE(waitFor([&] { return !second.running(); }, 5ms));
    first.cancel();
    ASSERT_TRUE(waitFor([&] { return !first.running(); }));
    EXPECT_TRUE(second.running());
    ASSERT_TRUE(waitFor([&] { return !second.running(); }));
    finish(wait);
    EXPECT_EQ(sum, 14);
    EXPECT_EQ(runs, 1);
}

TEST(Shared, HandsItsErrorToEverybody) {
    Shared<int> broken([] { return failure("no network", 1ms); });
    int heard = 0;
    auto wait = [&]() -> Task<> {
        try {
            co_await broken;
        } catch (const Error&) {
            heard++;
        }
    };
    finish(wait);
    finish(wait);
    EXPECT_EQ(heard, 2);
}

TEST(TaskSlot, AReplacedLoadAppliesNothing) {
    application();
    QStringList log;
    auto owner = std::make_shared<Owner>(log);
    Latch latch;
    TaskSlot slot;
    auto load = [&](int value) {
        return slot.replace(owner, [&, value, self = owner.get()]() -> Task<> {
            self->rows = QString::number(co_await background([&] { return latch.pass(value); }));
        });
    };
    Job old = load(1);
    ASSERT_TRUE(waitFor([&] { return latch.entered.load(); }));
    Job fresh = load(2);
    latch.open = true;
    ASSERT_TRUE(waitFor([&] { return !old.running(); }));
    ASSERT_TRUE(waitFor([&] { return !fresh.running(); }));
    EXPECT_EQ(owner->rows, "2");
}

TEST(TaskSlot, QueuesOneAfterTheRunningOne) {
    application();
    QStringList log;
    auto slot = std::make_unique<TaskSlot>();
    auto refresh = [&](QString name) {
        return slot->queue([&log, name]() -> Task<> {
            log << name;
            co_await sleepFor(10ms);
            log << name + " done";
        });
    };
    refresh("a");
    refresh("b");
    Job joined = refresh("c");
    ASSERT_TRUE(waitFor([&] { return !joined.running(); }));
    EXPECT_EQ(log, QStringList({"a", "a done", "b", "b done"}));
    EXPECT_FALSE(slot->running());
    refresh("d");
    Job last = refresh("e");
    ASSERT_TRUE(waitFor([&] { return log.size() > 4; }));
    slot.reset();
    ASSERT_TRUE(waitFor([&] { return !last.running(); }));
    EXPECT_EQ(log.mid(4), QStringList("d"));
}

// What was called off may keep its worker for long. Nobody joins it, and what is asked for next does not wait for it.
TEST(TaskSlot, TakesNewWorkWhileWhatWasCalledOffStillEnds) {
    application();
    Latch latch;
    TaskSlot slot;
    int done = 0;
    const auto load = [&]() -> Task<> {
        co_await background([&] { latch.pass(0); });
        done++;
    };
    const Job running = slot.queue(load), waiting = slot.queue(load);
    ASSERT_TRUE(waitFor([&] { return latch.entered.load(); }));
    slot.cancel();
    EXPECT_FALSE(slot.running());
    const Job next = slot.queue([&]() -> Task<> {
        done++;
        co_return;
    });
    EXPECT_TRUE(waitFor([&] { return done == 1; }, 5s));
    latch.open = true;
    ASSERT_TRUE(waitFor([&] { return !running.running() && !waiting.running() && !next.running(); }));
    EXPECT_EQ(done, 1);
}

TEST(TaskSlot, BeginsNothingOnceItsOwnerIsGone) {
    application();
    struct Panel {
        QString folder = "/repo";
        TaskSlot loading;
    };
    auto panel = std::make_unique<Panel>();
    Job job = panel->loading.replace([self = panel.get()]() -> Task<> {
        ADD_FAILURE() << qPrintable(self->folder);
        co_return;
    });
    panel.reset();
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
}

// No stack of such a size can be had, and so no thread.
struct NoThreads {
    NoThreads() {
        pthread_getattr_default_np(&usual);
        pthread_attr_t huge;
        pthread_attr_init(&huge);
        pthread_attr_setstacksize(&huge, size_t(1) << 47);
        pthread_setattr_default_np(&huge);
        pthread_attr_destroy(&huge);
    }
    ~NoThreads() {
        pthread_setattr_default_np(&usual);
        pthread_attr_destroy(&usual);
    }
    pthread_attr_t usual;
};

TEST(Parallel, NeedsNoThreads) {
    const NoThreads none;
    EXPECT_THROW(std::thread([] {}).join(), std::system_error);
    EXPECT_EQ(inParallel([] { return 1; }, [] { return 2; }), std::tuple(1, 2));
    EXPECT_EQ(Alongside<int>([] { return 3; }).take(), 3);
    const auto lengths = inStretches(1000, 1, [](qsizetype from, qsizetype to) { return to - from; });
    EXPECT_EQ(std::accumulate(lengths.begin(), lengths.end(), qsizetype(0)), 1000);
}

TEST(Gate, LetsOneInAtATimeInTheOrderOfTheCalls) {
    application();
    auto gate = std::make_unique<Gate>();
    QStringList log;
    auto enter = [&](QString name) {
        return spawn([&, name]() -> Task<> {
            auto hold = co_await gate->enter();
            log << name;
            co_await sleepFor(5ms);
        });
    };
    auto hold = gate->tryEnter();
    ASSERT_TRUE(hold);
    EXPECT_FALSE(gate->tryEnter());
    Job a = enter("a"), cancelled = enter("cancelled"), b = enter("b"), c = enter("c");
    EXPECT_FALSE(waitFor([&] { return !a.running(); }, 5ms));
    hold.reset();
    EXPECT_FALSE(gate->tryEnter()) << "the one who waits comes first";
    cancelled.cancel();
    ASSERT_TRUE(waitFor([&] { return log.size() == 2; }));
    gate.reset();
    ASSERT_TRUE(waitFor([&] { return !c.running(); }));
    EXPECT_EQ(log, QStringList({"a", "b", "c"}));
}

TEST(Gate, PassesOnAnEntryThatCameWithACancel) {
    application();
    Gate gate;
    auto enter = [&]() -> Task<> { auto hold = co_await gate.enter(); };
    auto hold = gate.tryEnter();
    Job a = spawn(enter), b = spawn(enter);
    EXPECT_FALSE(waitFor([&] { return !a.running(); }, 5ms));
    hold.reset();                                  // handed to a, which will not take it
    a.cancel();
    ASSERT_TRUE(waitFor([&] { return !b.running(); }));
    EXPECT_FALSE(gate.busy());
}

// ---- With real child processes.

QByteArray runShell(const QString& script) {
    return process::run({.program = "/bin/sh", .args = {"-c", script}, .environment = processEnvironment()}).out;
}

bool anyProcess(const QByteArray& argument) {
    auto processes = files::list("/proc").value();
    return std::ranges::any_of(processes, [&](auto& process) {
        return files::read("/proc/" + process.name + "/cmdline", 1 << 20).bytes.split(0).contains(argument);
    });
}

TEST(Processes, ACancelEndsTheWholeGroupAndAppliesNothing) {
    application();
    bool applied = false;
    const QByteArray time = "60." + QByteArray::number(getpid());
    Job job = spawn([&]() -> Task<> {
        co_await background([&] {
            return runShell("sleep " + time + " | cat");
        });
        applied = true;
    });
    ASSERT_TRUE(waitFor([&] { return anyProcess(time); }));
    job.cancel();
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
    EXPECT_FALSE(applied);
    EXPECT_TRUE(waitFor([&] { return !anyProcess(time); }));
}

TEST(Processes, AShieldLetsACommandFinish) {
    application();
    std::atomic<bool> started = false;
    QByteArray out;
    Job job = spawn([&]() -> Task<> {
        co_await background([&] {
            started = true;
            Shield shield;
            out = runShell("sleep 0.1; echo done");
        });
        ADD_FAILURE() << "the task itself is cancelled all the same";
    });
    ASSERT_TRUE(waitFor([&] { return started.load(); }));
    job.cancel();
    ASSERT_TRUE(waitFor([&] { return !job.running(); }));
    EXPECT_EQ(out, "done\n");
}

TEST(EndProgram, DoesNotWaitForAThreadThatReadsAFile) {
    EXPECT_EXIT({
        alarm(10);
        std::atomic<bool> reads = false;
        std::thread reader([&] {
            flockfile(stdin);                      // as getline() does until a line has come
            reads = true;
            reads.notify_one();
            pause();
        });
        reads.wait(false);
        endProgram(3);
    }, testing::ExitedWithCode(3), "");
}

TEST(Tasks, AnErrorThatNobodyHandlesIsAFault) {
    QStringList faults;
    onTaskFault([&](const QString& text) { faults << text; });
    finish([]() -> Task<> { throw Error{"lost"}; co_return; });
    finish([]() -> Task<> { throw Cancelled{}; co_return; });
    test::failOnTaskFaults();
    EXPECT_EQ(faults, QStringList("lost"));
}

}  // namespace
}  // namespace qorv
