// What is deleted is what somebody sees: its letters go, and nothing that stands beside them becomes something else.

#include "markdown/editor/Deletion.h"
#include "markdown/editor/LineCommands.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkPairs.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/text.h"
#include "support/random_text.h"

#include <gtest/gtest.h>

#include <map>

namespace qorv {
namespace {

using test::Random;
using test::upTo;
using Kind = MarkdownDocument::Kind;

QString randomWords(Random& random) {
    static const QStringList words = {"alpha", "beta", "gamma", "(eta)", "mu,", "中文", "two words", "é"};
    static const std::pair<QString, QString> marks[] = {
        {"**", "**"}, {"*", "*"}, {"~~", "~~"}, {"`", "`"}, {"[", "](http://x.org)"}, {"<b>", "</b>"}, {"***", "***"}};
    const auto word = [&] { return words[upTo(int(words.size()) - 1, random)]; };
    QStringList line;
    for (int count = 1 + upTo(4, random); count > 0; --count) {
        const auto& [open, close] = marks[upTo(int(std::size(marks)) - 1, random)];
        line << (upTo(2, random) ? word() : open + word() + (upTo(1, random) ? " " + word() : QString()) + close);
    }
    return line.join(' ');
}

// "%" stands for some words.
QString randomDocument(Random& random) {
    static const QStringList blocks = {
        "# %",
        "%\n===",
        "%\n%\n---",
        "- %\n- %\n  - %",
        "1. %\n2. %\n3. %",
        "```sh\nmake\n\n  test\n```",
        "> %\n> %",
        "> > %\n> > %\n> %",
        "> - %\n>   %\n> %",
        "10. %\n    %\n\n    %\n    - %",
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
    for (qsizetype at = text.indexOf('%'); at >= 0; at = text.indexOf('%', at)) text.replace(at, 1, randomWords(random));
    return text;
}

// What a reader sees, by the place of each letter.
std::map<int, QString> letters(const MarkdownDocument& document, const QString& text) {
    std::map<int, QString> result;
    const auto add = [&](int place, QStringView letter) {
        if (!trim(letter).isEmpty()) result[place] += letter;
    };
    for (const Range& each : runningTexts(document, {0, int(text.size())})) {
        const PlainText plain = plainTextWithPlaces(document, text, each);
        for (qsizetype i = 0; i < plain.words.size(); ++i)
            add(plain.places[size_t(i)].from, QStringView(plain.words).sliced(i, 1));
    }
    for (const auto& line : document.lines)
        for (int at = line.contentStart; line.kind == Kind::code && at < line.range.to; ++at)
            add(at, QStringView(text).sliced(at, 1));
    return result;
}

// But of those that may go along: a fence with its partner, an underline with its words, blank lines between them.
std::vector<Kind> kinds(const MarkdownDocument& document, int from, int to) {
    std::vector<Kind> result;
    for (int line = from; line < to; ++line) {
        const Kind kind = document.lines[size_t(line)].kind;
        if (kind != Kind::fenceOpen && kind != Kind::fenceClose && kind != Kind::setextUnderline && kind != Kind::blank)
            result.push_back(kind);
    }
    return result;
}

struct Deleted {
    Range gone;
    MarkdownStep step;
};

// By a key beside the caret, or with a selection from there.
Deleted randomDeletion(const MarkdownDocument& document, const QString& text, Random& random) {
    const MarkedText marked(document, text, {0, int(text.size())});
    const auto place = [&] {                       // where a caret comes to stand, not between the signs of a mark
        for (;;) {
            const int at = upTo(int(text.size()) - 1, random), line = document.lineIndex(at);
            const Kind kind = document.lines[size_t(line)].kind;
            const bool isText = kind == Kind::paragraph || kind == Kind::heading || kind == Kind::code || kind == Kind::blank;
            const bool isInCell = kind == Kind::tableRow && cellHolding(document, text, {at, at});
            if ((isText || isInCell) && at >= firstShown(document, text, line) &&
                !(at > 0 && marked.isMark(at - 1) && marked.isMark(at)))
                return at;
        }
    };
    const int caret = place(), way = upTo(5, random);
    if (way > 3) {
        const SelectionEnds ends = wholeLines(document, text, {caret, place()});
        const Range gone{std::min(ends.anchor, ends.head), std::max(ends.anchor, ends.head)};
        return {gone, Deletion::replace(document, text, gone, {})};
    }
    const auto reach = way < 2 ? Deletion::Reach::letter : Deletion::Reach::word;
    const bool isForward = way % 2;
    const auto byLine = isForward ? LineCommands::deleteEmptyLine(document, text, caret)
                                  : LineCommands::deleteMarker(document, text, caret);
    if (byLine) return {byLine->pieces.front().range, Deletion::apart(document, text, *byLine)};
    Range gone = isForward ? Deletion::behind(document, text, caret, reach) : Deletion::before(document, text, caret, reach);
    if (const auto cell = cellHolding(document, text, {caret, caret}))
        gone = {std::max(gone.from, cell->text.from), std::min(gone.to, cell->text.to)};
    return {gone, Deletion::replace(document, text, gone, {})};
}

TEST(Deletion, TakesTheLettersInItsRangeAndLeavesAllElseWhatItIs) {
    int done = 0;
    for (unsigned seed = 1; seed <= 4000; ++seed) {
        Random random(seed);
        const QString text = randomDocument(random);
        const MarkdownDocument document(text);
        const auto [gone, step] = randomDeletion(document, text, random);
        if (step.pieces.empty()) continue;         // refused: it would have joined a fence, say
        ++done;
        const QString after = step.appliedTo(text);
        const MarkdownDocument now(after);
        SCOPED_TRACE(QString("seed %1\n%2‹%3›%4\n----- became\n%5")
                         .arg(seed)
                         .arg(text.first(gone.from), text.sliced(gone.from, gone.length()), text.sliced(gone.to), after)
                         .toStdString());

        QString left, wanted;
        for (const auto& [place, letter] : letters(now, after)) left += letter;
        for (const auto& [place, letter] : letters(document, text)) wanted += gone.contains(place) ? QString() : letter;
        ASSERT_EQ(left, wanted);

        const std::vector<Kind> above = kinds(document, 0, document.lineIndex(gone.from)),
                                below = kinds(document, document.lineIndex(gone.to) + 1, int(document.lines.size())),
                                all = kinds(now, 0, int(now.lines.size()));
        ASSERT_TRUE(above.size() <= all.size() && std::equal(above.begin(), above.end(), all.begin()));
        ASSERT_TRUE(below.size() <= all.size() && std::equal(below.rbegin(), below.rend(), all.rbegin()));
    }
    EXPECT_GT(done, 3800);
}

}  // namespace
}  // namespace qorv
