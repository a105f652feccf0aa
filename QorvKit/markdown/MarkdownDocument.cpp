/*
 * Fills the flat lists of a MarkdownDocument and answers questions about them by offsets into the
 * text. A call of read() runs two passes in a fixed order: the blocks give lines and runs of
 * words, then the spans are sought in those runs. The member functions cut slices from the shared
 * lists by a start stored here and the start of the next entry there. The free functions work on
 * the finished lists: seenText drops marks, tags and prefixes from a range, and plain texts,
 * titles, slugs and anchors are built on its result.
 */
#include "markdown/MarkdownDocument.h"

#include "markdown/CharacterReferences.h"
#include "markdown/MarkdownBlocks.h"
#include "markdown/MarkdownMarkers.h"
#include "markdown/MarkdownSpans.h"

#include "platform/text/text.h"

#include <unicode/uchar.h>

namespace qorv {

using Kind = MarkdownDocument::Kind;
using Style = MarkdownDocument::Span::Style;

MarkdownDocument::MarkdownDocument(QStringView text) { read(text); }

// Views and spans handed out earlier point into these lists, so they must not be used after
// another read.
void MarkdownDocument::read(QStringView text, int writtenLine) {
    const auto empty = [](auto&... lists) { (lists.clear(), ...); };
    // Clearing keeps the capacity of vectors, which makes reading again cheap. A list left out
    // here would keep entries of the previous text, and the indices stored in lines and tables
    // would then be off.
    empty(lines, spans, codeBlocks, tables, headings, allPrefixes, allAlignments, allCells, rowStarts, links, addresses);
    const MarkdownBlocks blocks(text, *this, writtenLine);
    // The temporary does its work in its constructor. It needs the runs and definitions of the
    // blocks, so it can't come first.
    MarkdownSpans(text, blocks, *this);
}

// Both parts go into the one string `addresses` and are kept as offsets, since pointers would
// dangle when the string grows. The result is the index that a span keeps in `link`.
int MarkdownDocument::addLink(QStringView url, QStringView title) {
    const auto append = [this](QStringView part) {
        const int from = int(addresses.size());
        for (qsizetype i = 0; i < part.size();) {
            const auto escape = part.indexOf(u'\\', i);
            const auto end = escape < 0 ? part.size() : escape;
            addresses.append(part.utf16() + i, end - i);
            if (escape < 0) break;
            // A backslash counts as an escape just before punctuation: "a\_b" is stored as "a_b",
            // while "a\b" keeps its backslash.
            const bool isEscape = escape + 1 < part.size() && markers::is(part[escape + 1].unicode(), markers::Punctuation);
            i = isEscape ? escape + 1 : escape;
            // The unit is appended here and stepped over, so that the second of two backslashes
            // isn't taken for the start of another escape.
            addresses += part[i++].unicode();
        }
        return Range{from, int(addresses.size())};
    };
    const Range urlPlace = append(url);
    links.push_back({urlPlace, append(title)});
    return int(links.size()) - 1;
}

// Scheme and address become one url without a gap. Backslashes stay as they are, unlike in
// addLink, and the title is an empty range.
int MarkdownDocument::addAddress(QStringView scheme, QStringView address) {
    const int from = int(addresses.size());
    addresses.append(scheme.utf16(), scheme.size()).append(address.utf16(), address.size());
    links.push_back({{from, int(addresses.size())}, {}});
    return int(links.size()) - 1;
}

std::span<const MarkdownDocument::Prefix> MarkdownDocument::prefixes(int line) const {
    const size_t from = lines[line].firstPrefix;
    const size_t to = line + 1 < int(lines.size()) ? lines[line + 1].firstPrefix : allPrefixes.size();
    return std::span(allPrefixes).subspan(from, to - from);
}

int MarkdownDocument::prefixEnd(int line) const {
    const auto found = prefixes(line);
    return found.empty() ? lines[line].range.from : found.back().range.to;
}

std::span<const MarkdownDocument::Alignment> MarkdownDocument::alignments(const Table& table) const {
    return std::span(allAlignments).subspan(table.firstAlignment, table.columns);
}

// The rows of all tables share rowStarts, so the row is counted from the table's firstRow. The
// last row of the document has no next start and ends with allCells.
std::span<const Range> MarkdownDocument::cells(const Table& table, int row) const {
    Q_ASSERT(row < table.rows());
    const size_t index = table.firstRow + row;
    const size_t to = index + 1 < rowStarts.size() ? rowStarts[index + 1] : allCells.size();
    return std::span(allCells).subspan(rowStarts[index], to - rowStarts[index]);
}

// The view points into `addresses`, not into the Markdown text.
QStringView MarkdownDocument::url(const Span& span) const {
    return span.link < 0 ? QStringView()
                         : QStringView(addresses).sliced(links[span.link].url.from, links[span.link].url.length());
}

QStringView MarkdownDocument::title(const Span& span) const {
    return span.link < 0 ? QStringView()
                         : QStringView(addresses).sliced(links[span.link].title.from, links[span.link].title.length());
}

int MarkdownDocument::lineIndex(int offset) const {
    const auto behind = std::ranges::upper_bound(lines, offset, {}, [](const Line& line) { return line.range.from; });
    return std::max(0, int(behind - lines.begin()) - 1);
}

// A span that began earlier and still covers the offset is not found. If none follows, the result
// is the number of spans, so compare before using it as an index.
int MarkdownDocument::firstSpan(int offset) const {
    return int(std::ranges::lower_bound(spans, offset, {}, &Span::start) - spans.begin());
}

QString MarkdownDocument::CodeBlock::language(QStringView text) const {
    if (flavor == Flavor::frontMatter) return "yaml";
    if (flavor == Flavor::math) return "latex";
    // The word ends at a blank, a comma or a brace: "Rust,ignore" gives "rust". An empty info
    // gives an empty name.
    int end = info.from;
    while (end < info.to && !QStringView(u" \t,{").contains(text[end])) end++;
    return lower(text.sliced(info.from, end - info.from));
}

Range noteLines(const MarkdownDocument& document, int first) {
    const size_t depth = document.prefixes(first).size();
    const auto& note = document.lines[first];
    Range lines{first, first + 1};
    for (int i = first + 1; i < int(document.lines.size()); i++) {
        const auto& line = document.lines[i];
        if (line.kind == Kind::blank) continue;
        const auto prefixes = document.prefixes(i);
        // The prefix at the note's own depth decides. Those before it belong to the quotes and
        // items around the note.
        const bool isIndented = prefixes.size() > depth && prefixes[depth].kind == MarkdownDocument::Prefix::Kind::indent;
        // A paragraph's later line may lack the indentation and even the marks of outer
        // containers. It is known by its listDepth, which still counts the note as a level.
        const bool goesOnLazily = prefixes.size() <= depth && line.kind == Kind::paragraph && line.listDepth > note.listDepth;
        if (!isIndented && !goesOnLazily) break;
        lines.to = i + 1;
    }
    return lines;
}

QString joinedText(const MarkdownDocument& document, QStringView text, Range range) {
    QString joined;
    int from = range.from;
    for (int i = document.lineIndex(range.from); i < int(document.lines.size()); i++) {
        const auto& line = document.lines[i];
        // A line that begins exactly at the end of the range is still visited: for "ab\ncd" and
        // the range 0 to 3 it adds the line feed, but no words.
        if (line.range.from > range.to) break;
        if (line.range.from > range.from) {
            joined += u'\n';
            // HTML keeps its indentation behind the prefixes, other lines lose theirs. The first
            // line is taken from where the range begins.
            from = line.kind == Kind::html ? document.prefixEnd(i) : line.contentStart;
        }
        const int to = std::min(range.to, line.range.to);
        // The range may end within a later line's prefix, where `from` lies behind `to` and there
        // is nothing to add.
        if (from < to) joined += text.sliced(from, to - from);
    }
    return joined;
}

std::optional<AlertTitle> alertTitle(const MarkdownDocument& document, QStringView text, int index) {
    const auto& line = document.lines[size_t(index)];
    // An alert must be the first line of its quote, so the line above has to be less deep. Above
    // the first line the depth counts as 0.
    const int depthAbove = index > 0 ? document.lines[size_t(index) - 1].quoteDepth : 0;
    if (line.kind != Kind::paragraph || line.quoteDepth <= depthAbove) return {};
    const auto words = trimBlanks(text.sliced(line.contentStart, line.range.to - line.contentStart));
    const auto isOneOf = [&](std::initializer_list<QStringView> titles) {
        return std::ranges::any_of(titles, [&](QStringView title) { return words.compare(title, Qt::CaseInsensitive) == 0; });
    };
    const bool isWarning = isOneOf({u"[!WARNING]", u"[!CAUTION]"});
    if (!isWarning && !isOneOf({u"[!NOTE]", u"[!TIP]", u"[!IMPORTANT]"})) return {};
    // Cuts off "[!" and "]": with "[!NOTE]" at 10, the words are 12 to 16. Blanks behind the
    // bracket were trimmed before and don't count.
    return AlertTitle{{line.contentStart + 2, line.contentStart + int(words.size()) - 1}, isWarning};
}

bool goesOnBelow(const MarkdownDocument& document, int index) {
    if (index + 1 >= int(document.lines.size())) return false;
    const auto &line = document.lines[index], &next = document.lines[index + 1];
    const bool isNote = line.kind == Kind::footnote;   // one level above its own text
    const auto isItem = [](const auto& prefix) { return prefix.kind == MarkdownDocument::Prefix::Kind::item; };
    // Two items in a row have equal depths, as in "- a" above "- b". The item prefix of the second
    // line tells that a new paragraph begins there.
    return (line.kind == Kind::paragraph || isNote) && next.kind == Kind::paragraph && line.quoteDepth == next.quoteDepth &&
           line.listDepth + isNote == next.listDepth && std::ranges::none_of(document.prefixes(index + 1), isItem);
}

bool isFormulaLine(const MarkdownDocument& document, QStringView text, const MarkdownDocument::Span& span) {
    if (span.style != Style::math || !isLargeFormula(text, span)) return false;
    const auto& line = document.lines[document.lineIndex(span.start)];
    // Blanks behind the formula are allowed, other words before or behind it are not.
    return line.kind == Kind::paragraph && span.start == line.contentStart &&
           markers::beforeBlanks(text.utf16(), line.contentStart, line.range.to) == span.end;
}

// The texts come whole, not cut to the range, and in a quote or list they still hold the prefixes
// of their later lines.
std::vector<Range> runningTexts(const MarkdownDocument& document, Range range) {
    std::vector<Range> texts;
    const auto add = [&](Range text) {
        // Both ends count as touching, so that an empty range, such as a cursor at 9, finds a text
        // from 4 to 9. Empty texts are left out.
        if (!text.isEmpty() && text.from <= range.to && text.to >= range.from) texts.push_back(text);
    };
    // The range may begin in the middle of a paragraph, so the search first goes back to that
    // paragraph's first line.
    int index = document.lineIndex(range.from);
    while (index > 0 && goesOnBelow(document, index - 1)) index--;
    for (; index < int(document.lines.size()) && document.lines[index].range.from <= range.to; index++) {
        const auto& line = document.lines[index];
        switch (line.kind) {
            case Kind::paragraph:
            case Kind::footnote:
                while (goesOnBelow(document, index)) index++;
                // `line` is still the paragraph's first line, while `index` has moved to its last.
                // The loop then goes on behind it.
                add({line.contentStart, document.lines[index].range.to});
                break;
            case Kind::heading: add({line.contentStart, line.contentEnd}); break;
            case Kind::tableHeader:
            case Kind::tableRow:
                for (const Range& cell : document.cells(document.tables[line.index], line.row)) add(cell);
                break;
            default: break;
        }
    }
    return texts;
}

QString plainText(const MarkdownDocument& document, QStringView text, Range range) {
    return plainTextWithPlaces(document, text, range).words;
}

// With all of its white space.
static PlainText seenText(const MarkdownDocument& document, QStringView text, Range range) {
    // `hidden` gets what the reader doesn't see, `code` the places where a reference such as
    // "&amp;" stays as written.
    std::vector<Range> hidden, code;
    for (size_t i = document.firstSpan(range.from); i < document.spans.size() && document.spans[i].start < range.to; i++) {
        const auto& span = document.spans[i];
        if (span.style == Style::code || span.style == Style::math) code.push_back({span.start, span.end});
        if (span.style == Style::footnote || span.style == Style::html) {
            hidden.push_back({span.start, span.end});
        } else {
            hidden.push_back({span.start, span.contentStart});
            hidden.push_back({span.contentEnd, span.end});
        }
    }
    // Begins with the second line, because the range itself says where the first one starts.
    for (int i = document.lineIndex(range.from) + 1; i < int(document.lines.size()) && document.lines[i].range.from < range.to;
         i++)
        hidden.push_back({document.lines[i].range.from, document.prefixEnd(i)});
    // An outer span adds its closing mark before the marks of inner spans: "**a *b***" gives 0–2,
    // 7–9, 4–5, 6–7. The walk below only moves forward through the list and needs them in order.
    std::ranges::sort(hidden, {}, &Range::from);

    PlainText seen;
    const auto add = [&](QStringView words, Range place) {
        seen.words += words;
        // The units just added get the same place, also when one character takes two units or
        // comes from a longer reference. So `places` stays as long as `words`.
        seen.places.resize(seen.words.size(), place);
    };
    size_t next = 0, nextCode = 0;
    for (int at = range.from; at < range.to; at++) {
        while (next < hidden.size() && hidden[next].to <= at) next++;
        while (nextCode < code.size() && code[nextCode].to <= at) nextCode++;
        const bool isCode = nextCode < code.size() && code[nextCode].contains(at);
        if (next < hidden.size() && hidden[next].contains(at)) {
            // One less than the end, since the loop adds one. Ranges that lie inside the one just
            // skipped are passed over by the loops above.
            at = hidden[next].to - 1;
        } else if (markers::isWhite(text[at].unicode()) || text[at] == u'\r') {
            add(u" ", {at, at + 1});
        } else if (const auto length = isCode ? 0 : referenceLength(text.first(range.to).sliced(at))) {
            // "&amp;" at 10 gives "&" with the place 10 to 15. A reference without a known
            // character stays as it is written. The search stops at the end of the range, so that
            // one reaching beyond it isn't read.
            const auto character = referredCharacter(text.sliced(at, length));
            add(character ? QString::fromUcs4(&*character, 1) : text.sliced(at, length).toString(), {at, at + int(length)});
            at += int(length) - 1;
        } else {
            add(text.sliced(at, 1), {at, at + 1});
        }
    }
    return seen;
}

// Folds in place: `size` is where the next unit goes and is not ahead of `i`, so nothing unread is
// overwritten. Words and places move together. A run of blanks keeps the place of its first.
PlainText plainTextWithPlaces(const MarkdownDocument& document, QStringView text, Range range) {
    PlainText plain = seenText(document, text, range);
    qsizetype size = 0;
    for (qsizetype i = 0; i < plain.words.size(); i++) {
        if (plain.words[i] == u' ' && (size == 0 || plain.words[size - 1] == u' ')) continue;
        plain.words[size] = plain.words[i];
        plain.places[size_t(size++)] = plain.places[size_t(i)];
    }
    // At most one blank can be left at the end, as runs were folded before.
    if (size > 0 && plain.words[size - 1] == u' ') size--;
    plain.words.truncate(size);
    plain.places.resize(size_t(size));
    return plain;
}

// As hosts have it, which count each blank.
static QString wordsOfHeading(const MarkdownDocument& document, QStringView text, const MarkdownDocument::Heading& heading) {
    const PlainText seen = seenText(document, text, heading.text);
    QString words;
    const auto isPicture = [](const auto& span) { return span.style == Style::image; };
    const auto end = document.spans.begin() + document.firstSpan(heading.text.to);
    auto picture = std::find_if(document.spans.begin() + document.firstSpan(heading.text.from), end, isPicture);
    // Must be asked with rising positions, because `picture` moves on and doesn't come back.
    const auto isInPicture = [&](int at) {
        while (picture != end && picture->end <= at) picture = std::find_if(picture + 1, end, isPicture);
        return picture != end && picture->start <= at;
    };
    // A blank beside a picture stays, so a badge before "Title" leaves " Title", and the slug
    // becomes "-title".
    for (qsizetype i = 0; i < seen.words.size(); i++)
        if (!isInPicture(seen.places[size_t(i)].from)) words += seen.words[i];
    return words;
}

QString headingTitle(const MarkdownDocument& document, QStringView text, const MarkdownDocument::Heading& heading) {
    const QString words = wordsOfHeading(document, text, heading).simplified();
    // A heading that is just a picture falls back to the picture's description.
    return words.isEmpty() ? plainText(document, text, heading.text) : words;
}

QString markdownSlug(QStringView words) {
    std::u32string slug;
    // Goes by whole code points, so that letters beyond the first 65536 aren't split into
    // surrogates. Punctuation is dropped but its blanks stay: "a & b" gives "a--b".
    for (const char32_t c : scalars(lower(words))) {
        if (c == ' ') slug += '-';
        else if (c == '-' || c == '_' || isAlphabetic(c) || u_getIntPropertyValue(c, UCHAR_NUMERIC_TYPE) != U_NT_NONE) slug += c;
    }
    return text(slug);
}

// A tag such as "<h2 align=center>" that begins a block or stands in one.
static bool isUnnamedHeading(const MarkdownDocument& document, QStringView text, const MarkdownDocument::Span& span) {
    const QStringView start = text.sliced(span.start, std::min(span.end - span.start, 3));
    // These cheap tests come before htmlTag, which copies the source and parses it.
    if (span.style != Style::html || start.size() < 3 || !start.startsWith(u"<h", Qt::CaseInsensitive)) return false;
    if (start[2] < u'1' || start[2] > u'6' || document.lines[document.lineIndex(span.start)].kind != Kind::html) return false;
    const auto tag = htmlTag(document, text, span);
    // The length of 2 rules out longer names that begin alike, such as "h1x". A tag with an id
    // already has a name that links can use.
    return tag && tag->name.size() == 2 && !tag->attributes.contains("id");
}

// The words of those that aren't empty, by the places of their tags.
static QMap<int, QString> unnamedHeadings(const MarkdownDocument& document, QStringView text) {
    QMap<int, QString> headings;
    // The opening tag that waits for its end. Another one before that end takes its place.
    const MarkdownDocument::Span* open = nullptr;
    for (const auto& span : document.spans) {
        if (isUnnamedHeading(document, text, span)) open = &span;
        const QStringView tag = text.sliced(span.start);
        if (!open || !tag.startsWith(u"</h", Qt::CaseInsensitive) || !tag[3].isDigit()) continue;
        const QString words = plainText(document, text, {open->end, span.start});
        if (!words.isEmpty()) headings[open->start] = words;
        open = nullptr;
    }
    return headings;
}

QString documentTitle(const MarkdownDocument& document, QStringView text) {
    const auto tags = unnamedHeadings(document, text);
    const bool hasOwn = !document.headings.empty();
    // Without a Markdown heading this lies behind the whole text, so that a tag wins the
    // comparison wherever it stands.
    const int first = hasOwn ? document.headings.front().text.from : int(text.size()) + 1;
    if (!tags.isEmpty() && tags.firstKey() < first) return tags.first();
    return hasOwn ? headingTitle(document, text, document.headings.front()) : QString();
}

QMap<int, QString> headingAnchors(const MarkdownDocument& document, QStringView text) {
    // The map is sorted by offset, so both sorts of headings are numbered together in the order of
    // the text.
    QMap<int, QString> anchors = unnamedHeadings(document, text);
    for (QString& words : anchors) words = markdownSlug(words);
    // Runs before the Markdown headings are added, so that these keep their entry even with an
    // empty slug.
    anchors.removeIf([](const auto& anchor) { return anchor->isEmpty(); });
    for (const auto& heading : document.headings)
        anchors[document.lines[heading.line].range.from] = markdownSlug(wordsOfHeading(document, text, heading));

    QHash<QString, int> used;                          // how many numbers were tried behind each
    for (QString& anchor : anchors) {
        // A copy, because `anchor` is overwritten below while the slug is still needed as a key.
        const QString slug = anchor;
        if (const auto last = used.constFind(slug); last != used.constEnd()) {
            int number = *last;
            // Of "a", "a-1", "a", the last tries "a-1", finds it used and becomes "a-2". The
            // number is kept, so a fourth "a" begins with "a-3" instead of trying from 1.
            do anchor = slug + '-' + QString::number(++number);
            while (used.contains(anchor));
            used[slug] = number;
        }
        // The new name is entered as well: after "a" and "a", a heading "a-1" becomes "a-1-1".
        used[anchor] = 0;
    }
    return anchors;
}

std::optional<HtmlTag> htmlTag(const MarkdownDocument& document, QStringView text, const MarkdownDocument::Span& span) {
    // In a quote or list, a tag over several lines has prefixes in between, which would be read as
    // part of it. The ranges below therefore count in `source`, not in the text.
    const QString source = joinedText(document, text, {span.start, span.end});
    const auto part = [&](Range range) { return QStringView(source).sliced(range.from, range.length()); };
    HtmlTag tag;
    // Attributes are collected during the parse, before it is known whether the tag is complete.
    // If it isn't, they are dropped with `tag`. Values are copied, since `source` ends with this
    // function.
    const auto found = markers::tag(reinterpret_cast<const char16_t*>(source.utf16()), 0, int(source.size()),
                                    [&](Range name, Range value) { tag.attributes[lower(part(name))] = part(value).toString(); });
    if (!found) return {};
    tag.name = lower(part(found->name));
    tag.isClosing = found->isClosing;
    tag.isSelfClosing = found->isSelfClosing;
    return tag;
}

}  // namespace qorv
