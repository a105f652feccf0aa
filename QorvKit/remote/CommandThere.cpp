/*
 * Follows a command on a host by being polled. Once a stop is requested, it signals the command's
 * programs through another shell and decides how long the caller still waits. Each successful list
 * of programs renews that patience, so it runs out only when the host stays silent or nothing asks
 * it.
 */
#include "remote/CommandThere.h"

#include "platform/processes/helpers.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/RemoteShell.h"
#include "remote/SSHConnection.h"

#include <thread>

namespace qorv {

using namespace std::chrono_literals;

bool CommandThere::isAwaited() {
    if (const auto helpers = process::HelperScope::current()) helpers->lookAfter(shell, *this);
    if (!stopRequested()) return true;
    if (!heardAt) heardAt = Clock::now();
    const auto insists = process::InterruptScope::current();
    if (insists) stopCommit(*insists ? SIGKILL : SIGINT);
    else if (waitsForServer) end();
    // There may be no other shell yet that could be asked.
    return Clock::now() - *heardAt < (insists || waitsForServer ? 5s : 2s);
}

// However long its hooks tidy up, it is waited for, as long as the host tells of them.
void CommandThere::stopCommit(int signal) {
    // Looks are at least half a second apart, and after SIGKILL there is nothing stronger to send.
    if (Clock::now() < nextLook || sent == SIGKILL) return;
    // The signal is already out: listing the programs now serves only to renew `heardAt`.
    if (sent == signal) programs();
    else if (process::interruptHooks(shell, *this, signal)) sent = signal;
    nextLook = Clock::now() + 500ms;
}

void CommandThere::end() {
    if (Clock::now() < nextLook || tidyingUp.goesOn(shell, *this)) return;
    const Programs all = process::startedBy(shell, programs());
    if (all.empty()) return;
    // SIGTERM first. If programs are left at a look three seconds later, `sent` is set and they
    // get SIGKILL.
    signal(all, sent ? SIGKILL : SIGTERM);
    sent = SIGTERM;
    nextLook = Clock::now() + 3s;
}

process::Computer::Programs CommandThere::programs() {
    const auto reply = host.runBeside(RemoteShell::requestText("ps -A -o pid= -o ppid= -o pgid= -o args=", {}));
    Programs all;
    if (!reply || reply->status != 0) return all;
    if (heardAt) heardAt = Clock::now();
    for (const QByteArray& line : reply->output.split('\n')) {
        QByteArrayList words = line.simplified().split(' ');
        if (words.value(3).startsWith('{')) words.remove(3);   // busybox: "{post-checkout} /bin/sh .git/hooks/post-checkout"
        // " 812 640 812 sh pre-commit" gives id 812, parent 640, group 812 and the words from "sh"
        // on. Empty lines have too few words.
        if (words.size() > 3) all.push_back({words[0].toInt(), words[1].toInt(), words.sliced(3), words[2].toInt()});
    }
    // The first successful list records the orphans already there, which `endOrphans` then spares.
    if (!orphansBefore) {
        orphansBefore.emplace();
        for (const Program& orphan : process::orphansOf(shell, all)) orphansBefore->insert(orphan.id);
    }
    return all;
}

void CommandThere::endOrphans() {
    const auto helpers = process::HelperScope::current();
    if (!sent && !tidyingUp.hasBegun() && !(helpers && helpers->wereInterrupted())) return;
    // Whatever outlives SIGTERM by half a second is listed afresh and gets SIGKILL.
    for (const int number : {SIGTERM, SIGKILL}) {
        Programs orphans = process::orphansOf(shell, programs());
        std::erase_if(orphans, [this](const Program& orphan) { return orphansBefore->contains(orphan.id); });
        if (orphans.empty()) return;
        signal(orphans, number);
        std::this_thread::sleep_for(500ms);
    }
}

// For SIGTERM and two programs the host runs "kill -15 812 813".
void CommandThere::signal(const Programs& programs, int number) {
    QString command = fill("kill -%1", number);
    for (const Program& program : programs) command += fill(" %1", program.id);
    if (!programs.empty()) host.runBeside(RemoteShell::requestText(command, {}));
}

}  // namespace qorv
