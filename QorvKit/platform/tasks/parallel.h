// How an engine function does several things at the same time. The main thread has `together` and `background` for that.

#pragma once

#include "platform/tasks/errand.h"
#include "platform/tasks/stop.h"

#include <algorithm>
#include <future>
#include <thread>
#include <tuple>
#include <type_traits>
#include <vector>

namespace qorv {

// Where no thread is to be had, the work is done by the thread that asks for the result.
inline constexpr std::launch ownThread = std::launch::async | std::launch::deferred;

// Runs each function in a thread of its own, under the stop of the caller, and returns their results when all have ended.
// The first failure, in the order of the arguments, is thrown then.
template <class... F>
std::tuple<std::invoke_result_t<F>...> inParallel(F... work) {
    const auto stop = currentStop();
    const auto errand = Errand::current();
    auto start = [&stop, &errand](auto& function) {
        return std::async(ownThread, [&function, &stop, &errand] {
            StopScope scope(stop);
            ErrandScope whose(errand);
            return function();
        });
    };
    std::tuple<std::future<std::invoke_result_t<F>>...> running{start(work)...};
    return std::apply([](auto&... each) { return std::tuple<std::invoke_result_t<F>...>{each.get()...}; }, running);
}

// Work that goes on in a thread of its own while its starter does something else. Dropped before anybody
// took what it gives, it is stopped.
template <class T>
class Alongside {
   public:
    template <class F>
    explicit Alongside(F work)
        : running(std::async(ownThread, [flag = flag, errand = Errand::current(), work = std::move(work)]() mutable {
              StopScope scope(flag);
              ErrandScope whose(errand);
              return work();
          })) {}
    ~Alongside() { *flag = true; }
    Alongside(const Alongside&) = delete;
    Alongside& operator=(const Alongside&) = delete;

    // Waits for the work's end; once only. A stop of the caller stops the work too.
    T take() {
        while (running.wait_for(std::chrono::milliseconds(10)) == std::future_status::timeout) {
            if (stopRequested()) *flag = true;
        }
        return running.get();
    }

   private:
    const std::shared_ptr<std::atomic<bool>> flag = std::make_shared<std::atomic<bool>>(false);
    std::future<T> running;                        // its destructor waits for the work
};

// The system reads a file each time that it is asked, which takes longer than making the rows of a small folder.
inline qsizetype coreCount() {
    static const qsizetype count = std::max(1u, std::thread::hardware_concurrency());
    return count;
}

// Cuts the places from 0 to `count` into one stretch for each core, none shorter than `least`, and returns in order what
// `work(from, to)` gives for each. The caller's thread does the first one, so little work starts no thread at all.
template <class F>
auto inStretches(qsizetype count, qsizetype least, const F& work) {
    using Result = std::invoke_result_t<const F&, qsizetype, qsizetype>;
    const qsizetype parts = std::clamp<qsizetype>(count / least, 1, coreCount());
    const auto stop = currentStop();
    const auto errand = Errand::current();
    std::vector<std::future<Result>> running;
    for (qsizetype part = 0; part < parts; part++) {
        running.push_back(std::async(part == 0 ? std::launch::deferred : ownThread, [&, part] {
            StopScope scope(stop);
            ErrandScope whose(errand);
            return work(count * part / parts, count * (part + 1) / parts);
        }));
    }
    std::vector<Result> results;
    for (auto& each : running) results.push_back(each.get());
    return results;
}

}  // namespace qorv
