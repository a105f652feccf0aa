#include "store/graph/LinkedSearch.h"

namespace qorv {

LinkedRows linkedRows(const QList<Commit>& commits, const QString& text, const std::optional<LogAuthor>& author) {
    constexpr int most = 1200;
    GraphRow::Matches matches = GraphRow::filtered(commits, most, text, author);
    LinkedRows found{.rows = {}, .linked = std::move(matches.commits), .isCut = matches.more};
    GraphLayout layout;
    LogRows::Page rows;
    auto original = commits.begin();
    for (const Commit& match : found.linked) {
        while (original->hash != match.hash) ++original;         // both stand in the order of the history
        GraphRow row = layout.next(match);
        row.commit = *original;                    // the lines lead to matches, but the row tells of the real commit
        rows.append(std::move(row));
    }
    found.rows.append(rows);
    return found;
}

}  // namespace qorv
