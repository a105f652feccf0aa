#include "editing/TextJoin.h"

#include "diff/SequenceDiff.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr int mostEdits = 1000;                    // lines; whoever changes more has written another text

bool isBlank(QStringView text) { return std::ranges::all_of(text, [](QChar c) { return c.isSpace(); }); }

QString inked(const QStringList& lines, const Range& range) {
    QString text;
    for (int line = range.from; line < range.to; ++line) {
        for (const QChar c : lines[line])
            if (!c.isSpace()) text += c;
    }
    return text;
}

// One version against the base, which is the left side.
struct Version {
    const QStringList &base, &lines;

    bool differsInBlanks(const Hunk& hunk) const { return inked(base, hunk.lines(Side::left)) == inked(lines, hunk.lines(Side::right)); }

    bool differsBehindLinesOnly(const Hunk& hunk) const {
        const auto end = [](QStringView line) {
            while (!line.isEmpty() && line.back().isSpace()) line.chop(1);
            return line;
        };
        return hunk.leftCount == hunk.rightCount && std::ranges::equal(base.mid(hunk.leftStart, hunk.leftCount),
                                                                       lines.mid(hunk.rightStart, hunk.rightCount), {}, end, end);
    }

    // A formatter changes one line after another: each is a change of its own. Other runs of equal length need not be pairs.
    QList<Hunk> parted(const Hunk& hunk) const {
        QList<Hunk> single;
        for (int i = 0; i < hunk.leftCount; ++i) single.append({hunk.leftStart + i, 1, hunk.rightStart + i, 1});
        const auto isPair = [this](const Hunk& one) { return differsInBlanks(one); };
        return hunk.leftCount == hunk.rightCount && std::ranges::all_of(single, isPair) ? single : QList{hunk};
    }

    std::optional<QList<Hunk>> changes() const {
        const auto common = commonLines(base, lines, mostEdits);
        if (!common) return {};
        QList<Hunk> result;
        const int leftCount = int(base.size()), rightCount = int(lines.size());
        for (int left = 0, right = 0; left < leftCount || right < rightCount; ++left, ++right) {
            Hunk hunk{.leftStart = left, .rightStart = right};
            while (left < leftCount && !common->left[size_t(left)]) ++left;
            while (right < rightCount && !common->right[size_t(right)]) ++right;
            hunk.leftCount = left - hunk.leftStart;
            hunk.rightCount = right - hunk.rightStart;
            if (hunk.leftCount + hunk.rightCount > 0) result += parted(hunk);
        }
        return result;
    }
};

// Neighbouring lines do not touch, two insertions at one place do.
bool touches(const Range& a, const Range& b) {
    if (a.isEmpty() && b.isEmpty()) return a.from == b.from;
    return a.from < b.to && b.from < a.to;
}

// The lines of a version that stand for `base`, whose ends lie in no change but those of `inside`.
Range linesFor(const Range& base, const QList<Hunk>& changes, const Range& inside) {
    const auto growthBefore = [&](int end) {
        return end == 0 ? 0 : changes[end - 1].rightEnd() - changes[end - 1].leftEnd();
    };
    return {base.from + growthBefore(inside.from), base.to + growthBefore(inside.to)};
}

// The blanks that somebody has typed last are what they took away.
bool takesBlanksAtCaret(const QStringList& ours, const Range& lines, const LinePosition& caret) {
    if (!lines.contains(caret.line)) return false;
    const QStringView line = ours[caret.line];
    const int column = std::min(caret.column, int(line.size()));
    return isBlank(line.sliced(column)) && (column == 0 || line[column - 1].isSpace());
}

}  // namespace

std::optional<QList<TheirChange>> theirChanges(const QStringList& base, const QStringList& ours, const QStringList& theirs,
                                               std::optional<LinePosition> caret) {
    const Version our{base, ours}, their{base, theirs};
    const auto ownFound = our.changes(), theirFound = their.changes();
    if (!ownFound || !theirFound) return {};
    QList<Hunk> own = *ownFound, other = *theirFound;
    own.removeIf([&](const Hunk& hunk) { return our.differsBehindLinesOnly(hunk); });

    QList<TheirChange> result;
    Range mine, yours;                             // the changes that meet
    while (yours.to < other.size()) {
        Range lines = other[yours.to].lines(Side::left);
        yours = {yours.to, yours.to + 1};
        while (mine.to < own.size() && own[mine.to].leftEnd() <= lines.from && !touches(own[mine.to].lines(Side::left), lines)) ++mine.to;
        mine.from = mine.to;
        const auto takesIn = [&lines](const QList<Hunk>& changes, int next) {
            if (next >= changes.size() || !touches(changes[next].lines(Side::left), lines)) return false;
            lines = {std::min(lines.from, changes[next].leftStart), std::max(lines.to, changes[next].leftEnd())};
            return true;
        };
        for (bool grows = true; grows;) {
            grows = false;
            while (takesIn(own, mine.to)) ++mine.to, grows = true;
            while (!mine.isEmpty() && takesIn(other, yours.to)) ++yours.to, grows = true;
        }
        const Range here = linesFor(lines, own, mine), there = linesFor(lines, other, yours);
        const QStringList text = theirs.mid(there.from, there.length());
        if (ours.mid(here.from, here.length()) == text) continue;
        const bool areBlanks = std::all_of(other.begin() + yours.from, other.begin() + yours.to,
                                           [&](const Hunk& hunk) { return their.differsInBlanks(hunk); });
        if (areBlanks && (!mine.isEmpty() || (caret && takesBlanksAtCaret(ours, here, *caret)))) continue;
        using Kind = TheirChange::Kind;
        const Kind kind = !mine.isEmpty() ? Kind::Contested : areBlanks ? Kind::Blanks : Kind::Plain;
        result.append({{here.from, here.length(), there.length()}, text, kind});
    }
    return result;
}

}  // namespace qorv
