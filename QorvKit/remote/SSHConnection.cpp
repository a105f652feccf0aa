#include "remote/SSHConnection.h"

#include "platform/tasks/stop.h"
#include "remote/CommandThere.h"
#include "remote/Login.h"

#include <map>
#include <thread>

namespace qorv {

namespace {

constexpr int mostShells = 3;
constexpr std::chrono::seconds firstFailureHolds(2), longestFailureHolds(20);
constexpr std::chrono::milliseconds glance(200);   // who waits for a shell may be called off

struct Connections {
    std::mutex lock;
    std::map<QString, SSHConnection*> byAddress;
};
Connections& connections() {
    static auto& all = *new Connections;           // never destroyed: a worker may be waiting in one when the program ends
    return all;
}

// Only the user can mend these; trying again by itself would lock accounts.
bool needsUser(const SSHError& error) {
    return error.kind == SSHError::Kind::authentication || error.kind == SSHError::Kind::hostKey;
}

}  // namespace

SSHConnection::SSHConnection(const SSHTarget& target) : target(target) {}

SSHConnection& SSHConnection::connection(const SSHTarget& target) {
    std::lock_guard guard(connections().lock);
    SSHConnection*& found = connections().byAddress[target.address()];
    if (!found) found = new SSHConnection(target);
    return *found;
}

struct SSHConnection::Borrowed {
    SSHConnection& from;
    std::unique_ptr<RemoteShell> shell;
    ~Borrowed() { from.release(std::move(shell)); }
};

SSHConnection::LongWait::LongWait(SSHConnection& host) : host(host) {
    std::unique_lock guard(host.lock);
    while (host.longWaits >= mostShells - 1) {
        host.changed.wait_for(guard, glance);
        checkStop();
    }
    host.longWaits++;
}

SSHConnection::LongWait::~LongWait() {
    std::lock_guard guard(host.lock);
    host.longWaits--;
    host.changed.notify_all();
}

SSHReply SSHConnection::run(const QByteArray& request, std::optional<std::chrono::milliseconds> patience, HooksThere* hooks,
                            bool waitsForServer) {
    try {
        const Borrowed borrowed{*this, acquire()};
        CommandThere command(*this, borrowed.shell->id(), waitsForServer);
        const SSHReply reply = borrowed.shell->exchange(request, patience, [&command] { return command.isAwaited(); }, hooks);
        command.endOrphans();
        noteAnswer();
        return reply;
    } catch (const SSHError& error) {
        noteFailure(error);
        throw;
    } catch (const GivenUp&) {
        left++;
        throw;
    }
}

void SSHConnection::noteFailure(const SSHError& error) {
    std::lock_guard guard(lock);
    lastFailure = error;
    failed++;
}

std::optional<SSHError> SSHConnection::failureSince(int failures) {
    std::lock_guard guard(lock);
    return failed == failures ? std::nullopt : lastFailure;
}

void SSHConnection::atNextAnswer(std::function<void()> tell) {
    std::lock_guard guard(lock);
    awaitingAnswer.push_back(std::move(tell));
}

void SSHConnection::noteAnswer() {
    std::unique_lock guard(lock);
    const auto waiting = std::exchange(awaitingAnswer, {});
    guard.unlock();
    for (const auto& tell : waiting) tell();
}

std::optional<SSHReply> SSHConnection::runBeside(const QByteArray& request) {
    std::unique_ptr<RemoteShell> shell;
    {
        std::lock_guard guard(lock);
        if (idle.empty()) {
            if (count < mostShells && !connecting && !failure) logInBeside();
            return {};
        }
        shell = std::move(idle.back());
        idle.pop_back();
    }
    const Borrowed borrowed{*this, std::move(shell)};
    try {
        return borrowed.shell->exchange(request, std::chrono::seconds(5));
    } catch (const SSHError&) {
        return {};
    }
}

std::unique_ptr<RemoteShell> SSHConnection::acquire() {
    std::unique_lock guard(lock);
    struct Place {
        SSHConnection& in;
        const quint64 number = in.asked++;
        Place(SSHConnection& in) : in(in) { in.waiting.insert(number); }
        ~Place() {                                 // with the lock held
            in.waiting.erase(number);
            in.changed.notify_all();
        }
        bool isFirst() const { return *in.waiting.begin() == number; }
    };
    const Place place(*this);
    for (;;) {
        if (!idle.empty() && place.isFirst()) {
            auto shell = std::move(idle.back());
            idle.pop_back();
            if (shell->isAlive()) return shell;
            count--;
            continue;
        }
        if (failure) {
            const auto end = failure->at + failure->holds;
            const bool holds = std::chrono::steady_clock::now() < end;
            if (needsUser(failure->error) || (holds && count == 0)) throw failure->error;
            if (holds) {                           // some hosts limit the logins; those that succeeded serve everybody
                changed.wait_until(guard, std::min(end, std::chrono::steady_clock::now() + glance));
                checkStop();
                continue;
            }
        }
        if (count < mostShells && !connecting) logInBeside();
        changed.wait_for(guard, glance);
        checkStop();
    }
}

// To be called with the lock held.
void SSHConnection::logInBeside() {
    count++;
    connecting = true;
    std::thread([this] { connect(); }).detach();   // connections live for ever
}

void SSHConnection::connect() {
    std::unique_ptr<RemoteShell> shell;
    std::optional<SSHError> problem;
    try {
        shell = logIn(target);
    } catch (const SSHError& error) {
        problem = error;
    }
    std::lock_guard guard(lock);
    connecting = false;
    const auto holds = failure ? std::min(2 * failure->holds, longestFailureHolds) : firstFailureHolds;
    failure = problem ? std::optional(Failure{*problem, std::chrono::steady_clock::now(), holds}) : std::nullopt;
    if (shell) {
        idle.push_back(std::move(shell));
    } else {
        count--;
    }
    changed.notify_all();
}

void SSHConnection::release(std::unique_ptr<RemoteShell> shell) {
    std::lock_guard guard(lock);
    if (shell->isAlive()) {
        idle.push_back(std::move(shell));
    } else {
        count--;
    }
    changed.notify_all();
}

void SSHConnection::clearFailure() {
    std::lock_guard guard(lock);
    failure.reset();
    changed.notify_all();
}

void SSHConnection::tryAgain(const Location& place) {
    const auto target = place.sshTarget();
    if (!target) return;
    SSHConnection& host = connection(*target);
    std::lock_guard guard(host.lock);
    if (host.failure && host.count == 0) host.failure->at = {};
}

void SSHConnection::closeAll() {
    std::lock_guard guard(connections().lock);
    for (const auto& [address, connection] : connections().byAddress) {
        std::lock_guard inner(connection->lock);
        connection->count -= int(connection->idle.size());
        connection->idle.clear();
    }
}

}  // namespace qorv
