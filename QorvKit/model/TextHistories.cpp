#include "model/TextHistories.h"

#include "git/files/Moving.h"

#include <algorithm>
#include <ranges>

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

void TextHistories::endConflicts(const Location& root) {
    for (History& history : all)
        if (history.root == root) endConflict(history.steps.undo);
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

// The latest step stays in the list: without one, the key would go on with what was done in the window, such as the rebase.
void endConflict(QList<EditorSession::Group>& undo) {
    const auto latest = std::ranges::find(undo | std::views::reverse, true, &EditorSession::Group::isInConflict);
    const auto end = latest.base();
    if (end == undo.begin() || std::ranges::any_of(undo.begin(), end, &EditorSession::Group::hidesUnsaved)) return;
    latest->stays = true;
    latest->kind = EditorSession::Kind::other;     // what is typed from now on is a step of its own
}

}  // namespace qorv
