#include "model/ChangeList.h"

#include "model/FileTreeIndex.h"
#include "platform/tasks/parallel.h"
#include "settings/ChangesSettings.h"

namespace qorv {

namespace {

// Lists that are equal to those before stay the same ones, so that all that was made of them stays as well.
void putLineCounts(ChangesAsked& now, const ChangesAsked& before) {
    const bool isRead = !now.status.changes.isSharedWith(before.status.changes);
    if (isRead || !now.counts.isSharedWith(before.counts)) Git::putCounts(now.status, now.counts);
    if (now.status == before.status) now.status = before.status;
}

QList<ChangesAsked::Tick> takeTicks(ChangesAsked& now) {
    QList<ChangesAsked::Tick> toTrack;
    for (const auto& [include, files] : std::exchange(now.ticks, {})) toTrack.append({include, now.rules().tick(include, files, now.choices)});
    return toTrack;
}

ChangesShown madeOf(const ChangesAsked& asked, const ChangesShown& before) {
    ChangesShown made{.of = asked};
    ChangesAsked& now = made.of;
    const ChangesAsked& last = before.of;
    putLineCounts(now, last);
    made.toTrack = takeTicks(now);

    const QList<FileChange>& changes = now.changes();
    const bool areSameFiles = changes.isSharedWith(last.changes()) && now.filter == last.filter;
    const bool areSameRows = areSameFiles && now.isFlat == last.isFlat && now.closed == last.closed;
    const bool areSameTicks = areSameFiles && now.isStaging() == last.isStaging() && now.status.operation == last.status.operation &&
                              now.choices.isSharedWith(last.choices);
    made.files = areSameFiles ? before.files : ChangeTree::filtered(changes, now.filter);
    const auto rows = [&] { return areSameRows ? before.rows : ChangeTree::rows(made.files, now.isFlat, now.closed, {}, true); };
    const auto commit = [&] { return areSameTicks ? before.commit : now.rules().sumUp(changes, made.files); };
    const auto inTree = [&] {
        const bool isSame = before.inTree && before.inTree->all.isSharedWith(now.status.changes);
        return isSame ? before.inTree : std::make_shared<const TreeChanges>(now.status.changes);
    };
    if (now.size() < ChangeList::many) std::tie(made.rows, made.commit, made.inTree) = std::tuple(rows(), commit(), inTree());
    else std::tie(made.rows, made.commit, made.inTree) = inParallel(rows, commit, inTree);
    return made;
}

}  // namespace

Inclusion ChangesShown::inclusion(const ChangeRow& row) const {
    return row.file() ? of.rules().of(*row.file()) : commit.folders.value(row.id);
}

bool ChangesShown::listsSame(const ChangesShown& other) const {
    return rows.isSharedWith(other.rows) && files.isSharedWith(other.files) && of.changes().isSharedWith(other.of.changes()) &&
           of.isStaging() == other.of.isStaging();
}

bool ChangesShown::operator==(const ChangesShown& other) const {
    return listsSame(other) && of.choices.isSharedWith(other.of.choices) &&
           of.status.operation == other.of.status.operation && commit == other.commit;
}

ChangeList::ChangeList() : ListMaker(madeOf) {
    auto& flat = Settings::shared().changes.flatList;
    flatness = flat.onWrite([this, &flat](bool) {
        if (flat.peek() != asked.peek().isFlat) ask([&](ChangesAsked& asked) { asked.isFlat = flat.peek(); });
    });
    ask([&](ChangesAsked& asked) { asked.isFlat = flat.peek(); });
}

void ChangeList::filter(const QString& part) {
    ask([&](ChangesAsked& asked) { asked.filter = part; });
}

void ChangeList::close(const QSet<QString>& rows) {
    ask([&](ChangesAsked& asked) { asked.closed = rows; });
}

void ChangeList::unfold(const QString& path) {
    const QStringList hiding = ChangeTree::idsHiding(path, asked.peek().closed);
    if (hiding.isEmpty()) return;
    ask([&](ChangesAsked& asked) { asked.closed.subtract(QSet<QString>(hiding.begin(), hiding.end())); });
}

}  // namespace qorv
