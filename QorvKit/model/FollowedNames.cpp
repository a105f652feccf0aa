/*
 * Finds where the change behind each chosen path is listed now, and moves its tick and its
 * left-out lines there together. The path it had when committed is tried first. If nothing is
 * listed for that, the renames between the commit it was last seen at and the present head are
 * asked for.
 */
#include "model/FollowedNames.h"

#include "git/history/Changes.h"
#include "platform/tasks/quietly.h"

namespace qorv {

namespace {

class NewNames {
   public:
    NewNames(const ListedChanges& listed, const QString& head, const Location& repo) : listed(listed), head(head), repo(repo) {}

    // None: it has kept its name, or is not changed now.
    std::optional<QString> of(const QString& path, const SeenChange& seen) {
        const FileChange* same = listed.at(path);
        // A deleted path is searched further, since its content may be listed under another name.
        if (same && same->kind != FileChange::Kind::deleted) return {};
        const QString committed = seen.committedPath.isEmpty() ? path : seen.committedPath;
        const FileChange* change = listed.changeOf(committed);
        if (!change) change = listed.changeOf(sinceCommit(seen.head).value(committed));
        return change && change->path != path ? std::optional(change->path) : std::nullopt;
    }

   private:
    // The new names by the old ones.
    QHash<QString, QString> sinceCommit(const QString& commit) {
        if (commit.isEmpty() || head.isEmpty() || commit == head) return {};
        // Files seen at the same commit share one call of Git.
        if (!known.contains(commit)) known[commit] = quietly([&] { return Git::renamesBetween(commit, head, repo); });
        return known[commit];
    }

    const ListedChanges& listed;
    const QString& head;
    const Location& repo;
    QHash<QString, QHash<QString, QString>> known;           // by commit
};

void rename(const QString& from, const QString& to, CommitChoices& choices) {
    // The first to arrive keeps the place: if two old names lead to one new name, the second stays
    // under its old one.
    if (choices.ticks.contains(to) || choices.leftOut.contains(to)) return;          // chosen there already
    if (choices.ticks.contains(from)) choices.ticks.insert(to, choices.ticks.take(from));
    if (choices.leftOut.contains(from)) choices.leftOut.insert(to, choices.leftOut.take(from));
}

}  // namespace

CommitChoices underNewNames(CommitChoices choices, const ListedChanges& listed, const QString& head, const Location& repo) {
    NewNames newNames(listed, head, repo);
    // Gathered first, since renaming inserts into the very hashes that the loops below walk
    // through, which would invalidate their iterators.
    QList<std::pair<QString, QString>> moves;
    const auto look = [&](const QString& path) {
        if (const auto name = newNames.of(path, choices.leftOut.value(path))) moves.append({path, *name});
    };
    for (auto tick = choices.ticks.cbegin(); tick != choices.ticks.cend(); ++tick) look(tick.key());
    for (auto part = choices.leftOut.cbegin(); part != choices.leftOut.cend(); ++part)
        if (!choices.ticks.contains(part.key())) look(part.key());
    for (const auto& [from, to] : std::as_const(moves)) rename(from, to, choices);
    return choices;
}

}  // namespace qorv
