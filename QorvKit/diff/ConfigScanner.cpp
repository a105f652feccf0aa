// YAML, and configuration files made of names, values and sections. Every line stands for itself.

#include "diff/LineScan.h"
#include "platform/text/text.h"

namespace qorv::Highlighter {

namespace {

// A single digit is enough if every other character is on the short list, so 1.2.3, 1e-5 and 0x10
// count as numbers. 0x1f does not because of its f, and a lone "-" has no digit.
bool isNumber(QStringView value) {
    bool hasDigit = false;
    for (const QChar c : value) {
        if (isDigit(c.unicode()))
            hasDigit = true;
        else if (!QStringView(u"+-._ex").contains(c))
            return false;
    }
    return hasDigit;
}

TokenKind kindOfValue(QStringView value) {
    static const WordSet words = "true false null yes no on off ~";
    if (isNumber(value)) return TokenKind::number;
    // Five is the length of "false", the longest word here, so longer values skip the lower-casing
    // and the lookup.
    return value.size() <= 5 && words.contains(lower(value)) ? TokenKind::keyword : TokenKind::plain;
}

// Gives the place behind the closing quote, or the line's end if there is none. A backslash hides
// the next character in both kinds of quotes; as the last character it pushes `place` past the
// size, which ends the loop.
int endOfQuoted(const LineScan& line, int start) {
    for (int place = start + 1; place < line.size; ++place) {
        if (line[place] == '\\')
            ++place;
        else if (line[place] == line[start])
            return place + 1;
    }
    return line.size;
}

void scanValues(LineScan& line) {
    while (!line.atEnd()) {
        const int start = line.at;
        const char16_t c = line[start];
        if (isSpace(c)) {
            ++line.at;
        } else if (c == '"' || c == '\'') {
            line.take(TokenKind::string, endOfQuoted(line, start));
        } else if (c == '#' && (start == 0 || isSpace(line[start - 1]))) {
            line.takeRest(TokenKind::comment);
        } else if ((c == '&' || c == '*') && isLetter(line[start + 1])) {          // an anchor, or what refers to one
            line.take(TokenKind::annotation, line.skip(start + 1, [](char16_t c) { return isWord(c) || c == '-'; }));
        } else {
            const int end = line.skip(start, [](char16_t c) { return !isSpace(c) && c != ',' && c != ']' && c != '}'; });
            // At a `,`, `]` or `}` the run is empty and `end` equals `start`. Taking one character
            // anyway keeps the loop moving.
            line.take(kindOfValue(line.slice(start, end)), std::max(end, start + 1));
        }
    }
}

// Where the colon behind the key stands.
std::optional<int> endOfYamlKey(const LineScan& line) {
    if (line[line.at] == '"' || line[line.at] == '\'') return {};
    for (int place = line.at; place < line.size; ++place) {
        if (line[place] == '#' && place > 0 && isSpace(line[place - 1])) return {};
        // Without the space or line end behind it a colon belongs to the value: 12:30 has no key.
        if (line[place] == ':' && (place + 1 == line.size || isSpace(line[place + 1]))) return place;
    }
    return {};
}

}  // namespace

void scanYaml(LineScan& line) {
    line.at = line.skip(0, isSpace);
    while (line[line.at] == '-' && isSpace(line[line.at + 1])) line.at = line.skip(line.at + 1, isSpace);
    if (line[line.at] == '#') return line.takeRest(TokenKind::comment);
    if (const std::optional<int> colon = endOfYamlKey(line)) {
        line.take(TokenKind::keyword, *colon);
        // Steps over the colon, which stays outside the key's token.
        ++line.at;
    }
    scanValues(line);
}

void scanKeyValue(LineScan& line) {
    line.at = line.skip(0, isSpace);
    const char16_t c = line[line.at];
    const bool isNote = c == '!' && isSpace(line[line.at + 1]);            // "!name" is a rule of .gitignore
    if (isNote || c == '#' || c == ';') return line.takeRest(TokenKind::comment);
    if (c == '[') {
        line.take(TokenKind::tag, line.behind("]", line.at).value_or(line.size));
        return scanValues(line);
    }
    const int separator = line.skip(line.at, [](char16_t c) { return c != ':' && c != '='; });
    // Without a separator there is no name, and the line gets no token at all.
    if (separator == line.size) return;
    // For "name = 1" the separator is at 5 and the key ends at 4; scanning goes on from the
    // separator, not from there.
    int end = separator;
    while (end > line.at && isSpace(line[end - 1])) --end;
    line.take(TokenKind::keyword, end);
    line.at = separator + 1;
    scanValues(line);
}

}  // namespace qorv::Highlighter
