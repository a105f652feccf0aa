/*
 * Narrows a list of commits to those that match a search text and an author, and joins them anew
 * so that the graph keeps its lines. One pass collects the hashes that match, a second goes from
 * the end of the list upwards and notes for hidden commits which matching ones lie below, and a
 * third copies the matches up to the limit and gives them their new parents. The second pass needs
 * parents to stand after their children in the list.
 */
#include "git/history/GraphRow.h"

#include "git/Git.h"
#include "platform/text/text.h"

#include <QHash>

#include <algorithm>
#include <array>

namespace qorv {

namespace {

// A search text and an author, prepared once for many commits.
class Filter {
   public:
    Filter(const QString& query, const std::optional<LogAuthor>& who) : text(foldForSearch(query)), author(who) {
        // Stays empty for a query that cannot be an object name, and `hasText` then skips the
        // comparison with hashes.
        if (Git::isObjectName(query.toUtf8())) hash = lower(query);
        if (author) author->email = lower(author->email);
    }

    bool matches(const Commit& commit) const { return isByAuthor(commit) && hasText(commit); }

   private:
    bool isByAuthor(const Commit& commit) const {
        if (!author) return true;
        // Where an address is known it decides alone, whatever the name; without one the name must
        // be equal, case included.
        return author->email.isEmpty() ? commit.author == author->name : lower(commit.email) == author->email;
    }

    bool hasText(const Commit& commit) const {
        if (text.isEmpty() || (!hash.isEmpty() && commit.hash.startsWith(hash))) return true;
        // Each part is searched by itself, so a text that runs from the subject into the body is
        // not found.
        return std::ranges::any_of(std::array{&commit.subject, &commit.body, &commit.author, &commit.email},
                                   [&](const QString* part) { return foldForSearch(*part).contains(text); });
    }

    QString text;
    QString hash;
    std::optional<LogAuthor> author;
};

// The nearest matching commits below each hidden one.
using Ancestors = QHash<QString, QStringList>;

// More would only fill the graph with lines.
constexpr qsizetype mostParents = 8;

// A matching parent stands for itself, a hidden one for what was noted below it, and one outside
// the list for nothing. With the parents H and M, where H is hidden above M and K, the result is
// M, K: M is not repeated.
QStringList shownParents(const Commit& commit, const QSet<QString>& matching, const Ancestors& belowHidden) {
    QStringList shown;
    for (const QString& parent : commit.parents) {
        for (const QString& hash : matching.contains(parent) ? QStringList(parent) : belowHidden.value(parent)) {
            if (shown.size() == mostParents) return shown;
            if (!shown.contains(hash)) shown.append(hash);
        }
    }
    return shown;
}

}  // namespace

GraphRow::Matches GraphRow::filtered(const QList<Commit>& commits, int limit, const QString& query,
                                     const std::optional<LogAuthor>& author) {
    const Filter filter(query, author);
    QSet<QString> matching;
    for (const Commit& commit : commits)
        if (filter.matches(commit)) matching.insert(commit.hash);

    Ancestors belowHidden;
    for (auto commit = commits.rbegin(); commit != commits.rend(); ++commit) {
        if (matching.contains(commit->hash)) continue;
        const QStringList shown = shownParents(*commit, matching, belowHidden);
        // Nothing is stored for an empty result, because a lookup of a missing hash gives an empty
        // list as well.
        if (!shown.isEmpty()) belowHidden.insert(commit->hash, shown);
    }

    Matches result;
    for (const Commit& commit : commits) {
        if (!matching.contains(commit.hash)) continue;
        // Tested only when a further match turns up: with a limit of 2 and exactly 2 matches,
        // `more` stays false.
        if (result.commits.size() >= limit) {
            result.more = true;
            break;
        }
        result.commits.append(commit);
        result.commits.last().parents = shownParents(commit, matching, belowHidden);
    }
    return result;
}

}  // namespace qorv
