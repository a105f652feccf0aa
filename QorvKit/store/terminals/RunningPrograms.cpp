/*
 * Finds the terminals in which a program still runs, and makes rows of them for a dialog. Local
 * tabs are judged by what they tell themselves; for the others, askHosts() learns which shells
 * stand at their prompt, and busyOnes() takes the two together. Where an answer is missing, a
 * program is assumed.
 */
#include "store/terminals/RunningPrograms.h"

#include "platform/tasks/until.h"
#include "remote/SSHLocation.h"
#include "store/AwaitedDialog.h"
#include "store/sync/Activity.h"
#include "terminal/RemoteLogin.h"
#include "terminal/TerminalSession.h"

#include <algorithm>

namespace qorv {

using namespace std::chrono_literals;

namespace {

using Running = TerminalSession::Running;

constexpr auto patience = 1s;

// The shells of one host. Its answer may come when nobody waits for it any more.
struct Asked {
    SSHTarget host;
    QList<qint64> shells;
    QList<qint64> atPrompt = {};
    Job asking = {};
};

Task<QList<std::shared_ptr<Asked>>> askHosts(TerminalTabs tabs) {
    // Keyed by address, so three tabs on one host make one question about three shells.
    QMap<QString, std::shared_ptr<Asked>> hosts;
    for (const auto& tab : tabs) {
        if (tab->running() != Running::hostKnows) continue;
        // `hostKnows` stands for a tab with both a host and a shell known there; this line and the
        // append below rely on it.
        const SSHTarget host = *tab->directory.sshTarget();
        auto& asked = hosts[host.address()];
        if (!asked) asked = std::make_shared<Asked>(Asked{.host = host, .shells = {}});
        asked->shells.append(*tab->shellOnHost());
    }
    // Shared with the tasks, since one that ends late still counts down after this function has
    // returned.
    const auto unanswered = std::make_shared<Observed<qsizetype>>(hosts.size());
    for (const auto& asked : hosts) {
        asked->asking = spawn([asked, unanswered]() -> Task<> {
            // Counts down on failure too, or one broken host would make everybody wait the full
            // second.
            const ScopeGuard ended([unanswered] { unanswered->set(unanswered->peek() - 1); });
            const auto found =
                co_await Activity::attempt([shells = asked->shells, host = asked->host] { return shellsAtPrompt(shells, host); });
            if (found) asked->atPrompt = *found;
        });
    }
    co_await until([unanswered] { return **unanswered == 0; }, patience);
    // Whoever has not answered by now keeps an empty `atPrompt`, and so its tabs count as busy.
    for (const auto& asked : hosts) asked->asking.cancel();
    co_return hosts.values();
}

// A host and a shell have to match together, as the same process number can occur on two hosts.
TerminalTabs busyOnes(const TerminalTabs& tabs, const QList<std::shared_ptr<Asked>>& hosts) {
    const auto isAtPrompt = [&](const TerminalSession& tab) {
        return std::ranges::any_of(hosts, [&](const auto& asked) {
            return asked->host.address() == tab.directory.sshTarget()->address() && asked->atPrompt.contains(*tab.shellOnHost());
        });
    };
    TerminalTabs found;
    for (const auto& tab : tabs) {
        const Running running = tab->running();
        if (running == Running::yes || (running == Running::hostKnows && !isAtPrompt(*tab))) found.append(tab);
    }
    return found;
}

ProgramRows rows(const TerminalTabs& busy) {
    ProgramRows rows;
    for (const auto& tab : busy)
        rows.append({.title = tab->processName.peek(), .detail = displayLocation(tab->directory), .symbol = "terminal"});
    return rows;
}

}  // namespace

Task<TerminalTabs> busyTerminals(TerminalTabs tabs) { co_return busyOnes(tabs, co_await askHosts(tabs)); }

// Without a tab that needs its host, an empty list of answers is enough, because busyOnes() looks
// into it for such tabs only.
void withRunningPrograms(AppStore& store, const TerminalTabs& tabs, std::function<void(const ProgramRows&)> then) {
    if (std::ranges::none_of(tabs, [](const auto& tab) { return tab->running() == Running::hostKnows; }))
        return then(rows(busyOnes(tabs, {})));
    AwaitedDialog::withoutField(store, [tabs, then = std::move(then)]() -> Task<> { then(rows(co_await busyTerminals(tabs))); });
}

}  // namespace qorv
