// Several tasks at the same time. The whole returns only when all of them have ended. When one fails, the others are
// cancelled and awaited, and what the first one threw is thrown.
//
//     const auto [ours, theirs] = co_await together(countBranches(here), countBranches(there));

#pragma once

#include "platform/tasks/taskrun.h"

#include <tuple>

namespace qorv {

Task<> runParts(std::vector<MakeTask>);

template <class T>
Task<> keepResult(Task<T> task, std::optional<Stored<T>>& result) {
    if constexpr (std::is_void_v<T>) {
        co_await std::move(task);
        result.emplace();
    } else {
        result.emplace(co_await std::move(task));
    }
}

template <class T>
MakeTask part(Task<T>& task, std::optional<Stored<T>>& result) {
    return [&task, &result] { return keepResult(std::move(task), result); };
}

// A std::monostate stands for the result of a Task<>.
template <class... T>
Task<std::tuple<Stored<T>...>> together(Task<T>... tasks) {
    std::tuple<std::optional<Stored<T>>...> results;
    std::vector<MakeTask> parts;
    std::apply([&](auto&... result) { (parts.push_back(part(tasks, result)), ...); }, results);
    co_await runParts(std::move(parts));
    co_return std::apply([](auto&... result) { return std::tuple<Stored<T>...>(std::move(*result)...); }, results);
}

template <class T>
Task<std::vector<Stored<T>>> together(std::vector<Task<T>> tasks) {
    std::vector<std::optional<Stored<T>>> results(tasks.size());
    std::vector<MakeTask> parts;
    for (size_t i = 0; i < tasks.size(); i++) parts.push_back(part(tasks[i], results[i]));
    co_await runParts(std::move(parts));
    std::vector<Stored<T>> all;
    for (auto& result : results) all.push_back(std::move(*result));
    co_return all;
}

}  // namespace qorv
