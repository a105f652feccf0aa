#include "git/status/FileChange.h"

#include "platform/text/text.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace qorv {

std::optional<FileChange::IndexShare> FileChange::indexShare() const {
    if (stage || kind == Kind::untracked || kind == Kind::conflicted) return {};
    if (indexState == u' ' || indexState == u'?') return {};
    return worktreeState == u' ' ? IndexShare::all : IndexShare::part;
}

void sortByPath(QList<FileChange>& changes) {
    std::vector<std::pair<QByteArray, qsizetype>> order;
    order.reserve(changes.size());
    for (qsizetype i = 0; i < changes.size(); i++) order.emplace_back(nameKey(changes[i].path), i);
    std::sort(order.begin(), order.end());  // the position makes it stable
    QList<FileChange> sorted;
    sorted.reserve(changes.size());
    for (const auto& [key, i] : order) sorted.append(std::move(changes[i]));
    changes = std::move(sorted);
}

}  // namespace qorv
