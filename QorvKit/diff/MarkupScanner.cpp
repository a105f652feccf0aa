// XML, HTML and their relatives.

#include "diff/LineScan.h"

namespace qorv::Highlighter {

namespace {

using Mode = State::Mode;

constexpr int longestEntity = 12;

bool isName(char16_t c) { return isWord(c) || c == '-' || c == '.' || c == ':'; }

// Goes through one line with a State that outlives it: what is open at its end stays open for the
// next line. A step may change the mode without moving, so that the next step sees the same
// characters; this is how "<!--" gets the colour of its comment. In a tag, `word` tells whether it
// opens a script.
class MarkupScanner {
   public:
    MarkupScanner(LineScan& line, State& state) : line(line), state(state) {}

    void scan() {
        while (!line.atEnd()) {
            switch (state.mode) {
                case Mode::markupComment: takeUntil(line.behind("-->", line.at), TokenKind::comment, Mode::normal); break;
                case Mode::cdata: takeData(); break;
                case Mode::script: takeScript(); break;
                case Mode::markupTag: takeInTag(); break;
                case Mode::markupString:
                    takeUntil(endOfValue(line.at, state.delimiter), TokenKind::string, Mode::markupTag);
                    break;
                default: state = {}; takeContent();
            }
        }
    }

   private:
    // Without an end the mode stays, and the next line goes on in it. `word` is handed on because
    // a quoted value may stand in a script tag, which must still be known at its ">".
    void takeUntil(std::optional<int> end, TokenKind kind, Mode next) {
        if (end) state = {.mode = next, .word = state.word};
        line.take(kind, end.value_or(line.size));
    }

    std::optional<int> endOfValue(int from, uchar quote) const {
        const char marker = char(quote);
        return line.behind({&marker, 1}, from);
    }

    void takeContent() {
        const int start = line.at;
        if (line[start] == '&') {
            // Without an end this takes nothing, and the "&" is passed over below as plain text.
            line.take(TokenKind::constant, endOfEntity(start).value_or(start));
            if (line.at > start) return;
        }
        if (line[start] != '<') {
            ++line.at;
        } else if (line.has("<!--", start)) {
            state = {Mode::markupComment};
        } else if (line.has("<![CDATA[", start)) {
            line.take(TokenKind::tag, start + 9);
            state = {Mode::cdata};
        } else {
            const char16_t next = line[start + 1];
            const bool isMarked = next == '!' || next == '/' || next == '?';
            if (!isMarked && !isLetter(next)) return void(++line.at);              // a < b
            const int name = isMarked ? start + 2 : start + 1, end = line.skip(name, isName);
            // A closing tag must not count, or the text behind "</script>" would be taken for
            // code.
            const bool isScript = !isMarked && line.slice(name, end).compare(u"script", Qt::CaseInsensitive) == 0;
            line.take(TokenKind::tag, end);
            state = {.mode = Mode::markupTag, .word = isScript};
        }
    }

    // Whatever stands there, it is no markup.
    void takeScript() {
        // Stops in front of "</script", which takeContent then colours as a tag. The slice is cut
        // at the end of the line, so a shorter rest does not match.
        while (!line.atEnd()) {
            if (line.has("</", line.at) &&
                line.slice(line.at + 2, std::min(line.at + 8, line.size)).compare(u"script", Qt::CaseInsensitive) == 0)
                return void(state = {});
            ++line.at;
        }
    }

    // The ";" may stand at most twelve characters behind the "&". In "&amp;" at 0 it is found at
    // 4, and the result is 5.
    std::optional<int> endOfEntity(int start) const {
        for (int place = start + 1; place <= start + longestEntity && !isSpace(line[place]); ++place)
            if (line[place] == ';') return place + 1;
        return {};
    }

    void takeData() {
        const std::optional<int> end = line.behind("]]>", line.at);
        // Skips the data without colour, so that only the "]]>" becomes a tag.
        line.at = end ? *end - 3 : line.size;
        takeUntil(end, TokenKind::tag, Mode::normal);
    }

    void takeInTag() {
        const char16_t c = line[line.at];
        if (c == '"' || c == '\'') {
            const std::optional<int> end = endOfValue(line.at + 1, uchar(c));
            if (!end) state = {.mode = Mode::markupString, .delimiter = uchar(c), .word = state.word};
            line.take(TokenKind::string, end.value_or(line.size));
        } else if (c == '>' || line.has("/>", line.at) || line.has("?>", line.at)) {
            line.take(TokenKind::tag, line.at + (c == '>' ? 1 : 2));
            // A tag closed by "/>" has no content, so even a script goes back to normal.
            state = {c == '>' && state.word ? Mode::script : Mode::normal};
        } else if (isName(c)) {
            takeAttribute();
        } else if (line.has("<!--", line.at)) {    // between the declarations of a DOCTYPE
            state = {Mode::markupComment};
        } else {
            ++line.at;
        }
    }

    void takeAttribute() {
        const int end = line.skip(line.at, isName);
        // "xlink:href" at 0 gives prefix 5 and end 10: "xlink:" becomes a constant, "href" the
        // attribute. A colon that begins the name or lies behind it makes no prefix.
        const int prefix = line.skip(line.at, [](char16_t c) { return c != ':'; });
        if (prefix > line.at && prefix < end) line.take(TokenKind::constant, prefix + 1);
        line.take(TokenKind::attribute, end);
    }

    LineScan& line;
    State& state;
};

}  // namespace

void scanMarkup(LineScan& line, State& state) { MarkupScanner(line, state).scan(); }

}  // namespace qorv::Highlighter
