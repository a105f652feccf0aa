/*
 * Recognises the beginnings of Markdown constructs by scanning the caller's UTF-16 units in place,
 * and answers with positions in that same text. There is no state, so the functions can be called
 * in any order; an empty optional means that the construct does not begin there. Several of them
 * read text[at] before any test against `end`, so `at` must lie before `end`. The larger readers
 * build on the smaller ones: a definition is a label followed by a link target, and an HTML block
 * may be opened by any whole tag. labelKey alone makes a new string.
 */
#include "markdown/MarkdownMarkers.h"

#include "platform/text/text.h"

namespace qorv::markers {

// The search for '>' starts at offset 6, so that the dashes of the opening never count as those of
// the end: "<!-->" does not close itself, while "<!---->" has its '>' at offset 6 and is left at
// 7. The view begins at the text's start, so what is found is a position in text and not relative
// to `at`.
int afterComment(const char16_t* text, int at, int end) {
    const QStringView all(text, end);
    for (auto i = all.indexOf(u'>', at + 6); i >= 0; i = all.indexOf(u'>', i + 1))
        if (text[i - 1] == '-' && text[i - 2] == '-') return int(i) + 1;
    return -1;
}

bool contains(const char16_t* text, int at, int end, QStringView find) {
    const int length = int(find.size());
    for (; at + length <= end; at++) {
        int i = 0;
        while (i < length && lowered(text[at + i]) == find[i]) i++;
        if (i == length) return true;
    }
    return false;
}

namespace {

// A window just as long as `find` lets contains() match at its first place only. Where the line is
// shorter than `find`, nothing matches.
bool beginsWith(const char16_t* text, int at, int end, QStringView find) {
    return contains(text, at, std::min(end, at + int(find.size())), find);
}

}  // namespace

int breakFailure(const char16_t* text, int at, int end) {
    const char16_t unit = text[at];
    if (unit != '*' && unit != '-' && unit != '_') return at;
    int count = 0;
    for (int i = at; i < end; i++) {
        if (text[i] == unit) count++;
        else if (!is(text[i], Blank)) return i;
    }
    // With fewer than three marks, as in "- -", no unit is to blame but the end: more marks there
    // would have made it a break.
    return count >= 3 ? -1 : end;
}

int underlineLevel(const char16_t* text, int at, int end) {
    if (text[at] != '=' && text[at] != '-') return 0;
    // One unbroken run is asked for: "=== " counts, "== =" does not, since something other than
    // blanks follows the run.
    if (!isBlank(text, afterRun(text, at, end), end)) return 0;
    return text[at] == '=' ? 1 : 2;
}

std::optional<ItemMarker> itemMarker(const char16_t* text, int at, int end) {
    ItemMarker marker{.end = at};
    if (is(text[at], Digit)) {
        marker.isOrdered = true;
        for (; marker.end < end && is(text[marker.end], Digit); marker.end++) {
            // A tenth digit refuses the marker. Nine digits give at most 999999999, which still
            // fits the int.
            if (marker.end - at == 9) return {};
            marker.number = marker.number * 10 + (text[marker.end] - '0');
        }
        if (marker.end == end || (text[marker.end] != '.' && text[marker.end] != ')')) return {};
    } else if (!is(text[at], ItemMark)) {
        return {};
    }
    // Steps over the mark or the '.' or ')' behind the number. What follows must be a blank or the
    // line's end: "-a" is text, a lone "-" is an empty item.
    marker.end++;
    if (marker.end < end && !is(text[marker.end], Blank)) return {};
    return marker;
}

std::optional<Fence> fence(const char16_t* text, int at, int end) {
    if (text[at] != '`' && text[at] != '~') return {};
    const int behind = afterRun(text, at, end);
    if (behind - at < 3) return {};
    const int info = afterBlanks(text, behind, end);
    const Fence fence{text[at], behind - at, {info, std::max(info, beforeBlanks(text, info, end))}};
    // A backtick behind the opening run means code within a line, such as "```a```". Tildes have
    // no such rule.
    if (fence.unit == '`' && QStringView(text + info, fence.info.length()).contains(u'`')) return {};
    return fence;
}

bool closesFence(const char16_t* text, int at, int end, char16_t unit, int length) {
    if (at == end || text[at] != unit) return false;
    const int behind = afterRun(text, at, end);
    // The closing run may be longer than the opening one but not shorter, and nothing may follow
    // it: three backticks within a fence of four are still content.
    return behind - at >= length && isBlank(text, behind, end);
}

bool isFormulaFence(const char16_t* text, int at, int end) {
    return end - at >= 2 && text[at] == '$' && afterRun(text, at, end) == at + 2 && isBlank(text, at + 2, end);
}

std::optional<HeadingMarker> headingMarker(const char16_t* text, int at, int end) {
    if (text[at] != '#') return {};
    const int behind = afterRun(text, at, end);
    if (behind - at > 6 || (behind < end && !is(text[behind], Blank))) return {};
    const int from = afterBlanks(text, behind, end);
    int to = beforeBlanks(text, from, end);
    int closing = to;
    while (closing > from && text[closing - 1] == '#') closing--;
    // A closing run is dropped only if a blank stands before it or it is all there is. "## Title
    // ##" gives level 2 and "Title", "# C#" keeps its '#', and "# ##" is an empty heading.
    if (closing < to && (closing == from || is(text[closing - 1], Blank))) to = beforeBlanks(text, from, closing);
    return HeadingMarker{behind - at, {from, to}};
}

std::optional<int> footnoteMarker(const char16_t* text, int at, int end) {
    if (end - at < 5 || text[at] != '[' || text[at + 1] != '^') return {};
    int i = at + 2;
    while (i < end && text[i] != ']' && !is(text[i], Blank)) i++;
    // The label needs at least one unit and ends at the first blank, so "[^]:" and "[^a b]:" are
    // refused.
    if (i == at + 2 || i + 1 >= end || text[i] != ']' || text[i + 1] != ':') return {};
    return afterBlanks(text, i + 2, end);
}

std::optional<QStringView> htmlBlockEnd(const char16_t* text, int at, int end, bool interruptsParagraph) {
    if (end - at < 2 || text[at] != '<') return {};
    static constexpr struct { QStringView start, end; } verbatim[] = {
        {u"<pre", u"</pre>"}, {u"<script", u"</script>"}, {u"<style", u"</style>"}, {u"<textarea", u"</textarea>"}};
    for (const auto& pair : verbatim) {
        if (!beginsWith(text, at, end, pair.start)) continue;
        const int behind = at + int(pair.start.size());
        // The name must end here, else "<prefix>" would be taken for "<pre".
        if (behind == end || is(text[behind], Blank) || text[behind] == '>') return pair.end;
    }
    // Asked before the test for "<!" with a letter and before the block names. All of these may
    // also begin in the middle of a paragraph.
    if (beginsWith(text, at, end, u"<!--")) return u"-->";
    if (text[at + 1] == '?') return u"?>";
    if (beginsWith(text, at, end, u"<![cdata[")) return u"]]>";
    if (text[at + 1] == '!' && at + 2 < end && is(text[at + 2], Letter)) return u">";

    // Must stay sorted by code unit, since it is searched by halves: "h6" stands before "head"
    // because digits come before letters.
    static constexpr std::u16string_view blocks[] = {
        u"address", u"article", u"aside", u"base", u"basefont", u"blockquote", u"body", u"caption", u"center", u"col",
        u"colgroup", u"dd", u"details", u"dialog", u"dir", u"div", u"dl", u"dt", u"fieldset", u"figcaption", u"figure",
        u"footer", u"form", u"frame", u"frameset", u"h1", u"h2", u"h3", u"h4", u"h5", u"h6", u"head", u"header", u"hr",
        u"html", u"iframe", u"legend", u"li", u"link", u"main", u"menu", u"menuitem", u"nav", u"noframes", u"ol",
        u"optgroup", u"option", u"p", u"param", u"search", u"section", u"summary", u"table", u"tbody", u"td", u"tfoot",
        u"th", u"thead", u"title", u"tr", u"track", u"ul"};
    // A closing tag such as "</div>" begins a block as the opening one does, so the slash is
    // skipped.
    const int name = at + 1 + (text[at + 1] == '/');
    // The longest name in the list has ten units. A name in the text is cut at 16, and one so long
    // equals none of them.
    char16_t lower[16];
    int length = 0;
    while (name + length < end && length < 16 && is(text[name + length], Letter | Digit)) {
        lower[length] = lowered(text[name + length]);
        length++;
    }
    const int behind = name + length;
    if (length > 0 && std::binary_search(std::begin(blocks), std::end(blocks), std::u16string_view(lower, length)) &&
        (behind == end || is(text[behind], Blank) || text[behind] == '>' ||
         (text[behind] == '/' && behind + 1 < end && text[behind + 1] == '>')))
        return QStringView();
    // Any other tag counts only when it is complete and alone on its line, and never within a
    // paragraph, where it stays part of the text.
    if (interruptsParagraph) return {};
    const auto whole = tag(text, at, end);
    if (!whole || !isBlank(text, whole->end, end)) return {};
    return QStringView();
}

std::optional<LinkTarget> linkTarget(const char16_t* text, int at, int end) {
    constexpr int deepest = 32;                        // parentheses in an address: "(((((…" is not read again and again
    const auto escapes = [&](int i) { return text[i] == '\\' && i + 1 < end && is(text[i + 1], Punctuation); };
    LinkTarget target;
    int i = afterWhite(text, at, end);
    if (i < end && text[i] == '<') {
        target.url.from = ++i;
        while (i < end && text[i] != '>') {
            if (text[i] == '\n' || text[i] == '<') return {};
            i += escapes(i) ? 2 : 1;
        }
        if (i >= end) return {};
        target.url.to = i++;
    } else {
        target.url.from = i;
        int depth = 0;
        // Parentheses may stand in an address when they are balanced. In "(a(b))", read from
        // behind the first one, depth goes to 1, back to 0, and the last ')' takes it to -1, which
        // ends the address at "a(b)". A blank or control unit ends it too.
        for (; i < end && text[i] > ' '; i++) {
            if (text[i] == '(' && ++depth > deepest) return {};
            if (text[i] == ')' && --depth < 0) break;
            if (escapes(i)) i++;
        }
        if (depth > 0) return {};
        target.url.to = i;
    }
    const int behind = i;
    i = afterWhite(text, i, end);
    // A title needs white space before it. Without it, or with another unit there, the target ends
    // here and the caller judges what follows.
    if (i > behind && i < end && (text[i] == '"' || text[i] == '\'' || text[i] == '(')) {
        const char16_t closing = text[i] == '(' ? u')' : text[i];
        target.title.from = ++i;
        while (i < end && text[i] != closing) {
            if (closing == ')' && text[i] == '(') return {};
            i += escapes(i) ? 2 : 1;
        }
        if (i >= end) return {};
        target.title.to = i;
        i = afterWhite(text, i + 1, end);
    }
    target.end = i;
    return target;
}

std::optional<Definition> definition(const char16_t* text, int at, int end) {
    if (text[at] != '[') return {};
    int i = at + 1;
    for (;; i++) {
        while (i < end && !is(text[i], SpanMark)) i++;
        // An unescaped '[' is not allowed in a label. Only units of class SpanMark are looked at,
        // since both brackets and the backslash belong to it.
        if (i >= end || text[i] == '[' || i - at > longestLabel) return {};
        if (text[i] == ']') break;
        // Together with the loop's own step this passes the escaped unit, so "\]" does not end the
        // label.
        if (text[i] == '\\') i++;
    }
    if (i + 1 >= end || text[i + 1] != ':' || afterWhite(text, at + 1, i) == i) return {};
    end = beforeBlanks(text, i + 2, end);
    const auto target = linkTarget(text, i + 2, end);
    // Anything left behind address and title makes the whole line an ordinary text, as does an
    // empty address such as "<>".
    if (!target || target->end != end || target->url.isEmpty()) return {};
    return Definition{{at + 1, i}, target->url, target->title};
}

QString labelKey(QStringView label) {
    // The key never grows beyond the label, so it is written into a buffer of that size and cut
    // afterwards. White space at the start is dropped, a run of it becomes one blank, and the last
    // one is taken back: " Foo \n Bar " becomes "foo bar".
    QString words(label.size(), Qt::Uninitialized);
    QChar* end = words.data();
    bool isPlain = true;
    for (const QChar unit : label) {
        isPlain = isPlain && unit.unicode() < 128;
        if (!isWhite(unit.unicode())) *end++ = QChar(lowered(unit.unicode()));
        else if (end != words.data() && end[-1] != u' ') *end++ = u' ';
    }
    if (end != words.data() && end[-1] == u' ') end--;
    words.truncate(end - words.data());
    // lowered() knows ASCII only; the full conversion is spent just on labels with other letters.
    return isPlain ? words : lower(words);
}

std::optional<Tag> tag(const char16_t* text, int at, int end) {
    return tag(text, at, end, [](Range, Range) {});
}

}  // namespace qorv::markers
