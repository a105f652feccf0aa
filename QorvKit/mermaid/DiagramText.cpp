/*
 * Makes the source of a diagram ready for its reader and offers the cutters that readers share.
 * `prepared` blanks out directives, reads and skips the front matter, drops the lines for screen
 * readers and the comments, and last splits the keyword from the first line that is left.
 * Directives have to go first, since they start with the same "%%" as a comment. Line numbers are
 * taken before any line is dropped, so they hold for the source. The cutters that return views
 * point into the caller's text, which must outlive them.
 */
#include "mermaid/DiagramText.h"

#include "mermaid/MermaidDiagram.h"
#include "platform/text/numbers.h"

#include <algorithm>

namespace qorv::Mermaid {

namespace {

// "%%" counts only outside double quotes: `A["5%% off"] %% note` loses just the note. A quote that
// is never closed keeps the rest of its line, comment included. A line that is all comment becomes
// empty but stays in the list with its number.
QStringView withoutComment(QStringView line) {
    bool quoted = false;
    for (qsizetype i = 0; i < line.size(); i++) {
        if (line[i] == u'"') quoted = !quoted;
        if (!quoted && line.sliced(i).startsWith(u"%%")) return line.first(i);
    }
    return line;
}

// Directives, "%%{init: …}%%", may take several lines. The numbers of all lines stay.
QString withoutDirectives(QStringView source) {
    // Of a directive only the line breaks are kept, so a directive over three lines leaves two
    // breaks and later lines do not move up. One without its "}%%" ends the loop and stays in the
    // text, where `withoutComment` then treats it line by line.
    QString text;
    for (qsizetype start; (start = source.indexOf(u"%%{")) >= 0;) {
        const qsizetype end = source.indexOf(u"}%%", start);
        if (end < 0) break;
        text += source.first(start);
        for (QChar c : source.sliced(start, end - start)) {
            if (c == u'\n' || c == u'\r') text += c;
        }
        source = source.sliced(end + 3);
    }
    return text.append(source);
}

qsizetype firstNonBlank(const QList<QStringView>& lines) {
    return std::find_if(lines.begin(), lines.end(), [](QStringView line) { return !trim(line).isEmpty(); }) - lines.begin();
}

// The number of lines that the front matter takes.
qsizetype frontMatterEnd(const QList<QStringView>& lines) {
    // The result is a count, so it is also the index of the first line of the body: for a blank
    // line, "---", "title: x", "---" it is 4. Front matter that is never closed gives 0, and all
    // of it is read as body.
    const qsizetype start = firstNonBlank(lines);
    if (start == lines.size() || trim(lines[start]) != u"---") return 0;
    for (qsizetype i = start + 1; i < lines.size(); i++) {
        if (trim(lines[i]) == u"---") return i + 1;
    }
    return 0;
}

void readHeader(DiagramText& text) {
    while (!text.lines.isEmpty() && trim(text.lines[0].text).isEmpty()) text.lines.removeFirst();
    // No lines left means that the keyword stays empty, which is the sign for "no diagram".
    if (text.lines.isEmpty()) return;
    NumberedLine& header = text.lines[0];
    const QStringView line = trim(header.text);
    // "graph TD; A" gives the keyword "graph" and leaves "TD; A". A colon or semicolon that ends
    // the keyword stays at the start of the rest.
    const auto end =
        std::find_if(line.begin(), line.end(), [](QChar c) { return isWhite(c.unicode()) || c == u':' || c == u';'; });
    text.headerLine = header.number;
    text.keyword = line.first(end - line.begin()).toString();
    // `line` is a view into the text that is replaced here, so the rest is copied before the
    // assignment, and the keyword on the line before.
    header.text = trim(line.sliced(end - line.begin())).toString();
}

}  // namespace

DiagramText prepared(QStringView source) {
    DiagramText text;
    const QString plain = withoutDirectives(source);
    const QList<QStringView> lines = qorv::lines(plain, Breaks::Text);
    const qsizetype body = frontMatterEnd(lines);
    for (QStringView line : lines.first(body)) {
        const auto title = dropPrefix(u"title:", line);
        // The prefix must stand at the very start of the line, so an indented "title:" is passed
        // over, while "displayMode:" below may be indented. A later title wins, and an empty one
        // clears what came before.
        if (title) text.title = unquoted(*title).isEmpty() ? std::nullopt : std::optional(unquoted(*title).toString());
        if (const auto mode = dropPrefix(u"displayMode:", trim(line))) text.isCompact = unquoted(*mode) == u"compact";
    }
    bool describes = false;
    for (qsizetype i = body; i < lines.size(); i++) {
        const QStringView line = trim(lines[i]);
        // Inside a description in braces each line is dropped up to and including the one with the
        // "}", whatever else stands on it.
        if (describes) {
            describes = !line.contains(u'}');
        } else if (line.startsWith(u"accDescr")) {
            describes = line.contains(u'{') && !line.contains(u'}');
        } else if (!line.startsWith(u"accTitle")) {
            text.lines.append({int(i) + 1, withoutComment(lines[i]).toString()});
        }
    }
    readHeader(text);
    return text;
}

void checkSize(qsizetype count, int most, int line) {
    if (count > most) fail("the diagram is too large", line);
}

void fail(const QString& message, int line) { throw MermaidError{MermaidError::unreadable, message, line}; }

QStringView unquoted(QStringView text) {
    text = trim(text);
    // Two characters are the least, so that a single quote mark is not taken for both ends of a
    // pair. White space inside the quotes is kept.
    const bool isQuoted = text.size() >= 2 && text.front() == text.back() && (text.front() == u'"' || text.front() == u'\'');
    return isQuoted ? text.sliced(1).chopped(1) : text;
}

QString asciiLowercased(QStringView text) {
    QString result = text.toString();
    for (QChar& c : result) {
        if (c >= u'A' && c <= u'Z') c = QChar(c.unicode() + 32);
    }
    return result;
}

// The length counts UTF-16 units, so a letter outside the basic plane gives 2 and a caller can add
// the result to its position. ASCII is decided by its ranges alone: "_" gives 0.
qsizetype letterLength(QStringView text, qsizetype at) {
    if (at >= text.size()) return 0;
    const bool isPair = text[at].isHighSurrogate() && at + 1 < text.size() && text[at + 1].isLowSurrogate();
    const char32_t c = isPair ? QChar::surrogateToUcs4(text[at], text[at + 1]) : text[at].unicode();
    const QChar::Category kind = c < 0x80 ? QChar::Other_Control : category(c);
    const bool isAscii = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    const bool isOther = c >= 0x80 && (isAlphabetic(c) || kind == QChar::Number_DecimalDigit || kind == QChar::Number_Letter ||
                                       kind == QChar::Number_Other);
    return isAscii || isOther ? 1 + isPair : 0;
}

QList<QStringView> words(QStringView text) {
    QList<QStringView> result;
    // `splitWord` returns its rest trimmed, so each round begins with a real word and the text
    // gets shorter until it is empty.
    for (text = trim(text); !text.isEmpty();) {
        const auto [word, rest] = splitWord(text);
        result.append(word);
        text = rest;
    }
    return result;
}

QStringList listed(QStringView text) {
    QStringList result;
    for (QStringView item : text.split(u',')) {
        if (!trim(item).isEmpty()) result.append(trim(item).toString());
    }
    return result;
}

std::optional<qint64> parseUnsigned(QStringView text) { return text.startsWith(u'-') ? std::nullopt : parseInt(text); }

std::optional<Parts> splitFirst(QStringView text, QChar separator) {
    const qsizetype at = text.indexOf(separator);
    return at < 0 ? std::nullopt : std::optional(Parts(text.first(at), text.sliced(at + 1)));
}

std::optional<Parts> splitLabel(QStringView text, QChar end) {
    const auto skipWhite = [&](qsizetype at) {
        while (at < text.size() && isWhite(text[at].unicode())) at++;
        return at;
    };
    // With ':' as the end, `"a: b": 3` is cut after the closing quote into `"a: b"` and ` 3`; the
    // quotes stay in the first part. If something other than the end follows the closing quote,
    // the first end anywhere counts, even one between the quotes.
    const qsizetype quote = skipWhite(0), close = text.sliced(quote).startsWith(u'"') ? text.indexOf(u'"', quote + 1) : -1;
    const qsizetype at = close < 0 ? -1 : skipWhite(close + 1);
    const bool isQuoted = at >= 0 && text.sliced(at).startsWith(end);
    return isQuoted ? std::optional(Parts(text.first(at), text.sliced(at + 1))) : splitFirst(text, end);
}

std::optional<Parts> splitLast(QStringView text, QChar separator) {
    const qsizetype at = text.lastIndexOf(separator);
    return at < 0 ? std::nullopt : std::optional(Parts(text.first(at), text.sliced(at + 1)));
}

Parts splitWord(QStringView text) {
    text = trim(text);
    const auto end = std::find_if(text.begin(), text.end(), [](QChar c) { return isWhite(c.unicode()); }) - text.begin();
    return {text.first(end), trim(text.sliced(end))};
}

std::optional<QStringView> dropPrefix(QStringView prefix, QStringView text) {
    return text.startsWith(prefix) ? std::optional(text.sliced(prefix.size())) : std::nullopt;
}

std::optional<QStringView> dropSuffix(QStringView suffix, QStringView text) {
    return text.endsWith(suffix) ? std::optional(text.chopped(suffix.size())) : std::nullopt;
}

}  // namespace qorv::Mermaid
