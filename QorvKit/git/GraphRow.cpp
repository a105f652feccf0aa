/*
 * Turns a list of commits into rows of a graph, and picks out the commits that match a search.
 * `layout` passes one `Lanes` from row to row, so what a commit leaves open below it is what the
 * next one finds above. `filtered` does not draw: it gives the matching commits new parents, the
 * nearest matching ones below them, so that the result can be laid out like an ordinary log. Both
 * need children before their parents.
 */
#include "git/GraphRow.h"

#include "git/Git.h"
#include "platform/text.h"

#include <QHash>

#include <algorithm>
#include <array>
#include <vector>

namespace qorv {

namespace {

using Segment = GraphRow::Segment;
using Span = Segment::Span;

// The lanes at the lower edge of a row. A busy lane leads down to a commit that is still to come; no two lead to the same.
class Lanes {
   public:
    int count() const { return int(lanes.size()); }
    int color(int lane) const { return lanes[size_t(lane)].color; }
    bool isBusy(int lane) const { return lanes[size_t(lane)].isBusy; }
    std::optional<int> leadingTo(const QString& hash) const {
        const auto found = targets.find(hash);
        return found == targets.end() ? std::nullopt : std::optional(*found);
    }

    // The leftmost free lane, for a new line with a colour of its own. It stays free until it leads somewhere.
    int open() {
        int lane = 0;
        while (lane < count() && isBusy(lane)) lane++;
        if (lane == count()) lanes.emplace_back();
        lanes[size_t(lane)].color = nextColor++;
        return lane;
    }

    // Only for a hash that no lane leads to yet: a second insert would redirect the hash, and
    // `end` would never free the first lane.
    void lead(int lane, const QString& hash) {
        lanes[size_t(lane)].isBusy = true;
        targets.insert(hash, lane);
    }

    void end(int lane, const QString& hash) {
        lanes[size_t(lane)].isBusy = false;
        targets.remove(hash);
    }

    // Only free lanes at the right edge go. One between busy lanes stays, because `targets` knows
    // the others by their index.
    void trim() {
        while (!lanes.empty() && !lanes.back().isBusy) lanes.pop_back();
    }

   private:
    struct Lane {
        bool isBusy = false;
        int color = 0;
    };
    std::vector<Lane> lanes;
    QHash<QString, int> targets;
    int nextColor = 0;
};

// Say A has the parents B and C, and B has the parent C. A opens lane 0, leads it on to B and
// opens lane 1 for C, so its width is 2. B arrives in lane 0, finds C awaited in lane 1 and draws
// a line from 0 to 1, which leaves lane 0 free. C arrives in lane 1, and trimming then removes
// both lanes.
GraphRow nextRow(const Commit& commit, Lanes& lanes) {
    const int widthAbove = lanes.count();
    const auto arriving = lanes.leadingTo(commit.hash);
    const int column = arriving ? *arriving : lanes.open();
    GraphRow row{.commit = commit, .column = column, .color = lanes.color(column)};

    for (int lane = 0; lane < lanes.count(); lane++)
        if (lanes.isBusy(lane))
            row.segments.append({lane == column ? Span::intoNode : Span::through, lane, lane, lanes.color(lane)});
    if (arriving) lanes.end(column, commit.hash);

    for (qsizetype i = 0; i < commit.parents.size(); i++) {
        const QString& parent = commit.parents[i];
        const auto joined = lanes.leadingTo(parent);
        const int lane = joined ? *joined : i == 0 ? column : lanes.open();
        if (!joined) lanes.lead(lane, parent);
        row.segments.append({Span::outOfNode, column, lane, i == 0 ? row.color : lanes.color(lane)});
    }
    lanes.trim();
    // The node may stand in a lane that was opened and trimmed again in this row. For a lone
    // commit without parents this is max(0, 0, 0 + 1) = 1.
    row.width = std::max({widthAbove, lanes.count(), column + 1});
    return row;
}

// A search text and an author, prepared once for many commits.
class Filter {
   public:
    Filter(const QString& query, const std::optional<LogAuthor>& who) : text(foldForSearch(query)), author(who) {
        if (Git::isObjectName(query.toUtf8())) hash = lower(query);
        if (author) author->email = lower(author->email);
    }

    bool matches(const Commit& commit) const { return isByAuthor(commit) && hasText(commit); }

   private:
    bool isByAuthor(const Commit& commit) const {
        if (!author) return true;
        // With an email the name does not count, so somebody who has changed names is still found.
        // Without one the name must be equal, case included.
        return author->email.isEmpty() ? commit.author == author->name : lower(commit.email) == author->email;
    }

    bool hasText(const Commit& commit) const {
        // `hash` is empty when the query cannot be an object name. It has to be checked, since
        // every hash starts with an empty string.
        if (text.isEmpty() || (!hash.isEmpty() && commit.hash.startsWith(hash))) return true;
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

// A matching parent stands for itself, a hidden one for what `belowHidden` holds for it. When two
// hidden parents both lead to C, C is listed once.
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

QList<GraphRow> GraphRow::layout(const QList<Commit>& commits) {
    QList<GraphRow> rows;
    rows.reserve(commits.size());
    Lanes lanes;
    for (const Commit& commit : commits) rows.append(nextRow(commit, lanes));
    return rows;
}

bool GraphRow::matches(const Commit& commit, const QString& query, const std::optional<LogAuthor>& author) {
    return Filter(query, author).matches(commit);
}

GraphRow::Matches GraphRow::filtered(const QList<Commit>& commits, int limit, const QString& query,
                                     const std::optional<LogAuthor>& author) {
    const Filter filter(query, author);
    QSet<QString> matching;
    for (const Commit& commit : commits)
        if (filter.matches(commit)) matching.insert(commit.hash);

    Ancestors belowHidden;
    // From the oldest up, so that a hidden parent has its entry before its children ask for it. A
    // parent outside the list neither matches nor has an entry, and drops out.
    for (auto commit = commits.rbegin(); commit != commits.rend(); ++commit) {
        if (matching.contains(commit->hash)) continue;
        const QStringList shown = shownParents(*commit, matching, belowHidden);
        if (!shown.isEmpty()) belowHidden.insert(commit->hash, shown);
    }

    Matches result;
    for (const Commit& commit : commits) {
        if (!matching.contains(commit.hash)) continue;
        // Checked only once another match is at hand, so `more` is not set when exactly `limit`
        // commits match.
        if (result.commits.size() >= limit) {
            result.more = true;
            break;
        }
        result.commits.append(commit);
        // May name matches beyond the limit, as `matching` covers the whole list.
        result.commits.last().parents = shownParents(commit, matching, belowHidden);
    }
    return result;
}

}  // namespace qorv
