#include "diff/LineScan.h"

namespace qorv::Highlighter {

namespace {

using Mode = State::Mode;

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

}  // namespace

void scanMarkdown(LineScan& line, State& state) {
    const int first = line.skip(0, isSpace);
    const char16_t c = line[first];
    const bool isFence = line.has("```", first) || line.has("~~~", first);
    if (isFence || state.mode == Mode::fence) {
        const bool isOpen = (state.mode == Mode::fence) != isFence;
        state = {isOpen ? Mode::fence : Mode::normal};
        return line.takeRest(TokenKind::string);
    }
    state = {};
    line.at = first;
    if (c == '#') return line.takeRest(TokenKind::keyword);
    if (c == '>') return line.takeRest(TokenKind::comment);
    const int number = line.skip(first, isDigit);
    if ((c == '*' || c == '+' || c == '-') && isSpace(line[first + 1]))
        line.take(TokenKind::keyword, first + 1);
    else if (number > first && line[number] == '.')
        line.take(TokenKind::keyword, number + 1);
    scanInline(line);
}

}  // namespace qorv::Highlighter
