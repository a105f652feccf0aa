// What a character is: properties by code point, and what a reader takes for one character.

#include "platform/text.h"

#include <QTextBoundaryFinder>

#include <unicode/uchar.h>

namespace qorv {

// The range takes in the vertical tab and the form feed besides line feed and carriage return.
bool isLineBreak(char32_t c) { return (c >= 0x0A && c <= 0x0D) || c == 0x85 || c == 0x2028 || c == 0x2029; }
bool isBlank(char32_t c) {
    // ASCII needs no lookup. Above it the space separators count, such as the no-break space
    // U+00A0 and the ideographic U+3000.
    if (c < 0x80) return c == ' ' || c == '\t';
    return u_charType(UChar32(c)) == U_SPACE_SEPARATOR;
}
bool isWhite(char32_t c) { return isBlank(c) || isLineBreak(c); }
bool isControl(char32_t c) { return c < 0x20 || (c >= 0x7F && c <= 0x9F); }
bool isAlphabetic(char32_t c) { return u_isUAlphabetic(UChar32(c)); }
QChar::Category category(char32_t c) { return QChar::category(c); }

bool isWide(char32_t c) {
    // Nothing below U+1100 is wide, which spares Latin text the lookup.
    if (c < 0x1100) return false;
    const int width = u_getIntPropertyValue(UChar32(c), UCHAR_EAST_ASIAN_WIDTH);
    return width == U_EA_WIDE || width == U_EA_FULLWIDTH;
}

// Estimates by code unit, without asking isWide. A tab runs to the next multiple of 4: in "a\t中"
// it adds 4 - 1 % 4 = 3, and the last character, lying above 0x800, adds 2, which makes 6.
int columnWidth(QStringView text) {
    int columns = 0;
    for (const QChar c : text) {
        if (c == u'\t') {
            columns += 4 - columns % 4;
        } else {
            columns += c.unicode() < 0x800 || c.isSurrogate() ? 1 : 2;   // the halves of a pair make two together
        }
    }
    return columns;
}

bool containsNonASCII(QStringView text) {
    // A unit from 0x80 up leaves a high bit here and ASCII cannot, so one comparison at the end
    // answers for the whole text.
    char16_t all = 0;
    for (const QChar c : text) all |= c.unicode();
    return all >= 0x80;
}

namespace {

// Most units neither join what is before nor what comes after them, so that there is a boundary between any two of them.
// That spares the boundary finder, which reads its whole text anew for each question.
bool standsAlone(QChar unit) {
    const char16_t c = unit.unicode();
    // Below 0x300 only the carriage return is tied to a neighbour, the line feed that may follow
    // it.
    if (c < 0x300) return c != '\r';
    if (unit.isSurrogate()) return false;
    return u_getIntPropertyValue(c, UCHAR_GRAPHEME_CLUSTER_BREAK) == U_GCB_OTHER &&
           !u_hasBinaryProperty(c, UCHAR_EXTENDED_PICTOGRAPHIC);
}

// False means only that the boundary finder has to be asked, not that there is no boundary.
bool certainBoundary(QStringView text, qsizetype at) {
    return at <= 0 || at >= text.size() || (standsAlone(text[at - 1]) && standsAlone(text[at]));
}

}  // namespace

// Finds where the character at `position` ends, even from its middle. While text is left the
// result lies beyond `position`, and the loops further down rely on that to come to an end.
qsizetype characterEnd(QStringView text, qsizetype position) {
    if (position >= text.size()) return text.size();
    position = std::max<qsizetype>(position, 0);
    if (certainBoundary(text, position + 1)) return position + 1;
    // Widens to the nearest certain boundaries, so that the finder reads a short piece only. In
    // "a", "e", U+0301, "b" from position 1, the piece runs from 1 to 4, the next boundary in it
    // is 2, and the result is 3.
    qsizetype from = position, to = position + 1;
    while (!certainBoundary(text, from)) from--;
    while (!certainBoundary(text, to)) to++;
    const QString part = text.sliced(from, to - from).toString();
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, part);
    finder.setPosition(position - from);
    const qsizetype next = finder.toNextBoundary();
    return next < 0 ? to : from + next;
}

// A position that is a boundary comes back unchanged, another gives the boundary before it: in
// "a", "e", U+0301, position 2 becomes 1.
qsizetype characterStart(QStringView text, qsizetype position) {
    if (position >= text.size()) return text.size();
    if (certainBoundary(text, position)) return std::max<qsizetype>(position, 0);
    qsizetype from = position, to = position + 1;
    while (!certainBoundary(text, from)) from--;
    while (!certainBoundary(text, to)) to++;
    const QString part = text.sliced(from, to - from).toString();
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, part);
    finder.setPosition(position - from);
    return finder.isAtBoundary() ? position : from + std::max<qsizetype>(finder.toPreviousBoundary(), 0);
}

std::vector<TextRange> characters(QStringView text) {
    std::vector<TextRange> result;
    result.reserve(size_t(text.size()));
    for (qsizetype at = 0; at < text.size();) {
        const qsizetype end = characterEnd(text, at);
        result.push_back({at, end - at});
        at = end;
    }
    return result;
}

qsizetype countCharacters(QStringView text) {
    qsizetype count = 0;
    for (qsizetype at = 0; at < text.size(); at = characterEnd(text, at)) count++;
    return count;
}

QString firstCharacters(QStringView text, qsizetype count) {
    qsizetype end = 0;
    for (; count > 0 && end < text.size(); count--) end = characterEnd(text, end);
    return text.first(end).toString();
}

QString lastCharacters(QStringView text, qsizetype count) {
    qsizetype start = text.size();
    // One unit back lies within the character before, and characterStart goes on to its beginning,
    // so no accent or surrogate pair is cut apart.
    for (; count > 0 && start > 0; count--) start = characterStart(text, start - 1);
    return text.sliced(start).toString();
}

}  // namespace qorv
