#include "platform/processes/helpers.h"

#include "platform/files/paths.h"
#include "platform/processes/running.h"

#include <algorithm>
#include <csignal>
#include <utility>

namespace qorv::process {

namespace {

thread_local std::shared_ptr<Helpers> helpersOfThread;

QByteArray lastWord(const QByteArray& path) { return path.sliced(path.lastIndexOf('/') + 1); }

// Its own programs, and the scripts among them.
bool isGit(const QByteArrayList& words) {
    return lastWord(words.value(0)) == "git" || words.value(0).contains("/git-core/") || words.value(1).contains("/git-core/");
}

// The first of each line that is no part of Git, and what they have started.
struct Found {
    std::vector<pid_t> first, all;
};

Found startedBy(pid_t git) {
    const auto everybody = allRunning();
    std::vector<pid_t> own{git};
    Found found;
    for (size_t i = 0; i < own.size(); i++) {
        for (const Running& process : everybody)
            if (process.parent == own[i]) (isGit(commandLine(process.id)) ? own : found.first).push_back(process.id);
    }
    found.all = found.first;
    for (size_t i = 0; i < found.all.size(); i++) {
        for (const Running& process : everybody)
            if (process.parent == found.all[i]) found.all.push_back(process.id);
    }
    return found;
}

// "/bin/sh .git/hooks/post-checkout …", "/bin/sh -c 'git-lfs smudge …'", "/usr/bin/ssh …"
QString nameOf(pid_t id) {
    const QByteArrayList words = commandLine(id);
    const bool isShell = lastWord(words.value(0)).endsWith("sh") && words.size() > 1 && lastWord(words.value(0)) != "ssh";
    const QByteArray program = !isShell ? words.value(0) : words[1] == "-c" ? words.value(2).split(' ').first() : words[1];
    return pathFromBytes(lastWord(program));
}

}  // namespace

QString Helpers::running() const {
    const std::lock_guard guard(naming);
    return name;
}

void Helpers::interrupt() { ++asked; }

void Helpers::lookAfter(pid_t git) {
    if (const int wishes = asked; wishes > heeded) {
        for (const pid_t id : startedBy(git).all) kill(id, wishes == 1 ? SIGINT : SIGKILL);
        heeded = wishes;
    }
    if (Clock::now() < nextLook) return;
    nextLook = Clock::now() + std::chrono::seconds(1);
    const auto found = startedBy(git).first;
    const std::lock_guard guard(naming);
    name = found.empty() ? QString() : nameOf(found.front());
}

HelperScope::HelperScope(std::shared_ptr<Helpers> helpers) : outer(std::exchange(helpersOfThread, std::move(helpers))) {}
HelperScope::~HelperScope() { helpersOfThread = outer; }
std::shared_ptr<Helpers> HelperScope::current() { return helpersOfThread; }

}  // namespace qorv::process
