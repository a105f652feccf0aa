#include "platform/processes/interrupt.h"

#include <algorithm>
#include <utility>

namespace qorv::process {

namespace {

using Program = Computer::Program;
using Programs = Computer::Programs;

thread_local std::shared_ptr<std::atomic<bool>> insistence;

bool callsHooks(const Program& program) {
    // The text of an alias speaks of commits, too; a host tells its words one by one.
    const auto isAlias = [](const QByteArray& word) { return word.startsWith("alias."); };
    const bool sends = program.words.contains("push") && !program.words.contains("stash");
    return isGit(program) && (program.words.contains("commit") || sends) && std::ranges::none_of(program.words, isAlias);
}

// A push also starts what carries it: `ssh`, or programs of Git.
bool carriesPush(const Program& program) { return isGit(program) || program.words.join().contains("receive-pack"); }

}  // namespace

InterruptScope::InterruptScope(std::shared_ptr<std::atomic<bool>> insists)
    : outer(std::exchange(insistence, std::move(insists))) {}
InterruptScope::~InterruptScope() { insistence = outer; }
std::shared_ptr<std::atomic<bool>> InterruptScope::current() { return insistence; }

bool interruptHooks(pid_t leader, Computer& computer, int signal) {
    const auto all = computer.programs();
    Programs group = startedBy(leader, all);
    const auto itself = std::ranges::find(all, leader, &Program::id);
    if (itself != all.end()) group.insert(group.begin(), *itself);
    const auto git = std::ranges::find_if(group, callsHooks);
    if (git == group.end()) return false;
    const bool commits = git->words.contains("commit");
    Programs hooks, rest{*git};
    for (const Program& program : all) {
        if (program.parent != git->id) continue;
        Programs& line = !commits && carriesPush(program) ? rest : hooks;
        line.push_back(program);
        std::ranges::copy(startedBy(program.id, all), std::back_inserter(line));
    }
    computer.signal(hooks.empty() ? rest : hooks, signal);
    return true;
}

}  // namespace qorv::process
