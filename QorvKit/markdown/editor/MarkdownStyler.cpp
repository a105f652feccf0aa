/*
 * Gathers what each line depends on and boils it down to two numbers for a line: one for its
 * structure, one for what of its source shows. The constructor fills all lists once, and the order
 * counts: the spans are indexed first, since the HTML blocks and the table signatures ask for the
 * spans of a line. The queries below only read those lists. Lines find their code block, table or
 * HTML block by the index they carry, so the lists have to keep the order of the document.
 */
#include "markdown/editor/MarkdownStyler.h"

#include "markdown/FenceLanguage.h"
#include "markdown/editor/LineStarts.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;
using CodeBlock = MarkdownDocument::CodeBlock;

// A running hash in which order counts: each value is mixed into all that came before it, so that
// 1, 2 is told apart from 2, 1.
class Mixture {
   public:
    template <class... Values>
    void add(const Values&... values) {
        ((value = (value ^ size_t(values)) * 0x9E3779B97F4A7C15u, value ^= value >> 29), ...);
    }
    size_t value = 0x51ED270B7F4A7C15u;
};

bool isCode(Kind kind) { return kind == Kind::fenceOpen || kind == Kind::code || kind == Kind::fenceClose; }
bool isTable(Kind kind) { return kind == Kind::tableHeader || kind == Kind::tableDelimiter || kind == Kind::tableRow; }

}  // namespace

MarkdownStyler::MarkdownStyler(const MarkdownDocument& document, const QString& text, const MarkdownTheme& theme,
                               const MarkdownMetrics& metrics, MarkdownBoxes& boxes, double width)
    : document(document), text(text), theme(theme), metrics(metrics), width(width), boxes(boxes), places(document, metrics) {
    indexSpans();
    planHtml();
    readCodeBlocks();
    for (const auto& table : document.tables) {
        const Range range = textOf(table.lines);
        Mixture mixture;
        mixture.add(qHash(QStringView(text).sliced(range.from, range.length()), 1));
        for (int line = table.lines.from; line < table.lines.to; ++line) {         // an address may stand elsewhere
            for (const int span : spansOf(line))
                mixture.add(document.spans[size_t(span)].style, qHash(document.url(document.spans[size_t(span)])));
        }
        tableSignatures.push_back(mixture.value);
    }
}

// ---------------------------------------------------------------------------------------------------- What lies where

void MarkdownStyler::indexSpans() {
    const size_t count = document.lines.size();
    spanStarts.assign(count + 1, 0);
    // Visits each line that a span touches. `line` only moves forward, so the spans have to be
    // ordered by their start. The line in which a span starts counts even if the span is empty.
    const auto eachLine = [&](auto visit) {
        size_t line = 0;
        for (size_t span = 0; span < document.spans.size(); ++span) {
            const auto [start, contentStart, contentEnd, end, link, style] = document.spans[span];
            while (line + 1 < count && document.lines[line + 1].range.from <= start) ++line;
            for (size_t each = line; each < count && (each == line || document.lines[each].range.from < end); ++each)
                visit(each, int(span));
        }
    };
    eachLine([&](size_t line, int) { ++spanStarts[line + 1]; });
    for (size_t line = 0; line < count; ++line) spanStarts[line + 1] += spanStarts[line];
    spanIndices.resize(size_t(spanStarts.back()));
    std::vector<int> next(spanStarts.begin(), spanStarts.end() - 1);
    eachLine([&](size_t line, int span) { spanIndices[size_t(next[line]++)] = span; });
}

std::span<const int> MarkdownStyler::spansOf(int line) const {
    const int from = spanStarts[size_t(line)], to = spanStarts[size_t(line) + 1];
    return std::span(spanIndices).subspan(size_t(from), size_t(to - from));
}

// True only for a blank line right below an HTML block that shows nothing and itself has a blank
// line or the start of the text above it. It asks `htmlBlocks`, so `planHtml` must have run.
bool MarkdownStyler::isSpare(int index) const {
    if (index == 0 || document.lines[size_t(index)].kind != Kind::blank || document.lines[size_t(index) - 1].kind != Kind::html)
        return false;
    const auto& above = htmlBlocks[size_t(document.lines[size_t(index) - 1].index)];
    const bool isApart = above.lines.from == 0 || document.lines[size_t(above.lines.from) - 1].kind == Kind::blank;
    return isApart && above.isKnown && std::ranges::none_of(above.plans, &HtmlLine::isVisible);
}

bool MarkdownStyler::endsWithBackslash(int index) const {
    const auto& line = document.lines[size_t(index)];
    const bool hasNext = size_t(index) + 1 < document.lines.size() && document.lines[size_t(index) + 1].kind == Kind::paragraph;
    return hasNext && line.kind == Kind::paragraph && line.range.to > line.contentStart && text[line.range.to - 1] == u'\\';
}

// `around` starts empty, is handed from block to block and can change only in `htmlBlock`. What
// one block leaves there decides how the lines below it are aligned, so the blocks have to be read
// in the order of the text.
void MarkdownStyler::planHtml() {
    const auto& lines = document.lines;
    std::vector<HtmlOpenTag> around;
    alignments.assign(lines.size(), TextFrame::Align::Natural);
    for (int line = 0; line < int(lines.size()); ++line) {
        const auto align = around.empty() ? TextFrame::Align::Natural
                                          : around.back().style.align.value_or(TextFrame::Align::Natural);
        alignments[size_t(line)] = align;
        if (lines[size_t(line)].kind != Kind::html) continue;
        const int first = line;
        while (line + 1 < int(lines.size()) && lines[size_t(line) + 1].kind == Kind::html &&
               lines[size_t(line) + 1].index == lines[size_t(first)].index)
            ++line;
        // All lines of a block get the alignment that held in front of it, whatever the block
        // itself opens.
        std::fill(alignments.begin() + first, alignments.begin() + line + 1, align);
        htmlBlocks.push_back(htmlBlock(document, text, {first, line + 1}, [this](int each) { return spansOf(each); }, around));
        const Range range = textOf(htmlBlocks.back().lines);
        htmlSignatures.push_back(qHash(QStringView(text).sliced(range.from, range.length()), 2));
    }
}

void MarkdownStyler::readCodeBlocks() {
    for (const CodeBlock& block : document.codeBlocks) {
        CodeFacts facts;
        const QString language = block.language(text);
        const bool isFenced = block.flavor == CodeBlock::Flavor::fenced, isMath = block.flavor == CodeBlock::Flavor::math;
        // Only a closed block becomes a drawing; as long as its end is missing, it stays code.
        if (block.isClosed && (isMath || (isFenced && language == u"math"))) facts.figure = FigureKind::formula;
        if (block.isClosed && isFenced && language == u"mermaid") facts.figure = FigureKind::diagram;
        facts.language = isFenced || block.flavor == CodeBlock::Flavor::frontMatter ? &fenceLanguage(language)
                                                                                    : &LanguageSpec::text();
        const Range range = textOf(block.lines);
        Mixture mixture;
        mixture.add(block.flavor, block.isClosed, qHash(language));
        // A drawing depends on the whole text of its block, so each of its lines has to notice any
        // change there. Other code leaves its words out, or a letter typed in one line would
        // change the signatures of all.
        if (facts.figure != FigureKind::none) mixture.add(qHash(QStringView(text).sliced(range.from, range.length())));
        facts.signature = mixture.value;
        codeFacts.push_back(facts);
    }
}

Range MarkdownStyler::textOf(const Range& lines) const {
    return {document.lines[size_t(lines.from)].range.from, document.lines[size_t(lines.to) - 1].range.to};
}

QString MarkdownStyler::codeText(const Range& lines) const {
    QStringList code;
    for (int index = lines.from; index < lines.to; ++index) {
        const auto& line = document.lines[size_t(index)];
        // `contentStart` may lie behind the end of the line. Such a line gives an empty string
        // instead of being dropped, so the number of code lines stays right.
        const int start = std::min(line.contentStart, line.range.to);
        if (line.kind == Kind::code) code.append(text.sliced(start, line.range.to - start));
    }
    return code.join(u'\n');
}

std::optional<Range> MarkdownStyler::construct(int index) const {
    const auto& line = document.lines[size_t(index)];
    if (isCode(line.kind)) return document.codeBlocks[size_t(line.index)].lines;
    if (isTable(line.kind)) return document.tables[size_t(line.index)].lines;
    if (line.kind == Kind::html) return htmlBlocks[size_t(line.index)].lines;
    return {};
}

int MarkdownStyler::firstVisible(int line) const { return firstShown(document, text, line); }

// The drawing gives way to its source when the whole selection lies in the block, both ends of the
// block included. A selection that reaches beyond the block leaves the drawing in place.
bool MarkdownStyler::showsFigure(int index, const MarkdownReveal& reveal) const {
    const auto& line = document.lines[size_t(index)];
    return isCode(line.kind) && codeFacts[size_t(line.index)].figure != FigureKind::none &&
           !reveal.shows(textOf(document.codeBlocks[size_t(line.index)].lines));
}

// ---------------------------------------------------------------------------------------------------- What has changed

size_t MarkdownStyler::signature(int index) const {
    const auto& line = document.lines[size_t(index)];
    // Places are counted from the start of the line, so text typed above changes nothing here: a
    // span at 110 in a line at 100, and the same span at 115 once the line has moved to 105, both
    // give 10.
    const int start = line.range.from;
    Mixture mixture;
    mixture.add(line.range.length(), line.contentStart - start, line.contentEnd - start, line.kind, line.level, line.row,
                line.quoteDepth, line.listDepth);
    for (const auto& prefix : document.prefixes(index))
        mixture.add(prefix.kind, prefix.range.length(), prefix.marker.length(), prefix.box < 0 ? -1 : prefix.box - start);

    const MarkdownPlace& place = places[index];
    mixture.add(place.indent, place.quoteBars.size(), place.markerX, place.marker.kind, place.marker.number,
                place.marker.isChecked, alignments[size_t(index)]);

    if (index > 0) {                               // the gap, and the room above a heading
        const auto& above = document.lines[size_t(index) - 1];
        // It only counts whether both lines carry the same index. The index itself would change
        // for all lines below a newly added block.
        mixture.add(above.kind, above.quoteDepth, above.listDepth, places[index - 1].quoteBars.size(), above.index == line.index);
    }
    mixture.add(endsWithBackslash(index), isSpare(index));
    // A heading may have several lines above its underline.
    if (line.kind == Kind::heading) {
        for (const int beside : {index - 1, index + 1}) {
            const bool isHeading = beside >= 0 && size_t(beside) < document.lines.size() &&
                                   document.lines[size_t(beside)].kind == Kind::heading;
            mixture.add(isHeading, isHeading && hasHeadingMark(beside));
        }
    }
    if (const auto lines = construct(index)) mixture.add(index == lines->from, index == lines->to - 1);
    if (isCode(line.kind)) mixture.add(codeFacts[size_t(line.index)].signature);
    if (line.kind == Kind::tableHeader) mixture.add(tableSignatures[size_t(line.index)]);
    if (line.kind == Kind::html) mixture.add(htmlSignatures[size_t(line.index)]);

    for (const int each : spansOf(index)) {
        const auto& span = document.spans[size_t(each)];
        mixture.add(span.start - start, span.contentStart - start, span.contentEnd - start, span.end - start, span.style);
        // The offsets alone would miss an address that is replaced by another of the same length,
        // or one that is defined elsewhere.
        if (span.link >= 0) mixture.add(qHash(document.url(span)));
    }
    return mixture.value;
}

// The numbers 1 to 5 tell the reasons apart, so a line that shows for itself and one that shows
// for its block get different keys. While the caret moves inside a line without entering or
// leaving a span, the key stays the same and nothing has to be styled again.
size_t MarkdownStyler::revealKey(int index, const MarkdownReveal& reveal) const {
    if (!reveal.selection && !reveal.cell) return 0;
    const auto& line = document.lines[size_t(index)];
    Mixture mixture;
    const size_t nothing = mixture.value;
    if (reveal.shows(line.range)) mixture.add(1);
    // An open cell counts only while the table is still drawn. Once the table shows its source,
    // the cell makes no difference to the key.
    if (const auto lines = construct(index); lines && reveal.shows(textOf(*lines)))
        mixture.add(2);
    else if (line.kind == Kind::tableHeader && reveal.cell && reveal.cell->table == line.index)
        mixture.add(3, reveal.cell->row, reveal.cell->column, reveal.cell->text.from - line.range.from,
                    reveal.cell->text.length());
    if (line.kind == Kind::setextUnderline && index > 0 && reveal.shows(textOf({index - 1, index + 1}))) mixture.add(4);
    for (const int each : spansOf(index)) {
        const auto& span = document.spans[size_t(each)];
        if (reveal.shows({span.start, span.end})) mixture.add(5, span.start - line.range.from, span.end - span.start);
    }
    return mixture.value == nothing ? 0 : mixture.value;
}

Range MarkdownStyler::revealedLines(const MarkdownReveal& reveal) const {
    if (!reveal.selection) return {};
    const int first = document.lineIndex(reveal.selection->from), last = document.lineIndex(reveal.selection->to);
    Range lines{first, last + 1};
    const auto include = [&](const Range& more) { lines = {std::min(lines.from, more.from), std::max(lines.to, more.to)}; };
    for (const int line : {first, last}) {
        if (const auto whole = construct(line)) include(*whole);
        for (const int each : spansOf(line)) {
            const auto& span = document.spans[size_t(each)];
            if (reveal.shows({span.start, span.end})) include({document.lineIndex(span.start), document.lineIndex(span.end) + 1});
        }
    }
    return {lines.from, std::min(lines.to + 1, int(document.lines.size()))};           // a heading's underline belongs to it
}

}  // namespace qorv
