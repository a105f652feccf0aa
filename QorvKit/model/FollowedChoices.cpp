#include "model/FollowedChoices.h"

#include "git/committing/FileVersions.h"
#include "git/committing/FollowedLines.h"
#include "git/committing/WholeFiles.h"
#include "model/FollowedNames.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/makeinparallel.h"
#include "remote/HostFiles.h"

#include <QRandomGenerator>

namespace qorv {

namespace {

using Kind = FileChange::Kind;

class Follower {
   public:
    Follower(const CommitChoices& before, const RepoStatus& now, const Location& repo)
        : choices(before), now(now), head(now.headOID.value_or(QString())), listed(now), repo(repo), lines(head, repo) {}

    CommitChoices follow() {
        choices = underNewNames(choices, listed, head, repo);
        noteAbsence();
        findNews();
        lookAtWholeFiles();
        for (const QString& path : std::as_const(inPart)) lookAtPart(path);
        return choices;
    }

   private:
    bool isOut(const QString& path) const { return !choices.ticks.value(path, true); }

    // A file that is no longer changed may be so again, as when a stash comes back. What was left out of it is remembered until
    // then. A tick is not: without it the file stays out of the commit, which does no harm.
    void noteAbsence() {
        choices.ticks.removeIf([&](const auto& tick) { return *tick && !listed.at(tick.key()); });
        for (auto tick = choices.ticks.cbegin(); tick != choices.ticks.cend(); ++tick)
            if (!listed.at(tick.key()) && !choices.leftOut.contains(tick.key()))
                choices.leftOut.insert(tick.key(), SeenChange{.committedPath = tick.key()});
        QStringList away;
        for (auto part = choices.leftOut.cbegin(); part != choices.leftOut.cend(); ++part)
            if (part->awaySince != 0 ? part->isLongAway() : !listed.at(part.key())) away.append(part.key());
        for (const QString& path : std::as_const(away)) {
            SeenChange& seen = choices.leftOut[path];
            if (seen.awaySince != 0) {
                choices.ticks.remove(path);
                choices.leftOut.remove(path);
            } else {
                lines.forgetCommitted(seen);
                seen = seen.away();
                seen.version = 0;
            }
        }
    }

    // What Git brings into a file for a merge or the like is not what the user has left out of it. That will be back.
    bool isOwn(const QString& path) const {
        const FileChange* change = listed.at(path);
        return change && !change->isOfOperation;
    }

    // The files that are not as they were when they were last looked at.
    void findNews() {
        QStringList paths;
        for (auto tick = choices.ticks.cbegin(); tick != choices.ticks.cend(); ++tick)
            if (!*tick && isOwn(tick.key())) paths.append(tick.key());
        for (auto part = choices.leftOut.cbegin(); part != choices.leftOut.cend(); ++part)
            if (!isOut(part.key()) && isOwn(part.key())) paths.append(part.key());
        const std::vector<quint64> found = versionsOf(paths);
        for (qsizetype i = 0; i < paths.size(); i++) {
            const SeenChange seen = choices.leftOut.value(paths[i]);
            const quint64 version = found[size_t(i)];
            if (seen.version == version && version != 0 && seen.head == head) continue;
            versions.insert(paths[i], version);
            (isOut(paths[i]) ? whole : inPart).append(paths[i]);
        }
    }

    std::vector<quint64> versionsOf(const QStringList& paths) const {
        const auto onHost = HostFiles::survey(paths, repo);
        return makeInParallel(paths.size(), 1000, [&](qsizetype i) -> quint64 {
            if (repo.isRemote()) return onHost.value(paths[i]).version;
            const auto info = files::info(join(repo.path(), paths[i]));
            return info ? files::versionOf(*info) : 1;
        });
    }

    void keep(const QString& path, const SeenChange& seen) {
        choices.leftOut[path] = seen.against(head, listed.at(path)->committedPath());
        choices.leftOut[path].version = versions.value(path);
    }

    void lookAtWholeFiles() {
        // Git takes seconds to compare tens of thousands of files, and each refresh would wait for it. Without their lines these
        // stay out, whatever comes in their place.
        constexpr qsizetype most = 5000;
        QList<FileChange> known;
        for (const QString& path : whole.size() > most ? QStringList() : std::as_const(whole))
            if (listed.at(path)->kind != Kind::untracked) known.append(*listed.at(path));
        const QByteArray patch = WorkingTree::patchOf(known, now, repo);
        const auto changed = WorkingTree::changedLinesIn(patch);
        // Each takes several calls of Git, and the list waits for them. Of very many all stay out.
        const auto mayHaveMore = [this](const QString& path) { return lines.wasTakenBack(choices.leftOut.value(path)); };
        const bool areFew = std::ranges::count_if(whole, mayHaveMore) <= 200;
        for (const QString& path : std::as_const(whole)) {
            const FileChange& change = *listed.at(path);
            if (const auto part = areFew ? lines.partOfWhole(change, choices.leftOut.value(path)) : std::nullopt) {
                choices.ticks.remove(path);
                keep(path, *part);
            } else if (change.kind == Kind::untracked) {
                const QByteArray added = WorkingTree::patchOfNew(path, repo);
                lookAtWhole(change, WorkingTree::changedLinesIn(added).value(path), areFew);
            } else {
                lookAtWhole(change, changed.value(path), areFew);
            }
        }
    }

    void lookAtWhole(const FileChange& change, const QList<QByteArrayView>& changed, bool mayBeInPart) {
        SeenChange before = choices.leftOut.value(change.path);
        SeenChange fresh = SeenChange::ofWhole(changed, before.key ? before.key : QRandomGenerator::global()->generate64());
        fresh.waiting = stillAway(before.waiting, changed);
        // While a merge is corrected, the user's own change may wait in a stash.
        const bool mayBeAnother = before.awaySince != 0 || isBrought(change);
        const bool isAnother = mayBeAnother && fresh.hasNothingOf(before);
        const bool isBesideAnother = before.awaySince != 0 && mayBeInPart && fresh.hasMoreThan(before);
        if (isAnother) before = before.away();
        if (isAnother ? fresh.waiting.size() < before.waiting.size() : isBesideAnother) {
            choices.ticks.remove(change.path);     // it is back beside another change, or what was left out before it
            choices.leftOut[change.path] = before;
            lookAtPart(change.path);
        } else {
            keep(change.path, isAnother ? before : fresh);
        }
    }

    // The changes that have not come back: none of their lines is among the changed ones.
    static QList<SeenChange> stillAway(QList<SeenChange> waiting, const QList<QByteArrayView>& changed) {
        waiting.removeIf([&](SeenChange other) {
            other.lines.removeIf([](const SeenLine& line) { return !line.isOut; });
            return !changed.isEmpty() && !SeenChange::ofWhole(changed, other.key).hasNothingOf(other);
        });
        return waiting;
    }

    bool isBrought(const FileChange& change) const { return now.isInCommit() && change.indexState != u' '; }

    void lookAtPart(const QString& path) {
        const FileChange& change = *listed.at(path);
        if (change.kind == Kind::deleted || change.kind == Kind::conflicted) return;
        const SeenChange before = choices.leftOut.value(path);
        try {
            const auto read = isBrought(change) ? WorkingTree::versionsToMerge : WorkingTree::versionsToCommit;
            const WorkingTree::FileVersions versions = read(change, repo);
            if (versions.isHalf) return;           // looked at again once it is whole
            const SeenChange part = lines.in(change, versions.sides, before);
            if (part.oldSize == SeenChange::wholeFile && part.awaySince == 0) choices.ticks[path] = false;
            keep(path, part);
        } catch (const Error&) {                   // it has no lines now. The commit will say so
            keep(path, before);
        }
    }

    CommitChoices choices;
    const RepoStatus& now;
    const QString head;
    const ListedChanges listed;
    const Location& repo;
    FollowedLines lines;
    QHash<QString, quint64> versions;
    QStringList whole, inPart;                     // left out, and not known as they are now
};

}  // namespace

CommitChoices followed(const CommitChoices& choices, const RepoStatus& now, const Location& repo) {
    if (choices.isEmpty()) return choices;
    CommitChoices next = Follower(choices, now, repo).follow();
    if (!choices.leftOutOfLast.isEmpty())
        next.leftOutOfLast = Follower({.ticks = {}, .leftOut = choices.leftOutOfLast}, now, repo).follow().leftOut;
    for (SeenChange& seen : next.leftOutOfLast) seen.besideTakenBack.clear();
    return next == choices ? choices : next;
}

static SeenChange outOfEither(const SeenChange& one, const SeenChange& other, const FileChange& change, const Location& repo) {
    const WorkingTree::Sides sides = WorkingTree::versionsToCommit(change, repo).sides;
    return SeenChange::of(sides, one.in(sides).leftOut(sides) | other.in(sides).leftOut(sides));
}

CommitChoices withNewer(CommitChoices former, const CommitChoices& since, const QStringList& paths, const RepoStatus& now,
                        const Location& repo) {
    const ListedChanges listed(now);
    for (const QString& path : paths) {
        const FileChange* change = listed.at(path);
        const SeenChange newer = since.leftOut.value(path);
        bool isOut = !since.ticks.value(path, true);
        if (!change || !former.ticks.value(path, true) || (!isOut && !newer.isPart())) continue;
        try {
            const SeenChange older = former.leftOut.value(path);
            former.leftOut[path] = isOut || !older.isPart() ? newer : outOfEither(older, newer, *change, repo);
        } catch (const Error&) {                   // in doubt all of it
            isOut = true;
        }
        if (isOut) former.ticks[path] = false;
    }
    return former;
}

}  // namespace qorv
