#include "model/LatelyTyped.h"

#include "platform/tasks/timers.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr qsizetype most = 8;

QList<LatelyTyped>& latest() {                     // the last one last
    static QList<LatelyTyped> all;
    return all;
}

}  // namespace

void LatelyTyped::note(const EditorSession& saved) {
    latest().removeIf([&](const LatelyTyped& other) { return saved.isOf(other.root, other.path); });
    latest().append({saved.root, saved.path, saved.disk.bytes, seconds()});
    if (latest().size() > most) latest().removeFirst();
}

std::optional<LatelyTyped> LatelyTyped::find(const Location& root, const QString& path) {
    const auto isIt = [&](const LatelyTyped& other) { return other.root == root && other.path == path; };
    const auto found = std::ranges::find_if(latest(), isIt);
    return found == latest().end() ? std::nullopt : std::optional(*found);
}

void LatelyTyped::forget(const std::function<bool(const Location& root)>& isMeant) {
    latest().removeIf([&](const LatelyTyped& other) { return isMeant(other.root); });
}

}  // namespace qorv
