#include "git/committing/SeenChange.h"

#include "diff/SequenceDiff.h"
#include "diff/TextVersions.h"
#include "git/committing/PickedLines.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"

#include <QDateTime>
#include <QRandomGenerator>
#include <QVarLengthArray>

#include <algorithm>
#include <span>

namespace qorv {

namespace {

using WorkingTree::Sides;

constexpr qsizetype mostGone = 500, mostOfWhole = 2000;
constexpr int none = -1;

quint64 hashOf(QStringView text, quint64 key) {
    return keyedHash(QByteArrayView(reinterpret_cast<const char*>(text.data()), 2 * text.size()), key) | 1;
}

// The hash of a line's words, made even for a removed line. Somebody may have committed a line that was left out: who changes it
// then, or takes it out again, does not bring back what was left out.
quint64 sidedWords(const SeenLine& line) { return line.words & ~quint64(line.isRemoved); }

bool isOfSameHunk(const SeenLine& a, const SeenLine& b) { return a.from == b.from && a.to == b.to; }

QList<SeenLine> linesOf(const Sides& sides, quint64 key) {
    QList<SeenLine> lines;
    for (const Hunk& hunk : sides.hunks) {
        for (const Side side : {Side::left, Side::right}) {
            const QStringList& text = side == Side::left ? sides.oldText : sides.newText;
            const int end = std::min<int>(hunk.lines(side).to, int(text.size()));
            for (int line = std::max(hunk.lines(side).from, 0); line < end; line++) {
                SeenLine each = SeenLine::of(text[line], key);
                each.line = line;
                each.from = hunk.leftStart;
                each.to = hunk.leftEnd();
                each.isRemoved = side == Side::left;
                lines.append(each);
            }
        }
    }
    return lines;
}

// The removed lines of a change, or the added ones, before and now. First come those that stand once on both sides, with their
// neighbours; then others with words, and last brackets, of which any would do: taken first, they tear functions apart.
class Pairs {
   public:
    Pairs(std::vector<SeenLine> linesBefore, std::vector<SeenLine> linesNow, bool hasSameOldText)
        : before(std::move(linesBefore)), now(std::move(linesNow)), hasSameOldText(hasSameOldText), found(now.size(), none),
          isTaken(before.size()) {
        if (hasSameOldText) pairByNumber();
        for (const Hash hash : {&SeenLine::text, &SeenLine::words}) {
            pairSingle(hash);
            pairNeighbours(hash);
        }
        pairBetween(&SeenLine::words);
        pairNeighbours(&SeenLine::text);
        pairBetween(&SeenLine::text);
        partChancePairs();
    }

    bool isFound(size_t line) const { return found[line] != none; }
    bool wasOut(size_t line) const { return before[size_t(found[line])].isOut; }

    QSet<quint64> fresh() const {                  // telling ones that were not there before
        QSet<quint64> texts;
        for (size_t i = 0; i < now.size(); i++)
            if (!isFound(i) && now[i].isTelling) texts.insert(now[i].text);
        return texts;
    }

    // What has given way to new lines of one hunk.
    std::vector<SeenLine> replacedBy(size_t start, size_t end) const {
        size_t first = start, last = end;
        while (first > 0 && !isFound(first - 1)) first--;
        while (last < now.size() && !isFound(last)) last++;
        size_t from = first > 0 ? size_t(found[first - 1]) + 1 : 0, to = last < now.size() ? size_t(found[last]) : before.size();
        if (from > to) to = before.size();         // they have changed places
        std::vector<SeenLine> replaced;
        for (; from < to && !isTaken[from]; from++) {
            const bool isHere = before[from].from <= now[start].to && now[start].from <= before[from].to;
            if (isHere || !hasSameOldText) replaced.push_back(before[from]);
        }
        return replaced;
    }

    const std::vector<SeenLine> before, now;

   private:
    using Hash = quint64 SeenLine::*;

    void pair(size_t line, size_t old) {
        found[line] = int(old);
        isTaken[old] = true;
    }

    // What was removed from the last commit and still is.
    void pairByNumber() {
        QHash<int, size_t> places;
        for (size_t i = 0; i < before.size(); i++)
            if (before[i].isRemoved) places.insert(before[i].line, i);
        for (size_t i = 0; i < now.size(); i++)
            if (const auto place = places.constFind(now[i].line); now[i].isRemoved && place != places.cend()) pair(i, *place);
    }

    void pairSingle(Hash hash) {
        struct Places {
            int before = 0, now = 0;               // how many
            size_t old = 0, line = 0;
        };
        QHash<quint64, Places> all;
        for (size_t i = 0; i < before.size(); i++) {
            if (isTaken[i] || before[i].words == 0) continue;
            Places& places = all[before[i].*hash];
            places.before++;
            places.old = i;
        }
        for (size_t i = 0; i < now.size(); i++) {
            const auto places = isFound(i) || now[i].words == 0 ? all.end() : all.find(now[i].*hash);
            if (places == all.end()) continue;
            places->now++;
            places->line = i;
        }
        for (const Places& places : std::as_const(all))
            if (places.before == 1 && places.now == 1) pair(places.line, places.old);
    }

    void pairNeighbours(Hash hash) {
        const auto tryPair = [&](size_t line, size_t old) {
            const SeenLine &a = now[line], &b = before[old];
            if (!isFound(line) && !isTaken[old] && (a.text == b.text || (a.*hash != 0 && a.*hash == b.*hash))) pair(line, old);
        };
        // The next changed line may stand elsewhere, behind lines that are as they were.
        const auto goesOn = [](const std::vector<SeenLine>& lines, size_t line) {
            return line + 1 < lines.size() && lines[line + 1].line == lines[line].line + 1;
        };
        for (size_t i = 0; i < now.size(); i++)
            if (isFound(i) && goesOn(now, i) && goesOn(before, size_t(found[i]))) tryPair(i + 1, size_t(found[i]) + 1);
        for (size_t i = now.size(); i-- > 1;)
            if (isFound(i) && found[i] > 0 && goesOn(now, i - 1) && goesOn(before, size_t(found[i]) - 1))
                tryPair(i - 1, size_t(found[i]) - 1);
    }

    // In their order, between those that are known.
    void pairBetween(Hash hash) {
        struct Lines {
            std::vector<size_t> places;
            std::vector<quint64> hashes;
            void add(const std::vector<SeenLine>& lines, size_t place, Hash hash) {
                if (lines[place].*hash == 0) return;
                places.push_back(place);
                hashes.push_back(lines[place].*hash);
            }
        };
        constexpr int mostEdits = 1000;
        for (size_t start = 0, end = 0; start < now.size(); start = end + 1) {
            Lines old, here;
            for (end = start; end < now.size() && !isFound(end); end++) here.add(now, end, hash);
            const size_t from = start > 0 ? size_t(found[start - 1]) + 1 : 0;
            const size_t to = end < now.size() ? size_t(found[end]) : before.size();
            for (size_t i = from; i < to; i++)
                if (!isTaken[i]) old.add(before, i, hash);
            const auto common = here.places.empty() || old.places.empty() ? std::nullopt
                                                                          : commonElements(old.hashes, here.hashes, mostEdits);
            if (!common) continue;
            for (size_t l = 0, r = 0; r < here.places.size(); r++) {
                if (!common->right[r]) continue;
                while (!common->left[l]) l++;
                pair(here.places[r], old.places[l++]);
            }
        }
    }

    // A new function has its "return;" as an old one had. Among new lines that says nothing.
    void partChancePairs() {
        for (size_t start = 0, end = 0; start < now.size(); start = end) {
            bool isTelling = now[start].isTelling || (hasSameOldText && now[start].isRemoved);
            const auto isNext = [&](size_t i) { return found[i] == found[i - 1] + 1 && isOfSameHunk(now[i], now[start]); };
            for (end = start + 1; isFound(start) && end < now.size() && isNext(end); end++) isTelling |= now[end].isTelling;
            if (!isFound(start) || isTelling) continue;
            const auto isNew = [&](size_t line) {
                return line < now.size() && !isFound(line) && isOfSameHunk(now[line], now[start]);
            };
            if (!isNew(end) && (start == 0 || !isNew(start - 1))) continue;
            for (size_t i = start; i < end; i++) isTaken[size_t(std::exchange(found[i], none))] = false;
        }
    }

    const bool hasSameOldText;
    std::vector<int> found;                        // for each line now the one that it was before
    std::vector<bool> isTaken;                     // of the lines before
};

// Lines that were in no change before and still say the same: somebody has written the whole file anew, say with tabs.
struct Rewritten {
    std::vector<bool> removed, added;

    Rewritten(const Sides& sides, const Pairs& before, const Pairs& after) : removed(before.now.size()), added(after.now.size()) {
        size_t left = 0, right = 0;
        for (const Hunk& hunk : sides.hunks) {
            const Fresh old(before, left, hunk.leftEnd(), sides.oldText), now(after, right, hunk.rightEnd(), sides.newText);
            const TextVersions versions(old.texts, now.texts);
            size_t oldLine = 0, line = 0;
            const auto pairUpTo = [&](size_t end) {
                while (oldLine < end) removed[old.places[oldLine++]] = added[now.places[line++]] = true;
            };
            if (!versions.changes()) continue;
            for (const Hunk& part : *versions.changes()) {
                pairUpTo(size_t(part.leftStart));
                if (part.leftCount == 1 && part.rightCount == 1 && versions.saysTheSame(part)) pairUpTo(oldLine + 1);
                oldLine = size_t(part.leftEnd());
                line = size_t(part.rightEnd());
            }
            pairUpTo(old.places.size());
        }
    }

   private:
    struct Fresh {
        std::vector<size_t> places;
        QStringList texts;
        Fresh(const Pairs& lines, size_t& next, int end, const QStringList& text) {
            for (; next < lines.now.size() && lines.now[next].line < end; next++) {
                if (lines.isFound(next)) continue;
                places.push_back(next);
                texts.append(text[lines.now[next].line]);
            }
        }
    };
};

struct Verdict {
    bool isOut = false, isCertain = false;         // certain: the line was there before
};

// Lines that have taken the place of others go as those did. New ones stay out among left-out lines, and
// where they go on directly below them.
struct Hints {
    QSet<quint64> gone;                            // sided words of lines that were left out before
    QSet<quint64> moved;                           // lines that are both removed and added now: they were in no change before
    quint64 emptyLine = 0;
    bool isAway = false;
};

// Where new functions end like the one above, Git may count the end of that one as new, and that of the last as old. Each end
// then goes with the function below it, or one would be left without.
void passEndsOn(const Pairs& lines, const std::vector<bool>& isRewritten, std::vector<Verdict>& verdicts) {
    for (size_t start = 0, past = 0; start < verdicts.size(); start = std::max(past, start + 1)) {
        const auto isNew = [&](size_t i) {
            return i < verdicts.size() && isOfSameHunk(lines.now[i], lines.now[start]) && !isRewritten[i];
        };
        size_t telling = start;
        for (past = start; isNew(past); past++)
            if (telling == past && !lines.now[past].isTelling) telling++;
        const size_t size = telling - start;
        const bool isBehindOld = start > 0 && isRewritten[start - 1] && isOfSameHunk(lines.now[start - 1], lines.now[start]);
        if (size == 0 || telling == past || (lines.isFound(start) && !isBehindOld)) continue;
        const std::span all(lines.now);
        const auto isEnd = [&](size_t at) {
            return std::ranges::equal(all.subspan(start, size), all.subspan(at, size), {}, &SeenLine::text, &SeenLine::text);
        };
        if (isEnd(past - size)) continue;          // the last one has its own
        for (size_t at = start; at + size < past; at++)
            if (verdicts[at + size].isCertain && isEnd(at))
                std::fill_n(verdicts.begin() + std::ptrdiff_t(at), size, verdicts[at + size]);
    }
}

std::vector<Verdict> judge(const Pairs& lines, const std::vector<bool>& isRewritten, const Hints& hints) {
    std::vector<Verdict> verdicts(lines.now.size());
    const auto isMoved = [&](size_t i) {
        return !lines.isFound(i) && (isRewritten[i] || hints.moved.contains(lines.now[i].text));
    };
    for (size_t i = 0; i < verdicts.size(); i++)
        verdicts[i] = {lines.isFound(i) && lines.wasOut(i), lines.isFound(i) || isMoved(i)};
    passEndsOn(lines, isRewritten, verdicts);
    for (size_t start = 0, end = 0; start < verdicts.size(); start = std::max(end, start + 1)) {
        const auto isBeside = [&](size_t i) { return i < verdicts.size() && isOfSameHunk(lines.now[i], lines.now[start]); };
        for (end = start; isBeside(end) && !verdicts[end].isCertain; end++) {}
        const std::span run(lines.now.begin() + int(start), end - start);
        const auto replaced = hints.isAway || run.empty() ? std::vector<SeenLine>() : lines.replacedBy(start, end);
        const bool isBack = std::ranges::any_of(run, [&](const SeenLine& line) { return hints.gone.contains(sidedWords(line)); });
        const bool hasAbove = start > 0 && isBeside(start - 1) && !isRewritten[start - 1];
        const bool isAboveOut = hasAbove && verdicts[start - 1].isOut;
        const bool isBelowOut = isBeside(end) && verdicts[end].isOut;
        const auto goesOn = [&] {
            return lines.now[start - 1].text != hints.emptyLine && lines.now[start].text != hints.emptyLine;
        };
        // Where a function ends like the one above, Git may count the end of that one.
        const bool isOtherEnd = !hasAbove && isBelowOut && std::ranges::none_of(run, &SeenLine::isTelling);
        const bool isAmongOut = isOtherEnd || (isAboveOut && (isBelowOut || (!isBeside(end) && goesOn())));
        const bool isOut = isBack || (replaced.empty() ? isAmongOut : std::ranges::any_of(replaced, &SeenLine::isOut));
        for (size_t i = 0; i < run.size(); i++)
            verdicts[start + i].isOut = !isBack && replaced.size() == run.size() ? replaced[i].isOut : isOut;
    }
    return verdicts;
}

// Whether somebody has picked the new half of a changed line without the old one. Git may also have put
// a new function in the place of an old line.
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

// Both halves of a changed line go together, or the commit would have it twice or not at all.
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

void joinHalves(const Sides& sides, bool mayChangeOld, std::span<Verdict> removed, std::span<Verdict> added) {
    for (const Hunk& hunk : sides.hunks) {
        for (const Hunk& part : partsOf(hunk, sides)) {
            joinRows(removed.first(size_t(part.leftCount)), added.first(size_t(part.rightCount)), mayChangeOld);
            removed = removed.subspan(size_t(part.leftCount));
            added = added.subspan(size_t(part.rightCount));
        }
    }
}

// Where the lines of one text stand in another that has them as well.
QSet<int> follow(const QSet<int>& lines, const QStringList& from, const QStringList& to) {
    constexpr int mostEdits = 1000;
    const auto common = lines.isEmpty() ? std::nullopt : commonLines(from, to, mostEdits);
    QSet<int> found;
    for (int old = 0, line = 0; common && line < to.size(); line++) {
        if (!common->right[size_t(line)]) continue;
        while (!common->left[size_t(old)]) old++;
        if (lines.contains(old++)) found.insert(line);
    }
    return found;
}

void leaveOut(QList<SeenLine>& lines, const std::vector<Verdict>& removed, const std::vector<Verdict>& added) {
    for (auto old = removed.begin(), fresh = added.begin(); SeenLine& line : lines)
        line.isOut = (line.isRemoved ? old++ : fresh++)->isOut;
}

std::vector<SeenLine> sideOf(const QList<SeenLine>& lines, bool isRemoved) {
    std::vector<SeenLine> side;
    std::ranges::copy_if(lines, std::back_inserter(side), [&](const SeenLine& line) { return line.isRemoved == isRemoved; });
    return side;
}

}  // namespace

// Formatters leave letters and digits alone. Bytes that are no text count as letters.
SeenLine SeenLine::of(QStringView text, quint64 key) {
    constexpr int manyLetters = 8;
    QVarLengthArray<QChar, 256> letters;
    for (const QChar c : text)
        if (c.isLetterOrNumber() || c.isSurrogate()) letters.append(c);
    return {.text = hashOf(text, key),
            .words = letters.isEmpty() ? 0 : hashOf(letters, key),
            .isTelling = letters.size() >= manyLetters};
}

SeenChange SeenChange::of(const Sides& sides, const QSet<ChangeLine>& leftOut) {
    SeenChange change{.oldSize = int(sides.oldText.size()), .key = QRandomGenerator::global()->generate64()};
    change.lines = linesOf(sides, change.key);
    for (SeenLine& line : change.lines)
        line.isOut = leftOut.contains({line.isRemoved, line.line, (line.isRemoved ? sides.oldText : sides.newText)[line.line]});
    return change;
}

SeenChange SeenChange::ofWhole(const QList<QByteArrayView>& changedLines, quint64 key) {
    SeenChange change{.key = key};
    for (const QByteArrayView text : changedLines.first(std::min(changedLines.size(), mostOfWhole))) {
        change.lines.append(SeenLine::of(pathFromBytes(text.sliced(1)), key));
        change.lines.last().isRemoved = text.startsWith('-');
        change.lines.last().isOut = true;
    }
    return change;
}

SeenChange SeenChange::away() const {
    SeenChange change = *this;
    if (awaySince == 0) change.awaySince = QDateTime::currentSecsSinceEpoch();
    return change;
}

SeenChange SeenChange::in(const Sides& later) const {
    SeenChange now = *this;
    now.lines = linesOf(later, key);
    now.oldSize = int(later.oldText.size());
    const auto stillHolds = [&](const SeenLine& line) {
        return !line.isRemoved || hashOf(later.oldText.value(line.line), key) == line.text;
    };
    const bool hasSameOldText = now.oldSize == oldSize && std::ranges::all_of(lines, stillHolds);
    QSet<quint64> back(gone.begin(), gone.end());
    for (const SeenLine& line : lines)             // a second copy of a secret is one as well
        if (line.isOut && line.isTelling) back.insert(sidedWords(line));

    const Pairs removed(sideOf(lines, true), sideOf(now.lines, true), hasSameOldText);
    const Pairs added(sideOf(lines, false), sideOf(now.lines, false), hasSameOldText);
    const Hints hints{
        .gone = back, .moved = removed.fresh() & added.fresh(), .emptyLine = hashOf({}, key), .isAway = awaySince != 0};
    const Rewritten rewritten(later, removed, added);
    std::vector<Verdict> ofRemoved = judge(removed, rewritten.removed, hints), ofAdded = judge(added, rewritten.added, hints);
    joinHalves(later, !hasHalvesApart(removed.before, added.before), ofRemoved, ofAdded);
    leaveOut(now.lines, ofRemoved, ofAdded);

    if (std::ranges::none_of(now.lines, &SeenLine::isOut)) return away();
    now.awaySince = 0;
    QSet<quint64> here;
    for (const SeenLine& line : std::as_const(now.lines)) here.insert(sidedWords(line));
    for (const SeenLine& line : lines) {
        const quint64 words = sidedWords(line);
        if (line.isOut && line.isTelling && !here.contains(words) && !gone.contains(words)) now.gone.append(words);
    }
    now.gone.removeIf([&](quint64 words) { return here.contains(words); });
    now.gone = now.gone.last(std::min(now.gone.size(), mostGone));
    return now;
}

SeenChange SeenChange::besideEarlier(const Sides& last, const Sides& earlier) const {
    if (awaySince != 0) return *this;
    QSet<int> removed, added;                      // what is left out, by its lines
    for (const SeenLine& line : lines)
        if (line.isOut) (line.isRemoved ? removed : added).insert(line.line);
    removed = follow(removed, last.oldText, earlier.oldText);

    SeenChange now = *this;
    now.lines = linesOf(earlier, key);
    now.oldSize = int(earlier.oldText.size());
    std::vector<Verdict> ofRemoved, ofAdded;
    for (const SeenLine& line : std::as_const(now.lines)) {
        if (line.isRemoved) ofRemoved.push_back({removed.contains(line.line), false});
        else ofAdded.push_back({added.contains(line.line), true});
    }
    joinHalves(earlier, true, ofRemoved, ofAdded);
    leaveOut(now.lines, ofRemoved, ofAdded);
    return std::ranges::any_of(now.lines, &SeenLine::isOut) ? now : away();
}

QSet<ChangeLine> SeenChange::leftOut(const Sides& sides) const {
    QSet<ChangeLine> found;
    for (const SeenLine& line : lines)
        if (line.isOut && awaySince == 0)
            found.insert({line.isRemoved, line.line, (line.isRemoved ? sides.oldText : sides.newText).value(line.line)});
    return found;
}

// Of an older version of the file nothing is known yet: then all stays out for that moment.
SeenChange SeenChange::with(const SeenChange& other) const {
    if (!other.isPart()) return *this;
    if (!isPart()) return other;
    const auto placeOf = [](const SeenLine& line) { return std::pair(line.line, line.isRemoved); };
    const bool isSame = std::ranges::equal(lines, other.lines, {}, placeOf, placeOf);
    SeenChange both = *this;
    for (qsizetype i = 0; i < lines.size(); i++) both.lines[i].isOut |= !isSame || other.lines[i].isOut;
    return both;
}

// How many lines of one change the other has, too. None: they are not known.
static std::optional<qsizetype> countCommon(const SeenChange& change, const SeenChange& other) {
    const auto isKnown = [](const SeenChange& each) { return !each.lines.isEmpty() && each.lines.size() < mostOfWhole; };
    if (!isKnown(change) || !isKnown(other)) return {};
    QSet<quint64> texts[2];
    for (const SeenLine& line : other.lines) texts[line.isRemoved].insert(line.words ? line.words : line.text);
    return std::ranges::count_if(change.lines, [&](const SeenLine& line) {
        return texts[line.isRemoved].contains(line.words ? line.words : line.text);
    });
}

bool SeenChange::hasNothingOf(const SeenChange& whole) const { return countCommon(*this, whole) == 0; }
bool SeenChange::hasMoreThan(const SeenChange& whole) const {
    return countCommon(*this, whole).value_or(lines.size()) < lines.size();
}

}  // namespace qorv
