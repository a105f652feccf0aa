// Reading from a host whose line may break. What was read meanwhile is no answer, even if nothing has failed: many questions take
// a failure for an empty answer. So it is told where the answer would stand, and asked again as soon as the host answers.
//
//     const auto refs = co_await untilAnswered(repo, [=] { return Git::refs(repo); });
//
// On this computer all of this only reads.

#pragma once

#include "platform/tasks/background.h"
#include "platform/tasks/task.h"
#include "remote/SSHError.h"

#include <functional>
#include <type_traits>

namespace qorv {

struct BrokenLine : SSHError {
    explicit BrokenLine(const SSHError& error) : SSHError(error) {}
};

// Whether the host of a place has answered every question since this was made. Any thread.
class LineWatch {
   public:
    explicit LineWatch(const Location& place);
    void check() const;                            // throws `BrokenLine`

   private:
    std::optional<SSHTarget> host;
    int failures = 0;
};

// On a worker.
template <class F>
std::invoke_result_t<F&> whollyAnswered(const Location& place, F read) {
    const LineWatch line(place);
    try {
        auto answer = read();
        line.check();
        return answer;
    } catch (const Error&) {
        line.check();
        throw;
    }
}

Task<> hostAnswers(Location place);                // the next question from anywhere

// Reads on a worker. The first break is mostly over at once, so `tell` only hears of those that last.
template <class F>
Task<std::invoke_result_t<F&>> untilAnswered(Location place, F read, std::function<void(const QString& problem)> tell = {}) {
    for (bool isFirst = true;; isFirst = false) {
        QString problem;
        try {
            co_return co_await background([&] { return whollyAnswered(place, read); });
        } catch (const BrokenLine& broken) {
            problem = broken.text;
        }
        if (isFirst) continue;
        if (tell) tell(problem);
        co_await hostAnswers(place);
    }
}

}  // namespace qorv
