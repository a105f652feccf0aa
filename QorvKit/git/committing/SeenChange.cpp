/*
 * Carries a choice of left-out lines along while the file changes, with keyed hashes in place of
 * texts. `of` and `ofWhole` take down changed lines; `in` lists those of a later version under the
 * same key, pairs them with the earlier ones and hands the choice on. If nothing stays out there,
 * the earlier state is returned, marked as away, so that a later call can still find its lines.
 * `besideEarlier` moves a choice onto an older commit, and `with` joins two choices.
 */
#include "git/committing/SeenChange.h"

#include "diff/SequenceDiff.h"
#include "git/committing/LeftOutLines.h"
#include "git/committing/PickedLines.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"

#include <QDateTime>
#include <QRandomGenerator>
#include <QVarLengthArray>

#include <algorithm>
#include <ranges>

namespace qorv {

namespace {

using WorkingTree::Sides;

// The first limits the words remembered in `gone`, the second the lines taken down of a whole
// file.
constexpr qsizetype mostGone = 500, mostOfWhole = 2000;

// Setting the lowest bit keeps a hash from being 0, which in `words` means a line without letters
// and digits.
quint64 hashOf(QStringView text, quint64 key) {
    return keyedHash(QByteArrayView(reinterpret_cast<const char*>(text.data()), 2 * text.size()), key) | 1;
}

// Within a hunk the removed lines come before the added ones, both by row. leaveOut and `with`
// rely on this order. Lines of either side get the hunk's range in the old text.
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

// The verdicts lie in two lists, one for each side, in the order of the lines. Each list needs an
// entry for every line of its side.
void leaveOut(QList<SeenLine>& lines, const Verdicts& verdicts) {
    for (auto old = verdicts.removed.begin(), fresh = verdicts.added.begin(); SeenLine & line : lines)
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
    // "a+b" and "a + b" differ in `text` but share `words`. "return;" has 6 letters and is not
    // telling; "if (ready) return;" has 13 and is.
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
    SeenChange change{.oldSize = wholeFile, .key = key};
    // A list that reaches the limit may have been cut, which is why countCommon takes it as not
    // known. The first byte is the sign, so no line may be empty.
    for (const QByteArrayView text : changedLines.first(std::min(changedLines.size(), mostOfWhole))) {
        change.lines.append(SeenLine::of(pathFromBytes(text.sliced(1)), key));
        change.lines.last().isRemoved = text.startsWith('-');
        change.lines.last().isOut = true;
    }
    return change;
}

SeenChange SeenChange::away() const {
    SeenChange change = *this;
    // A change that is away already keeps its first date, so repeated looks do not put off the end
    // in isLongAway.
    if (awaySince == 0) change.awaySince = QDateTime::currentSecsSinceEpoch();
    return change;
}

bool SeenChange::isLongAway() const {
    constexpr qint64 longest = 90 * 24 * 3600;
    return awaySince != 0 && QDateTime::currentSecsSinceEpoch() - awaySince > longest;
}

SeenChange SeenChange::against(const QString& commit, const QString& path) const {
    SeenChange change = *this;
    change.head = commit;
    change.committedPath = path;
    return change;
}

QList<SeenChange> SeenChange::allAway() const {
    QList<SeenChange> all = waiting;
    if (awaySince == 0 || std::ranges::none_of(lines, &SeenLine::isOut)) return all;
    all.append(*this);
    // The copy gives up its own `waiting`, which is in the result already; so the list stays flat.
    all.last().waiting.clear();
    return all;
}

QList<SeenChange> SeenChange::parts() const {
    if (!besideTakenBack.isEmpty()) return besideTakenBack;
    SeenChange alone = *this;
    alone.waiting.clear();
    return {alone};
}

// Without those that somebody has committed since, as an agent does with all that is there. Whatever else is changed now has not
// taken their place.
static QList<SeenLine> notCommitted(const QList<SeenLine>& lines, const QList<SeenLine>& now, const QSet<quint64>& committed) {
    // An added line counts as committed when the old text has it now, a removed one when the old
    // text has lost it. Short lines stay in, since finding them elsewhere proves little.
    QSet<quint64> changed;
    for (const SeenLine& line : now) changed.insert(line.text);
    QList<SeenLine> rest = lines;
    rest.removeIf([&](const SeenLine& line) {
        return line.isTelling && !changed.contains(line.text) && committed.contains(line.text) != line.isRemoved;
    });
    return rest;
}

SeenChange SeenChange::in(const Sides& later) const {
    SeenChange now = *this;
    now.lines = linesOf(later, key);
    now.oldSize = int(later.oldText.size());
    const auto stillHolds = [&](const SeenLine& line) {
        return !line.isRemoved || hashOf(later.oldText.value(line.line), key) == line.text;
    };
    // The old text itself is not stored, so it is judged by its number of lines and by the removed
    // lines at their rows.
    const bool hasSameOldText = now.oldSize == oldSize && std::ranges::all_of(lines, stillHolds);
    QSet<quint64> back(gone.begin(), gone.end());
    for (const SeenLine& line : lines)             // where such a line was copied, the copy stays out as well
        if (line.isOut && line.isTelling) back.insert(sidedWords(line));

    std::optional<QSet<quint64>> newOldText;
    if (!hasSameOldText) newOldText.emplace();
    for (const QString& text : newOldText ? later.oldText : QStringList()) newOldText->insert(hashOf(text, key));
    const QList<SeenLine> before = hasSameOldText ? lines : notCommitted(lines, now.lines, *newOldText);
    const LinePairs removed(sideOf(before, true), sideOf(now.lines, true), newOldText);
    const LinePairs added(sideOf(before, false), sideOf(now.lines, false), newOldText);
    // The old half of a changed line is there with whatever comes in its place.
    const auto isAdded = [](const SeenLine& line) { return line.isOut && !line.isRemoved; };
    const auto isBack = [&](size_t i) {
        return (added.isFound(i) && added.wasOut(i)) || back.contains(sidedWords(added.now[i]));
    };
    // A change that is away stays as it is, date included, until one of its added lines is back.
    // If only removed lines were left out, there is none to wait for, and the verdicts below
    // decide.
    if (awaySince != 0 && std::ranges::any_of(lines, isAdded) &&
        std::ranges::none_of(std::views::iota(size_t(0), added.now.size()), isBack))
        return *this;
    leaveOut(now.lines, judge(later, removed, added, {.words = back, .emptyLine = hashOf({}, key), .isAway = awaySince != 0}));

    // This returns the earlier lines and not those of `now`, which would have nothing left to
    // search for.
    if (std::ranges::none_of(now.lines, &SeenLine::isOut)) return away();
    now.awaySince = 0;
    QSet<quint64> here;
    for (const SeenLine& line : std::as_const(now.lines)) here.insert(sidedWords(line));
    // Telling lines that were left out and are missing now go to the end of `gone`, and words that
    // are here again leave it. The cut keeps the end, so of 510 the 10 oldest go.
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
    // Removed lines have other rows in the earlier old text and must be followed there. Added
    // lines are matched by row below, which needs the same new text in both versions.
    removed = follow(removed, last.oldText, earlier.oldText);

    SeenChange now = *this;
    now.lines = linesOf(earlier, key);
    now.oldSize = int(earlier.oldText.size());
    Verdicts verdicts;
    for (const SeenLine& line : std::as_const(now.lines)) {
        if (line.isRemoved) verdicts.removed.push_back({removed.contains(line.line), false});
        else verdicts.added.push_back({added.contains(line.line), true});
    }
    verdicts.joinHalves(earlier, true);
    leaveOut(now.lines, verdicts);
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
    // Rows and sides must agree throughout before the two can be joined line by line. If not,
    // `isOut` becomes true for all lines, and the other list, which may be shorter, is not
    // indexed.
    const bool isSame = std::ranges::equal(lines, other.lines, {}, placeOf, placeOf);
    SeenChange both = *this;
    for (qsizetype i = 0; i < lines.size(); i++) both.lines[i].isOut |= !isSame || other.lines[i].isOut;
    if (besideTakenBack.isEmpty() && other.besideTakenBack.isEmpty()) return both;

    const bool isFirst = !besideTakenBack.isEmpty();
    // The side that has parts gives the first ones, which keeps their order. A part of the other
    // joins the one with the same `head`, or goes to the end.
    both.besideTakenBack = (isFirst ? *this : other).parts();
    for (const SeenChange& part : (isFirst ? other : *this).parts()) {
        const auto same = std::ranges::find(both.besideTakenBack, part.head, &SeenChange::head);
        if (same == both.besideTakenBack.end()) both.besideTakenBack.append(part);
        else *same = same->with(part);
    }
    return both;
}

// How many of these lines of one change the other has, too. None: they are not known.
static std::optional<qsizetype> countCommon(const SeenChange& change, const SeenChange& other, const auto& isMeant) {
    const auto isKnown = [](const SeenChange& each) { return !each.lines.isEmpty() && each.lines.size() < mostOfWhole; };
    if (!isKnown(change) || !isKnown(other)) return {};
    QSet<quint64> texts[2];
    // Lines without letters, such as "}", have no words and are compared by their text. The two
    // sets keep removed and added lines apart.
    for (const SeenLine& line : other.lines) texts[line.isRemoved].insert(line.words ? line.words : line.text);
    return std::ranges::count_if(change.lines, [&](const SeenLine& line) {
        return isMeant(line) && texts[line.isRemoved].contains(line.words ? line.words : line.text);
    });
}

bool SeenChange::hasNothingOf(const SeenChange& whole) const {
    // The old half of a changed line is there with whatever comes in its place.
    const bool onlyRemoves = std::ranges::all_of(whole.lines, &SeenLine::isRemoved);
    // A count that is not known does not equal 0, so the answer is then false.
    return countCommon(*this, whole, [&](const SeenLine& line) { return onlyRemoves || !line.isRemoved; }) == 0;
}
bool SeenChange::hasMoreThan(const SeenChange& whole) const {
    // An unknown count is replaced by the full number, which again gives false. With 5 lines, of
    // which the other has 3, it is true.
    return countCommon(*this, whole, [](const SeenLine&) { return true; }).value_or(lines.size()) < lines.size();
}

}  // namespace qorv
