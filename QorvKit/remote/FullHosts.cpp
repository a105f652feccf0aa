#include "remote/FullHosts.h"

#include <QHash>

#include <chrono>
#include <mutex>

namespace qorv::FullHosts {

namespace {

using Clock = std::chrono::steady_clock;

struct Told {
    std::mutex lock;
    std::function<void(const SSHError&)> listener;
    QHash<QString, Clock::time_point> last;        // by the host's address
};
Told& told() {
    static auto& all = *new Told;                  // never destroyed: a worker may be busy with it when the program ends
    return all;
}

}  // namespace

void listen(std::function<void(const SSHError&)> listener) {
    std::lock_guard guard(told().lock);
    told().listener = std::move(listener);
}

void note(const SSHError& noRoom) {
    std::unique_lock guard(told().lock);
    const auto listener = told().listener;
    const QString host = noRoom.target.address();
    const auto now = Clock::now();
    if (!listener || (told().last.contains(host) && now < told().last[host] + std::chrono::minutes(10))) return;
    told().last[host] = now;
    guard.unlock();
    listener(noRoom);
}

}  // namespace qorv::FullHosts
