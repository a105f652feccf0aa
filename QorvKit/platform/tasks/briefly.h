// A question to a disk whose answer is needed on the main thread, at once:
//
//     briefly([=] { return files::exists(file); }).value_or(true)

#pragma once

#include "platform/tasks/background.h"

#include <future>

namespace qorv {

// None: the disk does not answer, as one whose server is away. What is there is what was there: go on,
// and let the next step fail.
template <class F>
auto briefly(F question) -> std::optional<std::invoke_result_t<F&>> {
    const auto asked = std::make_shared<std::packaged_task<std::invoke_result_t<F&>()>>(std::move(question));
    auto answer = asked->get_future();
    runOnWorker(Lane::Work, nullptr, [asked] { (*asked)(); });
    if (answer.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready) return {};
    return answer.get();
}

}  // namespace qorv
