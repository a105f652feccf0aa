#include "git/committing/LeftOutLines.h"

#include "diff/TextVersions.h"
#include "git/committing/PickedLines.h"

#include <algorithm>
#include <span>

namespace qorv {

namespace {

using WorkingTree::Sides;

// Marks lines that were in no change before and say the same on both sides now: somebody has written the whole file anew, say
// with tabs in place of blanks.
struct Rewritten {
    std::vector<bool> removed, added;

    Rewritten(const Sides& sides, const LinePairs& before, const LinePairs& after)
        : removed(before.now.size()), added(after.now.size()) {
        size_t left = 0, right = 0;
        for (const Hunk& hunk : sides.hunks) {
            const NewOnes old(before, left, hunk.leftEnd(), sides.oldText), now(after, right, hunk.rightEnd(), sides.newText);
            const TextVersions versions(old.texts, now.texts);
            size_t oldLine = 0, line = 0;
            const auto markUpTo = [&](size_t end) {
                while (oldLine < end) removed[old.places[oldLine++]] = added[now.places[line++]] = true;
            };
            if (!versions.changes()) continue;
            for (const Hunk& part : *versions.changes()) {
                markUpTo(size_t(part.leftStart));
                if (part.leftCount == 1 && part.rightCount == 1 && versions.saysTheSame(part)) markUpTo(oldLine + 1);
                oldLine = size_t(part.leftEnd());
                line = size_t(part.rightEnd());
            }
            markUpTo(old.places.size());
        }
    }

   private:
    // The lines of one side of a hunk that were not there before. `next` goes on to the following hunk.
    struct NewOnes {
        std::vector<size_t> places;
        QStringList texts;
        NewOnes(const LinePairs& lines, size_t& next, int end, const QStringList& text) {
            for (; next < lines.now.size() && lines.now[next].line < end; next++) {
                if (lines.isFound(next)) continue;
                places.push_back(next);
                texts.append(text[lines.now[next].line]);
            }
        }
    };
};

// One side of a change.
class Judge {
   public:
    Judge(const LinePairs& lines, const QStringList& text, const std::vector<bool>& isRewritten, const QSet<quint64>& moved,
          const LeftOutBefore& before)
        : lines(lines), text(text), isRewritten(isRewritten), before(before), verdicts(lines.now.size()) {
        for (size_t i = 0; i < verdicts.size(); i++) {
            const bool isMoved = !lines.isFound(i) && (isRewritten[i] || moved.contains(lines.now[i].text));
            verdicts[i] = {lines.isFound(i) && lines.wasOut(i), lines.isFound(i) || isMoved};
        }
        giveEndsToTheirFunctions();
        for (size_t start = 0, end = 0; start < verdicts.size(); start = std::max(end, start + 1)) {
            for (end = start; isBeside(end, start) && !verdicts[end].isCertain; end++) {}
            if (end > start) judgeNew(start, end);
        }
    }

    std::vector<Verdict> answer() && { return std::move(verdicts); }

   private:
    bool isBeside(size_t line, size_t other) const {
        return line < verdicts.size() && isOfSameHunk(lines.now[line], lines.now[other]);
    }

    // Git may tell of a new function as on the left, though it was written as on the right:
    //
    //      int first() {            int first() {
    //          return 1;                return 1;
    //     +}                        }
    //     +int added() {           +int added() {
    //     +    return 2;           +    return 2;
    //      }                       +}
    //
    // Where several are new and only some of them stay out, each "}" then goes as the function below it: one would have no end.
    void giveEndsToTheirFunctions() {
        for (size_t start = 0, past = 0; start < verdicts.size(); start = std::max(past, start + 1)) {
            const auto isNew = [&](size_t i) { return isBeside(i, start) && !isRewritten[i]; };
            size_t telling = start;
            for (past = start; isNew(past); past++)
                if (telling == past && !lines.now[past].isTelling) telling++;
            const size_t size = telling - start;
            const bool isBehindOld = start > 0 && isRewritten[start - 1] && isBeside(start, start - 1);
            if (size == 0 || telling == past || (lines.isFound(start) && !isBehindOld)) continue;
            const std::span all(lines.now);
            const auto isEnd = [&](size_t at) {
                return std::ranges::equal(all.subspan(start, size), all.subspan(at, size), {}, &SeenLine::text, &SeenLine::text);
            };
            if (isEnd(past - size)) continue;      // the last function has its own
            for (size_t at = start; at + size < past; at++)
                if (verdicts[at + size].isCertain && isEnd(at))
                    std::fill_n(verdicts.begin() + std::ptrdiff_t(at), size, verdicts[at + size]);
        }
    }

    // New lines, one below the other.
    void judgeNew(size_t start, size_t end) {
        const std::span run(lines.now.begin() + std::ptrdiff_t(start), end - start);
        const auto wasLeftOut = [this](const SeenLine& line) { return before.words.contains(sidedWords(line)); };
        const bool isBack = std::ranges::any_of(run, wasLeftOut);
        const auto replaced = before.isAway ? std::vector<SeenLine>() : lines.replacedBy(start, end);
        const bool isOut =
            isBack || (replaced.empty() ? isAmongLeftOut(start, end) : std::ranges::any_of(replaced, &SeenLine::isOut));
        for (size_t i = 0; i < run.size(); i++)
            verdicts[start + i].isOut = !isBack && replaced.size() == run.size() ? replaced[i].isOut : isOut;
    }

    // Between left-out lines, or where the last of them go on.
    bool isAmongLeftOut(size_t start, size_t end) const {
        const bool hasAbove = start > 0 && isBeside(start - 1, start) && !isRewritten[start - 1];
        const bool isAboveOut = hasAbove && verdicts[start - 1].isOut;
        const bool isBelowOut = isBeside(end, start) && verdicts[end].isOut;
        const auto isEmpty = [&](size_t line) { return lines.now[line].text == before.emptyLine; };
        const auto goesOn = [&] { return !isBeside(end, start) && !isEmpty(start - 1) && !isEmpty(start); };
        const bool isOtherEnd = !hasAbove && isBelowOut && standsBelowAgain(start, end);
        return isOtherEnd || (isAboveOut && (isBelowOut || goesOn()));
    }

    // The end of the function above, see `giveEndsToTheirFunctions`: that of the last new one follows the hunk.
    bool standsBelowAgain(size_t start, size_t end) const {
        const auto isInHunk = [&](const SeenLine& line) { return isOfSameHunk(line, lines.now[start]); };
        const auto past = std::partition_point(lines.now.begin() + std::ptrdiff_t(end), lines.now.end(), isInHunk);
        const int below = std::prev(past)->line + 1, first = lines.now[start].line, count = int(end - start);
        return below + count <= text.size() && text.sliced(first, count) == text.sliced(below, count);
    }

    const LinePairs& lines;
    const QStringList& text;                       // of the whole file
    const std::vector<bool>& isRewritten;
    const LeftOutBefore& before;
    std::vector<Verdict> verdicts;
};

// Whether of some changed line only one half was left out, so that the user means it so. Git may also have put a new function in
// the place of an old line.
bool hasHalvesApart(const std::vector<SeenLine>& removed, const std::vector<SeenLine>& added) {
    for (size_t left = 0, right = 0; left < removed.size() && right < added.size();) {
        const SeenLine &old = removed[left], &now = added[right];
        if (isOfSameHunk(old, now) && old.isOut != now.isOut) return true;
        const bool isOldFirst = old.from < now.from || (old.from == now.from && old.to < now.to);
        left += isOfSameHunk(old, now) || isOldFirst;
        right += isOfSameHunk(old, now) || !isOldFirst;
    }
    return false;
}

void joinRows(std::span<Verdict> removed, std::span<Verdict> added, bool mayChangeOld) {
    const size_t both = std::min(removed.size(), added.size());
    for (size_t row = 0; row < both; row++) {
        Verdict &old = removed[row], &now = added[row];
        if ((!old.isCertain || !now.isCertain) && (mayChangeOld || !old.isCertain))
            old.isOut = now.isOut = old.isOut || now.isOut;
    }
    const std::span<Verdict> longer = removed.size() > added.size() ? removed : added;
    for (size_t row = both; both > 0 && row < longer.size(); row++)
        if (!longer[row].isCertain && mayChangeOld) longer[row].isOut = longer[row - 1].isOut;
}

}  // namespace

quint64 sidedWords(const SeenLine& line) { return line.words & ~quint64(line.isRemoved); }

void Verdicts::joinHalves(const Sides& sides, bool mayChangeOld) {
    std::span<Verdict> left(removed), right(added);
    for (const Hunk& hunk : sides.hunks) {
        for (const Hunk& part : partsOf(hunk, sides)) {
            joinRows(left.first(size_t(part.leftCount)), right.first(size_t(part.rightCount)), mayChangeOld);
            left = left.subspan(size_t(part.leftCount));
            right = right.subspan(size_t(part.rightCount));
        }
    }
}

Verdicts judge(const Sides& now, const LinePairs& removed, const LinePairs& added, const LeftOutBefore& before) {
    const Rewritten rewritten(now, removed, added);
    const QSet<quint64> moved = removed.newTexts() & added.newTexts();       // they stood in the file, though in no change
    Verdicts verdicts{Judge(removed, now.oldText, rewritten.removed, moved, before).answer(),
                      Judge(added, now.newText, rewritten.added, moved, before).answer()};
    verdicts.joinHalves(now, !hasHalvesApart(removed.before, added.before));
    return verdicts;
}

}  // namespace qorv
