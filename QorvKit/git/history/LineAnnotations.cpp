/*
 * Prepares a blame for display beside a text: each entry gets a label of day and shortened name
 * and a grade for its age, and each line the index of its entry. The constructor does all of this
 * at once; `entryAt` only looks it up.
 */
#include "git/history/LineAnnotations.h"

#include "platform/text/dates.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr int widestName = 12, narrowestName = 4, dayWidth = 11;  // the day with the space after it

QString shownName(const QString& author) {
    if (author.isEmpty()) return "?";
    if (columnWidth(author) <= widestName) return author;
    // The ellipsis gets its room first, so that the shortened name with it stays within
    // `widestName`.
    int left = widestName - columnWidth(u"…");
    qsizetype end = 0;
    for (const TextRange& character : characters(author)) {
        left -= columnWidth(QStringView(author).sliced(character.at, character.length));
        if (left < 0) break;
        end = character.end();
    }
    return author.first(end) + u'…';
}

// Grades follow the order of the commits, not the time between them: one very old commit would make all others look alike.
void grade(QList<LineAnnotation>& entries) {
    // A single entry keeps its recency of 1; the division below would otherwise be by zero.
    if (entries.size() < 2) return;
    std::vector<LineAnnotation*> byAge;
    for (LineAnnotation& entry : entries) byAge.push_back(&entry);
    // Pointers are sorted and not the entries, since `lines` refers to entries by their place.
    std::ranges::stable_sort(byAge, {}, [](const auto* entry) { return entry->date.toMSecsSinceEpoch(); });
    // Three entries get 0, 0.5 and 1, from the oldest to the latest.
    for (size_t place = 0; place < byAge.size(); place++) byAge[place]->recency = double(place) / double(byAge.size() - 1);
}

}  // namespace

LineAnnotations::LineAnnotations(const Blame& blame, int lineCount) : lines(blame.lines) {
    // Lines that the blame does not reach get -1, and those beyond the text are dropped.
    lines.resize(lineCount, -1);
    entries.reserve(blame.entries.size());
    int widest = narrowestName;
    for (const Blame::Entry& commit : blame.entries) {
        const QString name = shownName(commit.author);
        widest = std::max(widest, columnWidth(name));
        entries.append({commit.hash, commit.author, commit.email, commit.date, commit.summary, isoDay(commit.date) + ' ' + name});
    }
    // At least 11 + 4 = 15, the same as the default of `columns`.
    columns = dayWidth + widest;
    grade(entries);
}

std::optional<LineAnnotation> LineAnnotations::entryAt(int line) const {
    const int entry = lines.value(line, -1);
    return entry >= 0 && entry < entries.size() ? std::optional(entries[entry]) : std::nullopt;
}

}  // namespace qorv
