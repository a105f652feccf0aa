/*
 * Works out how far each line is indented by the quotes and lists around it, which marker it gets,
 * and how much room parts it from the line above. The lines are walked once from top to bottom,
 * because the counters of open lists, and the place that an unmarked line takes over, come from
 * the lines before. The gap is computed apart from that, from a line and its neighbour above
 * alone.
 */
#include "markdown/editor/MarkdownLineLook.h"

#include "platform/text/numbers.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;
using Prefix = MarkdownDocument::Prefix;

// The lists around the line before, with the number that their next item gets.
struct Counter {
    bool isOrdered = false;
    // Read only while `isOrdered`; the entry of a bullet list just holds its depth.
    int next = 0;
};

void cut(std::vector<Counter>& counters, int depth) {
    if (int(counters.size()) > depth) counters.resize(size_t(depth));
}

// Items written 7, 7, 7 get 7, 8, 9: the first stores 8 as next, and the second takes that. Deeper
// counters are dropped, so a nested list begins anew under each item.
int countItem(std::vector<Counter>& counters, int depth, const Prefix& item) {
    const bool goesOn = depth < int(counters.size()) && counters[size_t(depth)].isOrdered && item.isOrdered;
    const int number = goesOn ? counters[size_t(depth)].next : item.number;
    counters.resize(size_t(depth));
    counters.push_back({item.isOrdered, number + 1});
    return number;
}

MarkdownPlace placeOf(std::span<const Prefix> prefixes, std::vector<Counter>& counters, const MarkdownMetrics& metrics,
                      bool isBlank) {
    MarkdownPlace place;
    int depth = 0;
    bool beginsItem = false;
    for (const Prefix& prefix : prefixes) {
        if (prefix.kind == Prefix::Kind::quote) {
            place.quoteBars.push_back(place.indent);
            place.indent += metrics.quoteIndent;
            continue;
        }
        if (prefix.kind == Prefix::Kind::item) {
            const int number = countItem(counters, depth, prefix);
            using Marker = MarkdownMarker::Kind;
            // A box wins over a number, but the item is counted all the same, so that numbering
            // goes on behind it.
            const Marker kind = prefix.box >= 0 ? Marker::task : prefix.isOrdered ? Marker::number : Marker::bullet;
            place.marker = {kind, kind == Marker::bullet ? depth : number, prefix.isChecked};
            place.markerX = place.indent;
            beginsItem = true;
        }
        ++depth;
        place.indent += metrics.listIndent;
    }
    // Text outside of the deeper lists ends them. A blank line does not, so a list goes on
    // counting after it.
    if (!beginsItem && !isBlank) cut(counters, depth);
    return place;
}

// Lines of one class stand together without a gap.
enum class Block { text, code, table, heading, html, rule, blank };

Block blockOf(Kind kind) {
    switch (kind) {
        case Kind::blank: return Block::blank;
        case Kind::heading:
        case Kind::setextUnderline: return Block::heading;
        case Kind::thematicBreak: return Block::rule;
        case Kind::fenceOpen:
        case Kind::code:
        case Kind::fenceClose: return Block::code;
        case Kind::tableHeader:
        case Kind::tableDelimiter:
        case Kind::tableRow: return Block::table;
        case Kind::html: return Block::html;
        default: return Block::text;
    }
}

}  // namespace

MarkdownPlaces::MarkdownPlaces(const MarkdownDocument& document, const MarkdownMetrics& metrics) : ofLine(document.lines.size()) {
    std::vector<Counter> counters;
    for (int index = 0; index < int(ofLine.size()); ++index) {
        const auto& line = document.lines[size_t(index)];
        const auto prefixes = document.prefixes(index);
        const bool isBlank = line.kind == Kind::blank;
        if (!prefixes.empty()) {
            all.push_back(placeOf(prefixes, counters, metrics, isBlank));
        } else if (index > 0 && line.quoteDepth + line.listDepth > 0 && !isBlank) {
            // A copy, since `push_back` may move the elements of `all`.
            MarkdownPlace above = (*this)[index - 1];          // it belongs to the paragraph there without repeating its marks
            above.marker = {};
            all.push_back(std::move(above));
        } else {
            if (!isBlank) counters.clear();
            // `ofLine` stays 0 here, the place at the edge.
            continue;
        }
        ofLine[size_t(index)] = int(all.size()) - 1;
    }
}

double markdownGap(const MarkdownDocument& document, int index, const MarkdownMetrics& metrics) {
    if (index == 0) return 0;
    const auto &line = document.lines[size_t(index)], &above = document.lines[size_t(index) - 1];
    const Block own = blockOf(line.kind), other = blockOf(above.kind);
    if (own == Block::blank || own == Block::heading || own == Block::html || other == Block::blank || other == Block::html)
        return 0;
    const double gap = rounded(0.5 * metrics.base);
    if (own != other) return gap;
    // Two code blocks or tables in direct succession differ in `index`, which parts them.
    if (own == Block::code || own == Block::table) return line.index != above.index ? gap : 0;
    if (own != Block::text) return 0;
    // Such a line stands with the paragraph above, so a difference in quote depth opens no gap.
    const bool isLazy = document.prefixes(index).empty() && line.quoteDepth + line.listDepth > 0;
    if (!isLazy && line.quoteDepth != above.quoteDepth) return gap;
    // Room only where a list begins below plain text, not between items or nested lists.
    return above.listDepth == 0 && line.listDepth > 0 ? gap : 0;
}

}  // namespace qorv
