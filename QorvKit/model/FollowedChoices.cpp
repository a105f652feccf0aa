#include "model/FollowedChoices.h"

#include "git/Git.h"
#include "git/branches/History.h"
#include "git/committing/FileVersions.h"
#include "git/committing/IndexEntries.h"
#include "git/comparing/DiffAlgorithm.h"
#include "git/history/Changes.h"
#include "model/NextCommit.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/makeinparallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"

#include <QDateTime>
#include <QRandomGenerator>

namespace qorv {

namespace {

using Kind = FileChange::Kind;
using Names = QHash<QString, QString>;

constexpr qint64 longestAbsence = 90 * 24 * 3600;  // in seconds

class Listed {
   public:
    explicit Listed(const RepoStatus& now) {
        byPath.reserve(now.changes.size());
        for (const FileChange& change : now.changes) {
            byPath.insert(change.path, &change);
            if (change.oldPath) byOldPath.insert(*change.oldPath, &change);
        }
    }
    const FileChange* at(const QString& path) const { return byPath.value(path); }
    const FileChange* changeOf(const QString& committedPath) const {
        const FileChange* renamed = byOldPath.value(committedPath);
        return renamed ? renamed : at(committedPath);
    }

   private:
    QHash<QString, const FileChange*> byPath, byOldPath;
};

// ---------------------------------------------------------------------------------------------------- Moving along

void rename(const QString& from, const QString& to, CommitChoices& choices) {
    if (choices.ticks.contains(to) || choices.leftOut.contains(to)) return;          // chosen there already
    if (const auto tick = choices.ticks.constFind(from); tick != choices.ticks.cend())
        choices.ticks.insert(to, choices.ticks.take(from));
    if (choices.leftOut.contains(from)) choices.leftOut.insert(to, choices.leftOut.take(from));
}

void followNames(CommitChoices& choices, const Listed& listed, const RepoStatus& now, const Location& repo) {
    const QString head = now.headOID.value_or(QString());
    QHash<QString, Names> renamed;                 // since each commit
    QList<std::pair<QString, QString>> moves;
    const auto look = [&](const QString& path) {
        const SeenChange seen = choices.leftOut.value(path);
        const QString committed = seen.committedPath.isEmpty() ? path : seen.committedPath;
        const FileChange* change = listed.at(path);
        if (change && change->kind != Kind::deleted) return;
        change = listed.changeOf(committed);
        if (!change && !seen.head.isEmpty() && seen.head != head && !head.isEmpty()) {
            if (!renamed.contains(seen.head))
                renamed.insert(seen.head, quietly([&] { return Git::renamesBetween(seen.head, head, repo); }));
            const QString name = renamed[seen.head].value(committed);
            change = name.isEmpty() ? nullptr : listed.changeOf(name);
        }
        if (change && change->path != path) moves.append({path, change->path});
    };
    for (auto tick = choices.ticks.cbegin(); tick != choices.ticks.cend(); ++tick) look(tick.key());
    for (auto part = choices.leftOut.cbegin(); part != choices.leftOut.cend(); ++part)
        if (!choices.ticks.contains(part.key())) look(part.key());
    for (const auto& [from, to] : std::as_const(moves)) rename(from, to, choices);
}

// ---------------------------------------------------------------------------------------------------- Files left out whole

// The changed lines of each file, beginning with "+" or "-"; of one that was only moved, the line that says so. Git writes names
// with control characters in quotes: nothing is known of those.
QHash<QString, QList<QByteArrayView>> changedLinesIn(QByteArrayView patch) {
    QHash<QString, QList<QByteArrayView>> files;
    QList<QByteArrayView>* lines = nullptr;
    bool isInHunk = false, isOnlyMoved = false;
    for (QByteArrayView line : byteLines(patch)) {
        while (line.endsWith('\n') || line.endsWith('\r')) line = line.chopped(1);
        if (const QByteArrayView start = "diff --git "; line.startsWith(start)) {
            const QByteArrayView names = line.sliced(start.size());      // the same one twice
            lines = &files[pathFromBytes(names.sliced(names.size() / 2 + 1))];
            isInHunk = isOnlyMoved = false;
        } else if (!isInHunk && line == "similarity index 100%") {
            isOnlyMoved = true;
        } else if (const QByteArrayView name = "rename to "; !isInHunk && line.startsWith(name)) {
            lines = &files[pathFromBytes(line.sliced(name.size()))];
            if (isOnlyMoved) lines->append(line);
        } else if (line.startsWith("@@")) {
            isInHunk = true;
        } else if (lines && isInHunk) {
            lines->append(line);
        }
    }
    return files;
}

// The changes of these files. In the middle of a merge, only what has changed since Git has staged its part.
QByteArray patchOf(const QStringList& paths, const RepoStatus& now, const Location& repo) {
    constexpr int fewPaths = 200;                  // Git compares each path of the index with all of them
    if (paths.isEmpty() || now.isInitial) return {};
    const QStringList command = QStringList{Git::literalPathspecs, "diff"} + Git::diffOptions(Git::diffAlgorithm(0), false) +
                                QStringList{"-M", "--no-prefix", "--submodule=short", "--diff-filter=u"} +
                                (now.isInCommit() ? QStringList{"--"} : QStringList{"HEAD", "--"});
    return quietly([&] {
        return Git::runData(command + (paths.size() > fewPaths ? QStringList() : paths), repo, {.startsByItself = true});
    });
}

// A file that Git does not know, in the same form.
QByteArray patchOfNew(const QString& path, const Location& repo) {
    constexpr qint64 mostBytes = 1 << 20;
    const auto contents = repo.isRemote() ? files::Contents()
                                          : files::read(join(repo.path(), path), mostBytes, files::Links::Refuse);
    return contents.bytes.isEmpty() ? QByteArray() : "diff --git x x\n@@\n+" + QByteArray(contents.bytes).replace("\n", "\n+");
}

class Follower {
   public:
    Follower(const CommitChoices& before, const RepoStatus& now, const Location& repo)
        : choices(before), now(now), listed(now), repo(repo) {}

    CommitChoices follow() {
        followNames(choices, listed, now, repo);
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
            if (part->awaySince != 0 ? time - part->awaySince > longestAbsence : !listed.at(part.key())) away.append(part.key());
        for (const QString& path : std::as_const(away)) {
            SeenChange& seen = choices.leftOut[path];
            if (seen.awaySince != 0) {
                forget(path);
            } else {
                seen.awaySince = time;
                seen.version = 0;
            }
        }
    }

    void forget(const QString& path) {
        choices.ticks.remove(path);
        choices.leftOut.remove(path);
    }

    // The files that are not as they were when they were last looked at.
    void findNews() {
        QStringList paths;
        // What Git brings into a file for a merge or the like is not what the user has left out of it. That will be back.
        const auto isOwn = [this](const QString& path) {
            const FileChange* change = listed.at(path);
            return change && !change->isOfOperation;
        };
        for (auto tick = choices.ticks.cbegin(); tick != choices.ticks.cend(); ++tick)
            if (!*tick && isOwn(tick.key())) paths.append(tick.key());
        for (auto part = choices.leftOut.cbegin(); part != choices.leftOut.cend(); ++part)
            if (!isOut(part.key()) && isOwn(part.key())) paths.append(part.key());
        const auto onHost = HostFiles::survey(paths, repo);
        const auto found = makeInParallel(paths.size(), 1000, [&](qsizetype i) -> quint64 {
            if (repo.isRemote()) return onHost.value(paths[i]).version;
            const auto info = files::info(join(repo.path(), paths[i]));
            return info ? files::versionOf(*info) : 1;
        });
        const QString head = now.headOID.value_or(QString());
        for (qsizetype i = 0; i < paths.size(); i++) {
            const auto seen = choices.leftOut.constFind(paths[i]);
            const quint64 version = found[size_t(i)];
            const bool isKnown = seen != choices.leftOut.cend() && seen->version == version && version != 0 && seen->head == head;
            if (isKnown) continue;
            versions.insert(paths[i], version);
            (isOut(paths[i]) ? whole : inPart).append(paths[i]);
        }
    }

    SeenChange seenNow(SeenChange seen, const FileChange& change) const {
        seen.version = versions.value(change.path);
        seen.head = now.headOID.value_or(QString());
        seen.committedPath = change.oldPath.value_or(change.path);
        return seen;
    }

    void keep(const QString& path, const SeenChange& seen) { choices.leftOut.insert(path, seenNow(seen, *listed.at(path))); }

    // When commits are taken back, say to make one of several, their changes stand among the lines that were left out of them. To
    // tell these apart, the file is compared with the last of those commits. Answers with the change as it was seen against that
    // one, and with what else was left out since. None: no such commit has changed the file.
    QList<SeenChange> besideTakenBack(const SeenChange& before) {
        const bool isBack = wasTakenBack(before);
        if (!before.besideTakenBack.isEmpty() && (isBack || isSameInHead(before))) return before.besideTakenBack;
        return isBack ? before.parts() : QList<SeenChange>();
    }

    bool isSameInHead(const SeenChange& before) const {
        const QString head = now.headOID.value_or(QString());
        return before.head == head || quietly([&] {
            return !WorkingTree::changesBetween(before.head, head, repo).contains(before.committedPath);
        });
    }

    // What stays out of the change against HEAD, given what does `there`: against the last of the commits that were taken back.
    static SeenChange besideHead(const SeenChange& there, const WorkingTree::Sides& last, const WorkingTree::Sides& sides) {
        SeenChange here = there.besideEarlier(last, sides);
        const auto toCommit = [](const SeenChange& seen, const WorkingTree::Sides& of) { return compose(of, seen.leftOut(of)); };
        if (here.isPart() && toCommit(here, sides) != toCommit(there, last)) here.besideTakenBack = {there};
        return here;
    }

    bool wasTakenBack(const SeenChange& before) {
        const QString head = now.headOID.value_or(QString());
        if (before.awaySince != 0 || before.head.isEmpty() || head.isEmpty() || before.head == head) return false;
        if (!takenBack.contains(before.head)) {
            const auto ask = [&] { return WorkingTree::changesBetween(head, before.head, repo).keys(); };
            const QStringList names = Git::isAncestor(head, before.head, repo) ? quietly(ask) : QStringList();
            takenBack.insert(before.head, {names.begin(), names.end()});
        }
        return takenBack[before.head].contains(before.committedPath);
    }

    // A file that was left out whole may have got changes from commits that were taken back. These go along: then only a part
    // stays out.
    std::optional<SeenChange> partOfWhole(const FileChange& change) {
        const SeenChange before = choices.leftOut.value(change.path);
        if (change.kind == Kind::untracked || change.kind == Kind::deleted || !wasTakenBack(before)) return {};
        return quietly([&]() -> std::optional<SeenChange> {
            const WorkingTree::Sides sides = WorkingTree::versionsToCommit(change, repo).sides;
            const auto last = WorkingTree::besideCommit(before.head, before.committedPath, sides.newBytes, repo);
            if (!last) return {};
            SeenChange there = SeenChange::of(*last, WorkingTree::changeLines(*last));
            there.head = before.head;
            there.committedPath = before.committedPath;
            SeenChange part = seenNow(besideHead(there, *last, sides), change);
            part.waiting = before.waiting;
            if (!part.waiting.isEmpty()) part = withBack(part, change, sides);
            return part.isPart() && !part.isAllOut() ? std::optional(part) : std::nullopt;
        });
    }

    // The changes that have not come back: none of their lines is among the changed ones.
    static QList<SeenChange> stillAway(QList<SeenChange> waiting, const QList<QByteArrayView>& changed) {
        waiting.removeIf([&](SeenChange other) {
            other.lines.removeIf([](const SeenLine& line) { return !line.isOut; });
            return !changed.isEmpty() && !SeenChange::ofWhole(changed, other.key).hasNothingOf(other);
        });
        return waiting;
    }

    void lookAtWholeFiles() {
        // Git takes seconds to compare tens of thousands of files, and each refresh would wait for it. Without their lines these
        // stay out, whatever comes in their place.
        constexpr qsizetype most = 5000;
        QStringList known;
        for (const QString& path : whole.size() > most ? QStringList() : std::as_const(whole)) {
            const FileChange& change = *listed.at(path);
            if (change.kind != Kind::untracked) known.append(path);
            if (change.oldPath) known.append(*change.oldPath);           // or it would be a new file
        }
        const QByteArray patch = patchOf(known, now, repo);
        const auto lines = changedLinesIn(patch);
        // Each takes several calls of Git, and the list waits for them. Of very many all stay out.
        const auto mayHaveMore = [this](const QString& path) { return wasTakenBack(choices.leftOut.value(path)); };
        const bool areFew = std::ranges::count_if(whole, mayHaveMore) <= 200;
        for (const QString& path : std::as_const(whole)) {
            if (const auto part = areFew ? partOfWhole(*listed.at(path)) : std::nullopt) {
                choices.ticks.remove(path);
                keep(path, *part);
                continue;
            }
            SeenChange before = choices.leftOut.value(path);
            const quint64 key = before.key ? before.key : QRandomGenerator::global()->generate64();
            const bool isNew = listed.at(path)->kind == Kind::untracked;
            const QByteArray added = isNew ? patchOfNew(path, repo) : QByteArray();
            const QList<QByteArrayView> changed = isNew ? changedLinesIn(added).value("x") : lines.value(path);
            SeenChange fresh = SeenChange::ofWhole(changed, key);
            fresh.waiting = stillAway(before.waiting, changed);
            // While a merge is corrected, the user's own change may wait in a stash.
            const bool mayBeAnother = before.awaySince != 0 || isBrought(*listed.at(path));
            const bool isAnother = mayBeAnother && fresh.hasNothingOf(before);
            const bool isBesideAnother = before.awaySince != 0 && areFew && fresh.hasMoreThan(before);
            if (isAnother && before.awaySince == 0) before.awaySince = time;
            if (isAnother ? fresh.waiting.size() < before.waiting.size() : isBesideAnother) {
                choices.ticks.remove(path);        // it is back beside another change, or what was left out before it
                choices.leftOut[path] = before;
                lookAtPart(path);
            } else {
                keep(path, isAnother ? before : fresh);
            }
        }
    }

    bool isBrought(const FileChange& change) const { return now.isInCommit() && change.indexState != u' '; }

    SeenChange partNow(const SeenChange& before, const FileChange& change, const WorkingTree::Sides& sides) {
        const SeenChange part = withoutWaiting(before, change, sides);
        return part.waiting.isEmpty() ? part : withBack(part, change, sides);
    }

    SeenChange withoutWaiting(const SeenChange& before, const FileChange& change, const WorkingTree::Sides& sides) {
        QList<SeenChange> parts;
        for (SeenChange last : besideTakenBack(before)) {
            last.awaySince = before.awaySince;     // they go and come back together
            const auto beside = WorkingTree::besideCommit(last.head, last.committedPath, sides.newBytes, repo);
            if (!beside) {
                parts.clear();
                break;
            }
            parts.append(seenNow(besideHead(last.in(*beside), *beside, sides), change));
            if (parts.last().awaySince != 0) parts.last().besideTakenBack = {last};
        }
        if (parts.isEmpty()) {
            SeenChange part = seenNow(before.in(sides), change);
            part.besideTakenBack.clear();
            return part;
        }
        std::ranges::stable_partition(parts, &SeenChange::isPart);
        SeenChange all = parts.takeFirst();
        all.waiting = before.waiting;
        for (const SeenChange& part : std::as_const(parts)) {
            if (part.isPart()) all = all.with(part);
            else all.waiting.append(part);
        }
        return all;
    }

    // Adds what was left out earlier and was away, as far as it is in the file again.
    SeenChange withBack(SeenChange part, const FileChange& change, const WorkingTree::Sides& sides) {
        QList<SeenChange> waiting = part.allAway();
        waiting.removeIf([&](const SeenChange& other) { return time - other.awaySince > longestAbsence; });
        bool wasWhole = false;
        for (const SeenChange& other : QList(waiting)) {
            const SeenChange back = withoutWaiting(other, change, sides);
            if (back.isPart()) part = part.isPart() ? part.with(back) : back;
            else if (!leaveOutOfTakenBack(other, part, sides)) continue;
            wasWhole |= other.oldSize == SeenChange::wholeFile;
            waiting.removeOne(other);
        }
        if (!part.isPart()) return part;
        part.waiting = waiting;
        const bool isNeedless = WorkingTree::toCommit(part, sides, repo) == WorkingTree::withoutLeftOut(part, sides);
        if (isNeedless) part.besideTakenBack.clear();
        if (wasWhole && part.isAllOut()) part.oldSize = SeenChange::wholeFile;
        return part;
    }

    // Somebody has committed what was left out, and this was taken back. Where the user has changed it once more and leaves that
    // out, too, the next commit must not get it as that one had it. False: no such line.
    bool leaveOutOfTakenBack(const SeenChange& other, SeenChange& part, const WorkingTree::Sides& sides) {
        if (part.besideTakenBack.isEmpty()) return false;
        const QString head = now.headOID.value_or(QString());
        const auto bytes = WorkingTree::toCommit(part, sides, repo);
        const auto next = bytes ? WorkingTree::besideCommit(head, part.committedPath, *bytes, repo) : std::nullopt;
        SeenChange there = next ? other.in(*next) : other;
        if (!there.isPart()) return false;
        there.head = head;
        there.committedPath = part.committedPath;
        there.besideTakenBack.clear();
        part.besideTakenBack.append(there);
        return true;
    }

    void lookAtPart(const QString& path) {
        const FileChange& change = *listed.at(path);
        if (change.kind == Kind::deleted || change.kind == Kind::conflicted) return;
        const SeenChange& before = choices.leftOut[path];
        try {
            const auto versions = isBrought(change) ? WorkingTree::versionsToMerge : WorkingTree::versionsToCommit;
            const WorkingTree::Sides sides = versions(change, repo).sides;
            const SeenChange part = partNow(before, change, sides);
            if (part.oldSize == SeenChange::wholeFile && part.awaySince == 0) choices.ticks[path] = false;
            keep(path, part);
        } catch (const Error&) {                   // it has no lines now. The commit will say so
            keep(path, before);
        }
    }

    CommitChoices choices;
    const RepoStatus& now;
    const Listed listed;
    const Location& repo;
    const qint64 time = QDateTime::currentSecsSinceEpoch();
    QHash<QString, quint64> versions;
    QHash<QString, QSet<QString>> takenBack;       // the files in commits that were taken back, by the last of these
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
    const Listed listed(now);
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
