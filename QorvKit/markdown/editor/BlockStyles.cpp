// The looks of whole lines: headings, quotes and lists, code, tables and HTML, each as it will look or as source.

#include "markdown/editor/MarkdownTable.h"
#include "markdown/editor/StyleDraft.h"
#include "platform/text/numbers.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;
using Show = TextLook::Show;

// With a width of 300 and an indent of 240, only 60 would remain; the box is then laid out for
// 120.
constexpr double leastRoom = 120;                  // of tables and figures, however deep they stand in lists

double part(double factor, double of) { return rounded(factor * of); }

}  // namespace

// Lines share their looks: the same font and colour give the same object. Only these two are
// compared, so whoever needs another property, such as `isCode`, has to set it on a copy;
// otherwise it would show up in every line that shares the look.
TextLooks::Look MarkdownStyler::look(const Font& font, const QColor& color) const {
    const auto known = std::ranges::find_if(looks, [&](const auto& each) { return each->font == font && each->colour == color; });
    if (known != looks.end()) return *known;
    return looks.emplace_back(std::make_shared<TextLook>(TextLook{.font = font, .colour = color}));
}

// Starts with a draft of plain body text, lets the method for the kind of line change it, and then
// settles what all kinds have in common: the hidden prefix, the baseline and the gap. The
// highlighter state comes in from the caller and goes out with the result, since a comment or
// string in code may reach over several lines.
MarkdownStyler::Styled MarkdownStyler::style(int index, const MarkdownReveal& reveal, Highlighter::State state,
                                             const MarkdownLineLook* former) const {
    const auto& line = document.lines[size_t(index)];
    Draft draft{.index = index, .line = line, .reveal = reveal,
                .from = firstVisible(index), .state = state, .start = line.range.from};
    draft.look.place = places[index];
    draft.look.gap = markdownGap(document, index, metrics);
    // Bars shared with the line above: with two there and one here, it is one. The first line has
    // nothing above it.
    if (index > 0)
        draft.look.quoteBarsAbove = int(std::min(places[index - 1].quoteBars.size(), draft.look.place.quoteBars.size()));
    // A baseline of -1 means that it is not set yet. Methods that know better fill it in; the
    // others leave it to the end of this function.
    draft.frame = {.width = width, .indent = draft.look.place.indent, .height = metrics.lineHeight, .baseline = -1};
    draft.looks = TextLooks(line.range.length(), look(metrics.body, theme.text));
    const bool isText = line.kind == Kind::paragraph || line.kind == Kind::heading;
    // Alignment is for text at the margin; inside lists and quotes the indent decides where a line
    // begins.
    if (isText && draft.look.place.indent == 0) draft.frame.align = alignments[size_t(index)];
    const auto use = [&](const Font& font, const QColor& color) {
        draft.looks = TextLooks(line.range.length(), look(font, color));
    };

    switch (line.kind) {
        case Kind::heading: styleHeading(draft); break;
        case Kind::setextUnderline: styleUnderline(draft); break;
        case Kind::paragraph: styleParagraph(draft); break;
        case Kind::footnote: styleFootnote(draft); break;
        case Kind::thematicBreak: styleRule(draft); break;
        case Kind::fenceOpen:
        case Kind::fenceClose: styleFence(draft); break;
        case Kind::code: styleCode(draft); break;
        case Kind::tableHeader:
        case Kind::tableDelimiter:
        case Kind::tableRow: styleTable(draft, former); break;
        case Kind::html: styleHtml(draft); break;
        case Kind::definition: {
            Font small = metrics.body;
            small.size = part(0.92, metrics.base);
            use(small, theme.tertiary);
            break;
        }
        case Kind::blank:
            // A blank line that carries a marker, such as an empty list item, keeps the full
            // height so that the marker has room.
            if (draft.look.place.marker.kind == MarkdownMarker::Kind::none) draft.frame.height = metrics.blankHeight;
            if (isSpare(index) && !draft.isRevealed()) draft.frame.height = 0;
            break;
    }

    // Has to follow the switch, because styleHtml() moves `draft.from` and the hidden prefix must
    // reach up to the new place.
    draft.hide({line.range.from, draft.from});
    if (draft.look.isCollapsed && draft.frame.baseline < 0) draft.frame.baseline = 0;
    if (draft.frame.baseline < 0) {
        const FontSizes sizes = measure(draft.looks.at(line.range.length()).font);
        // Centres the text in its line: with a height of 24, a font 18 high and an ascent of 14,
        // the baseline lies at 3 + 14 = 17.
        draft.frame.baseline = rounded((draft.frame.height - sizes.height()) * 0.5 + sizes.ascent);
    }
    draft.look.after = draft.frame.after;
    // The gap is added last, since the methods above assign `before` and would overwrite it.
    draft.frame.before += draft.look.gap;
    return {std::move(draft.looks), draft.frame, std::move(draft.look), draft.state};
}

// ---------------------------------------------------------------------------------------------------- Text

bool MarkdownStyler::hasHeadingMark(int line) const { return firstVisible(line) < document.lines[size_t(line)].contentStart; }

void MarkdownStyler::styleHeading(Draft& draft) const {
    const auto& line = draft.line;
    // A level outside 1 to 6 has no font or height of its own, so it is moved to the nearest one.
    const int level = std::clamp(int(line.level), 1, 6);
    const Font font = metrics.headingFont(level);
    const FontSizes sizes = measure(font);
    draft.looks = TextLooks(line.range.length(), look(font, level == 6 ? theme.secondary : theme.text));
    draft.frame.height = metrics.headingHeight(level);
    draft.frame.baseline = rounded((draft.frame.height - sizes.height()) * 0.5 + sizes.ascent);
    // An underline of "===" may have several lines above it, which are one heading.
    const auto isLineAbove = [&](int index) {
        // True when this line and the next belong to one heading. A line with marks of its own,
        // like "## a", is a heading for itself, even directly below another.
        return index >= 0 && index + 1 < int(document.lines.size()) && document.lines[size_t(index)].kind == Kind::heading &&
               document.lines[size_t(index) + 1].kind == Kind::heading && !hasHeadingMark(index) && !hasHeadingMark(index + 1);
    };
    // Space belongs above the first line of a heading only, and none at the top of the document.
    // After a blank line less is needed: with a base size of 16, 5.6 instead of 14.4 before
    // rounding.
    if (draft.index > 0 && !isLineAbove(draft.index - 1)) {
        const bool isApart = document.lines[size_t(draft.index) - 1].kind == Kind::blank;
        draft.frame.before = part(isApart ? 0.35 : 0.9, metrics.base);
    }
    // Only the last line gets the space below and the rule, or a heading of three lines would be
    // underlined three times.
    if (!isLineAbove(draft.index)) {
        draft.frame.after = part(level <= 2 ? 0.45 : 0.15, metrics.base);
        draft.look.hasUnderline = level <= 2;
    }
    const auto mark = [&](const Range& range) { draft.isRevealed() ? draft.color(range, theme.tertiary) : draft.hide(range); };
    // Both ends may have marks, as in "## Title ##". They turn pale while the heading is being
    // edited and vanish otherwise.
    mark({draft.from, line.contentStart});
    mark({line.contentEnd, line.range.to});
    styleSpans(draft, draft.content());
    styleInlineHtml(draft, draft.content());
}

void MarkdownStyler::styleUnderline(Draft& draft) const {
    if (draft.reveal.shows(textOf({std::max(0, draft.index - 1), draft.index + 1}))) {
        draft.looks = TextLooks(draft.line.range.length(), look(metrics.mono, theme.tertiary));
        return;
    }
    draft.frame.height = 0;
    draft.look.isCollapsed = true;
    draft.look.place.marker = {};
    draft.hide(draft.content());
}

void MarkdownStyler::styleParagraph(Draft& draft) const {
    // The title of an alert is drawn by itself and gets none of the usual inline styles.
    if (const auto title = alertTitle(document, text, draft.index)) return styleAlertTitle(draft, *title);
    styleSpans(draft, draft.content());
    styleInlineHtml(draft, draft.content());
    // A backslash at the end of a line only asks for a line break, so it is hidden until the line
    // is edited.
    if (endsWithBackslash(draft.index) && !draft.isRevealed()) draft.hide({draft.line.range.to - 1, draft.line.range.to});
}

void MarkdownStyler::styleAlertTitle(Draft& draft, const AlertTitle& title) const {
    const Range words = title.words;
    draft.change(words, [&](TextLook& look) {
        look.font.weight = Weight::Bold;
        look.colour = title.isWarning ? theme.problem : theme.accent;
    });
    // What surrounds the words is treated as one mark before and one after, pale while revealed
    // and hidden otherwise.
    for (const Range& mark : {Range{draft.from, words.from}, Range{words.to, draft.line.range.to}})
        draft.isRevealed() ? draft.color(mark, theme.tertiary) : draft.hide(mark);
}

void MarkdownStyler::styleFootnote(Draft& draft) const {
    // The label stays visible, smaller and in the accent colour, since it is what ties the note to
    // its reference. Only the text behind it gets inline styles.
    draft.change({draft.from, draft.line.contentStart}, [&](TextLook& look) {
        look.colour = theme.accent;
        look.font.size = part(0.88, metrics.base);
    });
    const Range note{draft.line.contentStart, draft.line.range.to};
    styleSpans(draft, note);
    styleInlineHtml(draft, note);
}

void MarkdownStyler::styleRule(Draft& draft) const {
    if (draft.isRevealed()) {
        draft.looks = TextLooks(draft.line.range.length(), look(metrics.mono, theme.tertiary));
        return;
    }
    draft.look.isRule = true;
    // The drawn rule stands for the whole line, so neither the characters nor a list marker may
    // appear beside it.
    draft.look.place.marker = {};
    draft.hide(draft.content());
}

// ---------------------------------------------------------------------------------------------------- Panels

void MarkdownStyler::usePanel(Draft& draft) const {
    // To be called first: it sets the height of a line of code, which styleFence() then replaces
    // for hidden fences.
    draft.look.hasPanel = true;
    draft.frame.height = metrics.codeLineHeight;
    draft.frame.padding = metrics.codePadding;
}

void MarkdownStyler::colour(Draft& draft, const LanguageSpec& language) const {
    // Starts behind quote marks and indents, so the language sees only code. Spans therefore count
    // from `draft.from`: with 4 there, a span at 2 colours from 6. The looks have to be in place
    // before, because assigning them later would drop these colours.
    const QString code = text.sliced(draft.from, draft.line.range.to - draft.from);
    for (const SyntaxSpan& span : Highlighter::highlightLine(code, language, draft.state)) {
        if (span.kind == TokenKind::plain) continue;
        draft.color({draft.from + span.start, draft.from + span.start + span.length}, theme.syntax[size_t(span.kind)]);
    }
}

// The first line holds the drawing, the others have no height.
void MarkdownStyler::showFigure(Draft& draft, const Range& lines, FigureKind kind) const {
    draft.look.isFigure = true;
    if (draft.index == lines.from) {
        draft.frame.before = metrics.fenceHeight;
        // The box is made for the present width, so the line has to be styled again when that
        // changes.
        draft.look.isWidthDependent = true;
        const auto [box, isComing] = boxes.figure(kind, codeText(lines), std::max(width - draft.look.place.indent, leastRoom));
        draft.put(draft.content(), box);
        draft.look.isDrawnLater = isComing;
        return;
    }
    draft.frame.height = 0;
    draft.look.isCollapsed = true;
    // A collapsed line has no height, so a list marker left in it would be drawn over its
    // neighbours.
    draft.look.place.marker = {};
    if (draft.index == lines.to - 1) draft.frame.after = metrics.fenceHeight;
    draft.hide(draft.content());
}

void MarkdownStyler::styleFence(Draft& draft) const {
    const auto& block = document.codeBlocks[size_t(draft.line.index)];
    const FigureKind kind = codeFacts[size_t(draft.line.index)].figure;
    // Fences reset the highlighter on both sides: a comment left open in one block colours neither
    // the next block nor anything after it.
    draft.state = {};
    if (showsFigure(draft.index, draft.reveal)) return showFigure(draft, block.lines, kind);

    usePanel(draft);
    draft.looks = TextLooks(draft.line.range.length(), look(metrics.mono, theme.tertiary));
    // The whole block counts, so a caret anywhere in the code shows both fences. Hidden ones keep
    // a little height and the panel, and so form its upper and lower edge.
    if (!draft.reveal.shows(textOf(block.lines))) {
        draft.frame.height = metrics.fenceHeight;
        draft.frame.baseline = 0;
        draft.look.isCollapsed = true;
        return draft.hide(draft.content());
    }
    const double edge = part(0.3, metrics.base);   // between the marks and the edge of the panel
    if (draft.line.kind == Kind::fenceOpen) {
        draft.frame.before = edge;
        return draft.color(block.info, theme.secondary);
    }
    draft.frame.after = edge;
    // From here on only for the closing fence of a figure whose source is being edited: the
    // preview hangs below the panel.
    if (kind == FigureKind::none) return;
    draft.look.isWidthDependent = true;
    const auto [box, isComing] = boxes.preview(kind, codeText(block.lines), std::max(width - draft.look.place.indent, leastRoom));
    draft.look.preview = box;
    draft.look.isDrawnLater = isComing;
    // Replaces the small edge set above by room for the preview: a drawing 180 high needs 200.
    draft.frame.after = draft.look.preview->size.height() + 20;
}

void MarkdownStyler::styleCode(Draft& draft) const {
    using Flavor = MarkdownDocument::CodeBlock::Flavor;
    const auto& block = document.codeBlocks[size_t(draft.line.index)];
    const auto& facts = codeFacts[size_t(draft.line.index)];
    if (showsFigure(draft.index, draft.reveal)) return showFigure(draft, block.lines, facts.figure);

    usePanel(draft);
    // `lines` includes the fences, so a line of code can be first or last only in a block that has
    // none. It then has to do what a fence does elsewhere, edge and fresh state included.
    if (draft.index == block.lines.from) {
        draft.frame.before = metrics.fenceHeight;  // a block without fences
        draft.state = {};
    }
    if (draft.index == block.lines.to - 1) draft.frame.after = metrics.fenceHeight;
    const bool isQuiet = block.flavor == Flavor::frontMatter || block.flavor == Flavor::math;
    // A copy, because look() returns a shared object and `isCode` must not reach other lines in
    // the same font and colour.
    auto code = std::make_shared<TextLook>(*look(metrics.mono, isQuiet ? theme.secondary : theme.text));
    code->isCode = true;
    draft.looks = TextLooks(draft.line.range.length(), code);
    colour(draft, *facts.language);
}

// ---------------------------------------------------------------------------------------------------- Tables

void MarkdownStyler::styleTable(Draft& draft, const MarkdownLineLook* former) const {
    const auto& table = document.tables[size_t(draft.line.index)];
    // A caret in the table shows its source, except when the reveal names a cell of this very
    // table: that one is edited in the drawn table.
    if (draft.reveal.shows(textOf(table.lines)) && !(draft.reveal.cell && draft.reveal.cell->table == draft.line.index))
        return styleTableSource(draft);
    // The header line carries the drawing of the whole table and the other lines collapse below
    // it. The box needs characters to stand on, so an empty header collapses too.
    if (draft.line.kind == Kind::tableHeader && !draft.content().isEmpty()) {
        draft.look.isWidthDependent = true;
        // The table of the line's former look is handed over where there is one; on the first
        // styling it is null.
        draft.look.table = MarkdownTable::make(*this, draft.line.index, draft.reveal,
                                               std::max(width - draft.look.place.indent, leastRoom),
                                               former ? former->table.get() : nullptr);
        return draft.put(draft.content(), draft.look.table->box());
    }
    draft.frame.height = 0;
    draft.look.isCollapsed = true;
    draft.look.place.marker = {};
    draft.hide(draft.content());
}

void MarkdownStyler::styleTableSource(Draft& draft) const {
    const auto& table = document.tables[size_t(draft.line.index)];
    usePanel(draft);
    if (draft.index == table.lines.from) draft.frame.before = metrics.fenceHeight;
    if (draft.index == table.lines.to - 1) draft.frame.after = metrics.fenceHeight;
    const bool isDelimiter = draft.line.kind == Kind::tableDelimiter;
    auto source = std::make_shared<TextLook>(*look(metrics.mono, isDelimiter ? theme.tertiary : theme.text));
    source->isCode = true;
    draft.looks = TextLooks(draft.line.range.length(), source);
    if (draft.line.kind == Kind::tableHeader) {
        // Row 0 is the header. Only the weight changes, so the cells keep the colour and fixed
        // width of the source.
        for (const Range& cell : document.cells(table, 0))
            draft.change(cell, [](TextLook& look) { look.font.weight = Weight::Bold; });
    }
    for (int at = draft.from; at < draft.line.range.to; ++at) {
        // The character after a backslash is skipped, so of the two pipes in "a \| b | c" only the
        // second is coloured as a border.
        if (text[at] == u'\\')
            ++at;
        else if (text[at] == u'|')
            draft.color({at, at + 1}, theme.tertiary);
    }
}

// ---------------------------------------------------------------------------------------------------- HTML

void MarkdownStyler::styleHtml(Draft& draft) const {
    const HtmlBlock& block = htmlBlocks[size_t(draft.line.index)];
    // HTML that cannot be shown stays source at all times; the rest becomes source while the caret
    // is anywhere in its block.
    if (!block.isKnown || draft.reveal.shows(textOf(block.lines))) {
        usePanel(draft);
        if (draft.index == block.lines.from) {
            draft.frame.before = metrics.fenceHeight;
            // Each block starts afresh, while its further lines go on with the state of the line
            // before, so a tag may span several lines.
            draft.state = {};
        }
        if (draft.index == block.lines.to - 1) draft.frame.after = metrics.fenceHeight;
        auto source = std::make_shared<TextLook>(*look(metrics.mono, theme.text));
        source->isCode = true;
        draft.looks = TextLooks(draft.line.range.length(), source);
        static const LanguageSpec& html = LanguageSpec::forPath("x.html");
        return colour(draft, html);
    }
    // Moves the start to the content, so that style() hides everything before it. The limit covers
    // lines whose content would start behind their end.
    draft.from = std::min(draft.line.contentStart, draft.line.range.to);
    const HtmlLine& plan = block.plans[size_t(draft.index - block.lines.from)];
    draft.frame.align = plan.align;
    if (plan.heading > 0) {
        draft.looks = TextLooks(draft.line.range.length(), look(metrics.headingFont(plan.heading), theme.text));
        draft.frame.height = metrics.headingHeight(plan.heading);
        draft.frame.after = part(0.2, metrics.base);
    }
    draft.look.flowsOn = plan.flowsOn;
    // Such a line hides its text but is not collapsed here, unlike the invisible ones below, so
    // this test has to come before theirs.
    if (plan.flowsOn && !plan.isVisible) return draft.hide(draft.content());
    if (plan.isRule || !plan.isVisible) {
        draft.look.isRule = plan.isRule;
        draft.look.isCollapsed = !plan.isRule;
        // A rule has no text either but keeps its height, since it is drawn there.
        if (!plan.isRule) draft.frame.height = 0;
        draft.look.place.marker = {};
        return draft.hide(draft.content());
    }
    applyPieces(draft, plan.pieces, true);
    showReferences(draft, draft.content());
}

}  // namespace qorv
