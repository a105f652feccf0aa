// Where a line that is too long for its pane goes on in the next row.

#include "canvas/WrapLayout.h"

#include "platform/text/shown.h"
#include "platform/text/text.h"
#include "platform/text/utf8limit.h"

#include <cmath>

namespace qorv {

namespace {

// For one line; what follows the last break stays together in the last row.
constexpr int mostBreaks = 20000;
constexpr int tabColumns = 4;
constexpr double roundingSlack = 0.01;             // sums of widths are a little more or less than their product
constexpr qsizetype longestDrawnBytes = 6000, drawnCharacters = 3000, mostKeptPositions = 4'000'000;

bool isBlankUnit(QChar c) { return c == u' ' || c == u'\t'; }

bool isCJK(QChar c) {
    char16_t unit = c.unicode();
    return (unit >= 0x2E80 && unit <= 0x9FFF) || (unit >= 0xAC00 && unit <= 0xD7AF) || (unit >= 0xF900 && unit <= 0xFAFF) ||
           (unit >= 0xFF00 && unit <= 0xFFEF);
}

// Closing marks, small kana and repetition signs stay with what they follow; opening marks with what follows them.
bool mayNotBeginRow(QChar c) {
    static const QString units = QStringLiteral("，。、；：？！）」』】》〉〕｝］’”…‥・ーゝゞ々〻ぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮヵヶ％");
    return c.unicode() >= 0x80 && units.contains(c);
}

bool mayNotEndRow(QChar c) {
    static const QString units = QStringLiteral("（「『【《〈〔｛［‘“");
    return c.unicode() >= 0x80 && units.contains(c);
}

// `positions` needs one entry more than the text has units, since the end of the last unit is read
// too. A negative entry marks a column inside a character, where no row may begin; the sign bit is
// tested, so -0.0 counts as well.
template <class Positions>
class LineBreaker {
   public:
    LineBreaker(const QString& text, const Positions& positions) : text(text), positions(positions), length(int(text.size())) {}

    WrapLayout::Breaks run(double width, double indent) const {
        if (length <= 1 || width <= 0) return {};
        QList<int> breaks;
        for (int start = 0; breaks.size() < mostBreaks;) {
            start = nextRow(start, breaks.isEmpty() ? width : width - indent);
            if (start >= length) break;
            breaks.append(start);
        }
        if (breaks.isEmpty()) return {};
        return breaks;
    }

   private:
    bool isInsideCharacter(int column) const { return std::signbit(positions[column]); }
    double x(int column) const { return std::abs(positions[column]); }
    bool isOpportunity(int column) const {
        return isBlankUnit(text[column - 1]) || isCJK(text[column - 1]) || isCJK(text[column]);
    }

    // The search begins one column after `start`, so a row takes at least one unit however little
    // room there is, and `run` gets on. With units 10 wide and room for 50, "ab cdefg" overflows
    // at column 5 and goes back to 3, after the blank. A word with no opportunity before it is cut
    // where the room ends.
    int nextRow(int start, double room) const {
        int column = start + 1, opportunity = start;
        for (; column < length; ++column) {
            if (isInsideCharacter(column)) continue;
            if (x(column + 1) - x(start) > room + roundingSlack) break;
            if (isOpportunity(column)) opportunity = column;
        }
        if (column >= length) return length;
        if (isBlankUnit(text[column])) {           // blanks hang over the end of their row
            while (column < length && (isBlankUnit(text[column]) || isInsideCharacter(column))) ++column;
            // Blanks at the end of a line do not open a row of their own.
            if (column >= length) return length;
        } else if (!isOpportunity(column) && opportunity > start) {
            column = opportunity;
        }
        return moveOffPunctuation(column, start);
    }

    // Example: if 。 would begin the row, the break moves before the character that it follows, and
    // both go down together. After three steps the place is taken as it is. A step that would
    // empty the row or put a blank at the start of the next one is not made. `column` has to lie
    // within the text.
    int moveOffPunctuation(int column, int start) const {
        for (int step = 0; step < 3; ++step) {
            if (!mayNotBeginRow(text[column]) && !mayNotEndRow(text[column - 1])) break;
            int previous = column - 1;
            while (previous > start && isInsideCharacter(previous)) --previous;
            if (previous <= start || isBlankUnit(text[previous])) break;
            column = previous;
        }
        return column;
    }

    const QString& text;
    const Positions& positions;
    int length;
};

// The same for characters of one width, without a look at those in the middle of a row.
class ColumnBreaker {
   public:
    ColumnBreaker(const QString& text, double charWidth) : text(text), charWidth(charWidth), length(int(text.size())) {}

    WrapLayout::Breaks run(double width, double indent) const {
        if (length <= 1 || width <= 0) return {};
        // Only the first row has the full width; the others lose the hanging indent.
        const int first = columnsIn(width), next = columnsIn(width - indent);
        QList<int> breaks;
        for (int start = nextRow(0, first); start < length && breaks.size() < mostBreaks; start = nextRow(start, next))
            breaks.append(start);
        if (breaks.isEmpty()) return {};
        return breaks;
    }

   private:
    // At least 1, or an indent as wide as the room would keep `run` on the same column. The slack
    // keeps a room of exactly ten characters from being rounded down to nine.
    int columnsIn(double room) const { return std::max(1, int(std::floor((room + roundingSlack) / charWidth))); }

    int nextRow(int start, int columns) const {
        int column = start + columns;
        if (column >= length) return length;
        if (isBlankUnit(text[column])) {           // blanks hang over the end of their row
            while (column < length && isBlankUnit(text[column])) ++column;
            return column;
        }
        // Looks back for the last blank, as far as the start of the row. This breaks where
        // `LineBreaker` would: with five columns, "ab cdefg" goes on at column 3.
        int opportunity = column;
        while (opportunity > start && !isBlankUnit(text[opportunity - 1])) --opportunity;
        return opportunity > start ? opportunity : column;
    }

    const QString& text;
    const double charWidth;
    const int length;
};

struct Estimate {
    int columns = 0;                               // never fewer than the text takes
    bool isPlainASCII = true;
};

Estimate estimateWidth(const QString& text) {
    bool isPrintable = true;                       // and without tabs: told for many units at once
    // The subtraction wraps around for units below 32, so one comparison checks both ends of the
    // range.
    for (QChar c : text) isPrintable &= char16_t(c.unicode() - 32) <= 126 - 32;
    if (isPrintable) return {int(text.size())};
    Estimate result;
    for (QChar c : text) {
        char16_t unit = c.unicode();
        if (unit == '\t') {
            // To the next tab stop: from column 5 it adds 3 and reaches 8.
            result.columns += tabColumns - result.columns % tabColumns;
        } else if (unit >= 32 && unit <= 126) {
            ++result.columns;
        } else {
            result.isPlainASCII = false;
            // A surrogate pair counts 3 columns, all on its first half.
            result.columns += unit < 0x80 ? 1 : c.isHighSurrogate() ? 3 : c.isLowSurrogate() ? 0 : 2;
        }
    }
    return result;
}

}  // namespace

WrapLayout::Breaks WrapLayout::asciiBreaks(const QString& text, double width, double indent, double tabWidth, double charWidth) {
    if (!text.contains(u'\t')) return ColumnBreaker(text, charWidth).run(width, indent);
    std::vector<double> positions = {0};
    positions.reserve(text.size() + 1);
    for (QChar c : text) {
        double x = positions.back();
        // The 0.001 is for sums that end just short of a tab stop: without it, a tab there would
        // get almost no width instead of a full step.
        positions.push_back(c == u'\t' ? (std::floor(x / tabWidth + 0.001) + 1) * tabWidth : x + charWidth);
    }
    return LineBreaker(text, positions).run(width, indent);
}

WrapLayout::Breaks WrapLayout::unitBreaks(const QString& text, const QList<float>& positions, double width, double indent) {
    return LineBreaker(text, positions).run(width, indent);
}

double WrapLayout::hangingIndent(const QString& text, double charWidth, double width) {
    int columns = 0;
    for (QChar c : text) {
        if (!isBlankUnit(c)) break;
        columns += c == u'\t' ? tabColumns - columns % tabColumns : 1;
    }
    double indent = columns * charWidth;
    // A deeper indent is dropped altogether, so further rows keep at least half the width. At a
    // character width of 8, a tab and two blanks make 48: kept in a width of 100, dropped in one
    // of 90.
    return indent <= width / 2 ? indent : 0;
}

qsizetype WrapLayout::shownLength(const QString& line) {
    return isLongerInUTF8(line, longestDrawnBytes) ? firstCharacters(line, drawnCharacters).size() : line.size();
}

QString WrapLayout::shownText(const QString& line) {
    const qsizetype length = shownLength(line);
    QString text = length == line.size() ? line : line.first(length) + u" …"_qs;
    // What turns the text or takes no room would make code read as other code. One sign for each, so that columns stay.
    // They all stand before the letters of Chinese, of which a text may have millions.
    const auto isHidden = [](QChar c) {
        return c.unicode() >= 0x200B && c.unicode() < 0x2070 && (c == QChar(0x200B) || shownSign(c) != c);
    };
    // Looking first spares most texts a copy: writing to a string that shares its data with `line`
    // would detach it.
    if (std::any_of(text.cbegin(), text.cend(), isHidden))
        std::ranges::replace_if(text, isHidden, QChar(QChar::ReplacementCharacter));
    return text;
}

// No value means that the text has to be measured, whereas empty `Breaks` mean that it surely
// fits. Beyond plain ASCII the estimate gets two characters of margin: at a width of 100 and
// characters of 8, up to 84 counts as fitting. A line that is shown cut short is left to
// measuring, because its breaks must be those of the shown text.
std::optional<WrapLayout::Breaks> WrapLayout::breaksWithoutMeasuring(const QString& line, double width, double charWidth) {
    const Estimate estimate = estimateWidth(line);
    const double sure = estimate.isPlainASCII ? width : width - 2 * charWidth;
    if (estimate.columns * charWidth <= sure + roundingSlack) return Breaks();
    if (!estimate.isPlainASCII || shownLength(line) < line.size()) return {};
    return asciiBreaks(line, width, hangingIndent(line, charWidth, width), tabColumns * charWidth, charWidth);
}

// Indent, positions and breaks all come from the shown text, so the columns agree with what is
// drawn.
WrapLayout::Breaks WrapLayout::measuredBreaks(const QString& line, double width, double charWidth, const Measure& measure) {
    const QString text = shownText(line);
    return unitBreaks(text, measure(text), width, hangingIndent(text, charWidth, width));
}

WrapLayout::Breaks WrapLayout::wrapLine(const QString& line, double width, double charWidth, const Measure& measure) {
    if (const auto known = breaksWithoutMeasuring(line, width, charWidth)) return *known;
    return measuredBreaks(line, width, charWidth, [&](const QString& text) {
        // Positions depend on the text and not on the width, so a pane that changes its width can
        // use them again. Once the limit is reached, further texts are measured each time but
        // still wrapped correctly.
        if (const auto known = laidOut.constFind(text); known != laidOut.constEnd()) return *known;
        const QList<float> positions = measure(text);
        if (laidOutCount + positions.size() <= mostKeptPositions) {
            laidOutCount += positions.size();
            laidOut.insert(text, positions);
        }
        return positions;
    });
}

}  // namespace qorv
