/*
 * Turns the text of a label into lines of styled spans. The text is first cut into lines, then the
 * marks in them are read: Markdown between backticks, tags otherwise. Characters written by name
 * or number are decoded only in the text between marks, so that a written "&lt;" never opens a
 * tag. In the end, white around the lines and empty lines at either end of the label are dropped.
 */
#include "mermaid/DiagramLabel.h"

#include "mermaid/DiagramText.h"

#include <QHash>

#include <algorithm>

namespace qorv::Mermaid {

namespace {

const QHash<QString, char16_t>& namedCharacters() {
    static const QHash<QString, char16_t> characters = {
        {"quot", u'"'}, {"amp", u'&'},    {"lt", u'<'},    {"gt", u'>'},     {"apos", u'\''},  {"nbsp", u'\u00a0'},
        {"copy", u'©'}, {"reg", u'®'},    {"trade", u'™'}, {"hellip", u'…'}, {"plusmn", u'±'}, {"divide", u'÷'},
        {"ge", u'≥'},   {"mdash", u'—'},  {"ndash", u'–'}, {"laquo", u'«'},  {"raquo", u'»'},  {"larr", u'←'},
        {"rarr", u'→'}, {"uarr", u'↑'},   {"darr", u'↓'},  {"harr", u'↔'},   {"deg", u'°'},    {"times", u'×'},
        {"ne", u'≠'},   {"middot", u'·'}, {"bull", u'•'},  {"hearts", u'♥'}, {"sect", u'§'},   {"para", u'¶'},
        {"euro", u'€'}, {"pound", u'£'},  {"yen", u'¥'},   {"cent", u'¢'},   {"check", u'✓'},  {"infin", u'∞'},
        {"le", u'≤'}};
    return characters;
}

std::optional<QString> characterNumbered(QStringView digits, int base) {
    bool isNumber = false;
    const uint code = digits.toUInt(&isNumber, base);
    // Qt would accept a leading plus. Surrogates and numbers from 0x110000 on stand for no
    // character. "9829" in base 10 and "2665" in base 16 both give ♥.
    if (!isNumber || digits.startsWith(u'+') || code >= 0x110000 || (code >= 0xd800 && code < 0xe000)) return {};
    const char32_t character = code;
    return QString::fromUcs4(&character, 1);
}

// "#quot;" and "#35;" are the diagrams' own way to write "&quot;" and "&#35;".
std::optional<QString> characterNamed(QStringView name, bool isNumber) {
    const bool isWord = std::all_of(name.begin(), name.end(), [](QChar c) { return c.unicode() < 0x80 && c.isLetterOrNumber(); });
    if (name.isEmpty() || name.size() > 10 || !isWord) return {};
    if (isNumber && (name[0] == u'x' || name[0] == u'X')) return characterNumbered(name.sliced(1), 16);
    // "#35;" arrives here as "35" without `isNumber`, so digits alone count as a number too.
    if (isNumber || std::all_of(name.begin(), name.end(), [](QChar c) { return c.isDigit(); }))
        return characterNumbered(name, 10);
    const auto found = namedCharacters().constFind(name.toString());
    return found == namedCharacters().cend() ? std::nullopt : std::optional(QString(*found));
}

QString withCharacters(QStringView text) {
    if (!text.contains(u';')) return text.toString();
    QString result;
    for (qsizetype i = 0; i < text.size(); i++) {
        if (text[i] == u'&' || text[i] == u'#') {
            const bool isNumber = text.sliced(i).startsWith(u"&#");
            // `isNumber` adds one for the "#": in "&#35;" the digits begin two characters on, in
            // "#35;" one.
            const qsizetype start = i + 1 + isNumber;
            const qsizetype end = text.indexOf(u';', start);
            const auto character = end < 0 ? std::nullopt : characterNamed(text.sliced(start, end - start), isNumber);
            if (character) {
                result += *character;
                // On to the semicolon, past what was decoded, so that nothing is decoded twice:
                // "&amp;lt;" gives "&lt;". A name that is not known stays as written.
                i = end;
                continue;
            }
        }
        result += text[i];
    }
    return result;
}

QString withoutIcons(const QString& text) {
    if (!text.contains("fa:fa-") && !text.contains("fab:fa-")) return text;
    QStringList words = text.split(u' ');
    // "fa:fa-car Drive" leaves "Drive".
    words.removeIf([](const QString& word) { return word.startsWith("fa:fa-") || word.startsWith("fab:fa-"); });
    return words.join(u' ');
}

void append(LabelLine& line, const Span& span) {
    if (span.text.isEmpty()) return;
    if (!line.empty() && line.back().bold == span.bold && line.back().italic == span.italic) {
        line.back().text += span.text;
    } else {
        line.push_back(span);
    }
}

QStringView trimStart(QStringView text) {
    while (!text.isEmpty() && isWhite(text.front().unicode())) text = text.sliced(1);
    return text;
}

QStringView trimEnd(QStringView text) {
    while (!text.isEmpty() && isWhite(text.back().unicode())) text.chop(1);
    return text;
}

Label tidied(std::vector<LabelLine> lines) {
    const auto isEmpty = [](const Span& span) { return span.text.isEmpty(); };
    for (LabelLine& line : lines) {
        // Done before trimming, as `front` and `back` need a span, and again after it, since a
        // span of white may have become empty.
        std::erase_if(line, isEmpty);
        if (line.empty()) continue;
        line.front().text = trimStart(line.front().text).toString();
        line.back().text = trimEnd(line.back().text).toString();
        std::erase_if(line, isEmpty);
    }
    while (!lines.empty() && lines.back().empty()) lines.pop_back();
    // Empty lines go at both ends alone; those in between stay as space.
    lines.erase(lines.begin(), std::find_if(lines.begin(), lines.end(), [](const LabelLine& line) { return !line.empty(); }));
    return {lines};
}

bool isLineBreakTag(QStringView tag) {
    // Takes "br", "BR/" and "br /", but not "/br".
    tag = trim(tag);
    while (tag.endsWith(u'/')) tag.chop(1);
    return asciiLowercased(trim(tag)) == u"br";
}

// Cut at line feeds, at `<br>` and at a written "\n".
QStringList labelLines(QStringView text) {
    QStringList lines;
    qsizetype start = 0;
    const auto cut = [&](qsizetype at, qsizetype next) {
        lines.append(text.sliced(start, at - start).toString());
        start = next;
    };
    for (qsizetype i = 0; i < text.size(); i++) {
        if (text[i] == u'\n') cut(i, i + 1);
        if (text[i] == u'\\' && i + 1 < text.size() && text[i + 1] == u'n') cut(i, i + 2);
        if (text[i] != u'<') continue;
        const qsizetype end = text.indexOf(u'>', i);
        if (end < 0 || !isLineBreakTag(text.sliced(i + 1, end - i - 1))) continue;
        cut(i, end + 1);
        i = end;
    }
    // The rest, even if it is empty, so there is at least one line.
    cut(text.size(), text.size());
    return lines;
}

// Bold and italic between tags; an open tag goes on over line breaks.
class TaggedLines {
   public:
    // Lines must be read in order by the same object, as `bold` and `italic` carry over from one
    // to the next.
    LabelLine read(QStringView text) {
        LabelLine line;
        while (!text.isEmpty()) {
            const qsizetype start = tagStart(text), end = start < 0 ? -1 : text.indexOf(u'>', start);
            const QStringView plain = end < 0 ? text : text.first(start);
            // Text before the tag is added in the old style, and only then may the tag change it.
            // A tag of another name is dropped while its content stays. Without a ">" the rest is
            // plain text.
            append(line, {withCharacters(plain), bold > 0, italic > 0});
            if (end < 0) break;
            readTag(asciiLowercased(trim(text.sliced(start + 1, end - start - 1))));
            text = text.sliced(end + 1);
        }
        for (Span& span : line) span.text = withoutIcons(span.text);
        return line;
    }

   private:
    // "<<include>>" is none: so people write the kind of a relation.
    static qsizetype tagStart(QStringView text) {
        // Moves on past each closed pair; an unclosed "<<" counts as the start of a tag.
        qsizetype start = text.indexOf(u'<');
        while (start >= 0 && text.sliced(start).startsWith(u"<<")) {
            const qsizetype end = text.indexOf(u">>", start);
            if (end < 0) break;
            start = text.indexOf(u'<', end);
        }
        return start;
    }

    void readTag(QStringView tag) {
        const bool closes = tag.startsWith(u'/');
        if (closes) tag = trim(tag.sliced(1));
        const auto end = std::find_if(tag.begin(), tag.end(), [](QChar c) { return isWhite(c.unicode()) || c == u'/'; });
        const QStringView name = tag.first(end - tag.begin());
        const int step = closes ? -1 : 1;
        // Counted, not switched, so that text after an inner closing tag stays bold while an outer
        // one is open. A stray closing tag stops at 0 and does not cancel the next opening one.
        if (name == u"b" || name == u"strong") bold = std::max(0, bold + step);
        if (name == u"i" || name == u"em") italic = std::max(0, italic + step);
    }

    int bold = 0, italic = 0;
};

// A single "_" inside a word is a letter of it.
LabelLine markdownLine(QStringView text) {
    LabelLine line;
    // Begins anew with each line: unlike tags, these marks do not go on over line breaks.
    Span span;
    const auto flush = [&] {
        append(line, {withCharacters(span.text), span.bold, span.italic});
        span.text.clear();
    };
    text = trim(text);
    for (qsizetype i = 0; i < text.size(); i++) {
        const QChar c = text[i];
        const bool isMark = c == u'*' || c == u'_';
        const bool isDouble = isMark && i + 1 < text.size() && text[i + 1] == c;
        // "snake_case" keeps its "_", but in "_a_" the second one follows a letter too and has to
        // close the italic.
        const bool isInWord = c == u'_' && !isDouble && i > 0 && text[i - 1].isLetterOrNumber() && !span.italic;
        if (!isMark || isInWord) {
            span.text += c;
            continue;
        }
        flush();
        if (isDouble) i++;
        // "*" and "_" work alike and toggle: "***a***" turns on bold, then italic, and turns them
        // off in the same order.
        bool& style = isDouble ? span.bold : span.italic;
        style = !style;
    }
    flush();
    return line;
}

}  // namespace

Label parseLabel(QStringView text) {
    text = trim(text);
    std::vector<LabelLine> lines;
    // The size keeps a single backtick from being both the opening and the closing one.
    if (text.size() >= 2 && text.startsWith(u'`') && text.endsWith(u'`')) {
        for (const QString& line : labelLines(text.sliced(1).chopped(1))) lines.push_back(markdownLine(line));
    } else {
        TaggedLines tagged;
        for (const QString& line : labelLines(text)) lines.push_back(tagged.read(line));
    }
    return tidied(std::move(lines));
}

Label plainLabel(QStringView text) {
    std::vector<LabelLine> lines;
    // Tags, marks and named characters stay as they are; yet `tidied` trims the ends of the lines.
    for (QStringView line : text.split(u'\n')) lines.push_back({{line.toString()}});
    return tidied(std::move(lines));
}

Label italicized(Label label) {
    for (LabelLine& line : label.lines) {
        for (Span& span : line) span.italic = true;
    }
    return label;
}

}  // namespace qorv::Mermaid
