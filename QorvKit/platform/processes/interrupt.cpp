/*
 * Finds the hooks below a running command and interrupts them, so that Git can end by itself. The
 * free `interruptHooks` serves commits and pushes and signals at each call. `TidyingUp` serves
 * other commands: it is asked repeatedly, remembers whom it has interrupted, and says when waiting
 * has lasted long enough. Both work on one snapshot of the programs per look.
 */
#include "platform/processes/interrupt.h"

#include <algorithm>
#include <utility>

namespace qorv::process {

using namespace std::chrono_literals;

namespace {

using Program = Computer::Program;
using Programs = Computer::Programs;

thread_local std::shared_ptr<std::atomic<bool>> insistence;

bool callsHooks(const Program& program) {
    // `git -c "alias.x=!git commit"` names a commit, but is none. Of a host the alias comes split into words.
    const auto isAlias = [](const QByteArray& word) { return word.startsWith("alias."); };
    // `git stash push` sends nothing to a host, so it does not count as a push.
    const bool sends = program.words.contains("push") && !program.words.contains("stash");
    return isGit(program) && (program.words.contains("commit") || sends) && std::ranges::none_of(program.words, isAlias);
}

// Pushes and fetches also start what carries them: `ssh`, or programs of Git.
bool isCarrier(const Program& program) {
    const QByteArray line = program.words.join();
    return isGit(program) || line.contains("receive-pack") || line.contains("upload-pack");
}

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
        Programs& line = !commits && isCarrier(program) ? rest : hooks;
        line.push_back(program);
        std::ranges::copy(startedBy(program.id, all), std::back_inserter(line));
    }
    // A push with `pre-push` and `ssh` below it has only the hook and its descendants signalled.
    // Once no hook runs, Git and its carriers get the signal instead.
    computer.signal(hooks.empty() ? rest : hooks, signal);
    return true;
}

bool TidyingUp::interruptHooks(pid_t leader, Computer& computer) {
    const auto all = computer.programs();
    Programs helpers = helpersOf(leader, all), fresh;
    std::erase_if(helpers, isCarrier);
    for (const Program& helper : helpers) {
        // A helper still there from an earlier look is skipped, as a second signal could end its
        // tidying up. It still counts for the result below.
        if (!interrupted.insert(helper.id).second) continue;
        fresh.push_back(helper);
        std::ranges::copy(startedBy(helper.id, all), std::back_inserter(fresh));
    }
    computer.signal(fresh, SIGINT);
    return !helpers.empty();
}

bool TidyingUp::goesOn(pid_t leader, Computer& computer) {
    constexpr auto patience = 10s;
    if (Clock::now() < nextLook) return true;
    if (!stoppedAt) stoppedAt = Clock::now();
    if (interruptHooks(leader, computer)) hookSeenAt = Clock::now();
    const auto now = Clock::now();
    nextLook = now + 100ms;
    // False at once if no hook was ever found. Otherwise the wait ends 500 ms after a hook was
    // last seen, which leaves time for the next one to start, and at the latest 10 s after the
    // first call.
    return hasBegun() && now < hookSeenAt + 500ms && now < *stoppedAt + patience;
}

}  // namespace qorv::process
