/*
 * Reads the text once, line by line, and files each line in the document with its kind, prefixes
 * and depths. For each line, readLine first matches the containers still open (quotes, items,
 * notes), then lets the open leaf go on or closes it, opens new containers and gives the rest to
 * readLeaf. Between lines the state is the stack of containers and the one leaf; within a line it
 * is the position and its column. Each line read is added exactly once, because its number serves
 * as its index in the document. Text to be styled is gathered in segments and runs.
 */
#include "markdown/MarkdownBlocks.h"

#include "markdown/MarkdownMarkers.h"

namespace qorv {

using namespace markers;

namespace {

// The next multiple of four: columns 0 to 3 lead to 4, and 4 leads to 8.
int afterTab(int column) { return column / 4 * 4 + 4; }

}  // namespace

// A text that ends with a line feed has one more, empty line, and an empty text has one: hence
// "from <= size". The last line's afterLine is size + 1, which ends the loop. The closing call
// gives an unclosed block its end.
MarkdownBlocks::MarkdownBlocks(QStringView text, MarkdownDocument& document, int writtenLine)
    : text(text.utf16()), size(int(text.size())), writtenLine(writtenLine), document(document) {
    const size_t lines = size_t(text.count(u'\n')) + 1;
    if (document.lines.capacity() < lines) document.lines.reserve(lines + lines / 8);       // it may be read again with more
    segments.reserve(size / 32 + 4);
    runs.reserve(size / 64 + 4);
    for (int from = readFrontMatter(); from <= size; from = afterLine(line)) {
        line = rawLine(from);
        number = int(document.lines.size());
        readLine();
    }
    closeLeaf();
}

// The range leaves out the line feed and a carriage return right before it; a return elsewhere
// stays part of the line. Asking for feed > from keeps the look back within the line.
Range MarkdownBlocks::rawLine(int from) const {
    const auto feed = QStringView(text, size).indexOf(u'\n', from);
    if (feed < 0) return {from, size};
    return {from, feed > from && text[feed - 1] == '\r' ? int(feed) - 1 : int(feed)};
}

// Beyond the text behind the last line.
int MarkdownBlocks::afterLine(Range line) const {
    return line.to < size && text[line.to] == '\r' ? line.to + 2 : line.to + 1;
}

// Returns where the rest begins.
int MarkdownBlocks::readFrontMatter() {
    // Bounds the search, so that a text which merely begins with a break is not read to its end.
    constexpr int longest = 400;
    const auto isFence = [&](Range line, char16_t unit) {
        // Exactly three, with nothing but blanks behind: "----" is no fence here.
        return line.length() >= 3 && text[line.from] == unit && afterRun(text, line.from, line.to) == line.from + 3 &&
               markers::isBlank(text, line.from + 3, line.to);
    };
    const Range first = rawLine(0);
    if (!isFence(first, '-')) return 0;
    int lines = 1;
    Range last;
    for (int from = afterLine(first);; from = afterLine(last), lines++) {
        if (from > size || lines == longest) return 0;
        last = rawLine(from);
        if (isFence(last, '-') || isFence(last, '.')) break;
    }
    if (lines == 1 && afterLine(last) > size) return 0;                        // two lines are two thematic breaks
    document.codeBlocks.push_back(
        {.lines = {0, lines + 1}, .flavor = MarkdownDocument::CodeBlock::Flavor::frontMatter, .isClosed = true});
    // Lines are added only now that the end is known; a search that fails leaves the document
    // untouched for the usual reading from 0. The member "line" is set because addLine takes its
    // range from it.
    int from = 0;
    for (int i = 0; i <= lines; i++, from = afterLine(line)) {
        line = rawLine(from);
        addLine(i == 0 ? Kind::fenceOpen : i == lines ? Kind::fenceClose : Kind::code, line.from);
    }
    return from;
}

void MarkdownBlocks::readLine() {
    firstPrefix = int(document.allPrefixes.size());
    quoteDepth = listDepth = 0;
    breakFailedAt = -1;
    moveTo(line.from, 0);
    // readDefinition has looked ahead and taken these lines into a definition; here they only get
    // their entry.
    if (line.from < definitionEnd) return void(addLine(Kind::definition, content));
    const int matched = matchContainers();
    if (matched < int(open.size())) {
        // A note's paragraph would otherwise swallow the next note or address below it, since
        // neither is among the things that end a lazy continuation.
        const bool endsNote = !openNotes.empty() && openNotes.back() >= matched;
        if (!(endsNote && isLinkOrNote()) && continuesLazily()) return;
        // The leaf lies in the innermost container, so it is closed before the stack is cut.
        // quoteDepth counts the quotes just matched, which is how many of openQuotes remain.
        closeLeaf();
        open.resize(matched);
        openQuotes.resize(quoteDepth);
        while (!openNotes.empty() && openNotes.back() >= matched) openNotes.pop_back();
    }
    // Asked before new containers are looked for: in fenced code a line "> a" is code and no
    // quote.
    if (continuesLeaf()) return;
    openContainers();
    readLeaf();
}

// "place" is where the unread part begins, "content" the first unit behind its blanks. Columns are
// kept beside both because a tab counts as up to four.
void MarkdownBlocks::moveTo(int position, int columnThere) {
    place = content = position;
    column = contentColumn = columnThere;
    for (; content < line.to && is(text[content], Blank); content++)
        contentColumn = text[content] == '\t' ? afterTab(contentColumn) : contentColumn + 1;
}

// A tab is taken whole.
void MarkdownBlocks::consume(int columns) {
    // Stops at the content, so too little indentation costs no text. A tab may lead beyond the
    // wish: consume(2) on a tab at column 0 ends at column 4.
    const int until = column + columns;
    for (; place < content && column < until; place++) column = text[place] == '\t' ? afterTab(column) : column + 1;
}

// How many of the open containers the line belongs to.
int MarkdownBlocks::matchContainers() {
    int matched = 0;
    while (matched < int(open.size())) {
        if (isBlank()) {                               // it belongs to all items up to the next quote
            // quoteDepth quotes are matched, so this entry is the next one in the stack. With an
            // item, a quote and an item open, a blank line without ">" belongs to the first item
            // only.
            const int next = quoteDepth < int(openQuotes.size()) ? openQuotes[quoteDepth] : int(open.size());
            for (int item = matched; item < next && place < content && indentation() >= open[item].indent; item++) indent(item);
            listDepth += next - matched;
            return next;
        }
        if (open[matched].isQuote) {
            if (indentation() > 3 || text[content] != '>') break;
            openQuote();
        } else {
            if (indentation() < open[matched].indent) break;
            indent(matched);
            listDepth++;
        }
        matched++;
    }
    return matched;
}

// Without any blanks taken there is no prefix to record, as on an empty line inside an item.
void MarkdownBlocks::indent(int item) {
    const int from = place;
    consume(open[item].indent);
    if (place > from) addPrefix({.range = {from, place}, .kind = Prefix::Kind::indent});
}

// A paragraph's next line may leave out the marks of its quotes and the indentation of its lists.
bool MarkdownBlocks::continuesLazily() {
    // Only a paragraph can go on without its marks. Whatever would begin a block ends it instead,
    // but an underline of "=" does not: below "> a" the line "===" is more text.
    if (leaf.kind != Leaf::Kind::paragraph || isBlank()) return false;
    if (indentation() <= 3 && is(text[content], BlockMark)) {
        const char16_t unit = text[content];
        if (unit == '>' || fence(text, content, line.to) || headingMarker(text, content, line.to) || isBreak() ||
            itemMarker(text, content, line.to) || htmlBlockEnd(text, content, line.to, false))
            return false;
    }
    segments.push_back({content, line.to});
    // The line counts as deep as the paragraph it continues, though it has not all the prefixes.
    quoteDepth = int(openQuotes.size());
    listDepth = int(open.size()) - quoteDepth;
    addLine(Kind::paragraph, content);
    return true;
}

// Code, formulas and HTML go on whatever a line looks like.
bool MarkdownBlocks::continuesLeaf() {
    switch (leaf.kind) {
        case Leaf::Kind::fenced:
        case Leaf::Kind::formula: {
            const bool isFormula = leaf.kind == Leaf::Kind::formula;
            // A formula ends at its fence whatever the indentation; code wants at most three
            // columns and a fence that suits the opening one.
            if (isFormula ? isFormulaFence(text, content, line.to)
                          : indentation() <= 3 && closesFence(text, content, line.to, leaf.fence, leaf.length)) {
                // Added before the leaf is closed, so that the block's range includes the closing
                // fence.
                addLine(Kind::fenceClose, content, leaf.index);
                document.codeBlocks[leaf.index].isClosed = true;
                closeLeaf();
            } else {
                // Code loses as much indentation as its opening fence had, or less where a line
                // has less.
                if (!isFormula) consume(leaf.indent);
                addLine(Kind::code, place, leaf.index);
            }
            return true;
        }
        case Leaf::Kind::html:
            // HTML without an end mark of its own lasts until a blank line. That line is not part
            // of it: false sends it on to readLeaf.
            if (leaf.htmlEnd.isEmpty() && isBlank()) {
                closeLeaf();
                return false;
            }
            addLine(Kind::html, content, leaf.index);
            // No new run: the segment joins the one that openBlock began for this HTML.
            segments.push_back({place, line.to});
            if (!leaf.htmlEnd.isEmpty() && contains(text, place, line.to, leaf.htmlEnd)) closeLeaf();
            return true;
        default: return false;
    }
}

void MarkdownBlocks::openContainers() {
    // Each marker moves the content on, so "> - > a" opens three containers in three rounds. With
    // four columns or more before it, a mark opens nothing.
    while (!isBlank() && indentation() <= 3) {
        if (text[content] == '>') {
            closeLeaf();
            openQuotes.push_back(int(open.size()));
            open.push_back({.indent = 0, .isQuote = true});
            openQuote();
        } else if (!is(text[content], ItemMark) || !openItem()) {
            return;
        }
    }
}

void MarkdownBlocks::openQuote() {
    const int from = place;
    int behind = content + 1, there = contentColumn + 1;
    // One blank behind the mark belongs to it. In ">\ta" the tab starts at column 1 and leads to
    // 4.
    if (behind < line.to && is(text[behind], Blank)) there = text[behind++] == '\t' ? afterTab(there) : there + 1;
    addPrefix({.range = {from, behind}, .kind = Prefix::Kind::quote});
    quoteDepth++;
    moveTo(behind, there);
}

bool MarkdownBlocks::openItem() {
    const auto marker = itemMarker(text, content, line.to);
    // "- - -" is a break and not three nested items.
    if (!marker || isBreak()) return false;
    const bool isEmpty = markers::isBlank(text, marker->end, line.to);
    // Inside a paragraph a marker must be plain: "1986. A good year" stays text, and a lone "-"
    // underlines. The line numbered writtenLine is excepted while its item is empty. Further items
    // of a list are not concerned, as readLine has closed the paragraph before them.
    if (leaf.kind == Leaf::Kind::paragraph && !(isEmpty && number == writtenLine) &&
        ((marker->isOrdered && marker->number != 1) || isEmpty || underlineLevel(text, content, line.to)))
        return false;
    closeLeaf();

    Prefix item{
        .marker = {content, marker->end}, .number = marker->number, .kind = Prefix::Kind::item, .isOrdered = marker->isOrdered};
    const int from = place, columnBefore = column;
    const int behind = contentColumn + (marker->end - content);
    moveTo(marker->end, behind);
    // What later lines must be indented by: "-" alone gives 2, "-   a" gives 4, and "-     a"
    // gives 2, which leaves four columns for code. For "  - a" it is 4, since the blanks before
    // the marker count.
    if (isEmpty) moveTo(line.to, behind + 1);
    else if (indentation() <= 4) moveTo(content, contentColumn);
    else consume(1);                                   // code begins here: only one blank belongs to the marker

    // The length is checked before each look ahead; an empty item fails at once, its place being
    // the line's end.
    if (place + 2 < line.to && text[place] == '[' && text[place + 2] == ']' &&
        (text[place + 1] == ' ' || lowered(text[place + 1]) == 'x') && (place + 3 == line.to || is(text[place + 3], Blank))) {
        item.box = place;
        item.isChecked = text[place + 1] != ' ';
        // The position moves past the box but the column does not, so "- [x] a" still asks for 2.
        moveTo(std::min(place + 4, line.to), column);  // the text of later lines stands below the box
    }
    item.range = {from, place};
    addPrefix(item);
    open.push_back({.indent = std::max(1, column - columnBefore)});
    listDepth++;
    return true;
}

void MarkdownBlocks::readLeaf() {
    if (isBlank()) {
        // Whether these blanks are code is known only when the next line with text comes, so they
        // are counted and filed as blank for now.
        if (leaf.kind == Leaf::Kind::indented) codeBlanks++;
        else closeLeaf();
        addLine(Kind::blank, line.to);
        return;
    }
    const bool isIndented = indentation() >= 4;
    if (leaf.kind == Leaf::Kind::indented) {
        if (isIndented) {
            // More code follows, so the blanks between become code too: with two counted, the
            // lines number - 2 and number - 1.
            for (; codeBlanks > 0; codeBlanks--) {
                auto& blank = document.lines[number - codeBlanks];
                blank.kind = Kind::code;
                blank.index = leaf.index;
            }
            consume(4);
            addLine(Kind::code, place, leaf.index);
            return;
        }
        closeLeaf();
    }
    const bool mayBegin = !isIndented && is(text[content], BlockMark);
    // Comes before openBlock, because "---" below a paragraph is an underline and would be taken
    // for a break there.
    if (leaf.kind == Leaf::Kind::paragraph && mayBegin && (underline() || openTable())) return;
    if (leaf.kind == Leaf::Kind::table) {
        if (!mayBegin || !startsBlock()) {
            addRow(content, line.to);
            // The range still holds header and delimiter when the first body line comes: 2 - 1
            // makes it row 1, and the header is row 0.
            addLine(Kind::tableRow, content, leaf.index).row = document.tables[leaf.index].lines.length() - 1;
            document.tables[leaf.index].lines.to++;
            return;
        }
        closeLeaf();
    }
    // Below a paragraph an indented line is no code; it falls through and joins the paragraph.
    if (isIndented && leaf.kind != Leaf::Kind::paragraph) {
        addCode(MarkdownDocument::CodeBlock::Flavor::indented, {content, content});
        leaf = {.kind = Leaf::Kind::indented, .index = int(document.codeBlocks.size()) - 1};
        consume(4);
        addLine(Kind::code, place, leaf.index);
        return;
    }
    if (mayBegin && openBlock()) return;
    if (leaf.kind == Leaf::Kind::paragraph) {
        // A further line only adds a segment; the first one also begins the run and notes where
        // its segments start.
        segments.push_back({content, line.to});
    } else {
        addRun({content, line.to});
        leaf = {.kind = Leaf::Kind::paragraph, .index = number, .firstSegment = int(segments.size()) - 1};
    }
    addLine(Kind::paragraph, content);
}

bool MarkdownBlocks::openBlock() {
    if (const auto opening = fence(text, content, line.to)) {
        closeLeaf();
        addCode(MarkdownDocument::CodeBlock::Flavor::fenced, opening->info);
        leaf = {.kind = Leaf::Kind::fenced, .index = int(document.codeBlocks.size()) - 1,
                .fence = opening->unit, .length = opening->length, .indent = indentation()};
        addLine(Kind::fenceOpen, content, leaf.index);
        return true;
    }
    if (const auto heading = headingMarker(text, content, line.to)) {
        closeLeaf();
        auto& added = addLine(Kind::heading, heading->text.from);
        added.contentEnd = heading->text.to;
        added.level = uchar(heading->level);
        if (!heading->text.isEmpty()) addRun(heading->text);
        document.headings.push_back({number, heading->level, heading->text});
        return true;
    }
    if (isBreak()) {
        closeLeaf();
        addLine(Kind::thematicBreak, content);
        return true;
    }
    // Without a closing line in reach "$$" stays ordinary text, and the rest of the document is
    // not turned into a formula.
    if (isFormulaFence(text, content, line.to) && formulaCloses()) {
        closeLeaf();
        addCode(MarkdownDocument::CodeBlock::Flavor::math, {content, content});
        leaf = {.kind = Leaf::Kind::formula, .index = int(document.codeBlocks.size()) - 1};
        addLine(Kind::fenceOpen, content, leaf.index);
        return true;
    }
    if (const auto end = htmlBlockEnd(text, content, line.to, leaf.kind == Leaf::Kind::paragraph)) {
        closeLeaf();
        addLine(Kind::html, content, htmlBlocks);
        addRun({place, line.to}, true);
        // An end mark in the same line finishes the HTML at once, and no leaf is left open.
        if (end->isEmpty() || !contains(text, content, line.to, *end))
            leaf = {.kind = Leaf::Kind::html, .index = htmlBlocks, .htmlEnd = *end};
        htmlBlocks++;
        return true;
    }
    return text[content] == '[' && leaf.kind != Leaf::Kind::paragraph && openLinkOrNote();
}

// Notes and addresses stand in lists, one right below the other.
bool MarkdownBlocks::isLinkOrNote() const {
    return !isBlank() && text[content] == '[' && (footnoteMarker(text, content, line.to) || definition(text, content, line.to));
}

bool MarkdownBlocks::openLinkOrNote() {
    if (const auto end = footnoteMarker(text, content, line.to)) {
        closeLeaf();
        addLine(Kind::footnote, *end);
        // The note's own index in the stack, so it must be taken before the push. readLine drops
        // it once fewer containers are matched.
        openNotes.push_back(int(open.size()));
        open.push_back({.indent = 4});
        if (*end == line.to) return true;
        addRun({*end, line.to});
        leaf = {.kind = Leaf::Kind::paragraph, .index = number, .firstSegment = int(segments.size()) - 1};
        return true;
    }
    if (const auto found = readDefinition()) {
        closeLeaf();
        const auto part = [&](Range range) { return QStringView(text + range.from, range.length()); };
        const QString key = labelKey(part(found->label));
        // The first definition of a label wins; later ones get a line but no link.
        if (!definitions.contains(key)) definitions.insert(key, document.addLink(part(found->url), part(found->title)));
        addLine(Kind::definition, content);
        return true;
    }
    return false;
}

// Address and title may stand on lines of their own.
std::optional<Definition> MarkdownBlocks::readDefinition() {
    auto found = definition(text, content, line.to);
    Range last = line;
    // Tries again with one and then two more lines, even if the first alone gave nothing: address
    // and title may both be below. Not within containers, whose marks would stand amid the text.
    for (int more = 0; more < 2 && open.empty() && afterLine(last) < size; more++) {
        last = rawLine(afterLine(last));
        if (markers::isBlank(text, last.from, last.to)) break;
        if (const auto longer = definition(text, content, last.to)) {
            found = longer;
            definitionEnd = last.to;
        }
    }
    return found;
}

// "===" or "---" below a paragraph makes it a heading.
bool MarkdownBlocks::underline() {
    const int level = underlineLevel(text, content, line.to);
    // A note's first line keeps its kind and never becomes a heading.
    if (!level || document.lines[leaf.index].kind == Kind::footnote) return false;
    // The whole paragraph becomes the heading, however many lines it has.
    for (int i = leaf.index; i < number; i++) {
        document.lines[i].kind = Kind::heading;
        document.lines[i].level = uchar(level);
    }
    document.headings.push_back({leaf.index, level, {segments[leaf.firstSegment].from, segments.back().to}});
    leaf = {};
    addLine(Kind::setextUnderline, content).level = uchar(level);
    return true;
}

// "|---|:--:|" below a line with as many cells makes that line a table's header.
bool MarkdownBlocks::openTable() {
    using Alignment = MarkdownDocument::Alignment;
    auto& alignments = document.allAlignments;
    // Alignments go straight into the shared list; if this proves to be no table, the list is cut
    // back to this length.
    const int firstAlignment = int(alignments.size());
    if (document.lines.back().kind == Kind::footnote || (text[content] != '|' && text[content] != ':' && text[content] != '-'))
        return false;
    bool isDelimiter = true;
    eachCell(text, content, line.to, [&](Range cell) {
        cell.from = afterBlanks(text, cell.from, cell.to);
        cell.to = beforeBlanks(text, cell.from, cell.to);
        const bool left = !cell.isEmpty() && text[cell.from] == ':';
        const bool right = cell.length() > 1 && text[cell.to - 1] == ':';
        // Without its colons a cell must be dashes only, and at least one: ":--:" passes, ":" does
        // not.
        const int from = cell.from + left, to = cell.to - right;
        isDelimiter = isDelimiter && from < to && text[from] == '-' && afterRun(text, from, to) == to;
        alignments.push_back(left && right ? Alignment::center
                             : left        ? Alignment::left
                             : right       ? Alignment::right
                                           : Alignment::none);
    });
    const int columns = int(alignments.size()) - firstAlignment;
    auto& header = document.lines[number - 1];
    // A pipe behind a backslash does not count. One must stand in either line, so ":--" below a
    // single word makes no table.
    const auto hasPipe = [&](int at, int end) {
        for (; at < end; at++) {
            if (text[at] == '\\') at++;
            else if (text[at] == '|') return true;
        }
        return false;
    };
    int headerCells = 0;
    if (isDelimiter) eachCell(text, header.contentStart, header.range.to, [&](Range) { headerCells++; });
    if (!isDelimiter || columns == 0 || headerCells != columns ||
        (!hasPipe(content, line.to) && !hasPipe(header.contentStart, header.range.to))) {
        alignments.resize(firstAlignment);
        return false;
    }
    segments.pop_back();                               // the header's line; those before it stay a paragraph
    // A paragraph of one line is used up by the header, and its run would have no segment left.
    if (runs.back().firstSegment == int(segments.size())) runs.pop_back();
    leaf = {.kind = Leaf::Kind::table, .index = int(document.tables.size())};
    document.tables.push_back({.lines = {number - 1, number + 1}, .columns = columns, .firstAlignment = firstAlignment,
                               .firstRow = int(document.rowStarts.size())});
    header.kind = Kind::tableHeader;
    header.index = leaf.index;
    // "header" refers into document.lines, where adding a line may move everything, so it is used
    // for the last time before addLine.
    addRow(header.contentStart, header.range.to);
    addLine(Kind::tableDelimiter, content, leaf.index);
    return true;
}

// A row notes where its cells begin and keeps as many as are written, be they fewer or more than
// the columns.
void MarkdownBlocks::addRow(int at, int end) {
    document.rowStarts.push_back(int(document.allCells.size()));
    eachCell(text, at, end, [&](Range cell) {
        const int from = afterBlanks(text, cell.from, cell.to);
        const Range words{from, beforeBlanks(text, from, cell.to)};
        document.allCells.push_back(words);            // an empty one lies before its closing pipe
        if (!words.isEmpty()) addRun(words);
    });
}

// Quotes and list items have ended a table before.
bool MarkdownBlocks::startsBlock() const {
    return fence(text, content, line.to) || headingMarker(text, content, line.to) || breakFailure(text, content, line.to) < 0 ||
           htmlBlockEnd(text, content, line.to, true);
}

bool MarkdownBlocks::isBreak() {
    if (content < breakFailedAt) return false;         // "- - - - … a" is not read to its end for each "-"
    breakFailedAt = breakFailure(text, content, line.to);
    return breakFailedAt < 0;
}

// Whether a line "$$" follows soon enough. Found lines are remembered until they have been passed.
bool MarkdownBlocks::formulaCloses() {
    constexpr int farthest = 199;
    // The remembered line is still ahead, so its distance answers without a search.
    if (formulaEnd > number) return formulaEnd - number <= farthest;
    if (soughtLine <= number) {
        soughtLine = number + 1;
        soughtFrom = afterLine(line);
    }
    while (soughtLine <= number + farthest && soughtFrom <= size) {
        const Range next = rawLine(soughtFrom);
        soughtFrom = afterLine(next);
        soughtLine++;
        if (isFormulaFence(text, afterBlanks(text, next.from, next.to), next.to)) {
            // soughtLine already names the line behind the one found.
            formulaEnd = soughtLine - 1;
            return true;
        }
    }
    return false;
}

void MarkdownBlocks::closeLeaf() {
    // Counts the lines added so far, so a caller decides by the order of addLine and closeLeaf
    // whether the current line belongs to the block.
    const int end = int(document.lines.size());
    if (leaf.kind == Leaf::Kind::indented) document.codeBlocks[leaf.index].lines.to = end - codeBlanks;
    if (leaf.kind == Leaf::Kind::fenced || leaf.kind == Leaf::Kind::formula) document.codeBlocks[leaf.index].lines.to = end;
    codeBlanks = 0;
    leaf = {};
}

void MarkdownBlocks::addPrefix(Prefix prefix) { document.allPrefixes.push_back(prefix); }

// The reference holds only until the next line is added.
MarkdownDocument::Line& MarkdownBlocks::addLine(Kind kind, int contentStart, int index) {
    return document.lines.emplace_back(MarkdownDocument::Line{.range = line, .contentStart = contentStart, .contentEnd = line.to,
        .index = index, .firstPrefix = firstPrefix, .quoteDepth = quoteDepth, .listDepth = listDepth, .kind = kind});
}

// Called before addLine, while number is still the index of the line to come. The range covers
// that line alone until closeLeaf extends it. Indented code has no fence to wait for and counts as
// closed.
void MarkdownBlocks::addCode(MarkdownDocument::CodeBlock::Flavor flavor, Range info) {
    document.codeBlocks.push_back({.lines = {number, number + 1}, .info = info, .flavor = flavor,
                                   .isClosed = flavor == MarkdownDocument::CodeBlock::Flavor::indented});
}

// A run stores only its first segment; segments added later belong to it until another run begins.
void MarkdownBlocks::addRun(Range segment, bool isHtml) {
    runs.push_back({int(segments.size()), isHtml});
    segments.push_back(segment);
}

}  // namespace qorv
