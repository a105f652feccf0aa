#include "platform/processes/interrupt.h"

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

namespace qorv::process {

namespace {

thread_local std::shared_ptr<std::atomic<bool>> insistence;

struct Process {
    pid_t id, parent;
};

std::string contentsOf(const std::filesystem::path& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

std::vector<Process> allProcesses() {
    std::vector<Process> all;
    std::error_code problem;
    for (const auto& entry : std::filesystem::directory_iterator("/proc", problem)) {
        const pid_t id = std::atoi(entry.path().filename().c_str());
        if (id <= 0) continue;
        const std::string state = contentsOf(entry.path() / "stat");     // "12 (any name) S 7 …"
        const size_t behindName = state.rfind(')');
        if (behindName == std::string::npos || state.size() < behindName + 5) continue;
        all.push_back({id, pid_t(std::atoi(state.c_str() + behindName + 4))});
    }
    return all;
}

// Those that one has started, and so on, the nearest first.
std::vector<pid_t> startedBy(pid_t first, const std::vector<Process>& all) {
    std::vector<pid_t> found{first};
    for (size_t i = 0; i < found.size(); i++) {
        for (const Process& process : all)
            if (process.parent == found[i]) found.push_back(process.id);
    }
    found.erase(found.begin());
    return found;
}

bool isCommit(pid_t id) {
    const std::string line = '\0' + contentsOf("/proc/" + std::to_string(id) + "/cmdline");
    const std::string program = line.substr(1, line.find('\0', 1) - 1);
    return std::filesystem::path(program).filename() == "git" && line.find(std::string("\0commit\0", 8)) != std::string::npos;
}

}  // namespace

InterruptScope::InterruptScope(std::shared_ptr<std::atomic<bool>> insists) : outer(std::exchange(insistence, std::move(insists))) {}
InterruptScope::~InterruptScope() { insistence = outer; }
std::shared_ptr<std::atomic<bool>> InterruptScope::current() { return insistence; }

bool interruptCommit(pid_t leader) {
    const auto all = allProcesses();
    std::vector<pid_t> group = startedBy(leader, all);
    group.insert(group.begin(), leader);
    const auto commit = std::ranges::find_if(group, isCommit);
    if (commit == group.end()) return false;
    std::vector<pid_t> hooks = startedBy(*commit, all);
    if (hooks.empty()) hooks.push_back(*commit);
    for (const pid_t id : hooks) kill(id, SIGINT);
    return true;
}

}  // namespace qorv::process
