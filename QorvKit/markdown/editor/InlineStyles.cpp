// The looks inside a line: emphasis, code, links, pictures and formulas, by Markdown's marks and by HTML's tags.

#include "markdown/editor/StyleDraft.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

using Style = MarkdownDocument::Span::Style;

// Room at the sides of a chip, in the place of the marks around the code.
const std::shared_ptr<const TextBox>& besideChip() {
    static const auto box = std::make_shared<const TextBox>(TextBox{.size = {4, 0}});
    return box;
}

}  // namespace

void MarkdownStyler::styleSpans(Draft& draft, const Range& within) const {
    const Font base = draft.looks.at(within.from - draft.start).font;
    int pictureEnd = 0;                            // its name has no looks of its own, or it would be shown in pieces
    for (const int each : spansOf(draft.index)) {
        const auto& span = document.spans[size_t(each)];
        if (span.start >= within.to || span.end <= within.from || span.start < pictureEnd) continue;
        const bool isRevealed = draft.reveal.shows({span.start, span.end});
        const bool isWhole = span.start >= within.from && span.end <= within.to;
        const Range all{std::max(span.start, within.from), std::min(span.end, within.to)};
        const auto clipped = [&](int from, int to) { return Range{std::max(from, all.from), std::min(to, all.to)}; };
        const Range opening = clipped(span.start, span.contentStart), content = clipped(span.contentStart, span.contentEnd),
                    closing = clipped(span.contentEnd, span.end);
        const auto mark = [&] {
            for (const Range& range : {opening, closing}) isRevealed ? draft.color(range, theme.tertiary) : draft.hide(range);
        };
        const auto useMono = [&](const Range& range, double size) {
            draft.change(range, [&](TextLook& look) {
                const double former = look.font.size;
                const Weight weight = look.font.weight;
                look.font = metrics.mono;
                look.font.size = rounded(size * former);
                look.font.weight = std::max(weight, look.font.weight);
            });
        };
        const auto link = [&](const QString& address) {
            draft.change(content, [&](TextLook& look) {
                look.colour = theme.accent;
                look.link = address;
            });
        };

        switch (span.style) {
            case Style::emphasis:
                mark();
                draft.change(content, [](TextLook& look) { look.font.italic = true; });
                break;
            case Style::strong:
                mark();
                draft.change(content, [](TextLook& look) { look.font.weight = std::max(look.font.weight, Weight::Bold); });
                break;
            case Style::strike:
                mark();
                draft.change(content, [&](TextLook& look) {
                    look.strike = true;
                    look.colour = theme.secondary;
                });
                break;
            case Style::code:
                useMono(isRevealed ? all : content, 0.88);
                if (isWhole) styleCodeSpan(draft, span, isRevealed);
                else mark();
                break;
            case Style::link:
                mark();
                link(document.url(span).toString());
                break;
            case Style::autolink: {
                mark();
                const QString address = document.url(span).toString();
                link(address.isEmpty() ? text.sliced(content.from, content.length()) : address);
                break;
            }
            case Style::escape: mark(); break;
            case Style::image:
                if (isWhole) {
                    const double room = draft.frame.room();
                    const QString name = plainText(document, text, {span.contentStart, span.contentEnd});
                    draft.look.isWidthDependent = true;
                    draft.put(isRevealed ? Range{all.from, all.from + 1} : all,
                              boxes.picture({document.url(span).toString(), name}, room));
                    pictureEnd = all.to;
                    if (!isRevealed) break;
                    draft.color({all.from + 1, all.to}, theme.tertiary);           // small, beside the picture
                    useMono({all.from + 1, all.to}, 0.85);
                } else {
                    mark();
                    draft.color(content, theme.secondary);
                }
                break;
            case Style::footnote:                  // "[^" and "]"
                for (const Range& range : {Range{all.from, all.from + 2}, Range{all.to - 1, all.to}}) isRevealed ? draft.color(range, theme.tertiary) : draft.hide(range);
                draft.change(all, [&](TextLook& look) {
                    look.colour = theme.accent;
                    look.font.size = rounded(0.78 * look.font.size);
                    look.rise = 0.32 * base.size;
                });
                break;
            case Style::math: {
                const QString source = trimBlanks(QStringView(text).sliced(span.contentStart, span.contentEnd - span.contentStart)).toString();
                const auto box = isWhole && !isRevealed ? boxes.formula(source, span.contentStart - span.start > 1, base) : nullptr;
                if (box) {
                    draft.put(all, box);
                } else {
                    const bool isWrong = isWhole && !isRevealed;
                    useMono(all, 0.88);
                    draft.change(all, [&](TextLook& look) {
                        look.isCode = true;
                        look.hasChip = isWrong;
                        look.colour = isWrong ? theme.problem : theme.secondary;
                        if (isWrong) look.background = theme.chipBackground;
                    });
                }
                break;
            }
            case Style::html: break;               // see styleInlineHtml
        }
    }
}

void MarkdownStyler::styleCodeSpan(Draft& draft, const MarkdownDocument::Span& span, bool isRevealed) const {
    const auto chip = [&](const Range& range) {
        draft.change(range, [&](TextLook& look) {
            look.isCode = look.hasChip = true;
            look.background = theme.chipBackground;
        });
    };
    if (isRevealed) {
        chip({span.start, span.end});
        for (const Range& mark : {Range{span.start, span.contentStart}, Range{span.contentEnd, span.end}}) draft.color(mark, theme.tertiary);
        return;
    }
    // One blank at each side only keeps backticks in the code apart from the marks.
    Range code{span.contentStart, span.contentEnd};
    const QStringView content = QStringView(text).sliced(code.from, code.length());
    if (content.size() > 2 && content.front() == u' ' && content.back() == u' ' && !trimBlanks(content).isEmpty()) code = {code.from + 1, code.to - 1};
    chip(code);
    draft.put({span.start, code.from}, besideChip());
    draft.put({code.to, span.end}, besideChip());
}

// ---------------------------------------------------------------------------------------------------- HTML

void MarkdownStyler::styleInlineHtml(Draft& draft) const {
    const auto isHtml = [&](int span) { return document.spans[size_t(span)].style == Style::html; };
    if (std::ranges::none_of(spansOf(draft.index), isHtml)) return;
    const HtmlLine plan = inlineHtml(document, text, draft.index, [this](int line) { return spansOf(line); });
    applyPieces(draft, plan.pieces, !draft.isRevealed());
}

void MarkdownStyler::applyPieces(Draft& draft, const std::vector<HtmlPiece>& pieces, bool hidesTags) const {
    const Font base = draft.looks.at(draft.from - draft.start).font;
    for (const HtmlPiece& piece : pieces) {
        const HtmlStyle& style = piece.style;
        if (piece.kind == HtmlPiece::Kind::tag) {
            if (!hidesTags)
                draft.color(piece.range, theme.tertiary);
            else if (piece.besideChip)
                draft.put(piece.range, besideChip());
            else
                draft.hide(piece.range);
            continue;
        }
        if (piece.kind == HtmlPiece::Kind::picture) {
            if (!hidesTags) {
                draft.color(piece.range, theme.tertiary);
                continue;
            }
            const auto& wanted = piece.tag.attributes;
            const auto length = [&](const char* name) { return wanted.contains(name) ? std::optional(wanted.value(name)) : std::nullopt; };
            draft.look.isWidthDependent = true;
            draft.put(piece.range, boxes.picture({wanted.value("src"), wanted.value("alt"), length("width"), length("height")}, draft.frame.room()));
            if (!style.link.isEmpty()) draft.change(piece.range, [&](TextLook& look) { look.link = style.link; });
            continue;
        }
        if (style == HtmlStyle()) continue;
        draft.change(piece.range, [&](TextLook& look) {
            if (look.show != TextLook::Show::Text) return;
            if (style.heading > 0) look.font = metrics.headingFont(style.heading);
            if (style.code) {
                const double size = look.font.size;
                look.font = metrics.mono;
                look.font.size = rounded(0.88 * size);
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
            if (style.marked) look.background = theme.marked;
            if (style.above || style.below) look.rise = (style.above ? 0.32 : -0.15) * base.size;
            if (!style.link.isEmpty()) {
                look.colour = theme.accent;
                look.link = style.link;
            }
        });
    }
}

// ---------------------------------------------------------------------------------------------------- Table cells

TextLooks MarkdownStyler::cellLooks(const Range& cell, bool isHeader, bool isOpen, double room) const {
    const int index = document.lineIndex(cell.from);
    MarkdownReveal reveal;
    Font font = metrics.body;
    if (isHeader) font.weight = Weight::Bold;
    Draft draft{.index = index, .line = document.lines[size_t(index)], .reveal = reveal, .from = cell.from, .start = cell.from};
    draft.frame = {.width = room};
    draft.looks = TextLooks(cell.length(), look(font, theme.text));
    styleSpans(draft, cell);
    if (isOpen) {
        // Everything is there to be edited, the marks dimmed.
        TextLooks open(cell.length(), look(font, theme.text));
        int from = 0;
        for (const auto& [end, each] : draft.looks.runs()) {
            auto shown = std::make_shared<TextLook>(*each);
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
        if (text[at + 1] == u'|') draft.hide({at, at + 1});
        ++at;
    }
    return std::move(draft.looks);
}

}  // namespace qorv
