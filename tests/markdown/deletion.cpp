// What is deleted is what somebody sees: its letters go, and nothing that stands beside them becomes something else. To try more:
//
//     QORV_DELETIONS=1000000 build/tests/test-markdown --gtest_filter='Deletion.*'

#include "markdown/editor/Deletion.h"
#include "markdown/editor/LineCommands.h"
#include "markdown/editor/LineNeighbours.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkPairs.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/text.h"
#include "support/random_text.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

using test::Random;
using test::upTo;
using Kind = MarkdownDocument::Kind;

// `hasSigns`: some stand for themselves and look like marks.
QString randomWords(bool hasSigns, Random& random) {
    static const QStringList plain = {"alpha", "beta", "gamma", "(eta)", "mu,", "中文", "two words", "é", "c"};
    static const QStringList signs = {"2*3", "_x_y", "R&D;", "&lt;", "a < b>", "List<int>", "src/*.h", "a*b=c"};
    static const std::pair<QString, QString> marks[] = {
        {"**", "**"},
        {"*", "*"},
        {"~~", "~~"},
        {"`", "`"},
        {"[", "](http://x.org)"},
        {"<b>", "</b>"},
        {"***", "***"},
        {"$", "$"},
    };
    // upTo() can give its bound as well, so size - 1 is the last index and upTo(1, random) decides
    // between two. Without signs the && stops before that draw.
    const auto word = [&] {
        const QStringList& words = hasSigns && upTo(1, random) ? signs : plain;
        return words[upTo(int(words.size()) - 1, random)];
    };
    QStringList line;
    for (int count = 1 + upTo(4, random); count > 0; --count) {
        const auto& [open, close] = marks[upTo(int(std::size(marks)) - 1, random)];
        line << (upTo(2, random) ? word() : open + word() + (upTo(1, random) ? " " + word() : QString()) + close);
    }
    return line.join(' ');
}

// "%" stands for some words.
QString randomDocument(bool hasSigns, Random& random) {
    static const QStringList blocks = {
        "# %",
        "%\n===",
        "alpha\n%\n---",
        "- %\n- %\n  - %",
        "1. %\n2. %\n3. %",
        "```sh\nmake\n\n  test\n```",
        "> %\n> %",
        "> > %\n> > %\n> %",
        "> - %\n>   %\n> %",
        "\n10. %\n    %\n\n    %\n    - %",
        "- %\n  > %\n  > %",
        "- %\n%",
        "> ```\n> code\n> ```",
        "\n| one | two |\n|---|---|\n| a | % |\n| c | d |\n",
        "1. %\n   ```\n   code\n   ```\n2. %",
        "\n***\n",
        "- [ ] %\n- [x] %",
        "%",
        "%\n%",
    };
    QString text;
    for (int count = 3 + upTo(5, random); count > 0; --count)
        text += blocks[upTo(int(blocks.size()) - 1, random)] + (upTo(3, random) ? "\n\n" : "\n");
    // The search goes on at the place of the words just put in, not behind them. It comes to an
    // end because none of the words contains "%"; a new word with that sign would be replaced in
    // its turn, without end.
    for (qsizetype at = text.indexOf('%'); at >= 0; at = text.indexOf('%', at))
        text.replace(at, 1, randomWords(hasSigns, random));
    return text;
}

// What a reader sees, with the place of each letter.
std::vector<std::pair<Range, QString>> letters(const MarkdownDocument& document, const QString& text) {
    // plain.places runs parallel to plain.words: the i-th place is the range in the source for the
    // i-th character. Blanks are left out, so a space more or less between words does not count as
    // a difference.
    std::vector<std::pair<Range, QString>> result;
    const auto add = [&](Range place, QStringView letter) {
        if (!trim(letter).isEmpty()) result.emplace_back(place, letter.toString());
    };
    for (const Range& each : runningTexts(document, {0, int(text.size())})) {
        const PlainText plain = plainTextWithPlaces(document, text, each);
        for (qsizetype i = 0; i < plain.words.size(); ++i) add(plain.places[size_t(i)], QStringView(plain.words).sliced(i, 1));
    }
    // Code is gathered by itself, from contentStart on, so that the marks of a quote or an item
    // around it do not count as letters. Here a character is its own place in the source.
    for (const auto& line : document.lines)
        for (int at = line.contentStart; line.kind == Kind::code && at < line.range.to; ++at)
            add({at, at + 1}, QStringView(text).sliced(at, 1));
    // The code was added behind all running text, so the two are brought into the order of the
    // source. Letters that share a start keep their order, as the sort is stable.
    std::ranges::stable_sort(result, {}, [](const auto& each) { return each.first.from; });
    return result;
}

QString shown(const MarkdownDocument& document, const QString& text) {
    QString words;
    for (const auto& [place, letter] : letters(document, text)) words += letter;
    return words;
}

using Line = MarkdownDocument::Line;

// But those that may go along: a fence with its partner, an underline with its words, blank lines between them.
std::vector<Line> ownLines(const MarkdownDocument& document, int from, int to) {
    // from may be one past the last line, when a deletion ends in the last one; the span is then
    // empty. The lines are copied, because std::erase_if needs a container that it can shrink.
    const auto lines = std::span(document.lines).subspan(size_t(from), size_t(to - from));
    std::vector<Line> result(lines.begin(), lines.end());
    std::erase_if(result, [](const Line& line) {
        return line.kind == Kind::fenceOpen || line.kind == Kind::fenceClose || line.kind == Kind::setextUnderline ||
               line.kind == Kind::blank;
    });
    return result;
}

// gone is what was asked for, step is what the editor makes of it. The step may take more than the
// range, such as marks left around nothing, and it has no pieces when the deletion is refused.
struct Deleted {
    Range gone;
    MarkdownStep step;
};

// By a key beside the caret, or with a selection from there.
Deleted randomDeletion(const MarkdownDocument& document, const QString& text, Random& random) {
    const auto place = [&] {                       // where a caret comes to stand
        for (;;) {
            const int at = upTo(int(text.size()) - 1, random), line = document.lineIndex(at);
            const Kind kind = document.lines[size_t(line)].kind;
            const bool isText = kind == Kind::paragraph || kind == Kind::heading || kind == Kind::code || kind == Kind::blank;
            const bool isInCell = kind == Kind::tableRow && cellHolding(document, text, {at, at});
            if ((isText || isInCell) && at >= firstShown(document, text, line)) return at;
        }
    };
    // Of the values of way, 0 and 1 take a letter, 2 and 3 a word, the odd ones forward and the
    // even ones backward; 4 and 5 delete a selection between two places. The caret is drawn before
    // the way, and this order of draws decides what a seed stands for.
    const int caret = place(), way = upTo(5, random);
    if (way > 3) {
        const SelectionEnds ends = wholeLines(document, text, {caret, place()});
        const Range gone{std::min(ends.anchor, ends.head), std::max(ends.anchor, ends.head)};
        return {gone, Deletion::replace(document, text, gone, {})};
    }
    const auto reach = way < 2 ? Deletion::Reach::letter : Deletion::Reach::word;
    const bool isForward = way % 2;
    // Whole lines and markers come before letters: the key takes a letter or a word only when
    // there is no empty line to delete forward or no marker to delete backward.
    const auto byLine = isForward ? LineCommands::deleteEmptyLine(document, text, caret)
                                  : LineCommands::deleteMarker(document, text, caret);
    if (byLine) return {byLine->pieces.front().range, Deletion::apart(document, text, *byLine)};
    Range gone = isForward ? Deletion::behind(document, text, caret, reach) : Deletion::before(document, text, caret, reach);
    // In a table the reach ends at the cell: a word that would run over the pipe is cut off at the
    // edge of the cell's text.
    if (const auto cell = cellHolding(document, text, {caret, caret}))
        gone = {std::max(gone.from, cell->text.from), std::min(gone.to, cell->text.to)};
    return {gone, Deletion::replace(document, text, gone, {})};
}

// The lines that a deletion has not touched.
template <class Alike>
bool areOthersKept(const MarkdownDocument& document, const Range& gone, const MarkdownDocument& now, Alike areAlike) {
    // The lines that hold the two ends of the range belong to neither part. What is above is
    // compared from the top and what is below from the bottom, so the number of lines between them
    // may change freely.
    const auto above = ownLines(document, 0, document.lineIndex(gone.from)),
               below = ownLines(document, document.lineIndex(gone.to) + 1, int(document.lines.size())),
               all = ownLines(now, 0, int(now.lines.size()));
    // std::equal reads as many elements of the second sequence as the first one has, so the sizes
    // have to be compared before it.
    return above.size() <= all.size() && std::equal(above.begin(), above.end(), all.begin(), areAlike) &&
           below.size() <= all.size() && std::equal(below.rbegin(), below.rend(), all.rbegin(), areAlike);
}

bool areOfOneKind(const Line& one, const Line& other) { return one.kind == other.kind; }
bool haveOnePlace(const Line& one, const Line& other) {
    return one.kind == other.kind && one.listDepth == other.listDepth && one.quoteDepth == other.quoteDepth;
}

// Whether all else would be what it is if nothing but the range went, which lies in a line.
bool isEnough(const MarkdownDocument& document, const Range& gone, const QString& rest) {
    // The text before the range is the same in both documents, and so is the index of the line.
    // Removing the range alone is not enough where an underline would lose its words (a "---"
    // without them becomes a thematic break), where the line falls out of its list or quote, or
    // where it now opens a fence.
    const MarkdownDocument now(rest);
    const size_t line = size_t(document.lineIndex(gone.from));
    const Line &before = document.lines[line], &after = now.lines[line];
    const bool wasTitle = after.kind == Kind::blank && line + 1 < document.lines.size() &&
                          document.lines[line + 1].kind == Kind::setextUnderline;
    const bool isElsewhere = after.listDepth != before.listDepth || after.quoteDepth != before.quoteDepth;
    return !wasTitle && !isElsewhere && after.kind != Kind::fenceOpen && areOthersKept(document, gone, now, haveOnePlace);
}

// Signs that are left may be a mark of their own: "*a b*" without its "a" is an item.
bool hasNewMark(const MarkdownDocument& document, const Range& gone, const MarkdownDocument& now) {
    const int line = now.lineIndex(gone.from);
    const Kind kind = now.lines[size_t(line)].kind;
    return kind == Kind::html || kind == Kind::thematicBreak ||
           (beginsItem(now, line) && !beginsItem(document, document.lineIndex(gone.from)));
}

// A part of a mark that shows, or a tag.
bool isInSource(const MarkdownDocument& document, const Range& gone) {
    const Line& line = document.lines[size_t(document.lineIndex(gone.from))];
    const bool isInLine = gone.to <= line.range.to;
    // Touching a tag is enough, but of other marks the range has to lie wholly in the opening or
    // the closing part. In "**b**" the range from 1 to 2 is within a mark; the one from 1 to 3 is
    // not, as it takes the letter too.
    const auto isShown = [&](const auto& span) {
        const bool isTag = span.style == MarkdownDocument::Span::Style::html && isInLine;
        const bool isInMark = span.start <= gone.from && gone.to <= span.end &&
                              (gone.to <= span.contentStart || span.contentEnd <= gone.from);
        return (isTag && gone.overlaps({span.start, span.end})) || isInMark;
    };
    return (isInLine && line.kind == Kind::heading && gone.from < line.contentStart) ||
           std::ranges::any_of(document.spans, isShown);
}

bool hasHiddenMarks(const MarkdownDocument& document, const QString& text, const Range& gone) {
    const MarkedText marked(document, text, gone, gone);
    for (int at = gone.from; at < gone.to; ++at)
        if (marked.isMark(at) || text[at] == u'\n') return true;
    return false;
}

// A seed makes one document and one deletion. The checks are, in this order: the lines around it
// keep their kinds, no more has gone than was needed, and the letters shown are those from before
// without the ones in the range.
TEST(Deletion, TakesWhatIsSeenInItsRangeAndLeavesAllElseWhatItIs) {
    const int wanted = std::max(4000, qEnvironmentVariableIntValue("QORV_DELETIONS"));
    int done = 0, bare = 0;
    for (unsigned seed = 1; seed <= unsigned(wanted); ++seed) {
        Random random(seed);
        const bool hasSigns = seed % 2;
        const QString text = randomDocument(hasSigns, random);
        const MarkdownDocument document(text);
        const auto [gone, step] = randomDeletion(document, text, random);
        if (step.pieces.empty()) continue;         // refused: it would have joined a fence, say
        const bool isOverCells = text.sliced(gone.from, gone.length()).contains('|');
        if (isOverCells) continue;                 // their pipes stay
        ++done;
        const QString after = step.appliedTo(text), rest = QString(text).remove(gone.from, gone.length());
        const MarkdownDocument now(after);
        SCOPED_TRACE(QString("seed %1\n%2‹%3›%4\n----- became\n%5")
                         .arg(seed)
                         .arg(text.first(gone.from), text.sliced(gone.from, gone.length()), text.sliced(gone.to), after)
                         .toStdString());
        ASSERT_TRUE(hasNewMark(document, gone, now) || areOthersKept(document, gone, now, areOfOneKind));
        QString expected;
        for (const auto& [place, letter] : letters(document, text)) expected += gone.overlaps(place) ? QString() : letter;
        if (!hasHiddenMarks(document, text, gone)) {
            ++bare;
            const auto isAround = [&](const auto& span) { return gone.overlaps({span.contentStart, span.contentEnd}); };
            if (after == rest || (hasSigns && std::ranges::any_of(document.spans, isAround))) continue;
            // When removing the range alone leaves marks around nothing, as "**a**" without its
            // letter leaves "****", there is a reason to take more. Otherwise, if that removal
            // shows the expected letters and keeps the lines what they were, anything beyond it is
            // a failure.
            const bool hasEmptyMarks = rest.contains("[](") || rest.contains("<b></b>") || rest.contains("****");
            const bool isAlike = !hasEmptyMarks && shown(MarkdownDocument(rest), rest) == expected;
            ASSERT_FALSE(isAlike && isEnough(document, gone, rest)) << "more has gone than was needed";
        }
        if (hasSigns || hasNewMark(document, gone, now) || isInSource(document, gone)) continue;       // letters become marks
        ASSERT_EQ(shown(now, after), expected);
    }
    // Skipped runs prove nothing, so of 4000 runs more than 3600 have to be checked, and more than
    // 2000 have to be without hidden marks.
    EXPECT_GT(done, 0.9 * wanted);
    EXPECT_GT(bare, 0.5 * wanted);
}

}  // namespace
}  // namespace qorv
