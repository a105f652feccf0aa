/*
 * Names the helper that Git is running and passes on the user's wish to interrupt it. `interrupt`
 * only counts; the thread that waits for the command sends the signals in `lookAfter`, so that has
 * to be called repeatedly. A scope makes one `Helpers` current for its thread and puts the outer
 * one back at its end.
 */
#include "platform/processes/helpers.h"

#include "platform/files/paths.h"

#include <algorithm>
#include <csignal>
#include <utility>

namespace qorv::process {

namespace {

using Program = Computer::Program;
using Programs = Computer::Programs;

thread_local std::shared_ptr<Helpers> helpersOfThread;

QByteArray lastWord(const QByteArray& path) { return path.sliced(path.lastIndexOf('/') + 1); }

// "/bin/sh .git/hooks/post-checkout …", "/bin/sh -c 'git-lfs smudge …'", "/usr/bin/ssh …"
QString nameOf(const Program& helper) {
    const QByteArrayList& words = helper.words;
    const bool isShell = lastWord(words.value(0)).endsWith("sh") && words.size() > 1 && lastWord(words.value(0)) != "ssh";
    // `/bin/sh -c 'git-lfs smudge x'` gives `git-lfs`; `/bin/sh .git/hooks/post-checkout` gives
    // `post-checkout`.
    const QByteArray program = !isShell ? words.value(0) : words[1] == "-c" ? words.value(2).split(' ').first() : words[1];
    return pathFromBytes(lastWord(program));
}

}  // namespace

QString Helpers::running() const {
    const std::lock_guard guard(naming);
    return name;
}

void Helpers::interrupt() { ++asked; }

void Helpers::lookAfter(pid_t command, Computer& computer) {
    // Wishes that came since the last look are heeded together: two at once give 2, so SIGKILL
    // goes out without a SIGINT before it.
    if (const int wishes = asked; wishes > heeded) {
        const auto all = computer.programs();
        Programs ended;
        for (const Program& helper : helpersOf(command, all)) {
            ended.push_back(helper);
            std::ranges::copy(startedBy(helper.id, all), std::back_inserter(ended));
        }
        computer.signal(ended, wishes == 1 ? SIGINT : SIGKILL);
        heeded = wishes;
    }
    if (Clock::now() < nextLook) return;
    const auto found = helpersOf(command, computer.programs());
    nextLook = Clock::now() + std::chrono::seconds(1);
    const std::lock_guard guard(naming);
    name = found.empty() ? QString() : nameOf(found.front());
}

HelperScope::HelperScope(std::shared_ptr<Helpers> helpers) : outer(std::exchange(helpersOfThread, std::move(helpers))) {}
HelperScope::~HelperScope() { helpersOfThread = outer; }
std::shared_ptr<Helpers> HelperScope::current() { return helpersOfThread; }

}  // namespace qorv::process
