// Asks a disk on a worker, and waits for the answer at most 20 ms: for the main thread, where it is needed at once.
//
//     briefly([=] { return files::exists(file); }).value_or(true)

#pragma once

#include "platform/tasks/background.h"

#include <future>

namespace qorv {

// None: the disk does not answer, say since its server is away. Then go on as if nothing had changed, and let the next step fail.
template <class F>
auto briefly(F question) -> std::optional<std::invoke_result_t<F&>> {
    const auto asked = std::make_shared<std::packaged_task<std::invoke_result_t<F&>()>>(std::move(question));
    auto answer = asked->get_future();
    runOnWorker(Lane::Work, nullptr, [asked] { (*asked)(); });
    if (answer.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready) return {};
    return answer.get();
}

}  // namespace qorv
