/*
 * Works out what the panels draw from what was asked, and redoes only the parts whose inputs have
 * changed. A request edits a `ChangesAsked` through `ask`; `madeOf`, which the constructor hands
 * to `ListMaker`, builds the next `ChangesShown` from it and the one before. Whether a part can be
 * kept is mostly decided by shared memory, not by content, so lists have to be passed on uncopied.
 * Ticks take one of two paths: small ones change the request at once, large ones wait in `ticks`
 * until `madeOf` carries them out.
 */
#include "model/ChangeList.h"

#include "model/FileTreeIndex.h"
#include "model/RowIds.h"
#include "platform/tasks/parallel.h"
#include "settings/ChangesSettings.h"

namespace qorv {

namespace {

// Lists that are equal to those before stay the same ones, so that all that was made of them stays as well.
void putLineCounts(ChangesAsked& now, const ChangesAsked& before) {
    const bool isRead = !now.status.changes.isSharedWith(before.status.changes);
    // The counts go in before the statuses are compared, so that both sides of the comparison have
    // been through the same step.
    if (isRead || !now.counts.isSharedWith(before.counts)) Git::putCounts(now.status, now.counts);
    if (now.status == before.status) now.status = before.status;
}

QList<ChangesAsked::Tick> takeTicks(ChangesAsked& now) {
    QList<ChangesAsked::Tick> toTrack;
    // The exchange empties the queue, so the result holds no tick that a later pass would carry
    // out again. They run in order, each on the choices that the one before has left.
    for (const ChangesAsked::Tick& tick : std::exchange(now.ticks, {})) toTrack.append({tick.include, now.take(tick)});
    return toTrack;
}

ChangesShown madeOf(const ChangesAsked& asked, const ChangesShown& before) {
    ChangesShown made{.of = asked};
    // A reference into the result: the counts and ticks that are put in below are part of what is
    // shown, and of what the next pass compares with.
    ChangesAsked& now = made.of;
    const ChangesAsked& last = before.of;
    putLineCounts(now, last);
    made.toTrack = takeTicks(now);

    const QList<FileChange>& changes = now.changes();
    // Each flag includes the one before. If only `closed` differs, `files` and `open` are kept and
    // just the folding is done anew; a new filter makes all three anew.
    const bool areSameFiles = changes.isSharedWith(last.changes()) && now.filter == last.filter;
    const bool areSameOpen = areSameFiles && now.isFlat == last.isFlat && now.hasSections == last.hasSections;
    const bool areSameRows = areSameOpen && now.closed == last.closed;
    made.files = areSameFiles ? before.files : ChangeTree::filtered(changes, now.filter);
    // Sets `made.open` as well. It may run beside `commit` and `inTree`, which therefore read
    // `made.files` but leave `made.open` alone.
    const auto rows = [&] {
        made.open = areSameOpen       ? before.open
                    : now.hasSections ? ChangeTree::rows(made.files, now.isFlat, {}, {}, true)
                                      : ChangeTree::fileRows(made.files, "c", 0, now.isFlat, {});
        return areSameRows ? before.rows
                           : ChangeTree::folded(made.open, [&](const QString& id) { return now.closed.contains(id); });
    };
    const auto commit = [&] {
        if (!now.hasSections) return NextCommit();
        return areSameFiles && now.ticksSame(last) ? before.commit : now.rules().sumUp(changes, made.files);
    };
    const auto inTree = [&]() -> std::shared_ptr<const TreeChanges> {
        if (!now.hasSections) return {};
        const bool isSame = before.inTree && before.inTree->all.isSharedWith(now.status.changes);
        return isSame ? before.inTree : std::make_shared<const TreeChanges>(now.status.changes);
    };
    // After mere folding the commit and the tree come from `before`, so even a long list isn't
    // worth the threads.
    const bool isQuick = now.size() < ChangeList::many || now.onlyFolds(before);
    if (isQuick) std::tie(made.rows, made.commit, made.inTree) = std::tuple(rows(), commit(), inTree());
    else std::tie(made.rows, made.commit, made.inTree) = inParallel(rows, commit, inTree);
    return made;
}

}  // namespace

QList<FileChange> ChangesAsked::take(const Tick& tick) {
    if (!isStaging()) return rules().tick(tick.include, tick.files, choices);
    // A later tick of the same path replaces the earlier one: on, then off, leaves it off.
    for (const FileChange& file : tick.files) staging[file.path] = tick.include;
    return {};
}

bool ChangesAsked::ticksSame(const ChangesAsked& other) const {
    // Equal content in separate memory counts as different. That costs a new summary but doesn't
    // make it wrong.
    return isStaging() == other.isStaging() && status.isInCommit() == other.status.isInCommit() && amends == other.amends &&
           choices.isSharedWith(other.choices) && staging.isSharedWith(other.staging);
}

bool ChangesAsked::onlyFolds(const ChangesShown& shown) const {
    const ChangesAsked& last = shown.of;
    return status.changes.isSharedWith(last.status.changes) && status.halves.isSharedWith(last.status.halves) &&
           counts.isSharedWith(last.counts) && filter == last.filter && isFlat == last.isFlat &&
           ticks.isEmpty() && ticksSame(last) && closed != last.closed;
}

Inclusion ChangesShown::inclusion(const ChangeRow& row) const {
    return row.file() ? of.rules().of(*row.file()).inclusion : commit.folders.value(row.id);
}

bool ChangesShown::listsSame(const ChangesShown& other) const {
    return rows.isSharedWith(other.rows) && files.isSharedWith(other.files) && of.changes().isSharedWith(other.of.changes()) &&
           of.isStaging() == other.of.isStaging();
}

bool ChangesShown::operator==(const ChangesShown& other) const {
    return listsSame(other) && of.ticksSame(other.of) && commit == other.commit;
}

ChangeList::ChangeList() : ListMaker(madeOf) {
    const auto follow = [this, &flat = Settings::shared().changes.flatList] {
        if (flat.peek() != asked.peek().isFlat) ask([&](ChangesAsked& asked) { asked.isFlat = flat.peek(); });
    };
    flatness = Settings::shared().changes.flatList.onWrite([follow](bool) { follow(); });
    follow();
}

void ChangeList::filter(const QString& part) {
    ask([&](ChangesAsked& asked) { asked.filter = part; });
}

void ChangeList::close(const QSet<QString>& rows) {
    ask([&](ChangesAsked& asked) { asked.closed = rows; });
}

void ChangeList::unfold(const QString& path) {
    // Goes by what was asked last, not by what is shown, so a folder whose closing is still being
    // worked out is opened too.
    const QStringList hiding = ChangeTree::idsHiding(path, asked.peek().closed);
    if (hiding.isEmpty()) return;
    ask([&](ChangesAsked& asked) { asked.closed.subtract(QSet<QString>(hiding.begin(), hiding.end())); });
}

// Ticks of a few files are there at once, for the next one to go on from. Those of thousands come with the list.
QList<FileChange> ChangeList::tick(const ChangesAsked::Tick& tick) {
    const ChangesAsked& now = asked.peek();
    // A tick of five files also has to queue if one of thousands is waiting, or it would overtake
    // it. The recorded ticks count because writing to a shared hash copies all of it.
    const bool areFew = std::max({tick.files.size(), now.choices.ticks.size(), now.staging.size()}) < many && now.ticks.isEmpty();
    QList<FileChange> toTrack;
    ask([&](ChangesAsked& asked) {
        if (areFew) toTrack = asked.take(tick);
        else asked.ticks.append(tick);
    });
    return toTrack;
}

void ChangeList::meaning(const QSet<QString>& rows, std::weak_ptr<void> owner,
                         std::function<void(const ChangesAsked::Tick&)> then) {
    const auto find = [rows, all = shown.peek().files, rules = shown.peek().of.rules()] {
        const QList<FileChange> files = ChangeTree::meantTogether(ChangeTree::changesForRows(rows, all));
        const auto isTicked = [&](const FileChange& file) { return rules.of(file).inclusion == Inclusion::on; };
        // Files that are on, on and mixed give a tick that includes; if all are on, it excludes.
        return ChangesAsked::Tick{!std::ranges::all_of(files, isTicked), files};
    };
    const bool areFew = shown.peek().files.size() < many || (rows.size() < 100 && std::ranges::all_of(rows, RowIds::isFile));
    // While an earlier answer is being worked out, a small one queues behind it as well, so that
    // `then` is called in the order of the keys.
    if (areFew && !gathering.running()) return then(find());
    gathering = spawn(std::move(owner), [find, then = std::move(then), before = gathering]() -> Task<> {
        co_await before.ended();
        ChangesAsked::Tick tick = co_await background(find);
        then(tick);
        freeOnWorker(std::move(tick));
    });
}

}  // namespace qorv
