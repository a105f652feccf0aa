#include "git/committing/FollowedLines.h"

#include "git/Files.h"
#include "git/branches/History.h"
#include "git/committing/FileVersions.h"
#include "git/committing/IndexEntries.h"
#include "platform/tasks/quietly.h"

#include <algorithm>

namespace qorv {

using WorkingTree::Sides;

namespace {

// What stays out of the change against HEAD, given what does `there`: against the last of the commits that were taken back.
SeenChange besideHead(const SeenChange& there, const Sides& last, const Sides& sides) {
    SeenChange here = there.besideEarlier(last, sides);
    const auto toCommit = [](const SeenChange& seen, const Sides& of) { return compose(of, seen.leftOut(of)); };
    if (here.isPart() && toCommit(here, sides) != toCommit(there, last)) here.besideTakenBack = {there};
    return here;
}

SeenChange joined(QList<SeenChange> parts, const QList<SeenChange>& waiting) {
    std::ranges::stable_partition(parts, &SeenChange::isPart);
    SeenChange all = parts.takeFirst();
    all.waiting = waiting;
    for (const SeenChange& part : std::as_const(parts)) {
        if (part.isPart()) all = all.with(part);
        else all.waiting.append(part);
    }
    return all;
}

}  // namespace

SeenChange FollowedLines::in(const FileChange& change, const Sides& sides, const SeenChange& before) {
    const SeenChange part = withoutWaiting(change, sides, before);
    return part.waiting.isEmpty() ? part : withBack(change, sides, part);
}

std::optional<SeenChange> FollowedLines::partOfWhole(const FileChange& change, const SeenChange& before) {
    const bool hasParts = change.kind != FileChange::Kind::untracked && change.kind != FileChange::Kind::deleted;
    if (!hasParts || !wasTakenBack(before)) return {};
    return quietly([&]() -> std::optional<SeenChange> {
        const Sides sides = WorkingTree::versionsToCommit(change, repo).sides;
        const auto last = WorkingTree::besideCommit(before.head, before.committedPath, sides.newBytes, repo);
        if (!last) return {};
        const SeenChange there =
            SeenChange::of(*last, WorkingTree::changeLines(*last)).against(before.head, before.committedPath);
        SeenChange part = besideHead(there, *last, sides).against(head, change.committedPath());
        part.waiting = before.waiting;
        if (!part.waiting.isEmpty()) part = withBack(change, sides, part);
        return part.isPart() && !part.isAllOut() ? std::optional(part) : std::nullopt;
    });
}

bool FollowedLines::wasTakenBack(const SeenChange& before) { return before.awaySince == 0 && isCommitTakenBack(before); }

bool FollowedLines::isCommitTakenBack(const SeenChange& before) {
    if (before.head.isEmpty() || head.isEmpty() || before.head == head) return false;
    if (!takenBack.contains(before.head)) {
        const auto ask = [&] { return WorkingTree::changesBetween(head, before.head, repo).keys(); };
        const QStringList names = Git::isAncestor(head, before.head, repo) ? quietly(ask) : QStringList();
        takenBack.insert(before.head, {names.begin(), names.end()});
    }
    return takenBack[before.head].contains(before.committedPath);
}

void FollowedLines::forgetCommitted(SeenChange& seen) const {
    if (!seen.besideTakenBack.isEmpty() && !isSameInHead(seen)) seen.besideTakenBack.clear();
}

SeenChange FollowedLines::withoutWaiting(const FileChange& change, const Sides& sides, const SeenChange& before) {
    const QList<SeenChange> parts = besideTakenBack(change, sides, before);
    if (!parts.isEmpty()) return joined(parts, before.waiting);
    SeenChange part = inTakenBack(change, before).in(sides).against(head, change.committedPath());
    part.besideTakenBack.clear();
    return part;
}

// Somebody has committed what was left out, and this was taken back. So it is a change again, and whatever has come in its place
// since stays out with it.
SeenChange FollowedLines::inTakenBack(const FileChange& change, const SeenChange& before) {
    if (before.awaySince == 0 || !isCommitTakenBack(before)) return before;
    const auto committed = Git::blobOrNone(before.head, before.committedPath, repo);
    const auto sides = committed ? WorkingTree::besideCommit(head, change.committedPath(), *committed, repo) : std::nullopt;
    const SeenChange there = sides ? before.in(*sides) : before;
    return there.isPart() ? there : before;
}

// When commits are taken back, say to make one of several, their changes stand among the lines that were left out of them. To
// tell these apart, the file is compared with the last of those commits first, and only then with HEAD. None: no such commit has
// changed the file.
QList<SeenChange> FollowedLines::besideTakenBack(const FileChange& change, const Sides& sides, const SeenChange& before) {
    QList<SeenChange> parts;
    for (SeenChange last : seenBesideTakenBack(before)) {
        last.awaySince = before.awaySince;         // they go and come back together
        const auto beside = WorkingTree::besideCommit(last.head, last.committedPath, sides.newBytes, repo);
        if (!beside) return {};
        parts.append(besideHead(last.in(*beside), *beside, sides).against(head, change.committedPath()));
        if (parts.last().awaySince != 0) parts.last().besideTakenBack = {last};
    }
    return parts;
}

// The change as it was seen against the last of those commits, and what else was left out since.
QList<SeenChange> FollowedLines::seenBesideTakenBack(const SeenChange& before) {
    const bool isBack = wasTakenBack(before);
    if (!before.besideTakenBack.isEmpty() && (isBack || isSameInHead(before))) return before.besideTakenBack;
    return isBack ? before.parts() : QList<SeenChange>();
}

bool FollowedLines::isSameInHead(const SeenChange& before) const {
    return before.head == head || quietly([&] {
        return !WorkingTree::changesBetween(before.head, head, repo).contains(before.committedPath);
    });
}

// Adds what was left out earlier and was away, as far as it is in the file again.
SeenChange FollowedLines::withBack(const FileChange& change, const Sides& sides, SeenChange part) {
    QList<SeenChange> waiting = part.allAway();
    waiting.removeIf([](const SeenChange& other) { return other.isLongAway(); });
    bool wasWhole = false;
    for (const SeenChange& other : QList(waiting)) {
        const SeenChange back = withoutWaiting(change, sides, other);
        if (back.isPart()) part = part.isPart() ? part.with(back) : back;
        else if (!leaveOutOfTakenBack(sides, other, part)) continue;
        wasWhole |= other.oldSize == SeenChange::wholeFile;
        waiting.removeOne(other);
    }
    if (!part.isPart()) return part;
    part.waiting = waiting;
    const auto isNeedless = [&] {
        return WorkingTree::toCommit(part, sides, repo) == WorkingTree::withoutLeftOut(part, sides);
    };
    if (!part.besideTakenBack.isEmpty() && isNeedless()) part.besideTakenBack.clear();
    if (wasWhole && part.isAllOut()) part.oldSize = SeenChange::wholeFile;
    return part;
}

// Somebody has committed what was left out, and this was taken back. Where the user has changed it once more and leaves that out,
// too, the next commit must not get it as that one had it. False: no such line.
bool FollowedLines::leaveOutOfTakenBack(const Sides& sides, const SeenChange& other, SeenChange& part) const {
    if (part.besideTakenBack.isEmpty()) return false;
    const auto bytes = WorkingTree::toCommit(part, sides, repo);
    const auto next = bytes ? WorkingTree::besideCommit(head, part.committedPath, *bytes, repo) : std::nullopt;
    if (!next) return false;
    SeenChange there = other.in(*next);
    if (!there.isPart()) return false;
    there.besideTakenBack.clear();
    part.besideTakenBack.append(there.against(head, part.committedPath));
    return true;
}

}  // namespace qorv
