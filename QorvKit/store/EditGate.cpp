#include "store/EditGate.h"

#include <map>

namespace qorv::EditGate {

namespace {

using Gates = std::map<QString, Gate>;

Gates& gates() {
    static Gates ofAll;
    return ofAll;
}

// Each once and always in the same order, so that two who want the same ones never wait for each other.
std::vector<Gate*> gatesOf(const QList<Location>& repositories) {
    std::map<QString, Gate*> sorted;
    for (const Location& repository : repositories) {
        const QString key = repository.projectKey();
        sorted[key] = &gates()[key];
    }
    std::vector<Gate*> found;
    for (const auto& [key, gate] : sorted) found.push_back(gate);
    return found;
}

}  // namespace

Task<Hold> enter(QList<Location> repositories) {
    Hold hold;
    for (Gate* gate : gatesOf(repositories)) hold.push_back(co_await gate->enter());
    co_return hold;
}

std::optional<Hold> tryEnter(const QList<Location>& repositories) {
    Hold hold;
    for (Gate* gate : gatesOf(repositories)) {
        auto one = gate->tryEnter();
        if (!one) return {};
        hold.push_back(std::move(*one));
    }
    return hold;
}

bool isBusy(const Location& repository) {
    const auto found = gates().find(repository.projectKey());
    return found != gates().end() && found->second.busy();
}

}  // namespace qorv::EditGate
