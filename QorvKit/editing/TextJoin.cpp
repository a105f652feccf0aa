#include "editing/TextJoin.h"

#include "diff/SequenceDiff.h"
#include "diff/TextVersions.h"
#include "diff/commonends.h"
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
    const auto [start, end] = commonEnds(old, fresh);
    return start + end == old.size();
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

struct WordChange {
    qsizetype at, length;                          // of what has gone, in the text as it was before
    QString text;                                  // now in its place

    qsizetype end() const { return at + length; }
    bool isAddition() const { return length == 0; }
};

// None: the versions have too little in common.
std::optional<QList<WordChange>> wordChanges(QStringView before, QStringView after) {
    constexpr int mostWords = 1000;                // that differ
    const Words old(before), fresh(after);
    const auto common = commonElements(old.values, fresh.values, mostWords);
    if (!common) return {};
    QList<WordChange> all;
    const auto add = [&](qsizetype at, const QString& text) {
        // New lines stand behind the one above, whichever line break was found to be the new one.
        const qsizetype lines = at > 0 && before[at - 1] == u'\n' ? text.lastIndexOf(u'\n') + 1 : 0;
        if (lines > 0) all.append({at - 1, 0, u'\n' + text.first(lines - 1)});
        if (lines < text.size()) all.append({at, 0, text.sliced(lines)});
    };
    bool isSimilar = false;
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
            all.append({start, was.size(), now.toString()});
        }
        if (left == common->left.size()) break;
        isSimilar = isSimilar || before[old.starts[left]].isLetterOrNumber();
    }
    if (!isSimilar && !std::ranges::all_of(all, &WordChange::isAddition)) return {};
    return all;
}

bool onlyAdds(const QStringList& before, const QStringList& after) {
    const auto changes = wordChanges(before.join(u'\n'), after.join(u'\n'));
    return changes && std::ranges::all_of(*changes, &WordChange::isAddition);
}

enum class Meeting {                               // of what ours and theirs have changed
    None,
    Blanks,                                        // theirs has taken away what our words stand behind or in front of
    Words,                                         // the same ones, or what the other's words belong to
};

Meeting meeting(const QString& before, const WordChange& ours, const WordChange& theirs) {
    if (ours.end() < theirs.at || theirs.end() < ours.at || (ours.isAddition() && theirs.isAddition())) return Meeting::None;
    if (ours.end() > theirs.at && theirs.end() > ours.at) return Meeting::Words;
    if (theirs.text.isEmpty() && isBlank(QStringView(before).sliced(theirs.at, theirs.length))) return Meeting::Blanks;
    if (ours.isAddition() && isBlank(ours.text)) return Meeting::None;       // the caret, or the blank before the next word
    // What goes may come back, as with another branch, and goes in front of it then.
    if (ours.isAddition() && theirs.text.isEmpty() && ours.at == theirs.end()) return Meeting::None;
    if (ours.text.isEmpty() || theirs.text.isEmpty()) return Meeting::Words;
    const bool isOursFirst = ours.end() <= theirs.at;
    const QString &first = isOursFirst ? ours.text : theirs.text, &second = isOursFirst ? theirs.text : ours.text;
    return isOfWord(first.back()) && isOfWord(second.front()) ? Meeting::Words : Meeting::None;
}

// Words and signs, each with the blanks in front of it.
struct Pieces {
    std::vector<qsizetype> starts;                 // the end of the text is the last one
    std::vector<quint64> values;

    explicit Pieces(QStringView text) {
        const Words words(text);
        for (size_t i = 0; i < words.values.size(); ++i) {
            const qsizetype start = words.starts[i];
            const bool isBehindBlanks = start > 0 && text[start - 1].isSpace();
            if (!isBehindBlanks) starts.push_back(start);
        }
        starts.push_back(text.size());
        for (size_t i = 0; i + 1 < starts.size(); ++i) values.push_back(qHash(text.sliced(starts[i], starts[i + 1] - starts[i])));
    }
};

// Both have added something at one place. What of theirs is missing in ours: they may have read an earlier save of it, which is
// to be there once. None: they begin with other words, or are lines of which each has words of its own.
std::optional<QList<WordChange>> missingIn(const QString& ours, const QString& theirs, bool areLines) {
    constexpr int mostPieces = 1000;
    const Pieces own(ours), other(theirs);
    const auto common = commonElements(own.values, other.values, mostPieces);
    if (!common || own.values.empty() || other.values.empty()) return {};
    if (own.values.front() != other.values.front() && !ours.startsWith(theirs)) return {};
    QList<WordChange> all;
    bool isSimilar = false, hasMore = false;       // ours
    for (size_t left = 0, right = 0;; ++left, ++right) {
        const qsizetype start = own.starts[left], otherStart = other.starts[right];
        while (left < common->left.size() && !common->left[left]) ++left;
        while (right < common->right.size() && !common->right[right]) ++right;
        const QStringView here = QStringView(ours).sliced(start, own.starts[left] - start);
        const QStringView there = QStringView(theirs).sliced(otherStart, other.starts[right] - otherStart);
        const bool hasGrown = here.startsWith(there);          // a word that was half typed then
        hasMore = hasMore || !here.isEmpty();
        if (!there.isEmpty() && !hasGrown) all.append({start, 0, there.toString()});
        isSimilar = isSimilar || (hasGrown && std::ranges::any_of(there, isOfWord));
        if (left == common->left.size()) break;
        const QStringView piece = QStringView(ours).sliced(own.starts[left], own.starts[left + 1] - own.starts[left]);
        isSimilar = isSimilar || std::ranges::any_of(piece, isOfWord);
    }
    const bool areOthers = areLines && hasMore && !all.isEmpty();
    return isSimilar && !areOthers ? std::optional(all) : std::nullopt;
}

// Where theirs goes into our text. What goes on with a line stays in front of the lines that come behind it.
QList<WordChange> besideOurs(const QString& before, const QList<WordChange>& ours, const QList<WordChange>& theirs) {
    const auto restOfLine = [](const QString& text) { return text.contains(u'\n') ? text.indexOf(u'\n') : text.size(); };
    QList<WordChange> all;
    qsizetype growth = 0;
    auto own = ours.begin();
    for (const auto& [at, length, text] : theirs) {
        const auto isInFront = [&](const WordChange& other) {
            return other.at < at || (other.at == at && other.isAddition() && length > 0);
        };
        for (; own != ours.end() && isInFront(*own); ++own) growth += own->text.size() - own->length;
        const bool isLineEnd = at == before.size() || before[at] == u'\n', isLineStart = at == 0 || before[at - 1] == u'\n';
        const bool meet = length == 0 && own != ours.end() && own->at == at && own->isAddition();
        if (const auto missing = meet ? missingIn(own->text, text, false) : std::nullopt) {
            for (const WordChange& change : *missing) all.append({at + growth + change.at, 0, change.text});
            continue;
        }
        if (!meet || !isLineEnd) {
            all.append({at + growth, length, text});
            continue;
        }
        const qsizetype ourRest = restOfLine(own->text), rest = restOfLine(text);
        const bool fillBoth = isLineStart && ourRest > 0 && rest > 0;      // an empty line
        if (rest > 0) all.append({at + growth, 0, text.first(rest) + (fillBoth ? "\n" : "")});
        if (rest < text.size()) all.append({at + growth + ourRest, 0, text.sliced(rest)});
    }
    return all;
}

QList<TheirChange> changesFor(const QList<WordChange>& changes, QStringList lines, int start) {
    QList<TheirChange> all;
    for (const auto& [at, length, text] : changes | std::views::reverse) {
        int line = 0;
        qsizetype column = at, end = at + length;
        while (column > lines[line].size()) column -= lines[line].size() + 1, end -= lines[line++].size() + 1;
        int count = 1;
        for (qsizetype size = lines[line].size(); end > size; size += lines[line + count++].size() + 1) {}
        const QStringList before = lines.mid(line, count);
        const QStringList after = before.join(u'\n').replace(column, length, text).split(u'\n');
        splice(lines, line, count, after);
        all.prepend({.lines = {start + line, count, int(after.size())}, .gone = before, .text = after,
                     .part = TheirChange::Part{int(column), length}});
    }
    return all;
}

// None: both have changed the same words. `caret`: in our text, if nothing was typed there since.
std::optional<QList<TheirChange>> withBothChanges(const QStringList& before, const QStringList& ours, const QStringList& theirs,
                                                  int start, std::optional<LinePosition> caret = {}) {
    if (before.isEmpty()) {
        if (const auto missing = missingIn(ours.join(u'\n'), theirs.join(u'\n'), true)) return changesFor(*missing, ours, start);
        return QList<TheirChange>{{{start, 0, int(theirs.size())}, {}, theirs}};
    }
    if (ours.isEmpty() || theirs.isEmpty()) return {};
    const QString old = before.join(u'\n');
    auto own = wordChanges(old, ours.join(u'\n'));
    auto other = wordChanges(old, theirs.join(u'\n'));
    if (!own || !other) return {};
    if (caret) own->append({ours.first(caret->line).join(u'\n').size() + (caret->line > 0) + caret->column, 0, {}});
    const auto meets = [&](const WordChange& change, Meeting how) {
        return std::ranges::any_of(*own, [&](const WordChange& our) { return meeting(old, our, change) == how; });
    };
    if (std::ranges::any_of(*other, [&](const WordChange& change) { return meets(change, Meeting::Words); })) return {};
    other->removeIf([&](const WordChange& change) { return meets(change, Meeting::Blanks); });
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

// What has changed in a text of which too many lines differ to compare them all. Where it has as many as before, each has its
// place: a name was exchanged, say. Then those that ours has changed stand for themselves.
QList<Hunk> manyChanges(const QStringList& base, const QStringList& theirs, const QList<Hunk>& ours) {
    const auto [start, end] = commonEnds(base, theirs);
    const Hunk whole{start, int(base.size()) - start - end, start, int(theirs.size()) - start - end};
    if (whole.leftCount != whole.rightCount) return {whole};
    QList<Hunk> all;
    int from = start;
    const auto addUntil = [&](int to) {
        to = std::clamp(to, from, whole.leftEnd());
        if (base.mid(from, to - from) != theirs.mid(from, to - from)) all.append({from, to - from, from, to - from});
        from = to;
    };
    for (const Hunk& own : ours) {
        addUntil(own.leftStart);
        addUntil(own.leftEnd());
    }
    addUntil(whole.leftEnd());
    return all;
}

}  // namespace

std::optional<QList<TheirChange>> theirChanges(const QStringList& base, const QStringList& ours, const QStringList& theirs,
                                               std::optional<LinePosition> caret) {
    const TextVersions our(base, ours), their(base, theirs);
    if (!our.changes()) return {};
    QList<Hunk> own = *our.changes();
    const QList<Hunk> other = their.changes() ? *their.changes() : manyChanges(base, theirs, own);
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
        const auto place = holdsCaret && mine.isEmpty() ? std::optional(LinePosition{caret->line - here.from, caret->column})
                                                        : std::nullopt;
        const bool isBeingWritten = !mine.isEmpty() || (place && takesPlaceOf(*place, gone, text));
        if (isFormatting && isBeingWritten) continue;
        // An older version of what theirs holds by now, as after a crash.
        const QStringList before = base.mid(lines.from, lines.length());
        const bool isGoneOnWith = !holdsCaret && isGrown(before, gone) && isGrown(gone, text);
        if (isBeingWritten && !isGoneOnWith) {
            if (const auto both = withBothChanges(before, gone, text, here.from, place)) {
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
            return hunk.leftCount > 0 && !onlyAdds(base.mid(hunk.leftStart, hunk.leftCount),
                                                   version.mid(hunk.rightStart, hunk.rightCount));
        });
    };
    if (own.isEmpty() || isLong(ours) || isLong(theirs) || !(takesAway(ours, own) || takesAway(theirs, other))) return result;
    return onlyAdds(base, ours) && onlyAdds(base, theirs) ? withBothChanges(base, ours, theirs, 0).value_or(result) : result;
}

QStringList withChanges(QStringList lines, const QList<TheirChange>& changes) {
    for (const TheirChange& change : changes | std::views::reverse)
        splice(lines, change.lines.start, change.lines.removed, change.text);
    return lines;
}

std::optional<QByteArray> joinedVersions(const QByteArray& base, const QByteArray& ours, const QByteArray& theirs) {
    if (ours == base || ours == theirs) return theirs;
    if (theirs == base) return ours;
    const auto before = EditableText::decode(base), own = EditableText::decode(ours), other = EditableText::decode(theirs);
    if (!before || !own || !other || own->crlf || other->crlf) return {};
    const auto changes = theirChanges(before->lines, own->lines, other->lines, {});
    const auto isContested = [](const TheirChange& change) { return change.kind == TheirChange::Kind::Contested; };
    if (!changes || std::ranges::any_of(*changes, isContested)) return {};
    TextFormat format = own->format;
    if (before->format.finalNewline != other->format.finalNewline) format.finalNewline = other->format.finalNewline;
    return EditableText::encode(withChanges(own->lines, *changes), format, {});
}

// Leaves the lines between the first and the last that differ.
static void dropCommonEnds(QByteArrayView& one, QByteArrayView& other) {
    const qsizetype start = std::ranges::mismatch(one, other).in1 - one.begin();
    const qsizetype line = one.first(start).lastIndexOf('\n') + 1;
    one = one.sliced(line);
    other = other.sliced(line);
    const qsizetype end = std::ranges::mismatch(one | std::views::reverse, other | std::views::reverse).in1 - one.rbegin();
    const qsizetype firstEnd = one.last(end).indexOf('\n');
    if (firstEnd < 0) return;
    one.chop(end - firstEnd);
    other.chop(end - firstEnd);
}

qsizetype differenceBetween(QByteArrayView before, QByteArrayView after) {
    dropCommonEnds(before, after);
    const QString old = QString::fromUtf8(before), fresh = QString::fromUtf8(after);
    qsizetype all = 0;
    for (const auto& [at, length, text] : wordChanges(old, fresh).value_or(QList<WordChange>{{0, old.size(), fresh}})) {
        const QStringView was = QStringView(old).sliced(at, length);
        const auto [start, end] = commonEnds(was, QStringView(text));
        all += length + text.size() - 2 * (start + end);
    }
    return all;
}

}  // namespace qorv
