#include "model/TextHistories.h"

#include "git/files/Moving.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr qsizetype most = 8;

auto isOf(const Location& root, const QString& path) {
    return [&](const TextHistories::History& history) { return history.root == root && history.path == path; };
}

}  // namespace

void TextHistories::keep(const std::shared_ptr<EditorSession>& left) {
    auto steps = left->history();
    if (!steps) return;
    all.removeIf(isOf(left->root, left->path));
    all.append({left->root, left->path, std::move(*steps), left->holdsOnlyCopy() ? left : nullptr});
    if (all.size() <= most) return;
    const auto oldest = std::ranges::find(all, nullptr, &History::session);
    if (oldest != all.end()) all.erase(oldest);
}

std::optional<TextHistories::History> TextHistories::take(const Location& root, const QString& path) {
    const auto found = std::ranges::find_if(all, isOf(root, path));
    return found == all.end() ? std::nullopt : std::optional(all.takeAt(found - all.begin()));
}

void TextHistories::fileMoved(const Location& root, const QString& from, const QString& to) {
    for (History& history : all) {
        if (history.root != root) continue;
        history.path = WorkingTree::movedPath(history.path, from, to);
        if (history.session) history.session->path = history.path;
    }
}

std::optional<QStringList> TextHistories::lines(const Location& root, const QString& path) const {
    const auto found = std::ranges::find_if(all, isOf(root, path));
    return found == all.end() ? std::nullopt : std::optional(found->steps.lines);
}

QStringList TextHistories::files(const Location& root) const {
    QStringList paths;
    for (const History& history : all)
        if (history.root == root) paths.append(history.path);
    return paths;
}

}  // namespace qorv
