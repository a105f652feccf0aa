/*
 * Reads and writes strict JSON through Qt, and reads more lenient kinds through a parser of its
 * own. The parser goes over the text once by recursive descent: document calls parseValue, which
 * picks a function by the first character, and lists and objects call it again for what they hold.
 * All of them share one position, and the first problem ends the reading with an Error that names
 * line and column. readCommentedJson lets that error out and returns the parser's own tree;
 * readLooseJson turns the error into an empty result and the tree into Qt's values.
 */
#include "platform/text/json.h"

#include "platform/tasks/error.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <QJsonDocument>

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

namespace qorv {

std::optional<QJsonValue> readJson(QByteArrayView bytes) {
    // Qt's reader takes only objects and lists at the top.
    QJsonParseError problem;
    // Within brackets a bare value becomes a list of one. Empty input makes a list of none and
    // "1,2" a list of two, and the size check turns both away.
    const QJsonDocument document = QJsonDocument::fromJson('[' + bytes.toByteArray() + ']', &problem);
    const QJsonArray values = document.array();
    if (problem.error != QJsonParseError::NoError || values.size() != 1) return {};
    return values.first();
}

QByteArray writeJson(const QJsonValue& value) {
    if (value.isObject()) return QJsonDocument(value.toObject()).toJson();
    if (value.isArray()) return QJsonDocument(value.toArray()).toJson();
    // A bare value is written inside a list and then freed of the brackets: "[true]" becomes
    // "true". The line break matches the one that Qt puts at the end of an indented document.
    const QByteArray list = QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact);
    return list.sliced(1, list.size() - 2) + '\n';
}

namespace {

// The outermost value has depth 0, so 0 to 64 pass and 65 fails. Each level is a recursive call,
// and the limit keeps deeply nested input from using up the stack.
constexpr int deepest = 65;

// Comments and a comma after the last element are fine in both; a loose text may have single quotes and keys without quotes too.
enum class Dialect { Commented, Loose };

// Tells only how far a number may reach; whether it is one is for parseDouble to say.
bool isNumberCharacter(char32_t c) {
    return (c >= U'0' && c <= U'9') || c == U'-' || c == U'+' || c == U'.' || c == U'e' || c == U'E';
}
bool isNameCharacter(char32_t c) { return QChar::isLetterOrNumber(c) || c == U'_' || c == U'$' || c == U'-'; }

std::optional<char32_t> hexDigit(char32_t c) {
    if (c >= U'0' && c <= U'9') return c - U'0';
    if (c >= U'a' && c <= U'f') return c - U'a' + 10;
    if (c >= U'A' && c <= U'F') return c - U'A' + 10;
    return {};
}

// Good for one call of document, since position only moves forward. The function for each kind of
// value starts with position on its first character and leaves it just behind the last; blanks
// around values are skipped by the callers and by parseValue.
class Parser {
   public:
    Parser(const QString& source, Dialect dialect) : source(scalars(source)), isLoose(dialect == Dialect::Loose) {}

    JsonValue document() {
        JsonValue value = parseValue(0);
        skipBlanksAndComments();
        if (!atEnd()) fail(say("more text after the end", "结尾后还有多余的内容"));
        return value;
    }

   private:
    bool atEnd() const { return position >= source.size(); }
    char32_t next() const { return atEnd() ? 0 : source[position]; }     // a real U+0000 is allowed nowhere either
    bool spells(std::u32string_view word, size_t at) const { return std::u32string_view(source).substr(at).starts_with(word); }
    // Moves on only if the whole word is there, so that a failed try leaves position for the next
    // one.
    bool take(std::u32string_view word) {
        if (!spells(word, position)) return false;
        position += word.size();
        return true;
    }

    [[noreturn]] void fail(const QString& reason) const {
        const std::u32string_view before = std::u32string_view(source).substr(0, position);
        const size_t lineStart = before.rfind(U'\n') + 1;                // none: npos + 1 is 0
        throw Error{fill(say("Not valid JSON (line %1, column %2): %3.", "不是有效的 JSON（第 %1 行第 %2 列）：%3。"),
                         qint64(std::ranges::count(before, U'\n') + 1), qint64(before.size() - lineStart + 1), reason)};
    }

    void skipBlanksAndComments() {
        for (;; position++) {
            if (spells(U"//", position)) {
                // Stops on the line break, which the loop then steps over. On the last line there
                // is none, and position must not go beyond the end.
                position = std::min(source.find(U'\n', position), source.size());
            } else if (spells(U"/*", position)) {
                // Searched from behind the opening, so that a single asterisk cannot both open and
                // close the comment.
                const size_t end = source.find(U"*/", position + 2);
                if (end == std::u32string::npos) fail(say("a comment that never ends", "注释没有结束"));
                // Lands on the closing slash, because the loop itself adds the last step.
                position = end + 1;
            } else if (const char32_t c = next();
                       c != U' ' && c != U'\t' && c != U'\n' && c != U'\r' && !(isLoose && (isWhite(c) || c == U'\uFEFF'))) {
                return;
            }
            if (atEnd()) return;
        }
    }

    JsonValue parseValue(int depth) {
        if (depth >= deepest) fail(say("nested too deeply", "嵌套太深"));
        skipBlanksAndComments();
        if (atEnd()) fail(say("unexpected end", "意外结束"));
        const char32_t c = next();
        if (isQuote(c)) return {parseString()};
        if (c == U'[') return {parseArray(depth)};
        if (c == U'{') return {parseObject(depth)};
        // Only the word is matched. In "truex" the x is left to the caller, which finds neither a
        // comma nor an end there and fails.
        if (take(U"true")) return {true};
        if (take(U"false")) return {false};
        if (take(U"null")) return {};
        // A plus sign or a point may occur within a number but not begin it.
        if (c == U'-' || (c >= U'0' && c <= U'9')) return {parseNumber()};
        fail(say("unexpected character", "意外的字符"));
    }

    JsonValue::Object parseObject(int depth) {
        JsonValue::Object members;
        position++;
        // Looking for the brace at the head of each round is what allows both "{}" and a comma
        // after the last member. "{,}" still fails, as parseKey finds no key.
        for (skipBlanksAndComments(); !take(U"}");) {
            QString key = parseKey();
            skipBlanksAndComments();
            if (!take(U":")) fail(say("expected :", "这里应该是 :"));
            // Repeated keys are all kept, in the order of the text.
            members.push_back({std::move(key), parseValue(depth + 1)});
            skipBlanksAndComments();
            if (take(U",")) {
                skipBlanksAndComments();
            } else if (next() != U'}') {
                fail(say("expected , or }", "这里应该是 , 或 }"));
            }
        }
        return members;
    }

    bool isQuote(char32_t c) const { return c == U'"' || (isLoose && c == U'\''); }

    // Outside the loose dialect the loop does not move, so a key without quotes ends in the
    // failure below.
    QString parseKey() {
        if (isQuote(next())) return parseString();
        const size_t start = position;
        while (isLoose && !atEnd() && isNameCharacter(next())) position++;
        if (position == start) fail(say("expected a quoted key or }", "这里应该是带引号的键或 }"));
        return text(std::u32string_view(source).substr(start, position - start));
    }

    JsonValue::Array parseArray(int depth) {
        JsonValue::Array elements;
        position++;
        // The same order of steps as in parseObject: "[1,]" holds one element, while "[,]" fails
        // in parseValue.
        for (skipBlanksAndComments(); !take(U"]");) {
            elements.push_back(parseValue(depth + 1));
            skipBlanksAndComments();
            if (take(U",")) {
                skipBlanksAndComments();
            } else if (next() != U']') {
                fail(say("expected , or ]", "这里应该是 , 或 ]"));
            }
        }
        return elements;
    }

    QString parseString() {
        std::u32string content;
        // Remembered, so that the other kind of quote can stand inside a loose string.
        const char32_t quote = source[position++];
        while (!atEnd()) {
            const char32_t c = source[position++];
            if (c == quote) return text(content);
            // Raw characters below 0x20 are all refused, tabs too; they have to be written as
            // escapes.
            if (c < 0x20) fail(say("a line break inside a string", "字符串里有换行"));
            // A backslash at the very end of the text adds nothing, and the string is then
            // reported as one that never ends.
            if (c != U'\\') {
                content += c;
            } else if (!atEnd()) {
                content += parseEscape();
            }
        }
        fail(say("a string that never ends", "字符串没有结束"));
    }

    char32_t parseEscape() {
        const char32_t letter = source[position++];
        switch (letter) {
            case U'"':
            case U'/':
            case U'\\': return letter;
            case U'b': return 0x08;
            case U'f': return 0x0C;
            case U'n': return U'\n';
            case U'r': return U'\r';
            case U't': return U'\t';
            case U'u': return parseUnicodeEscape();
            default:
                // This is how \' works in loose text: an escape with no meaning of its own gives
                // the character itself.
                if (isLoose) return letter;
                fail(say("an unknown escape", "未知的转义"));
        }
    }

    char32_t parseUnicodeEscape() {
        char32_t unit = parseHex4();
        if (unit >= 0xD800 && unit < 0xDC00 && take(U"\\u")) unit = 0x10000 + (unit - 0xD800) * 0x400 + parseHex4() % 0x400;
        return unit >= 0xD800 && unit < 0xE000 ? 0xFFFD : unit;          // half a pair
    }

    char32_t parseHex4() {
        char32_t value = 0;
        // position stays where it is until all four digits are known, so an error points at the
        // first of them.
        for (size_t i = position; i < position + 4; i++) {
            const auto digit = i < source.size() ? hexDigit(source[i]) : std::nullopt;
            if (!digit) fail(say("expected four hex digits", "这里应该是四位十六进制数"));
            value = value * 16 + *digit;
        }
        position += 4;
        return value;
    }

    double parseNumber() {
        const size_t start = position;
        while (isNumberCharacter(next())) position++;
        const auto number = parseDouble(text(std::u32string_view(source).substr(start, position - start)));
        // A number too large for a double, such as 1e999, is refused instead of becoming infinite.
        if (!number || !std::isfinite(*number)) fail(say("not a number", "不是数字"));
        return *number;
    }

    const std::u32string source;
    const bool isLoose;
    size_t position = 0;
};

QJsonValue plain(const JsonValue& json) {
    if (const auto* members = json.object()) {
        QJsonObject object;
        // insert replaces what is there, so of several members with the same key the last one
        // wins.
        for (const auto& each : *members) object.insert(each.key, plain(each.value));
        return object;
    }
    if (const auto* elements = std::get_if<JsonValue::Array>(&json.value)) {
        QJsonArray array;
        for (const auto& each : *elements) array.append(plain(each));
        return array;
    }
    if (const QString* text = json.text()) return *text;
    if (const double* number = std::get_if<double>(&json.value)) return *number;
    if (const bool* flag = std::get_if<bool>(&json.value)) return *flag;
    return QJsonValue::Null;
}

}  // namespace

JsonValue readCommentedJson(const QString& text) { return Parser(text, Dialect::Commented).document(); }

std::optional<QJsonValue> readLooseJson(QByteArrayView bytes) {
    // Bytes that give no text end like a text that does not parse: with an empty result and no
    // reason.
    const std::optional<QString> text = decode(bytes, Encoding::Utf8);
    if (!text) return {};
    try {
        return plain(Parser(*text, Dialect::Loose).document());
    } catch (const Error&) {
        return {};
    }
}

}  // namespace qorv
