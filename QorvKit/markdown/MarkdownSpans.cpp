/*
 * Turns the marks in a text's runs into spans of the document, placed by positions in the whole
 * text. readRun lays a run out as one string in `s` and resets the state left by the run before
 * it, so it has to come first. Then one walk goes from mark to mark, and what a reader returns is
 * where the walk goes on. Brackets wait on a stack for their "]"; delimiters wait in a list that
 * is paired when a link closes around them or the run ends. An outer span is therefore added after
 * its inner ones, and the spans of a run are sorted at its end.
 */
#include "markdown/MarkdownSpans.h"

#include "markdown/MarkdownMarkers.h"

#include "platform/text/text.h"

namespace qorv {

using namespace markers;

MarkdownSpans::MarkdownSpans(QStringView text, const MarkdownBlocks& blocks, MarkdownDocument& document)
    : text(text.utf16()), blocks(blocks), document(document) {
    document.spans.reserve(text.size() / 64);
    const std::span<const Range> all = blocks.segments;
    for (size_t i = 0; i < blocks.runs.size(); i++) {
        const size_t from = blocks.runs[i].firstSegment;
        const size_t to = i + 1 < blocks.runs.size() ? blocks.runs[i + 1].firstSegment : all.size();
        if (from == to) continue;
        const size_t first = document.spans.size();
        readRun(all.subspan(from, to - from));
        // In a run of HTML "*", "[" or a backtick mean nothing, so no delimiters or brackets arise
        // and nothing is left to pair.
        if (blocks.runs[i].isHtml) readTags();
        else readWords();
        sortFrom(first);
    }
}

// Segments that are one unit apart, the line break, can be read where they stand. Where more lies
// between two of them, the run is copied without it and a line break is put between the parts.
// Segments 10 to 15 and 18 to 22 become one string of 10 units whose parts start at 0 and 6. There
// must be at least one segment.
void MarkdownSpans::readRun(std::span<const Range> parts) {
    segments = parts;
    isJoined = false;
    for (size_t i = 1; i < parts.size() && !isJoined; i++) isJoined = parts[i].from != parts[i - 1].to + 1;
    if (isJoined) {
        joined.clear();
        joinedStarts.clear();
        for (const Range part : parts) {
            if (!joinedStarts.empty()) joined += u'\n';
            joinedStarts.push_back(int(joined.size()));
            joined.append(text + part.from, part.length());
        }
        s = joined.data();
        size = int(joined.size());
    } else {
        offset = parts.front().from;
        s = text + offset;
        size = parts.back().to - offset;
    }
    done = deadBrackets = 0;
    delimiters.clear();
    brackets.clear();
    noCommentFrom = size;
    if (hasTickPlaces) lastTicks.clear();
    hasTickPlaces = false;
}

// Takes the last segment that starts at or before the position. With the segments 10 to 15 and 18
// to 22, position 7 is in the second one, which starts at 6, and gives 18 + 1 = 19.
int MarkdownSpans::startOf(int position) const {
    if (!isJoined) return offset + position;
    const auto segment = std::upper_bound(joinedStarts.begin(), joinedStarts.end(), position) - joinedStarts.begin() - 1;
    return segments[segment].from + (position - joinedStarts[segment]);
}

// An end is mapped by the unit before it. At the seam of two segments startOf would give the start
// of the next one, and the span would swallow what was left out between them: for segments 10 to
// 15 and 18 to 22 the end 6 gives 16, not 18.
int MarkdownSpans::endOf(int position) const { return position == 0 ? startOf(0) : startOf(position - 1) + 1; }

// An empty opening or closing means that the span has no mark on that side, so its content reaches
// up to the span's own edge. The ranges are positions in the run and are mapped here.
void MarkdownSpans::add(Style style, Range opening, Range closing, int link) {
    const int start = startOf(opening.from), end = endOf(closing.to);
    document.spans.push_back({start, opening.isEmpty() ? start : endOf(opening.to),
                              closing.isEmpty() ? end : startOf(closing.from), end, link, style});
}

void MarkdownSpans::sortFrom(size_t first) {
    using Span = MarkdownDocument::Span;
    // Of two spans with the same start the longer one comes first, so that an outer span precedes
    // what it holds.
    const auto isBefore = [](const Span& a, const Span& b) { return a.start != b.start ? a.start < b.start : a.end > b.end; };
    auto& spans = document.spans;
    const auto begin = spans.begin() + first;
    if (std::is_sorted(begin, spans.end(), isBefore)) return;
    // Short lists are nearly in order and are sorted by insertion below. Both ways keep spans with
    // equal ends and starts in the order in which they were added.
    if (spans.end() - begin > 32) return std::stable_sort(begin, spans.end(), isBefore);
    for (auto next = begin + 1; next != spans.end(); ++next) {
        const Span span = *next;
        auto place = next;
        for (; place != begin && isBefore(span, *(place - 1)); --place) *place = *(place - 1);
        *place = span;
    }
}

void MarkdownSpans::readTags() {
    for (int i = 0; i < size;) {
        const auto next = QStringView(s, size).indexOf(u'<', i);
        if (next < 0) return;
        i = readTag(int(next));
    }
}

void MarkdownSpans::readWords() {
    // `done` changes after a unit was read, so while readUnit runs it still tells where the
    // previous one ended. openBracket and the search for addresses look back no further than that.
    for (int i = 0;; i = done) {
        while (i < size && !is(s[i], SpanMark)) i++;
        if (i == size) break;
        done = readUnit(i);
    }
    // What is still waiting here stands outside of links; delimiters within a link's text were
    // paired when it closed.
    pairDelimiters(0);
}

int MarkdownSpans::readUnit(int at) {
    switch (s[at]) {
        case '\\': return readEscape(at);
        case '`': return readCode(at);
        case '$': return readFormula(at);
        case '*':
        case '_':
        case '~': return readDelimiters(at);
        case '[': return openBracket(at);
        case ']': return closeBracket(at);
        case '<': return readAngle(at);
        // Bare addresses are found from their ":" or first ".", since any letter could be their first.
        case ':':
            if (at + 2 < size && s[at + 1] == '/' && s[at + 2] == '/') {
                const auto scheme = [&](QStringView name) {
                    const int from = at - int(name.size());
                    return from >= done && contains(s, from, at, name);
                };
                if (scheme(u"https")) return readAddress(at - 5, 8, true);
                if (scheme(u"http")) return readAddress(at - 4, 7, true);
                if (scheme(u"ftp")) return readAddress(at - 3, 6, true);
            }
            return at + 1;
        case '.':
            if (at - 3 >= done && lowered(s[at - 1]) == 'w' && contains(s, at - 3, at, u"www"))
                return readAddress(at - 3, 4, false);
            return at + 1;
        default: return at + 1;
    }
}

int MarkdownSpans::readEscape(int at) {
    // A backslash before a letter, or at the end of the run, is text. Otherwise both units are
    // passed over, so the escaped mark is not read as one.
    if (at + 1 == size || !is(s[at + 1], Punctuation)) return at + 1;
    add(Style::escape, {at, at + 1}, {at + 2, at + 2});
    return at + 2;
}

// Looks for a run of exactly as many backticks; longer and shorter ones are part of the code, and
// a backslash has no effect in there. Without a partner the whole opening run is text, not just
// its first backtick.
int MarkdownSpans::readCode(int at) {
    const int opened = afterRun(s, at, size), length = opened - at;
    // `lastTicks` holds the start of the last run of each length. If that lies before the end of
    // this one, no partner can follow, and a text full of lone backticks is not searched again for
    // each of them.
    if (hasTickPlaces) {
        const auto last = lastTicks.find(length);
        if (last == lastTicks.end() || last->second < opened) return opened;
    }
    for (int i = opened; i < size; i++) {
        if (s[i] != '`') continue;
        const int end = afterRun(s, i, size);
        if (end - i == length) {
            add(Style::code, {at, opened}, {i, end});
            return end;
        }
        i = end;
    }
    if (!hasTickPlaces) {                              // from now on a look tells whether a partner follows
        hasTickPlaces = true;
        for (int i = opened; i < size; i++) {
            if (s[i] != '`') continue;
            const int end = afterRun(s, i, size);
            // Later runs overwrite earlier ones, so the last place of a length remains.
            lastTicks[end - i] = i;
            i = end;
        }
    }
    return opened;
}

// A single "$" stands directly at the formula, else it is money. "$`" and "`$" are a way to write it, too.
int MarkdownSpans::readFormula(int at) {
    const int opened = afterRun(s, at, size), length = opened - at;
    if (length == 1 && opened < size && s[opened] == '`') {
        const QStringView rest = QStringView(s, size).sliced(opened + 1);
        const auto end = rest.indexOf(u"`$"), lineEnd = rest.indexOf(u'\n');
        if (end > 0 && (lineEnd < 0 || end < lineEnd)) {
            const int closing = opened + 1 + int(end);
            add(Style::math, {at, opened + 1}, {closing, closing + 2});
            return closing + 2;
        }
    }
    // "$ 5" is no formula, and neither are three or more "$" in a row.
    const bool isMoney = length == 1 && opened < size && isWhite(s[opened]);
    if (length > 2 || opened == size || isMoney) return opened;
    for (int i = opened; i < size && s[i] != '\n'; i++) {
        if (s[i] == '\\') {
            i++;
        } else if (s[i] == '$') {
            const int end = afterRun(s, i, size);
            // The first "$" without a backslash decides, there is no search for a better one. In
            // "$5 and $10" it stands behind a blank, in "$5-$10" a digit follows it: both stay
            // money. A formula in "$$" may have blanks at its edges, but must not be blank
            // altogether.
            const bool isLoose = length == 1 ? is(s[i - 1], Blank) : isBlank(s, opened, i);
            if (end - i != length || isLoose || (end < size && is(s[end], Digit))) break;
            add(Style::math, {at, opened}, {i, end});
            return end;
        }
    }
    return opened;
}

namespace {

enum class Neighbour { white, punctuation, cjk, other };

Neighbour neighbourOf(char32_t c) {
    if (c < 128) {
        if (c == ' ' || (c >= '\t' && c <= '\r' && c != '\v')) return Neighbour::white;
        return is(char16_t(c), Punctuation) ? Neighbour::punctuation : Neighbour::other;
    }
    // The gaps are meant: 0x3000 to 0x303F and 0xFF00 to 0xFF65 hold blanks and punctuation such
    // as "。" and "，", which go on to their category below and count as what they are.
    static constexpr struct { char32_t first, last; } cjk[] = {
        {0x2E80, 0x2FFF}, {0x3040, 0x318F}, {0x31A0, 0x31FF}, {0x3400, 0x4DBF}, {0x4E00, 0x9FFF},  {0xA960, 0xA97F},
        {0xAC00, 0xD7FF}, {0xF900, 0xFAFF}, {0xFF66, 0xFF9F}, {0x20000, 0x3FFFF}};
    for (const auto& range : cjk)
        if (c >= range.first && c <= range.last) return Neighbour::cjk;
    switch (category(c)) {
        case QChar::Separator_Space:
        case QChar::Separator_Line:
        case QChar::Separator_Paragraph: return Neighbour::white;
        case QChar::Punctuation_Connector:
        case QChar::Punctuation_Dash:
        case QChar::Punctuation_Open:
        case QChar::Punctuation_Close:
        case QChar::Punctuation_InitialQuote:
        case QChar::Punctuation_FinalQuote:
        case QChar::Punctuation_Other:
        case QChar::Symbol_Math:
        case QChar::Symbol_Currency:
        case QChar::Symbol_Modifier:
        case QChar::Symbol_Other: return Neighbour::punctuation;
        default: return Neighbour::other;
    }
}

// The start of the run counts as a blank, as its end does in scalarAfter. Surrogate pairs are put
// together, else a rare ideograph or a symbol outside the first plane would be sorted by half of
// it.
char32_t scalarBefore(const char16_t* s, int at) {
    if (at == 0) return ' ';
    const char16_t unit = s[at - 1];
    if (QChar::isLowSurrogate(unit) && at > 1 && QChar::isHighSurrogate(s[at - 2]))
        return QChar::surrogateToUcs4(s[at - 2], unit);
    return unit;
}

char32_t scalarAfter(const char16_t* s, int at, int size) {
    if (at == size) return ' ';
    const char16_t unit = s[at];
    if (QChar::isHighSurrogate(unit) && at + 1 < size && QChar::isLowSurrogate(s[at + 1]))
        return QChar::surrogateToUcs4(unit, s[at + 1]);
    return unit;
}

}  // namespace

// Only notes what the run may do, by its two neighbours; pairDelimiters decides later. Runs that
// can do neither are text and do not enter the list.
int MarkdownSpans::readDelimiters(int at) {
    const int end = afterRun(s, at, size), length = end - at;
    const char16_t unit = s[at];
    if (unit == '~' && length != 2) return end;
    const Neighbour before = neighbourOf(scalarBefore(s, at)), after = neighbourOf(scalarAfter(s, end, size));
    // Text in Chinese, Japanese and Korean has no blanks between words: a mark may open or close beside it as beside one.
    const bool opens = after != Neighbour::white && (after != Neighbour::punctuation || before != Neighbour::other);
    const bool closes = before != Neighbour::white && (before != Neighbour::punctuation || after != Neighbour::other);
    const bool isUnderscore = unit == '_';
    // A "_" within a word could both open and close, and is then left alone unless punctuation
    // stands beside it: "snake_case" stays as it is, while "a*b*c" gets its emphasis.
    const bool canOpen = opens && (!isUnderscore || !closes || before == Neighbour::punctuation);
    const bool canClose = closes && (!isUnderscore || !opens || after == Neighbour::punctuation);
    if (canOpen || canClose) {
        const int index = int(delimiters.size());
        // The links are indices. The newest entry points one past the end, which is where the next
        // one will stand.
        delimiters.push_back({at, length, length, index - 1, index + 1, unit, canOpen, canClose});
    }
    return end;
}

// Pairs the delimiters from `bottom` on and removes them; those below belong to text before an
// open bracket and keep their links. Walks forward to each closer and from there back to the
// nearest opener that fits, so inner pairs are found before outer ones.
void MarkdownSpans::pairDelimiters(int bottom) {
    const int count = int(delimiters.size());
    if (count - bottom > 1) {
        // Where the search for an opener of such a closer ended without one; nobody looks below it again.
        std::array<int, 18> bottoms;
        bottoms.fill(bottom);
        const auto unlink = [&](int index) {
            const Delimiter& gone = delimiters[index];
            if (gone.previous >= bottom) delimiters[gone.previous].next = gone.next;
            if (gone.next < count) delimiters[gone.next].previous = gone.previous;
        };
        for (int i = bottom; i < count;) {
            Delimiter& closer = delimiters[i];
            if (!closer.canClose) {
                i = closer.next;
                continue;
            }
            const int unit = closer.unit == '*' ? 0 : closer.unit == '_' ? 1 : 2;
            // Closers that share unit, length modulo 3 and the ability to open are refused by the
            // same openers, so they can share a bound: 3 * 2 * 3 = 18 of them. Without it, many
            // closers without a partner would take quadratic time.
            int& lowest = bottoms[unit * 6 + closer.canOpen * 3 + closer.length % 3];
            int found = closer.previous;
            for (; found >= lowest; found = delimiters[found].previous) {
                const Delimiter& opener = delimiters[found];
                if (opener.unit != closer.unit || !opener.canOpen) continue;
                // In "*a**b*" the "**" could close the first "*", but 1 + 2 is a multiple of 3 and
                // "**" can open as well, so that pair is refused. The last "*" then closes the
                // first, and "**" is text within it. The original lengths count here, not what is
                // left.
                const bool isAmbiguous =
                    (opener.canClose || closer.canOpen) && (opener.length + closer.length) % 3 == 0 && closer.length % 3 != 0;
                if (closer.unit == '~' || !isAmbiguous) break;
            }
            if (found < lowest) {
                lowest = i;
                // A closer that can open, too, stays in the list as a possible opener for a later
                // one.
                if (!closer.canOpen) unlink(i);
                i = closer.next;
                continue;
            }
            Delimiter& opener = delimiters[found];
            // Units are used from the inside: the last ones of the opener, the first ones of the
            // closer. In "***a***" the first round takes 2 and makes 1 to 6 strong, the second
            // takes the remaining 1 and puts emphasis on 0 to 7. A closer with units left goes
            // round again with the same `i`.
            const int used = opener.count >= 2 && closer.count >= 2 ? 2 : 1;
            opener.count -= used;
            const int opening = opener.at + opener.count;
            add(closer.unit == '~' ? Style::strike : used == 2 ? Style::strong : Style::emphasis, {opening, opening + used},
                {closer.at, closer.at + used});
            closer.at += used;
            closer.count -= used;
            opener.next = i;                           // what lies between is text from now on
            closer.previous = found;
            if (opener.count == 0) unlink(found);
            if (closer.count == 0) {
                unlink(i);
                i = closer.next;
            }
        }
    }
    delimiters.resize(bottom);
}

int MarkdownSpans::openBracket(int at) {
    // The "!" counts if it was not read as part of something before, as it is in "\![".
    const bool isImage = at > done && s[at - 1] == '!';
    if (!isImage && at + 3 < size && s[at + 1] == '^') {
        int i = at + 2;
        while (i < size && s[i] != '[' && s[i] != ']' && !isWhite(s[i])) i++;
        // "[^1]" is complete at once and does not go onto the stack. With a blank, another "[" or
        // nothing in it, it is read as a common bracket.
        if (i < size && s[i] == ']' && i > at + 2) {
            if (!brackets.empty()) brackets.back().holdsBracket = true;
            add(Style::footnote, {at, at}, {i + 1, i + 1});
            return i + 1;
        }
    }
    if (!brackets.empty()) brackets.back().holdsBracket = true;
    brackets.push_back({at - isImage, int(delimiters.size()), isImage});
    return at + 1;
}

// Tries "(target)", then "[label]", and at last the bracket's own text as a label. If nothing
// fits, the "]" is text and reading goes on right behind it; the delimiters within stay in the
// list and may still pair with others outside.
int MarkdownSpans::closeBracket(int at) {
    if (brackets.empty()) return at + 1;
    const Bracket bracket = brackets.back();
    // A link must not hold another link, but an image may. Brackets that were open around a
    // finished link are therefore given up, unless they are images.
    const bool isDead = !bracket.isImage && int(brackets.size()) <= deadBrackets;
    brackets.pop_back();
    deadBrackets = std::min(deadBrackets, int(brackets.size()));
    if (isDead) return at + 1;

    const int textStart = bracket.at + 1 + bracket.isImage;
    const auto part = [&](Range range) { return QStringView(s + range.from, range.length()); };
    int end = at + 1, link = -1;
    if (end < size && s[end] == '(') {
        const auto target = linkTarget(s, end + 1, size);
        if (target && target->end < size && s[target->end] == ')') {
            link = document.addLink(part(target->url), part(target->title));
            end = target->end + 1;
        }
    }
    // A "(" that leads to no proper target does not end the attempt: the text can still be a
    // label.
    if (link < 0) {
        if (blocks.definitions.isEmpty()) return at + 1;
        Range label{textStart, at};
        bool isLabel = !bracket.holdsBracket;
        if (end < size && s[end] == '[') {
            int i = end + 1;
            while (i < size && s[i] != ']' && s[i] != '[' && i - end <= longestLabel) i += s[i] == '\\' ? 2 : 1;
            if (i < size && s[i] == ']') {
                // For "[text][]" the label remains the text, and the empty pair is part of the
                // link.
                if (i > end + 1) {
                    label = {end + 1, i};
                    isLabel = true;
                }
                end = i + 1;
            }
        }
        if (!isLabel || label.length() > longestLabel) return at + 1;
        const auto found = blocks.definitions.constFind(labelKey(part(label)));
        if (found == blocks.definitions.constEnd()) return at + 1;
        link = *found;
    }
    // Has to happen before the link is added to the outer text: delimiters within pair among
    // themselves and are gone afterwards, so that no emphasis crosses the edge of a link.
    pairDelimiters(bracket.delimiters);
    add(bracket.isImage ? Style::image : Style::link, {bracket.at, textStart}, {at, end}, link);
    if (!bracket.isImage) deadBrackets = int(brackets.size());
    return end;
}

int MarkdownSpans::readAngle(int at) {
    int end = at + 1;
    while (end < size && s[end] != '>' && s[end] != '<' && !isWhite(s[end])) end++;
    if (end < size && s[end] == '>' && end > at + 1) {
        const QStringView address(s + at + 1, end - at - 1);
        int colon = 0;
        while (colon < address.size() &&
               (is(address[colon].unicode(), Letter | Digit) || QStringView(u"+.-").contains(address[colon])))
            colon++;
        const bool isUri =
            colon >= 2 && colon <= 32 && colon < address.size() && address[colon] == u':' && is(address[0].unicode(), Letter);
        const auto sign = address.indexOf(u'@');
        const bool isMail = sign > 0 && address.indexOf(u'.', sign + 1) >= 0 && !address.contains(u'\\');
        if (isUri || isMail) {
            add(Style::autolink, {at, at + 1}, {end, end + 1}, document.addAddress(isUri ? QStringView() : u"mailto:", address));
            return end + 1;
        }
    }
    return readTag(at);
}

int MarkdownSpans::readTag(int at) {
    const bool isComment = at + 1 < size && s[at + 1] == '!';
    // After one "<!" that led to no tag, the later ones in the run are passed over without another
    // search.
    if (isComment && at >= noCommentFrom) return at + 1;
    const auto found = tag(s, at, size);
    if (found) add(Style::html, {at, at}, {found->end, found->end});
    else if (isComment) noCommentFrom = at;
    return found ? found->end : at + 1;
}

int MarkdownSpans::readAddress(int at, int prefix, bool hasScheme) {
    const int goOn = at + prefix - (hasScheme ? 2 : 0);
    const bool isBehindWord = at > 0 && !isWhite(s[at - 1]) && s[at - 1] < 128 &&
                              !QStringView(u"(*_~\"'").contains(QChar(s[at - 1]));
    if (isBehindWord) return goOn;
    const auto isWide = [](char16_t c) { return (c >= 0x3000 && c <= 0x303F) || c >= 0xFF00; };
    int end = at + prefix, round = 0, square = 0;      // parentheses and brackets that are open
    // Wide punctuation such as "。" ends the address, as it belongs to the sentence around it.
    for (; end < size && !isWhite(s[end]) && s[end] != '<' && !(isWide(s[end]) && s[end] <= 0xFFEF); end++) {
        if (s[end] == '(') round++;
        else if (s[end] == ')') round--;
        else if (s[end] == '[') square++;
        else if (s[end] == ']' && --square < 0 && !brackets.empty()) break;    // "[see https://a.org](https://b.org)"
    }
    for (; end > at + prefix; end--) {
        const char16_t last = s[end - 1];
        if (last == ')' && round < 0) round++;
        else if (!QStringView(u"!\"'*,.:;?_~").contains(QChar(last))) break;
    }
    const QStringView address(s + at, end - at);
    if (end == at + prefix || (!hasScheme && address.indexOf(u'.', prefix) < 0)) return goOn;
    add(Style::autolink, {at, at}, {end, end}, document.addAddress(hasScheme ? QStringView() : u"http://", address));
    return end;
}

}  // namespace qorv
