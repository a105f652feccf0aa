#include "editing/TextJoin.h"

#include "diff/SequenceDiff.h"
#include "diff/TextVersions.h"
#include "diff/splice.h"

#include <algorithm>
#include <ranges>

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

bool isOfWord(QChar c) { return c.isSurrogate() || (c.unicode() < 0x2E80 && c.isLetterOrNumber()); }

struct Words {                                     // and each sign between them
    std::vector<qsizetype> starts;                 // the end of the text is the last one
    std::vector<quint64> values;

    explicit Words(QStringView text) {
        for (qsizetype end = 0; end < text.size();) {
            const qsizetype start = end++;
            while (isOfWord(text[start]) && end < text.size() && isOfWord(text[end])) ++end;
            starts.push_back(start);
            values.push_back(qHash(text.sliced(start, end - start)));
        }
        starts.push_back(text.size());
    }
};

// Where theirs goes into our text. What goes on with a line stays in front of the lines that come behind it.
QList<Addition> besideOurs(const QString& before, const QList<Addition>& ours, const QList<Addition>& theirs) {
    const auto restOfLine = [](const QString& text) { return text.contains(u'\n') ? text.indexOf(u'\n') : text.size(); };
    QList<Addition> all;
    qsizetype growth = 0;
    auto own = ours.begin();
    for (const auto& [at, text] : theirs) {
        for (; own != ours.end() && own->at < at; ++own) growth += own->text.size();
        const bool isLineEnd = at == before.size() || before[at] == u'\n', isLineStart = at == 0 || before[at - 1] == u'\n';
        if (own == ours.end() || own->at != at || !isLineEnd) {
            all.append({at + growth, text});
            continue;
        }
        const qsizetype ourRest = restOfLine(own->text), rest = restOfLine(text);
        const bool fillBoth = isLineStart && ourRest > 0 && rest > 0;      // an empty line
        if (rest > 0) all.append({at + growth, text.first(rest) + (fillBoth ? "\n" : "")});
        if (rest < text.size()) all.append({at + growth + ourRest, text.sliced(rest)});
    }
    return all;
}

QList<TheirChange> changesFor(const QList<Addition>& additions, QStringList lines, int start) {
    QList<TheirChange> all;
    for (const auto& [at, text] : additions | std::views::reverse) {
        int line = 0;
        qsizetype column = at;
        while (column > lines[line].size()) column -= lines[line++].size() + 1;
        const QString before = lines[line];
        const QStringList after = QString(before).insert(column, text).split(u'\n');
        splice(lines, line, 1, after);
        all.prepend({{start + line, 1, int(after.size())}, {before}, after, TheirChange::Kind::Plain, int(column)});
    }
    return all;
}

// None: one of both has taken something away.
std::optional<QList<TheirChange>> withBothAdditions(const QStringList& before, const QStringList& ours,
                                                    const QStringList& theirs, int start) {
    if (before.isEmpty()) return QList<TheirChange>{{{start, 0, int(theirs.size())}, {}, theirs}};
    if (ours.isEmpty() || theirs.isEmpty()) return {};
    const QString old = before.join(u'\n');
    const auto own = additions(old, ours.join(u'\n')), other = additions(old, theirs.join(u'\n'));
    if (!own || !other) return {};
    return changesFor(besideOurs(old, *own, *other), ours, start);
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

std::optional<QList<Addition>> additions(QStringView before, QStringView after) {
    constexpr int mostWords = 1000;                // that differ
    const Words old(before), fresh(after);
    const auto common = commonElements(old.values, fresh.values, mostWords);
    if (!common) return {};
    QList<Addition> all;
    const auto add = [&](qsizetype at, const QString& text) {
        // New lines stand behind the one above, whichever line break was found to be the new one.
        const qsizetype lines = at > 0 && before[at - 1] == u'\n' ? text.lastIndexOf(u'\n') + 1 : 0;
        if (lines > 0) all.append({at - 1, u'\n' + text.first(lines - 1)});
        if (lines < text.size()) all.append({at, text.sliced(lines)});
    };
    for (size_t left = 0, right = 0;; ++left, ++right) {
        const qsizetype start = old.starts[left], freshStart = fresh.starts[right];
        while (left < common->left.size() && !common->left[left]) ++left;
        while (right < common->right.size() && !common->right[right]) ++right;
        const QStringView was = before.sliced(start, old.starts[left] - start);
        const QStringView now = after.sliced(freshStart, fresh.starts[right] - freshStart);
        // A word may have grown too, at one place or at both ends.
        const qsizetype same = std::ranges::mismatch(was, now).in1 - was.begin(), growth = now.size() - was.size();
        const qsizetype whole = now.indexOf(was);
        if (growth >= 0 && now.endsWith(was.sliced(same))) {
            add(start + same, now.sliced(same, growth).toString());
        } else if (whole >= 0) {
            add(start, now.first(whole).toString());
            add(start + was.size(), now.sliced(whole + was.size()).toString());
        } else {
            return {};
        }
        if (left == common->left.size()) return all;
    }
}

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
        // An older version of what theirs holds by now, as after a crash.
        const QStringList before = base.mid(lines.from, lines.length());
        const bool isGoneOnWith = !holdsCaret && isGrown(before, gone) && isGrown(gone, text);
        if (!mine.isEmpty() && !isGoneOnWith) {
            if (const auto both = withBothAdditions(before, gone, text, here.from)) {
                result += *both;
                continue;
            }
        }
        using Kind = TheirChange::Kind;
        const Kind kind = !mine.isEmpty() && !isGoneOnWith ? Kind::Contested : isFormatting ? Kind::Formatting : Kind::Plain;
        result.append({{here.from, here.length(), there.length()}, gone, text, kind});
    }
    // Beside much that is new an empty line finds another partner, and lines seem to be gone that only stand elsewhere.
    constexpr qsizetype mostText = 100'000;
    const auto isLong = [](const QStringList& lines) { return lines.join(QString()).size() > mostText; };
    const auto takesAway = [&](const QStringList& version, const QList<Hunk>& changes) {
        return std::ranges::any_of(changes, [&](const Hunk& hunk) {
            return hunk.leftCount > 0 && !additions(base.mid(hunk.leftStart, hunk.leftCount).join(u'\n'),
                                                    version.mid(hunk.rightStart, hunk.rightCount).join(u'\n'));
        });
    };
    if (own.isEmpty() || isLong(ours) || isLong(theirs) || !(takesAway(ours, own) || takesAway(theirs, other))) return result;
    const auto both = withBothAdditions(base, ours, theirs, 0);
    return both ? *both : result;
}

}  // namespace qorv
