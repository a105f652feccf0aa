/*
 * Turns the HTML spans of Markdown lines into plans made of text, tag and picture pieces. A
 * Planner walks along a line, keeps a stack of opening tags and gives each text piece the style on
 * top of it. htmlBlock uses one Planner for the whole block, so open tags and an unfinished
 * comment carry over and the lines must be planned in order; a second pass then joins lines to
 * paragraphs. inlineHtml starts with an empty stack for a range of one line and does not report
 * whether its tags are known.
 */
#include "markdown/editor/HtmlLines.h"

#include "platform/text/text.h"

#include <QSet>

#include <algorithm>

namespace qorv {

namespace {

using Align = TextFrame::Align;

constexpr QStringView commentStart = u"<!--", commentEnd = u"-->";

const QSet<QString>& blockTags() {
    static const QSet<QString> names{"p", "div", "details", "center", "h1", "h2", "h3", "h4", "h5", "h6", "summary", "hr", "br"};
    return names;
}
const QSet<QString>& inlineTags() {
    static const QSet<QString> names{"b",     "strong", "i",   "em",   "cite",    "var",    "code",   "kbd", "samp",
                                     "tt",    "u",      "ins", "s",    "del",     "strike", "mark",   "sub", "sup",
                                     "small", "a",      "img", "span", "picture", "font",   "source", "wbr", "!--"};
    return names;
}
const QSet<QString>& chipTags() {
    static const QSet<QString> names{"code", "kbd", "samp", "tt"};
    return names;
}
const QSet<QString>& emptyTags() {                 // that hold no text
    static const QSet<QString> names{"hr", "br", "img", "source", "wbr", "!--"};
    return names;
}

// Adds what a tag asks for to the style around it, so nested tags add up. Heading and link replace
// the outer ones, and an "a" without "href" clears the link.
HtmlStyle styleInside(const HtmlTag& tag, HtmlStyle style) {
    const QString& name = tag.name;
    const auto isOneOf = [&](std::initializer_list<const char*> names) {
        return std::ranges::any_of(names, [&](const char* each) { return name == QLatin1String(each); });
    };
    if (name == u"center") style.align = Align::Centre;
    if (name.size() == 2 && name[0] == u'h' && name[1] >= u'1' && name[1] <= u'6') style.heading = name[1].digitValue();
    style.bold |= isOneOf({"b", "strong", "summary"});
    style.italic |= isOneOf({"i", "em", "cite", "var"});
    style.code |= chipTags().contains(name);
    style.underline |= isOneOf({"u", "ins"});
    style.strike |= isOneOf({"s", "del", "strike"});
    style.marked |= name == u"mark";
    style.below |= name == u"sub";
    style.above |= name == u"sup";
    style.small |= name == u"small";
    if (name == u"a") style.link = tag.attributes.value("href");
    // Read after the tag's name, so the attribute wins over "center". Another value, such as
    // "justify", keeps the alignment from around.
    const QString align = tag.attributes.value("align").toLower();
    if (align == u"center") style.align = Align::Centre;
    if (align == u"right") style.align = Align::Right;
    if (align == u"left") style.align = Align::Left;
    return style;
}

class Planner {
   public:
    Planner(const MarkdownDocument& document, QStringView text, const SpansOfLine& spans, std::vector<HtmlOpenTag> around = {})
        : document(document), text(text), spans(spans), open(std::move(around)) {}

    bool isKnown = true;

    // Only what lays out whole blocks reaches beyond its own, and a paragraph ends where the next begins.
    std::vector<HtmlOpenTag> stillOpen() const {
        std::vector<HtmlOpenTag> result;
        for (const auto& [name, style] : open) {
            // "hr" has this form too, but addTag does not put it among the open tags.
            const bool isHeading = name.size() == 2 && name[0] == u'h';
            if (name == u"div" || name == u"center" || isHeading) result.push_back({name, {.align = style.align}});
        }
        return result;
    }

    HtmlLine plan(int index) {
        const auto& line = document.lines[size_t(index)];
        return plan(index, {std::min(line.contentStart, line.range.to), line.range.to});
    }

    HtmlLine plan(int index, const Range& within) {
        // Only what belongs to one line is reset. The open tags and inComment stay as the line
        // before left them.
        result = {};
        lastBreak.reset();
        settled = false;
        atStart = true;
        int at = within.from;
        for (const int each : spans(index)) {
            const auto& span = document.spans[size_t(each)];
            if (span.style != MarkdownDocument::Span::Style::html || span.start < at || span.end > within.to) continue;
            const auto tag = htmlTag(document, text, span);
            // Without a tag, "at" stays where it is, so the characters of this span become part of
            // the next text.
            if (!tag) continue;
            addText({at, span.start});
            addTag({span.start, span.end}, *tag);
            at = span.end;
        }
        addText({at, within.to});
        // A line that shows nothing takes alignment and heading from the tags open at its end: an
        // opening h2 alone gives heading 2.
        settle();
        return std::move(result);
    }

   private:
    HtmlStyle current() const { return open.empty() ? HtmlStyle() : open.back().style; }

    // Something is shown: a line break before it is one. What the first thing is in, holds for the line.
    void show() {
        settle();
        result.isVisible = true;
        if (lastBreak) result.pieces[*std::exchange(lastBreak, {})].endsRow = true;
    }
    void settle() {
        // The first call decides. A title whose h2 closes on the same line keeps heading 2,
        // although the stack is empty at the end.
        if (std::exchange(settled, true)) return;
        result.align = current().align.value_or(Align::Natural);
        result.heading = current().heading;
    }

    // Splits at comments by calling itself for what is left. An "a", an 8 character comment and a
    // "c" give text 0 to 1, a hidden piece 1 to 9 and text 9 to 10.
    void addText(const Range& range) {
        if (range.isEmpty()) return;
        const QStringView part = text.sliced(range.from, range.length());
        if (inComment) {
            const qsizetype end = part.indexOf(commentEnd);
            // Without an end here the rest is hidden, and the comment goes on in the next text or
            // line.
            inComment = end < 0;
            const int reached = inComment ? range.to : range.from + int(end + commentEnd.size());
            result.pieces.push_back({.kind = HtmlPiece::Kind::tag, .range = {range.from, reached}});
            return addText({reached, range.to});
        }
        const qsizetype comment = part.indexOf(commentStart);
        if (comment >= 0) {
            addText({range.from, range.from + int(comment)});
            inComment = true;
            return addText({range.from + int(comment), range.to});
        }
        int from = range.from;
        if (!trimBlanks(part).isEmpty()) {
            // Must be read before show(), which changes both values. "  Hi" at 0 becomes a hidden
            // piece 0 to 2 and text 2 to 4.
            const bool startsRow = !result.isVisible || lastBreak;
            while (startsRow && isBlank(text[from].unicode())) ++from;
            if (from > range.from) result.pieces.push_back({.kind = HtmlPiece::Kind::tag, .range = {range.from, from}});
            show();
            result.endsBlock = atStart = false;
        }
        // Text of blanks alone gets here without show(), so it neither makes the line visible nor
        // changes how the line starts or ends a block.
        result.pieces.push_back({.range = {from, range.to}, .style = current()});
    }

    void addTag(const Range& range, const HtmlTag& tag) {
        HtmlPiece piece{.kind = HtmlPiece::Kind::tag, .range = range};
        if (inComment) return result.pieces.push_back(std::move(piece));

        const bool isBlock = blockTags().contains(tag.name);
        isKnown = isKnown && (isBlock || inlineTags().contains(tag.name));
        if (atStart && isBlock) result.startsBlock = true;
        atStart = false;
        piece.besideChip = chipTags().contains(tag.name);
        // The last tag or shown text of a line decides this.
        result.endsBlock = isBlock;
        if (tag.isClosing) {
            const auto begun =
                std::find_if(open.rbegin(), open.rend(), [&](const HtmlOpenTag& each) { return each.name == tag.name; });
            // Closes the innermost tag of that name and whatever was opened in it: with div, b, i
            // open, a closing b leaves div. A closing tag without a partner changes nothing.
            if (begun != open.rend()) open.erase(begun.base() - 1, open.end());
        } else if (tag.name == u"img") {
            show();
            piece.kind = HtmlPiece::Kind::picture;
            piece.style = current();
            piece.tag = tag;
        } else if (tag.name == u"br") {
            // Of two breaks in a row the first is real, as the second stands behind it. The second
            // waits in lastBreak until something is shown, and stays hidden if nothing is.
            if (lastBreak) result.pieces[*lastBreak].endsRow = true;
            // The index that this piece gets when it is added below, so nothing else may be added
            // before. Breaks in front of the first shown thing do not count.
            if (result.isVisible) lastBreak = result.pieces.size();
        } else if (tag.name == u"hr") {
            result.isRule = true;
        } else if (!emptyTags().contains(tag.name) && !tag.isSelfClosing) {
            open.push_back({tag.name, styleInside(tag, current())});
        }
        result.pieces.push_back(std::move(piece));
    }

    const MarkdownDocument& document;
    const QStringView text;
    const SpansOfLine& spans;
    std::vector<HtmlOpenTag> open;
    bool inComment = false;
    HtmlLine result;
    bool settled = false, atStart = true;
    std::optional<size_t> lastBreak;               // among the pieces; nothing was shown behind it yet
};

}  // namespace

HtmlBlock htmlBlock(const MarkdownDocument& document, QStringView text, const Range& lines, const SpansOfLine& spans,
                    std::vector<HtmlOpenTag>& around) {
    HtmlBlock block{.lines = lines};
    Planner planner(document, text, spans, std::move(around));
    for (int line = lines.from; line < lines.to; ++line) block.plans.push_back(planner.plan(line));
    block.isKnown = planner.isKnown;
    around = planner.stillOpen();
    // Lines with tags alone may stand between: each badge of a row often has a line for its link.
    const auto goesOn = [](const HtmlLine& own, const HtmlLine& next) {
        // A line with neither tags nor shown text keeps endsBlock at its default of true, so it
        // ends the paragraph.
        return !own.endsBlock && !next.startsBlock && !own.isRule && !next.isRule && own.heading == next.heading;
    };
    std::optional<size_t> shown;                   // the last line of the paragraph that shows something
    for (size_t i = 0; i < block.plans.size(); ++i) {
        if (i > 0 && !goesOn(block.plans[i - 1], block.plans[i])) shown.reset();
        if (!block.plans[i].isVisible) continue;
        for (size_t before = shown.value_or(i); before < i; ++before) block.plans[before].flowsOn = true;
        shown = i;
    }
    return block;
}

HtmlLine inlineHtml(const MarkdownDocument& document, QStringView text, int line, const Range& within, const SpansOfLine& spans) {
    return Planner(document, text, spans).plan(line, within);
}

}  // namespace qorv
