/*
 * Finds which lines of two versions of a text belong together and carries a place from the first
 * to the second. The constructor starts with one hunk over everything and narrows it in three
 * passes: equal lines, lines with the same words, blank lines. Each pass works on the hunks that
 * the one before left, through commonElements and apart. follow shifts a place outside the hunks
 * by whole lines; for one inside, followInside compares characters. Where the versions differ too
 * much there are no hunks, and the line number stays as far as the second text reaches.
 */
#include "diff/TextVersions.h"

#include "diff/SequenceDiff.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace qorv {

namespace {

constexpr int mostEdits = 1000;                    // lines; with more it is another text
constexpr int mostCharacters = 2000;               // that differ within one change

bool isQuote(QChar c) { return c == u'"' || c == u'\''; }
// further up, as in Chinese, each sign is a word
bool isLetter(QChar c) { return c == u'_' || (c.unicode() < 0x2E80 && c.isLetterOrNumber()); }
bool isVisible(QChar c) { return !c.isSpace(); }
bool isOfWords(QChar c) { return isVisible(c) && !isQuote(c) && !QStringView(u"()[]{},;").contains(c); }

QString only(bool (*counts)(QChar), const QStringList& lines, const Range& range) {
    QString text;
    for (int line = range.from; line < range.to; ++line)
        for (const QChar c : lines[line])
            if (counts(c)) text += c;
    return text;
}

// The text without blanks, quotes and brackets. Of lines that have nothing else, a lone "}" say, the brackets count.
QString said(const QStringList& lines, const Range& range) {
    // Lines are joined without a break, so a statement wrapped in another way says the same:
    // "f(a," and "b)" give "fab", as "f(a, b)" does.
    const QString words = only(isOfWords, lines, range);
    return words.isEmpty() ? only(isVisible, lines, range) : words;
}

// By what lines are recognised in the other version. None: such a line can't be told from others.
using Telling = std::optional<quint64> (*)(const QString& line);

bool isBlank(const QString& line) { return std::ranges::none_of(line, isVisible); }
std::optional<quint64> text(const QString& line) {
    if (isBlank(line)) return {};
    return qHash(line);
}
std::optional<quint64> words(const QString& line) {
    if (isBlank(line)) return {};
    return qHash(said({line}, {0, 1}));
}
std::optional<quint64> emptiness(const QString& line) {
    if (!isBlank(line)) return {};
    // One value for all blank lines, so that they pair by their order alone.
    return 0;
}

// Lines that tell nothing are left out of the comparison, and `places` remembers where the others
// stood. For "a", "", "b" it holds 0 and 2; the flags true, false then become true, false, false
// in `among`.
struct TellingLines {
    std::vector<size_t> places;
    std::vector<quint64> values;

    TellingLines(const QStringList& lines, const Range& range, Telling telling) {
        for (int line = range.from; line < range.to; ++line) {
            const auto value = telling(lines[line]);
            if (!value) continue;
            places.push_back(size_t(line - range.from));
            values.push_back(*value);
        }
    }
    std::vector<bool> among(int all, const std::vector<bool>& common) const {
        std::vector<bool> result(static_cast<size_t>(all));
        for (size_t i = 0; i < places.size(); ++i) result[places[i]] = common[i];
        return result;
    }
};

// The visible characters of some lines. A letter is only the same as one in the same word: otherwise a place could end up in the
// middle of another word.
struct Characters {
    // In the order of the text, which the binary search in followInside needs.
    std::vector<LinePosition> starts;
    std::vector<quint64> values;

    Characters(const QStringList& lines, const Range& range) {
        for (int line = range.from; line < range.to; ++line) {
            const QString& text = lines[line];
            for (int column = 0; column < text.size();) {
                const int start = column;
                while (column < text.size() && isLetter(text[column])) ++column;
                // The hash of the whole word plus the offset within it is the value of a letter,
                // so the "c" of "cat" does not pair with that of "cats".
                const size_t word = column > start ? qHash(QStringView(text).sliced(start, column - start)) : 0;
                for (int at = start; at < column; ++at) add({line, at}, word + size_t(at - start));
                if (column == text.size()) break;
                const QChar c = text[column];
                if (isVisible(c)) add({line, column}, isQuote(c) ? u'"' : c.unicode());     // formatters exchange them
                ++column;
            }
        }
    }
    void add(LinePosition start, quint64 value) {
        starts.push_back(start);
        values.push_back(value);
    }
    int count() const { return int(starts.size()); }
    LinePosition behind(int index) const { return {starts[size_t(index)].line, starts[size_t(index)].column + 1}; }
};

// Where a common element of one side stands on the other.
int partner(int index, const std::vector<bool>& side, const std::vector<bool>& other) {
    auto left = std::count(side.begin(), side.begin() + index + 1, true);
    int found = -1;
    while (left > 0) left -= other[size_t(++found)];
    return found;
}

}  // namespace

TextVersions::TextVersions(const QStringList& first, const QStringList& second) : before(first), after(second) {
    QList<Hunk> hunks{{0, int(before.size()), 0, int(after.size())}};
    const auto pair = [&](Telling telling) {
        bool isPaired = false;
        // Takes the list and fills it anew. A hunk over the limit stays whole for the next pass.
        for (const Hunk& hunk : std::exchange(hunks, {})) {
            const TellingLines left(before, hunk.lines(Side::left), telling), right(after, hunk.lines(Side::right), telling);
            const auto common = commonElements(left.values, right.values, mostEdits);
            if (!common) hunks.append(hunk);
            else hunks += apart({left.among(hunk.leftCount, common->left), right.among(hunk.rightCount, common->right)}, hunk);
            isPaired |= common.has_value();
        }
        return isPaired || hunks.isEmpty();
    };
    // Both passes run, equal lines first, so that a line with merely the same words can't take the
    // partner of an equal one.
    const bool isSameText = pair(text), saysTheSame = pair(words);
    if (!isSameText && !saysTheSame) return;
    pair(emptiness);                               // last: empty lines are alike wherever they stand
    found = std::move(hunks);
}

QList<Hunk> TextVersions::apart(const CommonElements& common, const Hunk& within) const {
    QList<Hunk> result;
    int left = 0, right = 0;
    // Drops equal lines at the front, then records what is left. A pair matched by its words alone
    // thus leaves a hunk of one line on each side.
    const auto take = [&](int leftCount, int rightCount) {
        while (leftCount > 0 && rightCount > 0 && before[within.leftStart + left] == after[within.rightStart + right])
            ++left, ++right, --leftCount, --rightCount;
        if (leftCount + rightCount > 0)
            result.append({within.leftStart + left, leftCount, within.rightStart + right, rightCount});
        left += leftCount;
        right += rightCount;
    };
    const auto run = [](const std::vector<bool>& side, int from) {
        return int(std::find(side.begin() + from, side.end(), true) - side.begin()) - from;
    };
    for (;;) {
        take(run(common.left, left), run(common.right, right));
        // Both sides have equally many common lines, so the right has run out too.
        if (left == within.leftCount) return result;
        take(1, 1);
    }
}

bool TextVersions::saysTheSame(const Hunk& hunk) const {
    return said(before, hunk.lines(Side::left)) == said(after, hunk.lines(Side::right));
}

LinePosition TextVersions::follow(LinePosition place) const {
    int growth = 0;
    if (found) {
        for (const Hunk& hunk : *found) {
            if (place.line < hunk.leftStart) break;
            if (place.line < hunk.leftEnd()) return followInside(hunk, place);
            growth = hunk.rightEnd() - hunk.leftEnd();
        }
    }
    return {std::clamp(place.line + growth, 0, int(after.size()) - 1), place.column};
}

LinePosition TextVersions::followInside(const Hunk& hunk, LinePosition place) const {
    const auto endOf = [&](int line) { return LinePosition{line, int(after[line].size())}; };
    // Its lines are gone: the place goes to the start of the line that now stands there, or to the
    // end of the text.
    if (hunk.rightCount == 0) {
        const bool isAtEnd = hunk.rightStart > 0 && hunk.rightStart >= after.size();
        return isAtEnd ? endOf(hunk.rightStart - 1) : LinePosition{hunk.rightStart, 0};
    }
    const LinePosition start{hunk.rightStart, 0}, end = endOf(hunk.rightEnd() - 1);

    const Characters old(before, hunk.lines(Side::left)), fresh(after, hunk.lines(Side::right));
    const auto common = commonElements(old.values, fresh.values, mostCharacters);
    if (!common) return end;

    // The place lies between two characters, `last` and `next`. If one of them is gone, the nearest character that is left tells
    // where it stood.
    const int next = int(std::ranges::lower_bound(old.starts, place) - old.starts.begin()), last = next - 1;
    // Indexes beyond the ends count as common, which stops the loops below.
    const auto isCommon = [&](int index) { return index < 0 || index >= old.count() || common->left[size_t(index)]; };
    const auto now = [&](int index) {
        if (index < 0) return -1;
        return index < old.count() ? partner(index, common->left, common->right) : fresh.count();
    };
    int before = last, behind = next;
    while (!isCommon(before)) --before;
    while (!isCommon(behind)) ++behind;
    // If `last` is gone, the spot just in front of the partner of `behind` stands in for it;
    // `next` likewise gets the one after the partner of `before`.
    const int lastNow = before == last ? now(last) : now(behind) - 1, nextNow = behind == next ? now(next) : now(before) + 1;

    const bool touchesLast = last >= 0 && old.behind(last) == place;
    const bool touchesNext = next < old.count() && old.starts[size_t(next)] == place;
    // The character in front wins: when "()" becomes "(x)", a place at column 1 stays there,
    // before the x.
    if (touchesLast && lastNow >= 0) return fresh.behind(lastNow);
    if (touchesNext && nextNow < fresh.count()) return fresh.starts[size_t(nextNow)];

    // Keeps the distance from the start of the gap, but not past the next character. In "a   b",
    // column 3 is 2 behind the end of the a. If the line is now "  a b", the a ends at 3 and the b
    // stands at 4, so 5 is cut to 4.
    const LinePosition oldGap = last < 0 ? LinePosition{hunk.leftStart, 0} : old.behind(last);
    const LinePosition gap = lastNow < 0 ? start : fresh.behind(lastNow);
    const LinePosition gapEnd = lastNow + 1 < fresh.count() ? fresh.starts[size_t(lastNow + 1)] : end;
    const int line = std::min(gap.line + place.line - oldGap.line, gapEnd.line);
    const int column = place.column - (place.line == oldGap.line ? oldGap.column : 0) + (line == gap.line ? gap.column : 0);
    return {line, std::min(column, line == gapEnd.line ? gapEnd.column : endOf(line).column)};
}

}  // namespace qorv
