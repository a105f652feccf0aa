// Programming languages and what looks like them: comments, strings, numbers, words. The names of declared functions are told
// from calls by what stands before and after them, since nothing is parsed.

#include "diff/LineScan.h"
#include "platform/text/text.h"

namespace qorv::Highlighter {

namespace {

using Mode = State::Mode;
using RawStrings = LanguageSpec::RawStrings;

// Sorts one line into tokens from left to right. `scan` first finishes what the state brings along
// from the line before, then lets `takeToken` choose by the next character until the line is used
// up. The takers leave notes for those after them: `typeBefore` and `awaitsName` let `takeName`
// tell a declaration from a call. Such notes last for one line; only `state`, which belongs to the
// caller, goes on to the next.
class CodeScanner {
   public:
    CodeScanner(LineScan& line, const LanguageSpec& language, State& state) : line(line), language(language), state(state) {}

    void scan() {
        if (state.mode == Mode::hereDocument) return takeHereDocument();
        if (state.mode == Mode::string)
            takeUntil(endOfString(0, state.delimiter, state.triple), TokenKind::string, state);
        else if (state.mode == Mode::rawString)
            takeUntil(endOfRawString(0, state.word), TokenKind::string, state);
        else if (state.mode == Mode::blockComment)
            takeUntil(line.behind(language.comments.close, 0), TokenKind::comment, state);
        else
            state = {};
        while (!line.atEnd()) takeToken();
        // The body begins on the next line, so it waits until this one is done. A string or
        // comment still open here takes precedence.
        if (hereDocument && state == State()) state = {.mode = Mode::hereDocument, .word = *hereDocument};
    }

   private:
    // The state carries this hash in place of the end word, to be compared lines later. Hence the
    // fixed seed: both sides have to be hashed alike.
    static uint hashOf(QStringView word) { return uint(qHash(word, 0)); }

    void takeHereDocument() {
        // Apart from leading tabs the line has to be the word and nothing else; a space behind it
        // keeps the line in the text.
        const bool isEnd = hashOf(line.slice(line.skip(0, [](char16_t c) { return c == '\t'; }), line.size)) == state.word;
        if (isEnd) state = {};
        line.takeRest(isEnd ? TokenKind::plain : TokenKind::string);
    }

    // "<<END", "<<-'END'", "<< \\END", but not "<<<" and not the shift in "((1 << n))".
    void noteHereDocument() {
        const QStringView before = line.slice(0, line.at);
        // An opening "((" with no "))" after it means that this stands within arithmetic.
        if (before.lastIndexOf(u"((") > before.lastIndexOf(u"))")) return;
        int from = line.skip(line.at + (line[line.at] == '-' ? 1 : 0), isSpace);
        from = line.skip(from, [](char16_t c) { return c == '\'' || c == '"' || c == '\\'; });
        const int end = line.skip(from, isWord);
        // The first one on a line counts; a second is not noted.
        if (end > from && !hereDocument) hereDocument = hashOf(line.slice(from, end));
    }

    // What does not end on this line goes on in the next one as `open`.
    void takeUntil(std::optional<int> end, TokenKind kind, State open) {
        state = end ? State() : open;
        line.take(kind, end.value_or(line.size));
    }

    // The order of the cases matters. An escaped sign in a shell must not open a comment or
    // string; a block comment is tried before a line comment, whose marker may begin the same way;
    // and both come before `takeSign`, which would take their slash for a pattern or a division.
    void takeToken() {
        const char16_t c = line[line.at], next = line[line.at + 1];
        if (isSpace(c)) {
            ++line.at;
        } else if (isLetter(c)) {
            takeWord();
        } else if (c == '\\' && language.shellWords) {
            line.at = std::min(line.at + 2, line.size);
        } else if (const auto& open = language.comments.open; !open.empty() && line.has(open, line.at)) {
            takeUntil(line.behind(language.comments.close, line.at + int(open.size())), TokenKind::comment, {Mode::blockComment});
        } else if (isLineComment()) {
            line.takeRest(TokenKind::comment);
        } else if (c < 0x80 && language.quotes.contains(char(c))) {
            takeString(uchar(c));
        } else if (isDigit(c) || (c == '.' && isDigit(next))) {
            takeNumber();
        } else {
            takeSign(c, next);
            // Set after the call, since `takeSign` asks whether a "#" is the first thing on the
            // line.
            started = true;
        }
    }

    bool isLineComment() const {
        const char16_t before = line.at > 0 ? line[line.at - 1] : ' ';
        if (language.bareAddresses && (before == ':' || before == '(')) return false;
        // In a shell "#" opens a comment at the start of a word, not within one as in "a#b" or
        // "$#".
        if (language.shellWords && !isSpace(before) &&
            before != ';' && before != '(' && before != ')' && before != '&' && before != '|')
            return false;
        return std::ranges::any_of(language.comments.line, [&](std::string_view marker) { return line.has(marker, line.at); });
    }

    std::optional<int> endOfString(int from, uchar quote, bool triple) const {
        // `from` is behind the quote, so the sign before the quote is at `from - 2`. A string
        // continued from the line before starts at 0 and has none.
        const bool isEscaped = language.shellWords && from > 1 && line[from - 2] == '$';           // $'it\'s'
        const bool isRaw = language.rawQuotes.contains(char(quote)) && !isEscaped;
        // In `a${b(`c`)}d` the inner quotes close nothing, because the loop jumps to the brace
        // that ends the insert.
        const bool isTemplate = language.templates && quote == '`';
        for (int place = from; place < line.size; ++place) {
            if (line[place] == '\\' && !isRaw)
                ++place;
            else if (isTemplate && line[place] == '$' && line[place + 1] == '{')
                place = endOfInsert(place + 2).value_or(place + 1);
            else if (line[place] == quote && !triple)
                return place + 1;
            else if (line[place] == quote && line[place + 1] == quote && line[place + 2] == quote)
                return place + 3;
        }
        return {};
    }

    // The brace that ends ${…}, whose own strings end nothing. None: it goes on in the next line, and the quotes in it count as
    // others do, since those there will.
    std::optional<int> endOfInsert(int from) const {
        // Starts behind the opening brace, hence depth 1, and returns the place of the closing
        // brace itself, where the other searches for an end return the place behind it.
        for (int place = from, depth = 1; place < line.size; ++place) {
            if (line[place] == '{') ++depth;
            if (line[place] == '}' && --depth == 0) return place;
        }
        return {};
    }

    // R"x(…)x" ends by its own word, r##"…"## by as many signs.
    std::optional<int> endOfRawString(int from, uint word) const {
        for (int place = from; place < line.size; ++place) {
            if (language.rawStrings == RawStrings::Rust) {
                // `word` is the number of signs here. With two of them and a quote at 10 the
                // string ends at 13; further signs behind it do not matter.
                const int end = place + 1 + int(word);
                if (line[place] == '"' && end <= line.size && line.skip(place + 1, [](char16_t c) { return c == '#'; }) >= end)
                    return end;
            } else if (line[place] == ')') {
                // Stops at another bracket too, so that in `))x"` the second one gets its own try.
                const int quote = line.skip(place + 1, [](char16_t c) { return c != '"' && c != ')'; });
                if (line[quote] == '"' && hashOf(line.slice(place + 1, quote)) == word) return quote + 1;
            }
        }
        return {};
    }

    // Behind the letters that may announce one.
    bool takeRawString(int end) {
        const int start = line.at;
        const char16_t last = line[end - 1];
        if (language.rawStrings == RawStrings::None || end - start > 3) return false;
        if ((last != 'R' && last != 'r') || (line[end] != '"' && line[end] != '#')) return false;
        State open{Mode::rawString};
        int text = end;
        if (language.rawStrings == RawStrings::Rust) {
            // A quote has to follow the signs: r#type is a name, not a string, and is left to
            // `takeWord`.
            const int quote = line.skip(end, [](char16_t c) { return c == '#'; });
            if (last != 'r' || line[quote] != '"') return false;
            open.word = uint(quote - end);
            text = quote + 1;
        } else {
            const int bracket = line.skip(end + 1, [](char16_t c) { return c != '(' && c != '"'; });
            if (last != 'R' || line[end] != '"' || line[bracket] != '(') return false;
            open.word = hashOf(line.slice(end + 1, bracket));
            text = bracket + 1;
        }
        takeUntil(endOfRawString(text, open.word), TokenKind::string, open);
        typeBefore = false;
        return true;
    }

    // Where /a[/]b/ ends, if it is no division: behind a value it is one.
    std::optional<int> endOfPattern() const {
        int before = line.at;
        while (before > 0 && isSpace(line[before - 1])) --before;
        if (before > 0 && endsValue(before)) return {};
        // A slash within brackets does not end the pattern. Letters behind the closing slash, as
        // in /a/gi, belong to it.
        bool isInBrackets = false;
        for (int place = line.at + 1; place < line.size; ++place) {
            const char16_t c = line[place];
            if (c == '\\') ++place;
            else if (c == '[') isInBrackets = true;
            else if (c == ']') isInBrackets = false;
            else if (c == '/' && !isInBrackets) return line.skip(place + 1, isWord);
        }
        return {};
    }

    bool endsValue(int end) const {
        static const WordSet operators = "return typeof case in delete void throw new else do await yield instanceof";
        const char16_t last = line[end - 1];
        if (isWord(last) || last == '$') {
            int start = end - 1;
            while (start > 0 && isWord(line[start - 1])) --start;
            // Behind "total" a slash divides, behind "return" it opens a pattern, though both are
            // words.
            return !operators.contains(line.slice(start, end));
        }
        if (last == '+' || last == '-') return end > 1 && line[end - 2] == last;
        return QStringView(u")]}\"'`<").contains(QChar(last));            // "</" ends a tag
    }

    void takeString(uchar quote) {
        started = true;
        const int start = line.at;
        // Steps over the quote alone; the name behind it is then taken as a word.
        if (quote == '\'' && language.lifetimes && !isCharacter(start)) {
            ++line.at;
            return;
        }
        const bool triple = language.tripleQuotes && line[start + 1] == quote && line[start + 2] == quote;
        const bool goesOn = triple || language.multilineQuotes.contains(char(quote));
        const std::optional<int> end = endOfString(start + (triple ? 3 : 1), quote, triple);
        // The string to go on with is the one left open within the command, not the command
        // itself.
        if (!end && quote == '`' && language.shellWords) return takeUntil({}, TokenKind::string, openInCommand(start + 1));
        const bool isKey = language.propertyKeys && end && line[line.skip(*end, isSpace)] == ':';
        // A string that may not span lines is still coloured to the end of this one, but the next
        // line starts afresh.
        takeUntil(end, isKey ? TokenKind::attribute : TokenKind::string, goesOn ? State{Mode::string, quote, triple} : State());
        typeBefore = false;
    }

    // "`awk '" ends some lines below, after the program.
    State openInCommand(int from) const {
        // Steps over strings that close on this line, landing on their last quote so that the loop
        // goes on behind it. The first that stays open becomes the state; if there is none, the
        // next line starts as code.
        for (int place = from; place < line.size; ++place) {
            const char16_t c = line[place];
            if (c == '\\') ++place;
            if (c >= 0x80 || !language.multilineQuotes.contains(char(c))) continue;
            const std::optional<int> end = endOfString(place + 1, uchar(c), false);
            if (!end) return {Mode::string, uchar(c)};
            place = *end - 1;
        }
        return {};
    }

    // 'a' or '\n', where 'a alone is the name of a lifetime.
    bool isCharacter(int quote) const {
        const int width = QChar::isHighSurrogate(line[quote + 1]) ? 2 : 1;
        return line[quote + 1] == '\\' || line[quote + 1 + width] == '\'';
    }

    void takeNumber() {
        int end = line.at + 1;
        while (end < line.size) {
            const char16_t c = line[end];
            // Elsewhere the quote would begin a string. The sign behind it has to belong to the
            // number too.
            const bool isParted = c == '\'' && language.rawStrings == RawStrings::Cpp && isWord(line[end + 1]);        // 1'000
            if ((c == '.' && isDigit(line[end + 1])) || isParted)
                end += 2;
            else if (c < 0x80 && isWord(c))
                ++end;
            else
                break;
        }
        line.take(TokenKind::number, end);
        started = true;
        typeBefore = false;
    }

    void takeWord() {
        const int end = line.skip(line.at, isWord);
        if (takeRawString(end)) return;
        QStringView word = line.slice(line.at, end);
        // `word` is a view and may point into this string, which therefore has to live as long as
        // the function.
        const QString folded = language.caseInsensitive ? lower(word) : QString();
        if (language.caseInsensitive) word = folded;
        started = true;
        // Asked before the types: a word in both lists is a keyword, and a name behind it, as in
        // "return f(", is no declaration.
        if (language.keywords.contains(word)) {
            line.take(TokenKind::keyword, end);
            if (language.defKeywords.contains(word)) awaitsName = true;
            typeBefore = false;
        } else if (language.typeKeywords.contains(word)) {
            line.take(TokenKind::keyword, end);
            typeBefore = true;
        } else {
            takeName(end);
        }
    }

    void takeName(int end) {
        const char16_t next = line[line.skip(end, isSpace)];
        // In "fun List<Int>.first()" the name behind "fun" is the type extended. It is passed
        // over, and `awaitsName` stays set for "first".
        const bool isType = next == '.' || (next == '<' && line[behindBrackets(line.skip(end, isSpace))] == '.');
        if (awaitsName && isType) {                // that a function is declared for
            line.at = end;
            typeBefore = false;
            return;
        }
        // By shape, "int main(" and "Foo bar(" declare, since a type or a name that may be one
        // stands before. A lone "bar(" is a call.
        const bool isDeclared = awaitsName || (language.declByShape && typeBefore && next == '(');
        const TokenKind other = isConstant(line.slice(line.at, end)) ? TokenKind::constant : TokenKind::plain;
        line.take(isDeclared ? TokenKind::function : other, end);
        awaitsName = false;
        typeBefore = true;
    }

    // Of <A<B>>.
    int behindBrackets(int from) const {
        for (int place = from, depth = 0; place < line.size; ++place) {
            if (line[place] == '<') ++depth;
            if (line[place] == '>' && --depth == 0) return place + 1;
        }
        return line.size;
    }

    // Two capitals at least: MAX_SIZE is a constant, while T and A1 stay plain, as one letter
    // often names a type.
    static bool isConstant(QStringView name) {
        int capitals = 0;
        for (const QChar c : name) {
            if (c >= u'A' && c <= u'Z')
                ++capitals;
            else if (c != u'_' && !isDigit(c.unicode()))
                return false;
        }
        return capitals >= 2;
    }

    void takeSign(char16_t c, char16_t next) {
        const int start = line.at;
        const auto pattern = c == '/' && language.patterns ? endOfPattern() : std::nullopt;
        if (pattern) {
            line.take(TokenKind::string, *pattern);
            typeBefore = false;
        } else if (c == '#' && language.preprocessor && !started) {
            line.take(TokenKind::annotation, line.skip(line.skip(start + 1, isSpace), isWord));
        } else if (c == '$' && language.dollarVars && next == '{') {
            // Matched by depth, so an inner "}" does not end it early. If the braces do not close
            // on this line, the first "}" has to do, or else the line's end.
            const std::optional<int> brace = endOfInsert(start + 2);               // ${a:-"${b}"}
            line.take(TokenKind::constant, brace ? *brace + 1 : line.behind("}", start + 2).value_or(line.size));
        } else if (c == '$' && language.dollarVars && start + 1 < line.size) {
            // "$name" and "$1" are taken whole; in "$?" no word follows, so just the "$" is taken,
            // as plain.
            const int end = line.skip(start + 1, isWord);
            line.take(end > start + 1 ? TokenKind::constant : TokenKind::plain, end);
        } else if (c == '@' && language.annotations && isLetter(next)) {
            line.take(TokenKind::annotation, line.skip(start + 1, [](char16_t c) { return isWord(c) || c == ':' || c == '.'; }));
        } else {
            takePunctuation(c);
        }
    }

    void takePunctuation(char16_t c) {
        const int next = ++line.at;
        // `next` is already behind `c`. In "<<<" the first sign fails because a third follows, the
        // second because one stands before it.
        if (c == '<' && language.shellWords && line[next] == '<' && line[next + 1] != '<' &&
            (next < 2 || line[next - 2] != '<')) {
            ++line.at;
            return noteHereDocument();
        }
        if (c == '&' || c == '*') return;          // may stand between a type and the name
        if (awaitsName && c == '<') {
            // Skips the type parameters in "fun <T> name(", so that T is not taken for the
            // function's name.
            line.at = behindBrackets(next - 1);
        } else if (awaitsName && c == '(' && language.goReceivers) {
            line.at = line.behind(")", next).value_or(line.size);
        } else {
            // A dot joins a receiver to the name still awaited; other signs end the waiting.
            // Behind ">" or "]" a name may be declared, as in "List<int> f(" or "int[] f(".
            awaitsName = awaitsName && c == '.';
            typeBefore = c == '>' || c == ']';
        }
    }

    LineScan& line;
    const LanguageSpec& language;
    State& state;
    bool started = false;                          // something other than comments stands before
    bool typeBefore = false;                       // what stands before may be a type
    std::optional<uint> hereDocument = {};         // begins with the next line
    bool awaitsName = false;                       // "func" stands before, the function's name is still to come
};

}  // namespace

// Lines have to be given in order, each with the state that the one before it left, since strings,
// comments and here documents run on through it.
void scanCode(LineScan& line, const LanguageSpec& language, State& state) { CodeScanner(line, language, state).scan(); }

}  // namespace qorv::Highlighter
