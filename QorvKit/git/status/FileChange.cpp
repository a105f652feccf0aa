#include "git/status/FileChange.h"

#include "platform/tasks/makeinparallel.h"
#include "platform/tasks/parallel.h"
#include "platform/text/text.h"

#include <QSet>

#include <algorithm>
#include <numeric>
#include <span>
#include <vector>

namespace qorv {

std::optional<FileChange::IndexShare> FileChange::indexShare() const {
    if (stage || kind == Kind::untracked || kind == Kind::conflicted) return {};
    if (indexState == u' ' || indexState == u'?') return {};
    return worktreeState == u' ' ? IndexShare::all : IndexShare::part;
}

// In halves, side by side, while there are more than `most`.
template <class Before>
static void sortInParallel(std::span<qsizetype> places, const Before& isBefore, size_t most) {
    if (places.size() <= most) {
        std::ranges::stable_sort(places, isBefore);
        return;
    }
    const auto first = places.first(places.size() / 2), second = places.subspan(places.size() / 2);
    const auto sort = [&](std::span<qsizetype> half) { return sortInParallel(half, isBefore, most), true; };
    inParallel([&] { return sort(first); }, [&] { return sort(second); });
    std::inplace_merge(places.begin(), second.begin(), places.end(), isBefore);
}

void sortByPath(QList<FileChange>& changes) {
    const QList<FileChange>& all = changes;
    std::vector<QByteArray> keys;                  // plain names are compared faster without
    if (std::ranges::any_of(all, containsNonASCII, &FileChange::path))
        keys = makeInParallel(all.size(), 1000, [&](qsizetype place) { return nameKey(all[place].path); });
    std::vector<qsizetype> places(all.size());
    std::iota(places.begin(), places.end(), 0);
    const auto isBefore = [&](qsizetype a, qsizetype b) {
        return keys.empty() ? compareNames(all[a].path, all[b].path) < 0 : keys[a] < keys[b];
    };
    sortInParallel(std::span(places), isBefore, std::max<size_t>(2000, places.size() / 8));

    QList<FileChange> sorted;
    sorted.reserve(changes.size());
    for (const qsizetype place : places) sorted.append(std::move(changes[place]));
    changes = std::move(sorted);
}

void addUntracked(QList<FileChange>& changes, const QList<FileChange>& untracked) {
    QSet<QString> known;
    for (const FileChange& change : std::as_const(changes)) known.insert(change.path);
    for (const FileChange& file : untracked)
        if (!known.contains(file.path)) changes.append(file);
    sortByPath(changes);
}

}  // namespace qorv
