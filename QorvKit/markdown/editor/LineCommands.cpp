/*
 * Works out the edits for Return, for typed fences, braces and list marks, for deletion at the
 * start of a line, and for indenting and outdenting. Each command reads the parsed document and
 * its text, which must belong together, and gives a MarkdownStep: replacements at places in the
 * old text, with the selection for the new one. Nothing is changed here. Reader answers what list
 * or quote a line stands in and what a line below it must begin with. Commands with an optional
 * result return none where they do not apply.
 */
#include "markdown/editor/LineCommands.h"

#include "diff/EditableText.h"
#include "diff/commonends.h"
#include "editing/TypingRules.h"
#include "markdown/editor/Deletion.h"
#include "markdown/editor/Emphasis.h"
#include "markdown/editor/LineNeighbours.h"
#include "markdown/editor/LineStarts.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

// Where a place of the old text lies after the pieces, which must be in ascending order. Replacing
// 2 to 4 by "abc" moves place 10 to 11. A place inside a replaced range goes to its start, and
// text inserted right at the place ends up before it.
int placeAfter(const std::vector<MarkdownStep::Piece>& pieces, int place) {
    int moved = place;
    for (const auto& [range, text] : pieces) {
        if (range.from > place || (range.from == place && !range.isEmpty())) break;
        moved += range.to <= place ? int(text.size()) - range.length() : range.from - place;
    }
    return moved;
}

// Reduces the change to one piece by leaving out what both texts share at their ends: "abc" and
// "axc" give 1 to 2 replaced by "x".
MarkdownStep MarkdownStep::between(const QString& before, const QString& after, const Range& selection) {
    const auto [start, end] = commonEnds(before, after);
    return {{{{start, int(before.size()) - end}, after.sliced(start, after.size() - end - start)}}, selection};
}

QString MarkdownStep::appliedTo(QString text) const {
    // From the last piece to the first, so the places of those still to come stay right.
    for (auto piece = pieces.rbegin(); piece != pieces.rend(); ++piece)
        text.replace(piece->range.from, piece->range.length(), piece->text);
    return text;
}

namespace LineCommands {

namespace {

using Kind = MarkdownDocument::Kind;
using Prefix = MarkdownDocument::Prefix;
using Line = MarkdownDocument::Line;

bool isBlank(QChar c) { return c == u' ' || c == u'\t'; }
// An item's mark and the indentation of its further lines both count as one list level.
bool isList(const Prefix& prefix) { return prefix.kind != Prefix::Kind::quote; }

class Reader {
   public:
    Reader(const MarkdownDocument& document, const QString& text) : document(document), text(text) {}

    const MarkdownDocument& document;
    const QString& text;

    const Line& line(int index) const { return document.lines[size_t(index)]; }
    // A range that ends before it starts gives an empty text, as with a contentStart behind the
    // end of its line.
    QString words(const Range& range) const { return text.sliced(range.from, std::max(0, range.length())); }

    // May lie behind document.prefixEnd, which knows of the containers alone; deleteMarker uses
    // the difference.
    int prefixEnd(int index) const { return firstShown(document, text, index); }
    bool isEmpty(int index) const { return line(index).contentStart >= line(index).range.to; }

    int listLevel(int index) const { return int(std::ranges::count_if(document.prefixes(index), isList)); }

    // The line on which the item of a level begins that a later line belongs to or follows.
    std::optional<int> itemStart(int before, int level) const {
        // Levels count from 0. The search goes upwards past deeper lines and past further lines of
        // the item, and gives up at a line that is no deeper than the level, since the list has
        // ended there. A level below 0 finds nothing.
        for (int index = before - 1; index >= 0; --index) {
            const auto prefixes = document.prefixes(index);
            // A blank line tells nothing about the list, as it may lack the indentation; one that
            // begins an empty item does count.
            if (line(index).kind == Kind::blank && (prefixes.empty() || prefixes.back().kind != Prefix::Kind::item)) continue;
            const int own = listLevel(index);
            if (own <= level) return {};
            int depth = 0;
            for (const Prefix& prefix : prefixes) {
                if (!isList(prefix)) continue;
                // The item must be the innermost on its line, so a line that begins two lists at
                // once is not found for the outer one.
                if (depth++ == level && own == level + 1 && prefix.kind == Prefix::Kind::item) return index;
            }
        }
        return {};
    }

    // The innermost item that begins on a line; a quote may begin in it.
    const Prefix& itemOn(int index) const {
        // The line has to begin an item, because the search result is used without a check.
        const auto prefixes = document.prefixes(index);
        return *std::find_if(prefixes.rbegin(), prefixes.rend(),
                             [](const Prefix& each) { return each.kind == Prefix::Kind::item; });
    }

    // Lists numbered 1. 1. 1. go on so.
    int numberBehind(int index) const {
        // Compares with the item before it in the same list: after 1. and 1. comes 1. again, after
        // 1. and 2. comes 3.
        const int number = itemOn(index).number;
        const auto above = itemStart(index, listLevel(index) - 1);
        return above && itemOn(*above).number == number ? number : number + 1;
    }
    // Behind the item that begins on a line: the same bullet, the next number, an open box.
    QString nextMarker(int index) const {
        const Prefix& item = itemOn(index);
        QString marker = words(item.marker);
        // Only the number changes; the last character, a dot or a bracket, is taken over, so "9."
        // leads to "10.".
        if (item.isOrdered) marker = QString::number(numberBehind(index)) + marker.back();
        const QString spacing = words({item.marker.to, item.box >= 0 ? item.box : item.range.to});
        // An item without anything behind its mark has no spacing to copy, so one blank is used.
        // The new box is open even below a ticked one.
        return marker + (spacing.isEmpty() ? u" "_qs : spacing) + (item.box >= 0 ? u"[ ] "_qs : QString());
    }
    // With which a line goes on with the item above it.
    QString blanksBelow(int item) const {
        const Range own = itemOn(item).range;
        // The beginning of a further line up to the item's end, less what stands there for the
        // containers around it, so just the item's own share is left.
        return furtherLine(document, text, item, own.to).sliced(furtherLine(document, text, item, own.from).size());
    }
    QString continuation(int index) const {
        // The line must have at least one prefix; breakLine has dealt with those that have none.
        const Prefix& last = document.prefixes(index).back();
        if (last.kind != Prefix::Kind::item) return furtherLine(document, text, index);
        return furtherLine(document, text, index, last.marker.from) + nextMarker(index);
    }
};

// Return on a line that has nothing but its marks: a nested item becomes one of the list around it, the outermost ends.
MarkdownStep endContainer(const Reader& reader, int index) {
    const auto prefixes = reader.document.prefixes(index);
    const Prefix& last = prefixes.back();
    const Range line = reader.line(index).range;
    const int level = reader.listLevel(index), end = reader.prefixEnd(index);
    // By default just the innermost container goes, and those around it stay.
    int start = last.range.from;
    QString text;
    if (last.kind == Prefix::Kind::item && level >= 2 && prefixes.size() >= 2 &&
        prefixes[prefixes.size() - 2].kind == Prefix::Kind::indent) {
        if (const auto outer = reader.itemStart(index, level - 2)) {
            // Below "1. a", an indented "- " becomes "2. ": the outer item is found at level 0,
            // and start moves back so that the indentation is replaced together with the mark.
            text = reader.nextMarker(*outer);
            start = prefixes[prefixes.size() - 2].range.from;
        }
    } else if (last.kind == Prefix::Kind::indent) {
        if (const auto item = reader.itemStart(index, level - 1)) {
            const Prefix& own = reader.itemOn(*item);
            // On an empty further line of an item, Return begins the next one. Blanks in front of
            // the item's mark are repeated, so both stand in the same column.
            text = reader.words({own.range.from, own.marker.from}) + reader.nextMarker(*item);
        }
    }
    // Text below a paragraph would be part of it, so a blank line goes between.
    if (text.isEmpty() && index > 0 && reader.line(index - 1).kind == Kind::paragraph) {
        // For "> > " with the inner quote at 2, left is "> ". Its blank is dropped on the line
        // that stays, which gives ">" and below it "> ".
        const QString left = reader.words({line.from, start});
        int kept = int(left.size());
        while (kept > 0 && isBlank(left[kept - 1])) --kept;
        return MarkdownStep::replacing({line.from + kept, end}, u'\n' + left);
    }
    return MarkdownStep::replacing({start, end}, text);
}

MarkdownStep insertion(int at, const QString& text) { return MarkdownStep::replacing({at, at}, text); }

// Behind a line that begins or goes on with a block, which stays in its item.
QString furtherStart(const Reader& reader, int index) {
    // Repeats what keeps a line in its containers but writes no new list mark.
    return u'\n' + furtherLine(reader.document, reader.text, index, reader.prefixEnd(index));
}

MarkdownStep breakAfterFence(const Reader& reader, int index, int caret) {
    const Line& line = reader.line(index);
    const auto& block = reader.document.codeBlocks[size_t(line.index)];
    const QString start = furtherStart(reader, index);
    // Just a fence without an end gets one. With a closed block, or with the caret before the end
    // of the line, this is a plain new line.
    const bool isOpen = block.flavor == MarkdownDocument::CodeBlock::Flavor::fenced && !block.isClosed;
    if (caret != line.range.to || !isOpen) return insertion(caret, start);
    const int from = reader.prefixEnd(index);
    // Takes the run of the first character, so from "```cpp" the closing fence gets the three
    // backticks without the language.
    int to = from;
    while (to < line.range.to && reader.text[to] == reader.text[from]) ++to;
    MarkdownStep step = insertion(caret, start + start + reader.words({from, to}));
    // The caret goes to the empty line between the fences: behind "```cpp" at 0 to 6, a line
    // break, another and the fence are inserted, and the caret stands at 7.
    step.selection = {caret + int(start.size()), caret + int(start.size())};
    return step;
}

// As in a file of code, behind what keeps the line in its list or quote.
MarkdownStep breakInCode(const Reader& reader, int index, int caret) {
    const Line& line = reader.line(index);
    // The typing rules see the code without the marks of lists and quotes, as a text of one line.
    // Columns therefore count from contentStart and are turned back into places below.
    const TextPosition at{0, caret - line.contentStart};
    auto [edit, reached] = TypingRules::lineBreak({reader.words({line.contentStart, line.range.to})}, at, at,
                                                  codeIndent(reader.document, reader.text, index));
    // Goes in for each line break of the edit, so that a new line does not fall out of its list or
    // quote.
    const QString start = u'\n' + codeStart(reader.document, reader.text, index);
    const int from = line.contentStart + edit.from.column;
    MarkdownStep step = MarkdownStep::replacing({from, line.contentStart + edit.to.column}, edit.text.replace(u'\n', start));
    // The place reached is a column in the first new line, so the length of that line's beginning
    // is added.
    if (reached) step.selection.from = step.selection.to = from + int(start.size()) + reached->column;
    return step;
}

// A text right below would become the new table's first row.
MarkdownStep breakAfterDelimiter(const Reader& reader, int index, int caret) {
    const QString start = furtherStart(reader, index);
    MarkdownStep step = insertion(caret, start);
    const size_t next = size_t(index) + 1;
    if (caret != reader.line(index).range.to || next == reader.document.lines.size()) return step;
    const Line& below = reader.line(index + 1);
    // A row without a pipe is plain text that was taken in by the table. A second, empty line
    // keeps it out, and the caret stays on the first, because the selection was set before this
    // text was added.
    if (below.kind == Kind::tableRow && !reader.words({below.contentStart, below.range.to}).contains(u'|'))
        step.pieces.front().text += withoutEndBlanks(start);
    return step;
}

// These lines make a formula or a table as soon as the next ones are there.
bool mayBecomeBlock(QStringView line) {
    const QStringView words = trimBlanks(line);
    // A single "|" is not enough, since one character cannot be both the start and the end of a
    // row.
    return words == u"$$" || (words.size() > 1 && words.startsWith(u'|') && words.endsWith(u'|'));
}

// Those of a selection: one that ends at the start of a line leaves that out.
Range linesOf(const MarkdownDocument& document, const Range& selection) {
    const int first = document.lineIndex(selection.from), last = document.lineIndex(selection.to);
    const bool endsAtStart = last > first && selection.to == document.lines[size_t(last)].range.from;
    return {first, endsAtStart ? last : last + 1};
}

MarkdownStep withSelection(std::vector<MarkdownStep::Piece> pieces, const Range& selection) {
    // Both ends are worked out before the pieces are moved away in the return.
    const int from = placeAfter(pieces, selection.from), to = placeAfter(pieces, selection.to);
    return {std::move(pieces), {from, std::max(from, to)}};
}

MarkdownStep shiftCode(const Reader& reader, const Range& selection, bool outdents) {
    const QString step = codeIndent(reader.document, reader.text, reader.document.lineIndex(selection.from));
    // A caret without a selection gets its indentation where it stands. Outdenting takes it from
    // the start of the line even then.
    if (!outdents && selection.isEmpty()) return insertion(selection.from, step);
    std::vector<MarkdownStep::Piece> pieces;
    const Range lines = linesOf(reader.document, selection);
    for (int index = lines.from; index < lines.to; ++index) {
        const Line& line = reader.line(index);
        const int start = std::min(line.contentStart, line.range.to);
        // Empty lines get no blanks at their end, and the fences keep their place.
        if (line.kind != Kind::code || start == line.range.to) continue;
        int end = start;
        // Takes one tab, or as many blanks as there are up to the width of a step: with a step of
        // 4, a line with 2 blanks loses 2. When indenting, the range stays empty and the piece is
        // an insertion.
        if (outdents && reader.text[start] == u'\t')
            ++end;
        else
            while (outdents && end < line.range.to && end < start + step.size() && reader.text[end] == u' ') ++end;
        if (!outdents || end > start) pieces.push_back({{start, end}, outdents ? QString() : step});
    }
    return withSelection(std::move(pieces), selection);
}

// Items that come to another list go on with its numbers, or begin anew.
struct Numbering {
    // Used line by line from the top, since each number builds on the last one. The lines of an
    // item must shift by "wider", or they would no longer stand below its text.
    const Reader& reader;
    std::optional<int> above;                      // the line of the item there that they follow
    int last = 0, wider = 0;                       // by how much the last number has grown; its item's lines follow

    std::optional<MarkdownStep::Piece> next(const Prefix& item) {
        // A further line of an item leaves "wider" as the item has set it.
        if (item.kind != Prefix::Kind::item) return {};
        wider = 0;
        if (!item.isOrdered) return {};
        const bool goesOn = above && reader.itemOn(*above).isOrdered;
        // The first item goes on from the one above if that has a number, else it begins with 1;
        // the later ones count up from there.
        last = last > 0 ? last + 1 : goesOn ? reader.numberBehind(*above) : 1;
        const QString number = QString::number(last);
        // Leaves out the dot or bracket. For "9." at 5 to 7 the digits are 5 to 6, and with "10"
        // in their place "wider" is 1. It is below 0 if the number gets shorter.
        const Range digits{item.marker.from, item.marker.to - 1};
        wider = int(number.size()) - digits.length();
        return MarkdownStep::Piece{digits, number};
    }
};

// The selected lines and all that belongs to their items; none where the first line begins no item.
std::optional<Range> itemLines(const Reader& reader, const Range& selection) {
    Range lines = linesOf(reader.document, selection);
    const auto prefixes = reader.document.prefixes(lines.from);
    if (prefixes.empty() || prefixes.back().kind != Prefix::Kind::item) return {};
    // An empty line does not end the search, but it is taken in only if a line of the item
    // follows, as the end moves just for lines with the item's indentation.
    for (int index = lines.to; index < int(reader.document.lines.size()); ++index) {
        const auto own = reader.document.prefixes(index);
        if (own.size() >= prefixes.size() && own[prefixes.size() - 1].kind == Prefix::Kind::indent)
            lines.to = index + 1;
        else if (!reader.isEmpty(index))
            break;
    }
    return lines;
}

// Behind the last line of the paragraph, heading or block that begins on a line.
int blockEnd(const MarkdownDocument& document, int index) {
    const Line& first = document.lines[size_t(index)];
    if (first.kind == Kind::fenceOpen || first.kind == Kind::code) return document.codeBlocks[size_t(first.index)].lines.to;
    const auto heading = std::ranges::find(document.headings, index, &MarkdownDocument::Heading::line);
    // A title may have several lines, so the search goes on from its last one.
    if (heading != document.headings.end()) index = document.lineIndex(heading->text.to);
    const auto goesOn = [&](const Line& next) {
        const bool isHtml = first.kind == Kind::html && next.kind == Kind::html && next.index == first.index;
        // Sees the moving index, so each line is asked about the one right below it. HTML lines
        // belong together if they have the same block index.
        return next.kind == Kind::setextUnderline || isHtml || goesOnBelow(document, index);
    };
    while (index + 1 < int(document.lines.size()) && goesOn(document.lines[size_t(index) + 1])) ++index;
    return index + 1;
}

// The order of the cases matters: first places where a break would tear something apart, then
// blocks with rules of their own, and at the end lists and quotes. What gets to the last line has
// nothing but its marks.
MarkdownStep breakLine(const MarkdownDocument& document, const QString& text, int caret, bool keepsGoing) {
    const Reader reader(document, text);
    const int index = document.lineIndex(caret);
    const Line& line = reader.line(index);
    // Inside the marks themselves there is nothing to go on with, so the line is just split.
    if (caret < reader.prefixEnd(index)) return insertion(caret, u"\n"_qs);
    const bool hasNext = size_t(index) + 1 < document.lines.size();
    // A break between title and underline would part them, so the new line goes behind the
    // underline.
    if (hasNext && caret == line.range.to && reader.line(index + 1).kind == Kind::setextUnderline)
        return insertion(reader.line(index + 1).range.to, furtherStart(reader, index));                // the underline stays
    switch (line.kind) {
        case Kind::heading: {                      // its words take their marks along
            const int start = reader.prefixEnd(index);
            // In "## Title" with the caret at 3, the line break goes in at 0 and the caret moves
            // to 4, so the whole heading goes down. Without marks in front, start and caret are
            // the same and the usual rules hold.
            if (caret != line.contentStart || start == caret) break;
            MarkdownStep step = insertion(start, furtherStart(reader, index));
            step.selection = {placeAfter(step.pieces, caret), placeAfter(step.pieces, caret)};
            return step;
        }
        case Kind::fenceOpen: return breakAfterFence(reader, index, caret);
        case Kind::code: return breakInCode(reader, index, caret);
        case Kind::tableDelimiter: return breakAfterDelimiter(reader, index, caret);
        case Kind::fenceClose:
        case Kind::tableHeader:
        case Kind::tableRow: return insertion(caret, furtherStart(reader, index));
        // The caret may stand in the blanks before the content; then no more of them are repeated
        // than lie before it.
        case Kind::html: return insertion(caret, u'\n' + furtherLine(document, text, index, std::min(line.contentStart, caret)));
        default: break;
    }
    if (document.prefixes(index).empty()) return insertion(caret, u"\n"_qs);
    // Has to come before the lists, or the next line would get a new list mark and the block could
    // not go on.
    if (caret == line.range.to && mayBecomeBlock(reader.words({line.contentStart, line.range.to})))
        return insertion(caret, furtherStart(reader, index));
    if (keepsGoing && line.kind == Kind::blank && document.prefixes(index).back().kind != Prefix::Kind::item) {
        // No blanks stay on an empty line.
        const int bare = line.range.from + int(withoutEndBlanks(reader.words(line.range)).size());
        return MarkdownStep::replacing({bare, caret}, u'\n' + reader.continuation(index));
    }
    // With words on the line, or when asked to keep going, the list or quote goes on; a line of
    // marks alone ends it.
    if (line.contentStart < line.range.to || keepsGoing) return insertion(caret, u'\n' + reader.continuation(index));
    return endContainer(reader, index);
}

}  // namespace

MarkdownStep lineBreak(const MarkdownDocument& document, const QString& text, const Range& selection, bool keepsGoing) {
    if (!selection.isEmpty()) {                    // what is selected goes first
        // The rest is parsed again, because deleting may change what kind of line the caret is in.
        // The selection of the deletion is the place for the break.
        const MarkdownStep deletion = Deletion::replaceWords(document, text, typedOver(document, text, selection), {});
        const QString rest = deletion.appliedTo(text);
        const MarkdownStep step = lineBreak(MarkdownDocument(rest), rest, deletion.selection, keepsGoing);
        // Both edits become one step against the text as it was, as the second one's places belong
        // to the text between.
        return MarkdownStep::between(text, step.appliedTo(rest), step.selection);
    }
    // The break is planned at the place that Emphasis gives, which may differ from the caret; its
    // result is then passed through Emphasis as well.
    const int caret = Emphasis::breakPlace(document, text, selection.from);
    return Emphasis::keptOverBreak(document, text, breakLine(document, text, caret, keepsGoing));
}

// When the typed mark completes a fence right above the one that closes the block, the two become
// one instead of the second opening a new block.
std::optional<MarkdownStep> closeFence(const MarkdownDocument& document, const QString& text, int caret, const QString& typed) {
    const Reader reader(document, text);
    const int index = document.lineIndex(caret);
    const Line& line = reader.line(index);
    if (line.kind != Kind::code || caret != line.range.to || (typed != u"`" && typed != u"~")) return {};
    const auto& block = document.codeBlocks[size_t(line.index)];
    // The end is one behind the closing fence, so the caret's line is the last line of code
    // exactly when two more lines reach it.
    if (!block.isClosed || index + 2 != block.lines.to) return {};
    const Range closing{reader.prefixEnd(index + 1), reader.line(index + 1).range.to};
    const int start = reader.prefixEnd(index);     // the indentation of the code above it goes
    const QString fence = reader.words(closing);
    // With "``" on the line, a typed backtick matches "```" below. A fence of another length or
    // mark leaves the typing alone.
    if (trimBlanks(reader.words({start, caret})).toString() + typed != fence) return {};
    return MarkdownStep::replacing({start, closing.to}, fence);
}

std::optional<MarkdownStep> closeBrace(const MarkdownDocument& document, const QString& text, int caret) {
    const Reader reader(document, text);
    const int index = document.lineIndex(caret);
    const Line& line = reader.line(index);
    // In plain text outside lists and quotes a brace needs nothing special.
    if (line.kind != Kind::code && line.listDepth + line.quoteDepth == 0) return {};
    if (line.kind != Kind::code || caret < line.contentStart) return insertion(caret, u"}"_qs);
    const TextPosition at{0, caret - line.contentStart};
    const auto edit = TypingRules::insertion({reader.words({line.contentStart, line.range.to})}, at, at, u"}"_qs,
                                             codeIndent(document, text, index));
    // The edit may start before the caret, so that the indentation in front of the brace can
    // change along with it.
    return MarkdownStep::replacing({line.contentStart + edit.from.column, caret}, edit.text);
}

// With blanks in front of it, a mark is that of an item below the last one.
static bool isIndentedMark(QStringView typed) {
    // Of the numbers just 1 counts, as a new list below an item begins with it.
    static const QStringList marks = {"-", "*", "+", "1.", "1)"};
    return typed.startsWith(u' ') && marks.contains(trimBlanks(typed).toString());
}

// The item whose mark ends with its blank there.
static const Prefix* itemBefore(std::span<const Prefix> prefixes, int place) {
    const auto found = std::ranges::find_if(
        prefixes, [place](const Prefix& each) { return each.kind == Prefix::Kind::item && each.marker.to + 1 == place; });
    return found == prefixes.end() ? nullptr : &*found;
}

// Called with the typed mark already in the text, right before the caret. Where that mark is meant
// to replace the one in front of it, the step writes it once, with its blank.
std::optional<MarkdownStep> changeMarker(const MarkdownDocument& document, const QString& text, int caret, int typed) {
    const int index = document.lineIndex(caret);
    const auto prefixes = document.prefixes(index);
    const Range typedMark{caret - typed, caret};
    if (prefixes.empty() || typed < 1 || caret != document.lines[size_t(index)].range.to) return {};
    const QString mark = text.sliced(typedMark.from, typed);
    const bool isHeading = mark == QString(typed, u'#') && document.lines[size_t(index)].kind == Kind::heading;
    // "- ##" becomes "## ": the item ends at 2, where the typed marks begin, and everything from
    // the item's mark on is replaced.
    if (isHeading && prefixes.back().kind == Prefix::Kind::item && prefixes.back().range.to == typedMark.from)
        return MarkdownStep::replacing({prefixes.back().marker.from, caret}, mark + u' ');
    // "- " with " -" typed behind it becomes " - ": the blank in front is kept, and the old mark
    // goes.
    if (const auto above = itemBefore(prefixes, typedMark.from); above && isIndentedMark(mark))
        return MarkdownStep::replacing({above->marker.from, caret}, mark + u' ');
    if (prefixes.size() < 2) return {};
    const Prefix &written = prefixes[prefixes.size() - 2], &own = prefixes.back();
    const bool areQuotes = written.kind == Prefix::Kind::quote && own.kind == Prefix::Kind::quote;
    // Return has already written a ">" in a quote, so one more by habit is taken out again.
    if (areQuotes && own.range == typedMark) return MarkdownStep::replacing(typedMark, {});
    const bool areItems = written.kind == Prefix::Kind::item && own.kind == Prefix::Kind::item;
    if (!areItems || own.marker != typedMark) return {};
    // "- 1." becomes "1. ", and a number typed again after the same one is fine too.
    if (own.isOrdered && own.number != 1 && own.number != written.number) return {};           // "1986. " is a year
    return MarkdownStep::replacing({written.marker.from, caret}, mark + u' ');
}

std::optional<MarkdownStep> deleteMarker(const MarkdownDocument& document, const QString& text, int caret) {
    const Reader reader(document, text);
    const int index = document.lineIndex(caret), start = reader.line(index).range.from;
    // A word that was deleted may have left a blank behind the caret.
    if (beginsItem(document, index) && trimBlanks(reader.words({caret, reader.prefixEnd(index)})).isEmpty() &&
        caret > reader.itemOn(index).marker.to)
        caret = std::max(caret, reader.prefixEnd(index));
    // The marks of a heading go before the list or quote around it: "- ## A" first becomes "- A".
    const bool isHeading = reader.line(index).kind == Kind::heading && caret == reader.line(index).contentStart;
    if (isHeading && caret > reader.prefixEnd(index)) return MarkdownStep::replacing({reader.prefixEnd(index), caret}, {});
    // Elsewhere, and at the very start of a line, the usual deletion applies.
    if (caret != reader.prefixEnd(index) || caret == start) return {};
    const auto prefixes = document.prefixes(index);
    const int own = document.prefixEnd(index);
    using Flavor = MarkdownDocument::CodeBlock::Flavor;
    // Blanks behind the containers that make a line code. They go first, and the list or quote
    // stays.
    const bool isByBlanks = reader.line(index).kind == Kind::code && own < caret &&
                            document.codeBlocks[size_t(reader.line(index).index)].flavor == Flavor::indented;
    if (prefixes.empty() || isByBlanks) return MarkdownStep::replacing({own, caret}, {});
    const Prefix& last = prefixes.back();
    if (last.kind == Prefix::Kind::indent) {
        if (reader.line(index).kind != Kind::blank) return {};                 // it joins the line above
        return MarkdownStep::replacing({last.range.from, caret}, {});          // it leaves its item
    }
    const bool isItem = last.kind == Prefix::Kind::item;
    // A box has 3 characters. In "- [ ] a" the box is at 2 and the caret at 6, so 2 to 6 goes and
    // "- a" is left; the next deletion takes the bullet.
    if (isItem && last.box >= 0 && caret >= last.box + 3) return MarkdownStep::replacing({last.box, caret}, {});
    const bool isFurther = !isItem && index > 0 && goesOnBelow(document, index - 1);
    const bool isBelowTitle = isFurther && alertTitle(document, text, index - 1);
    if (isFurther && !isBelowTitle) return {};                                 // it joins the line above
    // If an item stands above, the line becomes a further part of that item rather than leaving
    // the list.
    const auto above = isItem ? reader.itemStart(index, reader.listLevel(index) - 1) : std::nullopt;
    const QString further = above ? reader.blanksBelow(*above) : QString();
    MarkdownStep step = MarkdownStep::replacing({last.range.from, caret}, isBelowTitle ? u'\n' + further : further);
    // An item takes its nested lines along, a quote the rest of its block. The result of itemLines
    // can be used without a check, since the line's last prefix is known to be an item.
    const int end = isItem ? itemLines(reader, {caret, caret})->to : blockEnd(document, index);
    for (int line = index + 1; line < end; ++line) {
        const auto own = document.prefixes(line);
        // Changes the prefix at the same depth, so deeper ones keep their place. A line that goes
        // on without a mark has an empty range there and nothing to change.
        if (own.size() >= prefixes.size() && !own[prefixes.size() - 1].range.isEmpty())
            step.pieces.push_back({own[prefixes.size() - 1].range, further});
    }
    return step;
}

std::optional<MarkdownStep> deleteEmptyLine(const MarkdownDocument& document, const QString& text, int caret) {
    const Reader reader(document, text);
    const int index = document.lineIndex(caret);
    const Range line = reader.line(index).range;
    if (caret != line.to || size_t(index) + 1 == document.lines.size() || !reader.isEmpty(index)) return {};
    // The line below moves up to this one's start, and the caret goes behind its marks: with 10
    // for this line, 12 for the next and its first shown place at 14, it lands at 12.
    const int next = reader.line(index + 1).range.from, at = line.from + firstShown(document, text, index + 1) - next;
    return MarkdownStep{{{{line.from, next}, {}}}, {at, at}};
}

std::optional<MarkdownStep> indent(const MarkdownDocument& document, const QString& text, const Range& selection) {
    const Reader reader(document, text);
    if (reader.line(document.lineIndex(selection.from)).kind == Kind::code) return shiftCode(reader, selection, false);
    const auto lines = itemLines(reader, selection);
    if (!lines) return {};
    const int level = reader.listLevel(lines->from);
    const auto above = reader.itemStart(lines->from, level - 1);
    // The first item of a list has nothing to go below. The empty step means that the command was
    // handled, unlike no step at all.
    if (!above || document.prefixes(*above).back().kind != Prefix::Kind::item) return MarkdownStep{{}, selection};
    const QString below = reader.blanksBelow(*above);
    // Measured in columns, as a tab among the blanks is wider than one.
    const int step = EditableText::displayColumn(below, int(below.size()));
    const size_t depth = document.prefixes(lines->from).size();
    // If the item above already has a list in it, the moved items go on with its numbers.
    Numbering numbering{reader, reader.itemStart(lines->from, level)};
    std::vector<MarkdownStep::Piece> pieces;
    for (int index = lines->from; index < lines->to; ++index) {
        const auto own = document.prefixes(index);
        // Empty lines get no blanks, but an empty item does move.
        const bool isBare = reader.line(index).kind == Kind::blank && (own.empty() || own.back().kind != Prefix::Kind::item);
        if (own.size() < depth || isBare) continue;
        const Prefix& prefix = own[depth - 1];
        // Must come before "wider" is read, since this call sets it for the item that begins here.
        const auto number = numbering.next(prefix);
        // The line with the number just moves in; the further lines also make up for its new
        // width. If "10." becomes "1.", they get one blank less.
        const int blanks = std::max(0, step + (number ? 0 : numbering.wider));
        // The blanks come before the digits in the text, so adding them first keeps the pieces in
        // the order that placeAfter needs.
        pieces.push_back({{prefix.range.from, prefix.range.from}, QString(blanks, u' ')});
        if (number) pieces.push_back(*number);
    }
    return withSelection(std::move(pieces), selection);
}

std::optional<MarkdownStep> outdent(const MarkdownDocument& document, const QString& text, const Range& selection) {
    const Reader reader(document, text);
    if (reader.line(document.lineIndex(selection.from)).kind == Kind::code) return shiftCode(reader, selection, true);
    const auto lines = itemLines(reader, selection);
    if (!lines) return {};
    const size_t depth = document.prefixes(lines->from).size();
    // Looks for the item that holds this one, as the moved items follow it in its list. For an
    // outermost item the level is below 0 and none is found.
    Numbering numbering{reader, reader.itemStart(lines->from, reader.listLevel(lines->from) - 2)};
    std::vector<MarkdownStep::Piece> pieces;
    // An outermost item has no level to give up, so no pieces are made and the selection stays as
    // it is.
    for (int index = lines->from; index < lines->to && depth >= 2; ++index) {
        const auto own = document.prefixes(index);
        // A line can only lose the outer item's indentation if it has one; lines of the outer
        // item's own beginning are left alone.
        if (own.size() < depth - 1 || own[depth - 2].kind != Prefix::Kind::indent) continue;
        const auto number = own.size() >= depth ? numbering.next(own[depth - 1]) : std::nullopt;
        const Range& gone = own[depth - 2].range;
        // Below "1. x", the line "   1. a" loses its 3 blanks and its number becomes 2, which
        // gives "2. a". Further lines get blanks in return if the number has grown.
        pieces.push_back({gone, QString(number ? 0 : std::max(0, numbering.wider), u' ')});
        if (number) pieces.push_back(*number);
    }
    return withSelection(std::move(pieces), selection);
}

}  // namespace LineCommands

}  // namespace qorv
