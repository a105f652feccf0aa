#include "editing/TextJoin.h"

#include "diff/TextVersions.h"

#include <algorithm>

namespace qorv {

namespace {

bool isBlank(QStringView text) { return std::ranges::all_of(text, [](QChar c) { return c.isSpace(); }); }

bool differsBehindLinesOnly(const QStringList& base, const QStringList& lines, const Hunk& hunk) {
    const auto end = [](QStringView line) {
        while (!line.isEmpty() && line.back().isSpace()) line.chop(1);
        return line;
    };
    return hunk.leftCount == hunk.rightCount && std::ranges::equal(base.mid(hunk.leftStart, hunk.leftCount),
                                                                   lines.mid(hunk.rightStart, hunk.rightCount), {}, end, end);
}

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

// Something was written at one place, and nothing taken away.
bool isGrown(const QStringList& before, const QStringList& after) {
    const QString old = before.join(u'\n'), fresh = after.join(u'\n');
    const auto start = std::ranges::mismatch(old, fresh).in1 - old.begin();
    const auto end = std::mismatch(old.rbegin(), old.rend(), fresh.rbegin(), fresh.rend()).first - old.rbegin();
    return start + end >= old.size() && fresh.size() >= old.size();
}

// What the next letter would stand behind. However far a line is indented, that is its start.
QChar inFrontOf(const QStringList& lines, const LinePosition& place) {
    const QStringView front = QStringView(lines[place.line]).first(place.column);
    if (isBlank(front)) return u'\n';
    return front.back().isSpace() ? u' ' : front.back() == u'\'' ? u'"' : front.back();
}

// They have taken away what somebody has typed last, say a blank or a comma: the next word would stick to the one before.
bool takesPlaceOf(const LinePosition& caret, const QStringList& ours, const QStringList& theirs) {
    if (theirs.isEmpty()) return true;
    const LinePosition now = TextVersions(ours, theirs).follow(caret);
    const QChar front = inFrontOf(ours, caret);
    const auto isFree = [](const QStringList& lines, const LinePosition& place) {
        const QString& line = lines[place.line];
        return place.column == line.size() || line[place.column].isSpace();
    };
    return front != inFrontOf(theirs, now) || (front.isSpace() && isFree(ours, caret) && !isFree(theirs, now));
}

}  // namespace

std::optional<QList<TheirChange>> theirChanges(const QStringList& base, const QStringList& ours, const QStringList& theirs,
                                               std::optional<LinePosition> caret) {
    const TextVersions our(base, ours), their(base, theirs);
    if (!our.changes() || !their.changes()) return {};
    QList<Hunk> own = *our.changes();
    const QList<Hunk>& other = *their.changes();
    own.removeIf([&](const Hunk& hunk) { return differsBehindLinesOnly(base, ours, hunk); });

    QList<TheirChange> result;
    Range mine, yours;                             // the changes that meet
    while (yours.to < other.size()) {
        Range lines = other[yours.to].lines(Side::left);
        yours = {yours.to, yours.to + 1};
        while (mine.to < own.size() && own[mine.to].leftEnd() <= lines.from && !touches(own[mine.to].lines(Side::left), lines))
            ++mine.to;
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
        const QStringList gone = ours.mid(here.from, here.length()), text = theirs.mid(there.from, there.length());
        if (gone == text) continue;
        const bool isFormatting = std::all_of(other.begin() + yours.from, other.begin() + yours.to,
                                              [&](const Hunk& hunk) { return their.saysTheSame(hunk); });
        const bool holdsCaret = caret && here.contains(caret->line);
        const bool isBeingWritten = !mine.isEmpty() ||
                                    (holdsCaret && takesPlaceOf({caret->line - here.from, caret->column}, gone, text));
        if (isFormatting && isBeingWritten) continue;
        // Where theirs goes on with what was written here, nobody loses a word.
        const bool isContested = !mine.isEmpty() && !(isGrown(base.mid(lines.from, lines.length()), gone) && isGrown(gone, text));
        using Kind = TheirChange::Kind;
        const Kind kind = isContested ? Kind::Contested : isFormatting ? Kind::Formatting : Kind::Plain;
        result.append({{here.from, here.length(), there.length()}, gone, text, kind});
    }
    return result;
}

}  // namespace qorv
