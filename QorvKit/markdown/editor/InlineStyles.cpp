// The looks inside a line: emphasis, code, links, pictures and formulas, by Markdown's marks and by HTML's tags.

#include "markdown/CharacterReferences.h"
#include "markdown/editor/StyleDraft.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

using Style = MarkdownDocument::Span::Style;

// Room at the sides of a chip, in the place of the marks around the code.
const std::shared_ptr<const TextBox>& besideChip() {
    // One box, 4 wide and without height, is shared by the sides of every chip.
    static const auto box = std::make_shared<const TextBox>(TextBox{.size = {4, 0}});
    return box;
}

}  // namespace

// What of a span lies in the part of the text that is being styled, which may hold only one of its marks.
struct MarkdownStyler::SpanPart {
    // The ranges are places in the whole text, cut to the part. A mark outside it comes out with
    // its end before its start: an opening mark 0 to 2 in a part 5 to 20 gives 5 to 2, and
    // styleMarks passes that on.
    const MarkdownDocument::Span& span;
    Range all, opening, content, closing;
    bool isWhole, isRevealed;
    Font base;                                     // of the text around it
};

void MarkdownStyler::styleSpans(Draft& draft, const Range& within) const {
    // Taken before any span changes the looks, so a raised or shrunk character is still measured
    // against the text around it.
    const Font base = draft.looks.at(within.from - draft.start).font;
    int pictureEnd = 0;                            // its name has no looks of its own, or it would be shown in pieces
    for (const int each : spansOf(draft.index)) {
        const auto& span = document.spans[size_t(each)];
        if (span.start >= within.to || span.end <= within.from || span.start < pictureEnd) continue;
        const auto clipped = [&](int from, int to) {
            return Range{std::max({from, span.start, within.from}), std::min({to, span.end, within.to})};
        };
        const SpanPart part{.span = span,
                            .all = clipped(span.start, span.end),
                            .opening = clipped(span.start, span.contentStart),
                            .content = clipped(span.contentStart, span.contentEnd),
                            .closing = clipped(span.contentEnd, span.end),
                            .isWhole = span.start >= within.from && span.end <= within.to,
                            .isRevealed = draft.reveal.shows({span.start, span.end}),
                            .base = base};
        styleSpan(draft, part);
        // A picture that is cut shows its name as text, so the spans in that name are still
        // styled.
        if (span.style == Style::image && part.isWhole) pictureEnd = part.all.to;
    }
}

void MarkdownStyler::styleSpan(Draft& draft, const SpanPart& part) const {
    switch (part.span.style) {
        case Style::emphasis:
            styleMarks(draft, part);
            return draft.change(part.content, [](TextLook& look) { look.font.italic = true; });
        case Style::strong:
            styleMarks(draft, part);
            return draft.change(part.content, [](TextLook& look) {
                // Strong text in a heading that is already heavier does not get lighter.
                look.font.weight = std::max(look.font.weight, Weight::Bold);
            });
        case Style::strike:
            styleMarks(draft, part);
            return draft.change(part.content, [&](TextLook& look) {
                look.strike = true;
                look.colour = theme.secondary;
            });
        case Style::code:
            // Comes before the chip, which only adds colours and flags. When revealed, the
            // backticks get the same font as the code.
            useMono(draft, part.isRevealed ? part.all : part.content, 0.88);
            // A cut code span gets no chip, since the boxes at its sides need both marks.
            return part.isWhole ? styleCodeSpan(draft, part.span, part.isRevealed) : styleMarks(draft, part);
        case Style::link:
        case Style::autolink: return styleLink(draft, part);
        case Style::escape: return styleMarks(draft, part);
        case Style::image: return stylePicture(draft, part);
        case Style::footnote: return styleReference(draft, part);
        case Style::math: return styleFormula(draft, part);
        case Style::html: return;                  // see styleInlineHtml
    }
}

void MarkdownStyler::styleMarks(Draft& draft, const SpanPart& part) const {
    // Revealed marks are dimmed and stay in their place; others take no room.
    for (const Range& mark : {part.opening, part.closing}) part.isRevealed ? draft.color(mark, theme.tertiary) : draft.hide(mark);
}

void MarkdownStyler::useMono(Draft& draft, const Range& range, double size) const {
    draft.change(range, [&](TextLook& look) {
        // Size and weight are saved first, because the next assignment replaces the whole font,
        // italics included. The size is relative to the text around: 0.88 of 16 is 14.08 before
        // rounding.
        const double former = look.font.size;
        const Weight weight = look.font.weight;
        look.font = metrics.mono;
        look.font.size = rounded(size * former);
        look.font.weight = std::max(weight, look.font.weight);
    });
}

void MarkdownStyler::styleLink(Draft& draft, const SpanPart& part) const {
    styleMarks(draft, part);
    QString address = document.url(part.span).toString();
    // An autolink without an address of its own links to the very text it shows.
    if (address.isEmpty() && part.span.style == Style::autolink) address = text.sliced(part.content.from, part.content.length());
    draft.change(part.content, [&](TextLook& look) {
        look.colour = theme.accent;
        look.link = address;
    });
}

void MarkdownStyler::stylePicture(Draft& draft, const SpanPart& part) const {
    // One box cannot stand for half a picture, so a cut one is shown by its name.
    if (!part.isWhole) {
        styleMarks(draft, part);
        return draft.color(part.content, theme.secondary);
    }
    const Range& all = part.all;
    const double room = draft.frame.room();
    const QString name = plainText(document, text, {part.span.contentStart, part.span.contentEnd});
    // The box is made for the room of the frame, so this line has to be laid out again when the
    // width changes.
    draft.look.isWidthDependent = true;
    // Revealed, the box takes just the first character and the source stays readable behind it: a
    // picture at 10 to 30 has its box at 10 to 11 and its source at 11 to 30.
    draft.put(part.isRevealed ? Range{all.from, all.from + 1} : all,
              boxes.picture({document.url(part.span).toString(), name}, room));
    if (!part.isRevealed) return;
    draft.color({all.from + 1, all.to}, theme.tertiary);                   // small, beside the picture
    useMono(draft, {all.from + 1, all.to}, 0.85);
}

// The number of a footnote, between "[^" and "]".
void MarkdownStyler::styleReference(Draft& draft, const SpanPart& part) const {
    const Range& all = part.all;
    for (const Range& mark : {Range{all.from, all.from + 2}, Range{all.to - 1, all.to}})
        part.isRevealed ? draft.color(mark, theme.tertiary) : draft.hide(mark);
    draft.change(all, [&](TextLook& look) {
        look.colour = theme.accent;
        look.font.size = rounded(0.78 * look.font.size);
        // Measured by the size of the text around, not by the shrunk one: a base of 16 gives a
        // rise of 5.12.
        look.rise = 0.32 * part.base.size;
    });
}

void MarkdownStyler::styleFormula(Draft& draft, const SpanPart& part) const {
    const auto& span = part.span;
    // The caret in a formula, or a part that holds only some of it, brings up the source instead
    // of the drawing.
    const bool isDrawn = part.isWhole && !part.isRevealed;
    QString source = trimBlanks(QStringView(text).sliced(span.contentStart, span.contentEnd - span.contentStart)).toString();
    if (tableOfLine(document, draft.index)) source.replace("\\|", "|");         // a pipe, before anybody reads the formula
    // A formula that has its line to itself becomes a figure, which depends on the width; one
    // among words is a box in the line.
    if (isDrawn && isFormulaLine(document, text, span)) {
        draft.look.isWidthDependent = true;
        return draft.put(part.all, boxes.figure(MarkdownBoxes::FigureKind::formula, source, draft.frame.room()).box);
    }
    // No box means that the formula could not be drawn. Its source then follows below as a chip in
    // the colour of a problem.
    if (const auto box = isDrawn ? boxes.formula(source, isLargeFormula(text, span), part.base) : nullptr)
        return draft.put(part.all, box);
    useMono(draft, part.all, 0.88);
    draft.change(part.all, [&](TextLook& look) {
        // Also keeps showReferences from replacing an "&" in the source of the formula.
        look.isCode = true;
        look.hasChip = isDrawn;                    // a wrong one, as it was written
        look.colour = isDrawn ? theme.problem : theme.secondary;
        if (isDrawn) look.background = theme.chipBackground;
    });
}

// For whole spans only, after styleSpan has set the font. The chip covers the code, and the marks
// become the room at its sides.
void MarkdownStyler::styleCodeSpan(Draft& draft, const MarkdownDocument::Span& span, bool isRevealed) const {
    const auto chip = [&](const Range& range) {
        draft.change(range, [&](TextLook& look) {
            look.isCode = look.hasChip = true;
            look.background = theme.chipBackground;
        });
    };
    if (isRevealed) {
        chip({span.start, span.end});
        for (const Range& mark : {Range{span.start, span.contentStart}, Range{span.contentEnd, span.end}})
            draft.color(mark, theme.tertiary);
        return;
    }
    // One blank at each side only keeps backticks in the code apart from the marks.
    Range code{span.contentStart, span.contentEnd};
    const QStringView content = QStringView(text).sliced(code.from, code.length());
    // The content " `a` " has 5 characters and loses its outer blanks, so "`a`" is shown. Content
    // of blanks alone keeps them, or nothing would be left to see.
    if (content.size() > 2 && content.front() == u' ' && content.back() == u' ' && !trimBlanks(content).isEmpty())
        code = {code.from + 1, code.to - 1};
    chip(code);
    // The range reaches to the code, so a blank that was taken off disappears under the box
    // together with the mark.
    draft.put({span.start, code.from}, besideChip());
    draft.put({code.to, span.end}, besideChip());
}

// ---------------------------------------------------------------------------------------------------- HTML

void MarkdownStyler::styleInlineHtml(Draft& draft, const Range& within) const {
    // Planning a line is work, and many lines have no tags, so they are left out here.
    const auto isHtml = [&](int span) { return document.spans[size_t(span)].style == Style::html; };
    if (std::ranges::any_of(spansOf(draft.index), isHtml)) {
        const HtmlLine plan = inlineHtml(document, text, draft.index, within, [this](int line) { return spansOf(line); });
        applyPieces(draft, plan.pieces, !draft.isRevealed());
    }
    // Comes after the tags: what they have hidden no longer shows as text, so an "&" in an
    // attribute is left alone.
    if (!draft.isRevealed()) showReferences(draft, within);
}

// "&copy;" is "©", but for code and formulas.
void MarkdownStyler::showReferences(Draft& draft, const Range& within) const {
    // Cut at the end only, so places in it are still places in the whole text and no reference is
    // read beyond the part.
    const QStringView words = QStringView(text).first(within.to);
    for (auto at = words.indexOf(u'&', within.from); at >= 0; at = words.indexOf(u'&', at + 1)) {
        const auto length = referenceLength(words.sliced(at));
        const auto character = length > 0 ? referredCharacter(words.sliced(at, length)) : std::nullopt;
        const TextLook& look = draft.looks.at(int(at) - draft.start);
        // The look at the "&" stands for the whole reference. An escaped, hidden or boxed one and
        // one in code stay as they are.
        if (!character || look.show != TextLook::Show::Text || look.isCode) continue;
        const Range reference{int(at), int(at + length)};
        if (QChar::category(*character) == QChar::Other_Format) {          // such as a soft hyphen
            draft.hide(reference);
            continue;
        }
        draft.change(reference, [&](TextLook& look) {
            // The text keeps its length; one sign is drawn for the characters of the whole
            // reference.
            look.show = TextLook::Show::Sign;
            look.sign = *character;
        });
    }
}

void MarkdownStyler::showTag(Draft& draft, const HtmlPiece& piece) {
    // Tags beside code become the chip's room. A break that has nothing shown behind it has no
    // endsRow, so it is hidden like other tags.
    if (piece.besideChip) draft.put(piece.range, besideChip());
    else if (piece.endsRow) draft.change(piece.range, [](TextLook& look) { look.show = TextLook::Show::Break; });
    else draft.hide(piece.range);
}

void MarkdownStyler::showPicture(Draft& draft, const HtmlPiece& piece) const {
    const auto& wanted = piece.tag.attributes;
    const auto length = [&](const char* name) {
        // A missing attribute gives no value at all, which differs from an empty one.
        return wanted.contains(name) ? std::optional(wanted.value(name)) : std::nullopt;
    };
    draft.look.isWidthDependent = true;
    const MarkdownBoxes::Picture picture{wanted.value("src"), wanted.value("alt"), length("width"), length("height")};
    draft.put(piece.range, boxes.picture(picture, draft.frame.room()));
    if (!piece.style.link.isEmpty()) draft.change(piece.range, [&](TextLook& look) { look.link = piece.style.link; });
}

void MarkdownStyler::applyStyle(const HtmlStyle& style, double size, TextLook& look) const {
    // Marks that Markdown's own spans have hidden, and boxes, stay untouched inside HTML. This is
    // why styleSpans has to run first.
    if (look.show != TextLook::Show::Text) return;
    // The steps build on each other: the heading replaces the font, code takes its size from that,
    // and small text shrinks the result. Code in small text has 0.8 of 0.88 of the size.
    if (style.heading > 0) look.font = metrics.headingFont(style.heading);
    if (style.code) {
        const double around = look.font.size;
        look.font = metrics.mono;
        look.font.size = rounded(0.88 * around);
        look.isCode = look.hasChip = true;
        look.background = theme.chipBackground;
    }
    if (style.above || style.below || style.small) look.font.size = rounded(0.8 * look.font.size);
    if (style.bold) look.font.weight = std::max(look.font.weight, Weight::Bold);
    look.font.italic |= style.italic;
    look.underline |= style.underline;
    if (style.strike) {
        look.strike = true;
        look.colour = theme.secondary;
    }
    // Set after the chip, so marked code has the marker's background.
    if (style.marked) look.background = theme.marked;
    // Uses the size at the line's start, as the look's own is already smaller: 20 gives 6.4 up or
    // 3 down. With both flags, up wins.
    if (style.above || style.below) look.rise = (style.above ? 0.32 : -0.15) * size;
    if (!style.link.isEmpty()) {
        // Set after strike, so a struck link keeps the colour of links.
        look.colour = theme.accent;
        look.link = style.link;
    }
}

void MarkdownStyler::applyPieces(Draft& draft, const std::vector<HtmlPiece>& pieces, bool hidesTags) const {
    // Read before the pieces change the looks, as a common measure for their rises.
    const double size = draft.looks.at(draft.from - draft.start).font.size;
    for (const HtmlPiece& piece : pieces) {
        const auto apply = [&](TextLook& look) { applyStyle(piece.style, size, look); };
        // In a revealed line a picture is dimmed source too and gets no box.
        if (piece.kind != HtmlPiece::Kind::text && !hidesTags) draft.color(piece.range, theme.tertiary);
        else if (piece.kind == HtmlPiece::Kind::tag) showTag(draft, piece);
        else if (piece.kind == HtmlPiece::Kind::picture) showPicture(draft, piece);
        else if (piece.style != HtmlStyle()) draft.change(piece.range, apply);
    }
}

// ---------------------------------------------------------------------------------------------------- Table cells

TextLooks MarkdownStyler::cellLooks(const Range& cell, bool isHeader, bool isOpen, double room) const {
    const int index = document.lineIndex(cell.from);
    MarkdownReveal reveal;
    Font font = metrics.body;
    if (isHeader) font.weight = Weight::Bold;
    // The looks begin at the cell, so a place in the text is found in them by taking off
    // cell.from.
    Draft draft{.index = index, .line = document.lines[size_t(index)], .reveal = reveal, .from = cell.from, .start = cell.from};
    draft.frame = {.width = room};
    draft.looks = TextLooks(cell.length(), look(font, theme.text));
    // Markdown's spans first, then HTML: applyStyle leaves alone what the spans have hidden or
    // replaced.
    styleSpans(draft, cell);
    styleInlineHtml(draft, cell);
    if (isOpen) {
        // Everything is there to be edited, the marks dimmed.
        TextLooks open(cell.length(), look(font, theme.text));
        int from = 0;
        for (const auto& [end, each] : draft.looks.runs()) {
            // A copy is changed, since the looks of a run are shared.
            auto shown = std::make_shared<TextLook>(*each);
            // Must be asked before "show" is set back, or marks and words could not be told apart.
            if (shown->show != TextLook::Show::Text) shown->colour = theme.tertiary;
            shown->show = TextLook::Show::Text;
            shown->box.reset();
            open.set({from, end}, shown);
            from = end;
        }
        return open;
    }
    for (int at = cell.from; at + 1 < cell.to; ++at) {             // a pipe in code keeps its backslash in the source only
        if (text[at] != u'\\') continue;
        // Outside code the escape span has already hidden the backslash, so it no longer shows as
        // text here.
        if (text[at + 1] == u'|' && draft.looks.at(at - cell.from).show == TextLook::Show::Text) draft.hide({at, at + 1});
        // Skips the character behind a backslash. In two backslashes and a pipe, the second
        // belongs to the first and does not escape the pipe.
        ++at;
    }
    return std::move(draft.looks);
}

}  // namespace qorv
