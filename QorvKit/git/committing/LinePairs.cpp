#include "git/committing/LinePairs.h"

#include "diff/SequenceDiff.h"

#include <QHash>

#include <algorithm>
#include <ranges>
#include <utility>

namespace qorv {

bool isOfSameHunk(const SeenLine& a, const SeenLine& b) { return a.from == b.from && a.to == b.to; }

// As long as the committed text is the same.
static bool areAtSamePlace(const SeenLine& a, const SeenLine& b) { return a.from <= b.to && b.from <= a.to; }

LinePairs::LinePairs(std::vector<SeenLine> linesBefore, std::vector<SeenLine> linesNow,
                     const std::optional<QSet<quint64>>& newOldText)
    : before(std::move(linesBefore)), now(std::move(linesNow)), hasSameOldText(!newOldText), partners(now.size(), none),
      isTaken(before.size()) {
    if (hasSameOldText) pairRemovedByNumber();
    for (const Hash hash : {&SeenLine::text, &SeenLine::words}) {
        pairUnique(hash);
        pairNeighbours(hash);
    }
    pairBetween(&SeenLine::words);
    pairNeighbours(&SeenLine::text);
    pairBetween(&SeenLine::text);                  // brackets, too: they have no words
    partChancePairs(newOldText);
}

QSet<quint64> LinePairs::newTexts() const {
    QSet<quint64> texts;
    for (size_t i = 0; i < now.size(); i++)
        if (!isFound(i) && now[i].isTelling) texts.insert(now[i].text);
    return texts;
}

std::vector<SeenLine> LinePairs::replacedBy(size_t start, size_t end) const {
    // They lie between the partners of the nearest lines above and below.
    size_t first = start, last = end;
    while (first > 0 && !isFound(first - 1)) first--;
    while (last < now.size() && !isFound(last)) last++;
    size_t from = first > 0 ? size_t(partners[first - 1]) + 1 : 0;
    size_t to = last < now.size() ? size_t(partners[last]) : before.size();
    if (from > to) to = before.size();             // the lines above and below have changed places
    std::vector<SeenLine> replaced;
    for (; from < to && !isTaken[from]; from++)
        if (!hasSameOldText || areAtSamePlace(before[from], now[start])) replaced.push_back(before[from]);
    return replaced;
}

void LinePairs::pair(size_t line, size_t old) {
    partners[line] = int(old);
    isTaken[old] = true;
}

// A removed line is one of the committed text, and has the same number there as long as that text is the same.
void LinePairs::pairRemovedByNumber() {
    QHash<int, size_t> places;
    for (size_t i = 0; i < before.size(); i++)
        if (before[i].isRemoved) places.insert(before[i].line, i);
    for (size_t i = 0; i < now.size(); i++)
        if (const auto place = places.constFind(now[i].line); now[i].isRemoved && place != places.cend()) pair(i, *place);
}

// Lines with words that stand once before and once now.
void LinePairs::pairUnique(Hash hash) {
    struct Places {
        int countBefore = 0, countNow = 0;
        size_t old = 0, line = 0;
    };
    QHash<quint64, Places> all;
    for (size_t i = 0; i < before.size(); i++) {
        if (isTaken[i] || before[i].words == 0) continue;
        Places& places = all[before[i].*hash];
        places.countBefore++;
        places.old = i;
    }
    for (size_t i = 0; i < now.size(); i++) {
        const auto places = isFound(i) || now[i].words == 0 ? all.end() : all.find(now[i].*hash);
        if (places == all.end()) continue;
        places->countNow++;
        places->line = i;
    }
    for (const Places& places : std::as_const(all))
        if (places.countBefore == 1 && places.countNow == 1) pair(places.line, places.old);
}

// Lines right below or above a pair, as far as they are the same.
void LinePairs::pairNeighbours(Hash hash) {
    const auto tryPair = [&](size_t line, size_t old) {
        const SeenLine &a = now[line], &b = before[old];
        if (!isFound(line) && !isTaken[old] && (a.text == b.text || (a.*hash != 0 && a.*hash == b.*hash))) pair(line, old);
    };
    // The next one in the list may stand further down in the file: lines that have not changed are missing here.
    const auto hasNext = [](const std::vector<SeenLine>& lines, size_t line) {
        return line + 1 < lines.size() && lines[line + 1].line == lines[line].line + 1;
    };
    for (size_t i = 0; i < now.size(); i++)
        if (isFound(i) && hasNext(now, i) && hasNext(before, size_t(partners[i]))) tryPair(i + 1, size_t(partners[i]) + 1);
    for (size_t i = now.size(); i-- > 1;)
        if (isFound(i) && partners[i] > 0 && hasNext(now, i - 1) && hasNext(before, size_t(partners[i]) - 1))
            tryPair(i - 1, size_t(partners[i]) - 1);
}

// Lines that stand in the same order between two pairs, before and now.
void LinePairs::pairBetween(Hash hash) {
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
        const size_t from = start > 0 ? size_t(partners[start - 1]) + 1 : 0;
        const size_t to = end < now.size() ? size_t(partners[end]) : before.size();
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

// Takes pairs apart that consist of nothing but a "return;" or "}" beside new lines: a new function has those as the old one had.
// Where no telling line of the old one is missing, they are no chance: "DEBUG=1" is still itself when a line is typed beside it.
void LinePairs::partChancePairs(const std::optional<QSet<quint64>>& newOldText) {
    using Block = std::pair<int, bool>;            // lines of one hunk that stayed out together, or went in
    const auto blockOf = [](const SeenLine& line) { return Block(line.from, line.isOut); };
    QSet<Block> torn;
    for (size_t i = 0; i < before.size(); i++)
        if (!isTaken[i] && before[i].isTelling) torn.insert(blockOf(before[i]));
    const auto isStillThere = [&](size_t line) {
        const SeenLine& old = before[size_t(partners[line])];
        const bool isSame = hasSameOldText ? areAtSamePlace(old, now[line]) : !newOldText->contains(now[line].text);
        return isSame && !torn.contains(blockOf(old));
    };
    for (size_t start = 0, end = 0; start < now.size(); start = end) {
        bool isTelling = now[start].isTelling || (hasSameOldText && now[start].isRemoved);
        const auto isNext = [&](size_t i) { return partners[i] == partners[i - 1] + 1 && isOfSameHunk(now[i], now[start]); };
        for (end = start + 1; isFound(start) && end < now.size() && isNext(end); end++) isTelling |= now[end].isTelling;
        if (!isFound(start) || isTelling) continue;
        if (std::ranges::any_of(std::views::iota(start, end), isStillThere)) continue;
        const auto isNew = [&](size_t line) {
            return line < now.size() && !isFound(line) && isOfSameHunk(now[line], now[start]);
        };
        if (!isNew(end) && (start == 0 || !isNew(start - 1))) continue;
        for (size_t i = start; i < end; i++) isTaken[size_t(std::exchange(partners[i], none))] = false;
    }
}

}  // namespace qorv
