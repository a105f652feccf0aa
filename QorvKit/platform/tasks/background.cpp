#include "platform/tasks/background.h"

#include "platform/tasks/endwork.h"
#include "platform/tasks/stop.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"

#include <condition_variable>
#include <cstdio>
#include <deque>
#include <list>
#include <mutex>
#include <system_error>
#include <thread>

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

extern "C" [[gnu::weak]] void __lsan_do_leak_check();                    // only there in a build that looks for leaks

namespace qorv {

namespace {

using namespace std::chrono_literals;

class Workers {
   public:
    Workers(size_t most, int niceness) : most(most), niceness(niceness) {}

    void run(std::move_only_function<void()> work) {
        std::lock_guard lock(mutex);
        waiting.push_back(std::move(work));
        if (idle >= waiting.size()) {
            wake.notify_one();
        } else if (threads < most) {
            addThread();
        } else if (!isCrowded) {
            isCrowded = begin(&Workers::makeRoom);
        }
    }

    bool end(std::chrono::steady_clock::time_point limit) {
        std::unique_lock lock(mutex);
        ended = true;
        return rested.wait_until(lock, limit, [this] { return running.empty(); });
    }

   private:
    bool begin(void (Workers::*what)()) {
        try {
            std::thread(what, this).detach();
            return true;
        } catch (const std::system_error&) {
            if (threads > 0) return false;         // one of the others will take it
            waiting.pop_back();                    // what it works with goes with its caller
            throw;
        }
    }
    void addThread() { threads += begin(&Workers::serve); }

    // What has run for seconds mostly waits for a disk or host that says nothing. It must not keep the others from theirs, so it
    // no longer counts; one thread at a time, since a busy computer is slow as well.
    void makeRoom() {
        std::unique_lock lock(mutex);
        while (!waiting.empty() && !ended) {
            const auto isStuck = [limit = std::chrono::steady_clock::now() - 3s](auto begun) { return begun < limit; };
            if (threads - size_t(std::ranges::count_if(running, isStuck)) < most && idle == 0) addThread();
            lock.unlock();
            std::this_thread::sleep_for(100ms);
            lock.lock();
        }
        isCrowded = false;
    }

    void serve() {
        setpriority(PRIO_PROCESS, gettid(), niceness);                   // of this thread only, on Linux
        std::unique_lock lock(mutex);
        while (waitForWork(lock)) {
            auto work = std::move(waiting.front());
            waiting.pop_front();
            const auto begun = running.insert(running.end(), std::chrono::steady_clock::now());
            lock.unlock();
            work();
            work = nullptr;
            lock.lock();
            running.erase(begun);
            if (running.empty()) rested.notify_all();
        }
        threads--;
    }

    bool waitForWork(std::unique_lock<std::mutex>& lock) {
        idle++;
        bool found = wake.wait_for(lock, 30s, [this] { return !waiting.empty() && !ended; });
        idle--;
        return found;
    }

    const size_t most;
    const int niceness;
    std::mutex mutex;
    std::condition_variable wake, rested;
    std::deque<std::move_only_function<void()>> waiting;
    std::list<std::chrono::steady_clock::time_point> running;  // since when
    size_t threads = 0, idle = 0;
    bool isCrowded = false, ended = false;
};

// Never destroyed: their threads may outlive main().
Workers& workers(Lane lane) {
    static auto& work = *new Workers(64, 0);
    static auto& quiet = *new Workers(2, 10);
    return lane == Lane::Work ? work : quiet;
}

std::atomic<int> calls = 0;

}  // namespace

void runOnWorker(Lane lane, std::shared_ptr<std::atomic<bool>> stop, std::move_only_function<void()> work) {
    workers(lane).run([stop = std::move(stop), errand = Errand::current(), work = std::move(work)]() mutable {
        StopScope scope(std::move(stop));
        ErrandScope whose(std::move(errand));
        work();
    });
}

// Many small pieces leave holes, which would be kept for ever. But who has freed much is about to need as much again, and pages
// that come from the system anew cost more than all else: so they go back in the first pause.
static void giveBackLater() {
    static Timer& pause = *new Timer;
    pause = after(5s, [] { runOnWorker(Lane::Quiet, nullptr, [] { malloc_trim(0); }); });
}

static void freeNow(std::shared_ptr<void> old) {
    const double begun = seconds();
    old.reset();
    if (seconds() - begun > 0.001) onMain(giveBackLater);
}

void freeSharedOnWorker(std::shared_ptr<void> old) {
    onMain([old = std::move(old)]() mutable {
        spawn([old = std::move(old)]() mutable -> Task<> {
            co_await sleepFor(500ms);
            runOnWorker(Lane::Quiet, nullptr, [old = std::move(old)]() mutable { freeNow(std::move(old)); });
        });
    });
}

bool endWork(std::chrono::milliseconds most) {
    stopAll();                                     // or a Git that reads would go on without us
    const auto limit = std::chrono::steady_clock::now() + most;
    const bool hasEnded = workers(Lane::Work).end(limit);
    return workers(Lane::Quiet).end(limit) && hasEnded;
}

int backgroundCalls() { return calls; }
BackgroundCall::BackgroundCall() { calls++; }
BackgroundCall::~BackgroundCall() { calls--; }

void endProgram(int status) {
    if (__lsan_do_leak_check) __lsan_do_leak_check();
    fflush(stdout);                                // not every file: a thread that waits for input holds its own
    _exit(status);
}

}  // namespace qorv
