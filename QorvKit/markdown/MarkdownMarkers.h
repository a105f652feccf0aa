// What a piece of Markdown text begins with: each function looks at one place and answers whether a construct begins
// there, and with which measures. Whether it counts as one is decided by MarkdownBlocks and MarkdownSpans.
//
// `text` is a whole text or run, `at` the first unit that is not blank, `end` the line's end unless said otherwise.
// Blanks are spaces and tabs; columns count a tab to the next multiple of 4.

#pragma once

#include "diff/TextPosition.h"

#include <QString>

#include <array>
#include <optional>

namespace qorv::markers {

// Classes of ASCII units, so that one look into a table answers what would be ten comparisons.
enum UnitClass : uchar {
    Blank = 1,                                         // space, tab
    Digit = 2,
    Letter = 4,
    Punctuation = 8,
    BlockMark = 16,                                    // only these begin another block than a paragraph
    ItemMark = 32,                                     // only these begin a list item
    SpanMark = 64,                                     // only these begin, end or belong to a span
};
inline constexpr std::array<uchar, 128> unitClasses = [] {
    std::array<uchar, 128> classes{};
    for (int c = 33; c < 127; c++) classes[c] = Punctuation;
    for (int c = '0'; c <= '9'; c++) classes[c] = Digit | BlockMark | ItemMark;
    for (int c = 'a'; c <= 'z'; c++) classes[c] = classes[c - 32] = Letter;
    classes[' '] = classes['\t'] = Blank;
    for (char c : {'>', '`', '~', '#', '*', '-', '_', '+', '<', '$', '[', '=', '|', ':'}) classes[c] |= BlockMark;
    for (char c : {'*', '-', '+'}) classes[c] |= ItemMark;
    for (char c : {'\\', '`', '$', '*', '_', '~', '[', ']', '<', ':', '.'}) classes[c] |= SpanMark;
    return classes;
}();
inline bool is(char16_t unit, uchar classes) { return unit < 128 && (unitClasses[unit] & classes); }
inline char16_t lowered(char16_t unit) { return unit >= 'A' && unit <= 'Z' ? unit + 32 : unit; }   // ASCII only

inline int afterBlanks(const char16_t* text, int at, int end) {
    while (at < end && is(text[at], Blank)) at++;
    return at;
}
inline int beforeBlanks(const char16_t* text, int start, int end) {
    while (end > start && is(text[end - 1], Blank)) end--;
    return end;
}
inline int afterRun(const char16_t* text, int at, int end) {
    const char16_t unit = text[at];
    while (at < end && text[at] == unit) at++;
    return at;
}
inline bool isBlank(const char16_t* text, int at, int end) { return afterBlanks(text, at, end) == end; }
// "find" in lower case; the text's own letters may be large.
bool contains(const char16_t* text, int at, int end, QStringView find);

int breakFailure(const char16_t* text, int at, int end);  // -1: a thematic break; else the unit that prevents it
int underlineLevel(const char16_t* text, int at, int end);                     // 1 for "===", 2 for "---", else 0

struct ItemMarker { int end = 0, number = 0; bool isOrdered = false; };
std::optional<ItemMarker> itemMarker(const char16_t* text, int at, int end);

struct Fence { char16_t unit = 0; int length = 0; Range info; };
std::optional<Fence> fence(const char16_t* text, int at, int end);
bool closesFence(const char16_t* text, int at, int end, char16_t unit, int length);
bool isFormulaFence(const char16_t* text, int at, int end);                    // exactly "$$"

struct HeadingMarker { int level = 1; Range text; };
std::optional<HeadingMarker> headingMarker(const char16_t* text, int at, int end);

std::optional<int> footnoteMarker(const char16_t* text, int at, int end);      // the end of "[^label]: "

// What ends an HTML block that begins here: a text in lower case, or a blank line when it is empty.
std::optional<QStringView> htmlBlockEnd(const char16_t* text, int at, int end, bool interruptsParagraph);

// Visits the cells of a table's row, each from pipe to pipe with its blanks.
struct RowPipes { Range row; bool leading = false, trailing = false; };
template <class Visit>
RowPipes eachCell(const char16_t* text, int at, int end, Visit visit) {
    at = afterBlanks(text, at, end);
    end = beforeBlanks(text, at, end);
    RowPipes pipes{{at, end}};
    if (at == end) return pipes;
    pipes.leading = text[at] == '|';
    int start = at + pipes.leading;
    for (int i = start; i < end; i++) {
        if (text[i] == '\\') {
            i++;
        } else if (text[i] == '|') {
            visit(Range{start, i});
            start = i + 1;
            pipes.trailing = start == end;
        }
    }
    if (start < end) visit(Range{start, end});
    return pipes;
}

// Address and title as they are written, with their escapes, and the next unit behind them and their blanks.
struct LinkTarget { int end = 0; Range url, title; };
std::optional<LinkTarget> linkTarget(const char16_t* text, int at, int end);

struct Definition { Range label, url, title; };
std::optional<Definition> definition(const char16_t* text, int at, int end);
// The form in which labels of links and footnotes are compared: lower case, one blank between words.
QString labelKey(QStringView label);
constexpr int longestLabel = 999;

int afterComment(const char16_t* text, int at, int end);  // that begins with "<!--" there; -1: it does not end

// A tag or comment; `end` may lie lines below. Attributes are told one by one, as ranges of name and value.
struct Tag { int end = 0; Range name; bool isClosing = false, isSelfClosing = false; };
template <class Visit>
std::optional<Tag> tag(const char16_t* text, int at, int end, Visit visitAttribute);
std::optional<Tag> tag(const char16_t* text, int at, int end);

inline bool isWhite(char16_t unit) { return unit == ' ' || unit == '\t' || unit == '\n'; }
inline int afterWhite(const char16_t* text, int at, int end) {
    while (at < end && isWhite(text[at])) at++;
    return at;
}

template <class Visit>
std::optional<Tag> tag(const char16_t* text, int at, int end, Visit visitAttribute) {
    if (at + 1 >= end || text[at] != '<') return {};
    if (at + 3 < end && text[at + 1] == '!' && text[at + 2] == '-' && text[at + 3] == '-') {
        const int behind = afterComment(text, at, end);
        if (behind < 0) return {};
        return Tag{.end = behind, .name = {at + 1, at + 4}, .isSelfClosing = true};
    }
    Tag tag{.isClosing = text[at + 1] == '/'};
    int i = at + 1 + tag.isClosing;
    if (i >= end || !is(text[i], Letter)) return {};
    tag.name.from = i;
    while (i < end && (is(text[i], Letter | Digit) || text[i] == '-')) i++;
    tag.name.to = i;
    for (;;) {
        const int blanks = i;
        i = afterWhite(text, i, end);
        if (i == end) return {};
        if (text[i] == '/' && i + 1 < end && text[i + 1] == '>' && !tag.isClosing) {
            tag.isSelfClosing = true;
            i++;
        }
        if (text[i] == '>') {
            tag.end = i + 1;
            return tag;
        }
        if (tag.isClosing || i == blanks || !(is(text[i], Letter) || text[i] == '_' || text[i] == ':')) return {};
        Range name{i, i}, value{i, i};
        while (i < end && (is(text[i], Letter | Digit) || text[i] == '-' || text[i] == '.' || text[i] == ':' || text[i] == '_'))
            i++;
        name.to = i;
        const int equals = afterWhite(text, i, end);
        if (equals < end && text[equals] == '=') {
            i = afterWhite(text, equals + 1, end);
            if (i == end) return {};
            const char16_t quote = text[i];
            if (quote == '"' || quote == '\'') {
                value.from = ++i;
                while (i < end && text[i] != quote) i++;
                if (i == end) return {};
                value.to = i++;
            } else {
                value.from = i;
                while (i < end && !isWhite(text[i]) && !QStringView(u"\"'<=>`").contains(QChar(text[i]))) i++;
                value.to = i;
                if (value.isEmpty()) return {};
            }
        }
        visitAttribute(name, value);
    }
}

}  // namespace qorv::markers
