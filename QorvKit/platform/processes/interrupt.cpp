#include "platform/processes/interrupt.h"

#include <algorithm>
#include <utility>

namespace qorv::process {

namespace {

using Program = Computer::Program;
using Programs = Computer::Programs;

thread_local std::shared_ptr<std::atomic<bool>> insistence;

bool isCommit(const Program& program) {
    const QByteArray name = program.words.value(0);
    // The text of an alias speaks of commits, too; a host tells its words one by one.
    const auto isAlias = [](const QByteArray& word) { return word.startsWith("alias."); };
    return (name == "git" || name.endsWith("/git")) && program.words.contains("commit") &&
           std::ranges::none_of(program.words, isAlias);
}

}  // namespace

InterruptScope::InterruptScope(std::shared_ptr<std::atomic<bool>> insists)
    : outer(std::exchange(insistence, std::move(insists))) {}
InterruptScope::~InterruptScope() { insistence = outer; }
std::shared_ptr<std::atomic<bool>> InterruptScope::current() { return insistence; }

bool interruptCommit(pid_t leader, Computer& computer, int signal) {
    const auto all = computer.programs();
    Programs group = startedBy(leader, all);
    const auto itself = std::ranges::find(all, leader, &Program::id);
    if (itself != all.end()) group.insert(group.begin(), *itself);
    const auto commit = std::ranges::find_if(group, isCommit);
    if (commit == group.end()) return false;
    const Programs hooks = startedBy(commit->id, all);
    computer.signal(hooks.empty() ? Programs{*commit} : hooks, signal);
    return true;
}

}  // namespace qorv::process
