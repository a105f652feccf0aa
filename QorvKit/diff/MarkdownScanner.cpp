/*
 * Colours one line of Markdown; only an open code block is carried on to the next line, so lines
 * must come in order. scanMarkdown first settles whether the line belongs to such a block, then
 * takes what marks its start, and leaves the rest to scanInline.
 */
#include "diff/LineScan.h"

namespace qorv::Highlighter {

namespace {

using Mode = State::Mode;

// Each round moves on by at least one character, so the loop ends. An unclosed "**" is passed over
// as plain text, but an unclosed backtick colours the rest of the line.
void scanInline(LineScan& line) {
    while (!line.atEnd()) {
        const int start = line.at;
        if (line.has("**", start)) {
            const std::optional<int> end = line.behind("**", start + 2);
            line.take(end ? TokenKind::constant : TokenKind::plain, end.value_or(start + 2));
        } else if (line.has("](", start)) {
            line.at = start + 2;
            const int end = line.skip(line.at, [](char16_t c) { return c != ')'; });
            line.take(TokenKind::function, end);
        } else if (line[start] == '`') {
            line.take(TokenKind::string, line.behind("`", start + 1).value_or(line.size));
        } else {
            ++line.at;
        }
    }
}

// Where the text of a list item begins.
int behindMarkers(const LineScan& line, int from) {
    while (true) {
        const int number = line.skip(from, isDigit);
        const bool isBullet = line[from] == '-' || line[from] == '*' || line[from] == '+';
        const int end = isBullet ? from + 1 : number > from && (line[number] == '.' || line[number] == ')') ? number + 1 : from;
        // In "- 1. x" the first round goes from 0 to 2, the second to 5. A marker needs a blank
        // behind it, so "-x" stays at 0.
        if (end == from || !isSpace(line[end])) return from;
        from = line.skip(end, isSpace);
    }
}

std::optional<State> fenceAt(const LineScan& line, int from) {
    const char16_t sign = line[from];
    if (sign != '`' && sign != '~') return {};
    const int end = line.skip(from, [sign](char16_t c) { return c == sign; });
    // A backtick further on makes it code within the line, as in "```a```".
    if (end - from < 3 || (sign == '`' && line.behind("`", end))) return {};
    // The length is kept because three signs do not close a fence of four.
    return State{.mode = Mode::fence, .delimiter = uchar(sign), .word = uint(end - from)};
}

// By the same sign, at least as often, with nothing behind it.
bool endsFence(const LineScan& line, int from, const State& open) {
    const int end = line.skip(from, [&open](char16_t c) { return c == open.delimiter; });
    return uint(end - from) >= open.word && line.skip(end, isSpace) == line.size;
}

}  // namespace

void scanMarkdown(LineScan& line, State& state) {
    const int first = line.skip(0, isSpace);
    const char16_t c = line[first];
    if (state.mode == Mode::fence) {
        if (endsFence(line, first, state)) state = {};
        return line.takeRest(TokenKind::string);
    }
    state = fenceAt(line, behindMarkers(line, first)).value_or(State());
    if (state.mode == Mode::fence) return line.takeRest(TokenKind::string);
    line.at = first;
    if (c == '#') return line.takeRest(TokenKind::keyword);
    if (c == '>') return line.takeRest(TokenKind::comment);
    const int number = line.skip(first, isDigit);
    // Without the test for a blank, "**bold**" would lose its first star to a list marker.
    if ((c == '*' || c == '+' || c == '-') && isSpace(line[first + 1]))
        line.take(TokenKind::keyword, first + 1);
    else if (number > first && line[number] == '.')
        line.take(TokenKind::keyword, number + 1);
    scanInline(line);
}

}  // namespace qorv::Highlighter
