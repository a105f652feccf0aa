#include "markdown/editor/Deletion.h"

#include "markdown/editor/LineNeighbours.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkPairs.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Deletion {

namespace {

using Kind = MarkdownDocument::Kind;
using Style = MarkdownDocument::Span::Style;
using Flavor = MarkdownDocument::CodeBlock::Flavor;

bool isWhiteAt(QStringView text, int at) { return isWhite(text[at].unicode()); }

std::vector<Range> without(const Range& range, std::vector<Range> kept) {
    std::ranges::sort(kept, {}, &Range::from);
    std::vector<Range> left;
    int from = range.from;
    for (const Range& each : kept) {
        if (each.to <= from) continue;
        if (each.from >= range.to) break;
        if (each.from > from) left.push_back({from, each.from});
        from = each.to;
    }
    if (from < range.to) left.push_back({from, range.to});
    return left;
}

bool isRow(Kind kind) { return kind == Kind::tableHeader || kind == Kind::tableRow; }

class Replacement {
   public:
    Replacement(const MarkdownDocument& document, const QString& text, const Range& range, const QString& by)
        : document(document), text(text), by(by), gone(range), marked(document, text, range, range),
          passage(document, text, range) {}

    std::optional<WrittenEdit> written() {
        if (const auto fence = fenceOfWords()) return withoutFences(*fence);
        keepOffMarks();
        if (lineAt(gone.from).kind == Kind::tableDelimiter && gone.to <= lineAt(gone.from).range.to) return withDelimiter();
        if (isLiteral()) return asItIs();
        takeWholeLetters();
        const bool takesWords = marked.hasWords(gone);
        takeUnderline();
        if (lineOf(gone.from) == lineOf(gone.to)) return inLine();
        const int end = lineAt(gone.to).range.to;
        if (!isLineStart(gone.to) && isRunningText(lineAt(gone.to).kind) && !marked.hasWords({gone.to, end})) gone.to = end;
        std::vector<Range> kept = marksOfBlocks();
        if (kept.empty() && !endsInIndentedCode() && canJoin(document, text, gone)) {
            const Range before = gone;
            if (!isWhole())
                gone.to = std::max(gone.to, std::min(firstLetter(document, text, lineOf(gone.to)), lineAt(gone.to).range.to));
            EditDraft draft = withMarks({});
            if (endsInMark()) draft.put(gone.from, u" "_qs, true);
            if (const auto joined = LineNeighbours(document, text, gone).separate(passage, draft)) return joined;
            gone = before;
        }
        if (!takesWords) return {};
        const bool isOwnLine = kept.empty();
        if (isOwnLine) kept = ownLine();
        const int start = kept.front().from, keptLine = behindBreak(start);
        EditDraft draft = withMarks(kept);
        // The caret stays behind the marks of the last line.
        if (isOwnLine && by.isEmpty() && isLineStart(gone.from)) draft.caret = gone.to;
        const auto separated = LineNeighbours(document, text, gone, keptLine).separate(passage, draft);
        if (separated || !isOwnLine || (kept = marksOfItems()).empty()) return separated;
        const int item = behindBreak(kept.front().from);
        return LineNeighbours(document, text, gone, item).separate(passage, withMarks(kept));
    }

   private:
    int lineOf(int place) const { return document.lineIndex(place); }
    const MarkdownDocument::Line& lineAt(int place) const { return document.lines[size_t(lineOf(place))]; }
    bool isLineStart(int place) const { return place == lineAt(place).range.from; }
    int behindBreak(int place) const { return place + QStringView(text).sliced(place).startsWith(u'\n'); }
    bool isWhole() const { return isLineStart(gone.from) && isLineStart(gone.to); }

    // Text in which no marks are hidden, such as code, and the whole document: what is deleted is deleted as it stands.
    bool isLiteral() {
        if (gone.isEmpty() || gone == Range{0, int(text.size())}) return true;
        const auto &first = lineAt(gone.from), &last = lineAt(gone.to);
        if (&first == &last) return !isRunningText(first.kind) && !isRow(first.kind);
        const bool isInOne = first.kind == last.kind && first.index == last.index;
        if (first.kind == Kind::html) return isInOne;
        if (first.kind != Kind::code || first.index != last.index) return false;
        const bool isBeforeFence = last.kind == Kind::fenceClose && gone.to == last.range.from;
        // The line break before it stays, so that the fence keeps a line of its own.
        if (isBeforeFence && !isLineStart(gone.from)) --gone.to;
        return last.kind == Kind::code || isBeforeFence;
    }

    WrittenEdit inLine() const {
        const std::vector<Range> kept = pipes();
        const EditDraft draft = kept.empty() && !touchesMarks() ? bare() : withMarks(kept);
        const bool isEmptied = by.isEmpty() && !marked.hasWords({lineAt(gone.from).range.from, gone.from}) &&
                               !marked.hasWords({gone.to, lineAt(gone.to).range.to});
        const bool isPlainNow = lineAt(gone.from).kind == Kind::heading && gone.from < lineAt(gone.from).contentStart;
        if (isPlainNow || isEmptied) {  // what is left, such as a lone "-", might turn the line above into a heading
            if (const auto written = LineNeighbours(document, text, gone).separate(passage, draft)) return *written;
        }
        return draft.written(text);
    }

    // Some go, or would stand around nothing or beside a blank.
    bool touchesMarks() const {
        for (int at = gone.from; at < gone.to; ++at)
            if (marked.isMark(at)) return true;
        return std::ranges::any_of(marked.pairs, [this](const MarkPair& pair) {
            const Range words = pair.words();
            if (!gone.overlaps(words)) return false;
            const QString rest = text.sliced(words.from, std::max(0, gone.from - words.from)) +
                                 text.sliced(gone.to, std::max(0, words.to - gone.to));
            const bool mayBeginBlank = pair.style == Style::code || pair.style == Style::link || pair.style == Style::html;
            return trim(rest).isEmpty() || (!mayBeginBlank && trim(rest).size() < rest.size());
        });
    }

    // The block of code whose opening or closing fence would lose a sign. None where the range has no part of a fence.
    const MarkdownDocument::CodeBlock* fenceOfWords() const {
        const auto& line = lineAt(gone.from);
        if ((line.kind != Kind::fenceOpen && line.kind != Kind::fenceClose) || gone.to > line.range.to + 1) return nullptr;
        const auto& block = document.codeBlocks[size_t(line.index)];
        const bool isInfo = line.kind == Kind::fenceOpen && !block.info.isEmpty() && gone.from >= block.info.from;
        return block.isClosed && !isInfo && marked.hasWords(gone) ? &block : nullptr;
    }

    // Takes both fences of the block away: a single one would turn all that follows into code. What was typed takes the line of
    // the fence that was touched.
    WrittenEdit withoutFences(const MarkdownDocument::CodeBlock& block) const {
        const Range open = document.lines[size_t(block.lines.from)].range;
        const Range close = document.lines[size_t(block.lines.to) - 1].range;
        const int start = document.prefixEnd(block.lines.from);
        const int code = block.lines.length() > 2 ? document.prefixEnd(block.lines.from + 1) : close.from;
        EditDraft draft{.gone = {{start, code}, {close.from - 1, close.to}}, .caret = start};
        if (!by.isEmpty()) {
            const bool isOpen = gone.from <= open.to;
            if (isOpen) draft.gone.front().to = open.to;
            else draft.gone.back().from = draft.caret = document.prefixEnd(block.lines.to - 1);
            draft.put(draft.caret, by, true);
        }
        const auto written = LineNeighbours(document, text, {open.from, close.to}).separate(passage, draft);
        return written ? *written : asItIs();
    }

    // Where several lines are touched: a rule goes as a whole, and a heading that keeps some words keeps its "#", too.
    void keepOffMarks() {
        const auto &first = lineAt(gone.from), &last = lineAt(gone.to);
        if (&first == &last) return;
        const bool isInMark = first.kind == Kind::heading && gone.from < first.contentStart;
        if (isInMark && gone.from > firstShown(document, text, lineOf(gone.from))) gone.from = first.contentStart;
        if (first.kind == Kind::thematicBreak && gone.from < first.range.to) gone.from = std::min(gone.from, first.contentStart);
        if (last.kind == Kind::thematicBreak && gone.to > last.contentStart) gone.to = last.range.to;
    }

    // Extends the range to whole pictures and other things that are seen as one letter.
    void takeWholeLetters() {
        if (gone.isEmpty()) return;
        gone = {std::min(gone.from, marked.letterAt(gone.from).from), std::max(gone.to, marked.letterAt(gone.to - 1).to)};
    }

    // The edit as it is, if it completes the line "|---|" that makes a table of the lines around it.
    std::optional<WrittenEdit> withDelimiter() const {
        const WrittenEdit written = asItIs();
        const auto tried = passage.with(written.range, written.text);
        const auto& line = tried.document.lines[size_t(tried.document.lineIndex(written.caret + tried.offset))];
        return line.kind == Kind::tableDelimiter ? std::optional(written) : std::nullopt;
    }

    EditDraft bare() const {
        EditDraft draft{.gone = {gone}, .caret = gone.from};
        draft.put(gone.from, by, true);
        return draft;
    }
    WrittenEdit asItIs() const { return bare().written(text); }

    // A heading with an underline ("===") loses it together with its last words. If it has several lines and only one of them is
    // emptied, that line closes up, since the underline has to follow the words.
    void takeUnderline() {
        if (!by.isEmpty()) return;
        const auto behind = std::ranges::upper_bound(document.headings, lineOf(gone.to), {}, &MarkdownDocument::Heading::line);
        if (behind == document.headings.begin()) return;
        const Range words = (behind - 1)->text;
        const size_t below = size_t(lineOf(words.to)) + 1;
        if (below >= document.lines.size() || document.lines[below].kind != Kind::setextUnderline) return;
        const bool isTouched = gone.from < words.to && gone.to > words.from;
        if (!isTouched) return;
        if (marked.hasWords({words.from, gone.from}) || marked.hasWords({gone.to, words.to})) {
            const Range first = lineAt(gone.from).range, last = lineAt(gone.to).range;
            const bool isEmptied = !marked.hasWords({first.from, gone.from}) && !marked.hasWords({gone.to, last.to});
            if (isEmptied && gone.to <= words.to && first.from > words.from) gone = {first.from - 1, last.to};
            return;
        }
        const int end = document.lines[below].range.to;
        if (gone.to <= end) gone.to = isWhole() && below + 1 < document.lines.size() ? end + 1 : end;
    }

    // The words that follow now need a blank behind the mark of an empty quote or item.
    bool endsInMark() const {
        const auto& line = lineAt(gone.from);
        const bool isEmpty = line.kind == Kind::blank && gone.from == line.range.to && gone.from > line.range.from;
        return isEmpty && !isWhiteAt(text, gone.from - 1) && gone.to < lineAt(gone.to).range.to;
    }

    // The range ends inside of indented code, whose rest would lose its indentation and count as marks.
    bool endsInIndentedCode() const {
        const auto &first = lineAt(gone.from), &last = lineAt(gone.to);
        const bool isCode = last.kind == Kind::code && document.codeBlocks[size_t(last.index)].flavor == Flavor::indented;
        const bool isInOne = first.kind == Kind::code && first.index == last.index;
        return by.isEmpty() && isCode && !isInOne && !isWhole() && gone.to < last.range.to;
    }

    // Keeps the break before the last line, and its marks, so that what is left of it stays a line by itself.
    std::vector<Range> ownLine() {
        const int first = lineOf(gone.from), last = lineOf(gone.to);
        if (gone.from <= firstShown(document, text, first)) gone.from = document.lines[size_t(first)].range.from;
        const int start = document.lines[size_t(last)].range.from;
        return {{start - !isLineStart(gone.from), std::max(start, std::min(gone.to, firstLetter(document, text, last)))}};
    }

    // The marks of list items that begin inside of the range and go on behind it: what is left of each stays an item.
    std::vector<Range> marksOfItems() {
        using Prefix = MarkdownDocument::Prefix;
        const int first = lineOf(gone.from), last = lineOf(gone.to);
        const auto own = document.prefixes(last);
        std::vector<Range> kept;
        for (size_t level = 0; level < own.size(); ++level) {
            const auto begins = [&](int line) {
                const auto prefixes = document.prefixes(line);
                return prefixes.size() > level && prefixes[level].kind == Prefix::Kind::item;
            };
            if (own[level].kind == Prefix::Kind::quote) return {};
            int line = last;
            while (line > first && !begins(line)) --line;
            if (line == first) continue;
            const Range start = document.lines[size_t(line)].range, mark = document.prefixes(line)[level].range;
            kept.push_back({kept.empty() ? start.from - !isLineStart(gone.from) : mark.from, mark.to});
        }
        gone.to = std::max(gone.to, std::min(firstLetter(document, text, last), lineAt(gone.to).range.to));
        return kept;
    }

    // The pipes of a table row, when the range touches several of its cells. None otherwise.
    std::vector<Range> pipes() const {
        const auto& line = lineAt(gone.from);
        if (!isRow(line.kind) || cellHolding(document, text, gone)) return {};
        std::vector<Range> kept;
        int from = line.range.from;
        for (const Range& cell : document.cells(document.tables[size_t(line.index)], line.row)) {
            kept.push_back({from, cell.from});
            from = cell.to;
        }
        kept.push_back({from, line.range.to});
        return kept;
    }

    // The fences of code, the head of a table and the underline of a heading that are inside of the range, but belong to a block
    // of which something is left.
    std::vector<Range> marksOfBlocks() {
        std::vector<Range> kept;
        for (int index = lineOf(gone.from); index <= lineOf(gone.to);) {
            const auto& line = document.lines[size_t(index)];
            if (line.kind == Kind::fenceOpen || line.kind == Kind::code || line.kind == Kind::fenceClose) {
                const auto& block = document.codeBlocks[size_t(line.index)];
                keepFences(block, kept);
                index = block.lines.to;
            } else if (const auto table = tableOfLine(document, index)) {
                keepHead(document.tables[size_t(*table)], kept);
                index = document.tables[size_t(*table)].lines.to;
            } else {
                if (line.kind == Kind::setextUnderline && hasHeadingLeft(index))
                    kept.push_back({line.range.from - !isLineStart(gone.from), std::min(gone.to, line.range.to + 1)});
                ++index;
            }
        }
        if (kept.empty()) return {};
        const int last = lineOf(gone.to), start = document.lines[size_t(last)].range.from;
        if (gone.to == start || gone.to < lineAt(gone.to).range.to)
            kept.push_back({start, std::max(start, std::min(gone.to, firstLetter(document, text, last)))});
        return kept;
    }

    bool hasHeadingLeft(int underline) const {
        const auto behind = std::ranges::upper_bound(document.headings, underline, {}, &MarkdownDocument::Heading::line);
        const Range words = (behind - 1)->text;
        return words.from < gone.from && gone.from <= words.to && marked.hasWords({words.from, gone.from});
    }

    void keepFences(const MarkdownDocument::CodeBlock& block, std::vector<Range>& kept) {
        const Range open = document.lines[size_t(block.lines.from)].range;
        const Range close = document.lines[size_t(block.lines.to) - 1].range;
        if (block.flavor == Flavor::indented || !block.isClosed || (gone.from <= open.from && close.to <= gone.to)) return;
        const bool isEmptied = gone.from <= open.to + 1 && gone.to >= close.from - 1;
        if (isEmptied) {
            gone = {std::min(gone.from, open.from), std::max(gone.to, close.to)};
            return;
        }
        const int lineBreak = !isLineStart(gone.from);
        if (gone.from <= open.to && gone.to > open.from)
            kept.push_back({gone.from < open.from ? open.from - lineBreak : open.from, open.to + 1});
        if (gone.to >= close.from) kept.push_back({close.from - lineBreak, gone.to > close.to ? close.to + 1 : close.to});
    }

    void keepHead(const MarkdownDocument::Table& table, std::vector<Range>& kept) {
        const Range header = document.lines[size_t(table.lines.from)].range;
        const Range delimiter = document.lines[size_t(table.lines.from) + 1].range;
        const int end = document.lines[size_t(table.lines.to) - 1].range.to;
        if (gone.to > header.from && gone.to < end) {
            const auto& last = lineAt(gone.to);
            if (gone.to == last.range.to) ++gone.to;           // up to the next row, since rows go as a whole
        }
        if (gone.from > header.from && gone.from < delimiter.to && gone.to > delimiter.from)
            kept.push_back({delimiter.from - 1, gone.to > delimiter.to && gone.to < end ? delimiter.to + 1 : delimiter.to});
        if (gone.from > header.from || gone.to <= header.from || gone.to >= end) return;
        const int lineBreak = gone.from < header.from && !isLineStart(gone.from);
        int from = header.from - lineBreak;
        for (const Range& cell : document.cells(table, 0)) {
            kept.push_back({from, cell.from});
            from = cell.to;
        }
        kept.push_back({from, delimiter.to + 1});
        gone.to = std::max(gone.to, delimiter.to + 1);
    }

    EditDraft withMarks(const std::vector<Range>& kept) const {
        std::vector<bool> dropped(marked.pairs.size());
        for (;;) {
            EditDraft draft = composed(kept, dropped);
            if (!dropDead(draft, dropped)) return draft;
        }
    }

    EditDraft composed(std::vector<Range> kept, std::vector<bool>& dropped) const {
        int place = gone.from;  // what is typed goes inside of the same marks as the first letter that it replaces
        while (place < gone.to && marked.isMark(place)) ++place;
        if (place == gone.to || by.isEmpty()) place = gone.from;
        EditDraft draft{.caret = place};
        draft.put(place, by, true);
        for (size_t i = 0; i < dropped.size(); ++i) {
            const MarkPair& pair = marked.pairs[i];
            const Range all = pair.all(), words = pair.words();
            if (!dropped[i] && gone.overlaps(all)) {
                const bool isCovered = gone.from <= all.from && all.to <= gone.to;
                const bool takesComing = !by.isEmpty() && words.from <= place && place <= words.to &&
                                         (!isCovered || pair.isLook());
                const bool hasRest = marked.hasWords({words.from, std::min(gone.from, words.to)}) ||
                                     marked.hasWords({std::max(gone.to, words.from), words.to});
                dropped[i] = !hasRest && !takesComing;
            }
            for (const Range& mark : {pair.open, pair.close}) (dropped[i] ? draft.gone : kept).push_back(mark);
        }
        for (const Range& each : without(gone, std::move(kept))) draft.gone.push_back(each);
        if (by.isEmpty()) uniteNeighbours(dropped, draft);
        for (size_t i = 0; i < dropped.size(); ++i)
            if (!dropped[i] && gone.overlaps(marked.pairs[i].all())) moveBlanks(marked.pairs[i], draft);
        return draft;
    }

    // Where two words in bold now touch, the marks between them go: **one****two** becomes **onetwo**.
    void uniteNeighbours(const std::vector<bool>& dropped, EditDraft& draft) const {
        const auto markText = [&](const Range& mark) { return QStringView(text).sliced(mark.from, mark.length()); };
        for (size_t i = 0; i < dropped.size(); ++i) {
            const MarkPair& first = marked.pairs[i];
            if (dropped[i] || !first.isLook() || first.close.to < gone.from || first.close.to > gone.to) continue;
            for (size_t j = i + 1; j < dropped.size(); ++j) {
                const MarkPair& second = marked.pairs[j];
                const bool isAlike = second.style == first.style && markText(first.open) == markText(second.open);
                if (dropped[j] || !isAlike || second.open.from < first.close.to) continue;
                if (!draft.isGone({first.close.to, second.open.from})) continue;
                draft.gone.push_back(first.close);
                draft.gone.push_back(second.open);
                break;
            }
        }
    }

    // A mark beside a blank doesn't count as one. So where the deletion has brought a blank to the edge of marked words, it moves
    // out: **one ** becomes **one** and a blank.
    void moveBlanks(const MarkPair& pair, EditDraft& draft) const {
        const Range words = pair.words();
        const bool isPadded = pair.style == Style::code && QStringView(text).sliced(words.from, words.length()).contains(u'`');
        if (isPadded || pair.style == Style::escape || pair.style == Style::autolink) return;
        const auto atEdge = [&](int from, int step) {
            std::vector<Range> blanks;
            bool isCut = false;
            for (int at = from; words.from <= at && at < words.to; at += step) {
                if (!by.isEmpty() && at == (step > 0 ? draft.caret : draft.caret - 1)) break;
                if (marked.isMark(at)) continue;
                const bool isTaken = draft.isGone({at, at + 1});
                isCut |= isTaken;
                if (isTaken) continue;
                if (!isWhiteAt(text, at) || text[at] == u'\n') break;
                blanks.push_back({at, at + 1});
            }
            return isCut ? blanks : std::vector<Range>();
        };
        const auto move = [&](const std::vector<Range>& blanks, int to, bool isBeforeCaret) {
            if (blanks.empty()) return;
            draft.gone.insert(draft.gone.end(), blanks.begin(), blanks.end());
            if (by.isEmpty()) draft.caret = to;
            draft.put(to, QString(qsizetype(blanks.size()), u' '), isBeforeCaret);
        };
        move(atEdge(words.to - 1, -1), pair.close.to, true);
        move(atEdge(words.from, 1), pair.open.from, false);
    }

    // Drops the pairs that would no longer be marks beside their new neighbours, as the notation has it between some letters.
    // True if there were any: then the draft has to be made anew.
    bool dropDead(const EditDraft& draft, std::vector<bool>& dropped) const {
        const WrittenEdit written = draft.written(text);
        const auto tried = passage.with(written.range, written.text);
        const auto placeNow = [&](int place) { return written.placeOf(place) + tried.offset; };
        const MarkedText now(tried.document, tried.text, {placeNow(marked.range.from), placeNow(marked.range.to)});
        Range near = gone;
        while (marked.isMark(near.from - 1)) --near.from;
        while (marked.isMark(near.to)) ++near.to;
        bool areDead = false;
        for (size_t i = 0; i < dropped.size(); ++i) {
            const Range all = marked.pairs[i].all();
            if (dropped[i] || all.to < near.from || near.to < all.from) continue;
            for (const Range& mark : {marked.pairs[i].open, marked.pairs[i].close})
                for (int at = mark.from; at < mark.to; ++at)
                    dropped[i] = dropped[i] || (!draft.isGone({at, at + 1}) && !now.isMark(placeNow(at)));
            areDead |= dropped[i];
        }
        return areDead;
    }

    const MarkdownDocument& document;
    const QString& text;
    const QString& by;
    Range gone;
    const MarkedText marked;
    const EditedPassage passage;
};

// Only the part that really differs, so that letters deleted one after another join into one step of undo.
MarkdownStep stepOf(const WrittenEdit& written, const QString& text) {
    Range range = written.range;
    QStringView words = written.text;
    while (!range.isEmpty() && !words.isEmpty() && text[range.to - 1] == words.back()) --range.to, words.chop(1);
    while (!range.isEmpty() && !words.isEmpty() && text[range.from] == words.front()) ++range.from, words = words.sliced(1);
    if (range.isEmpty() && words.isEmpty()) return MarkdownStep::moving(written.caret);
    return {{{range, words.toString()}}, {written.caret, written.caret}};
}

// Whether an item goes on below its first paragraph. Those lines have to be indented as far as its words.
bool hasFurtherLines(const MarkdownDocument& document, int item) {
    const size_t depth = document.prefixes(item).size();
    int next = item + 1;
    while (goesOnBelow(document, next - 1)) ++next;
    while (next < int(document.lines.size()) && document.lines[size_t(next)].kind == Kind::blank) ++next;
    if (next == int(document.lines.size())) return false;
    const auto prefixes = document.prefixes(next);
    return prefixes.size() >= depth && prefixes[depth - 1].kind == MarkdownDocument::Prefix::Kind::indent;
}

// Blanks at the start of an item's words would change how far its further lines have to be indented, so they go.
void dropFirstBlanks(const MarkdownDocument& document, const QString& text, WrittenEdit& written) {
    const int line = document.lineIndex(written.range.from), end = document.lines[size_t(line)].range.to;
    if (!beginsItem(document, line) || written.range.from != document.prefixEnd(line) || written.range.to > end) return;
    if (!hasFurtherLines(document, line)) return;
    while (written.text.startsWith(u' ')) {
        written.text.remove(0, 1);
        written.caret = std::max(written.range.from, written.caret - 1);
    }
    while (written.text.isEmpty() && written.range.to < end && text[written.range.to] == u' ') ++written.range.to;
}

// The line right below the head of a table without outer pipes: whatever is typed there becomes a row.
bool isFirstRow(const MarkdownDocument& document, const QString& text, int line) {
    if (line < 2 || document.lines[size_t(line) - 1].kind != Kind::tableDelimiter) return false;
    const auto& header = document.lines[size_t(line) - 2];
    return text[header.contentStart] != u'|';
}

// None where lines around it would become something else.
std::optional<MarkdownStep> soundStep(const MarkdownDocument& document, const QString& text, const Range& gone,
                                      const QString& by) {
    auto written = Replacement(document, text, gone, by).written();
    if (!written) return {};
    if (by.isEmpty()) dropFirstBlanks(document, text, *written);
    return stepOf(*written, text);
}

}  // namespace

MarkdownStep replace(const MarkdownDocument& document, const QString& text, const Range& gone, const QString& by) {
    return soundStep(document, text, gone, by).value_or(MarkdownStep::moving(gone.from));
}

MarkdownStep replaceWords(const MarkdownDocument& document, const QString& text, const Range& gone, const QString& by) {
    if (const auto step = soundStep(document, text, gone, by)) return *step;
    const bool isWanted = !by.isEmpty() || MarkedText(document, text, gone).hasWords(gone);
    return isWanted ? MarkdownStep::replacing(gone, by) : MarkdownStep::moving(gone.from);
}

MarkdownStep apart(const MarkdownDocument& document, const QString& text, const MarkdownStep& step) {
    if (step.pieces.empty()) return step;
    const auto& [range, words] = step.pieces.front();
    const Range all{range.from, step.pieces.back().range.to};
    if (!canJoin(document, text, all)) return MarkdownStep::moving(range.to);
    const int inWords = step.selection.from - range.from, behind = inWords - int(words.size());
    EditDraft draft{.caret = behind > 0 ? range.to + behind : range.from};
    const QString before = behind > 0 ? QString() : words.first(inWords);
    draft.put(range.from, before, true);
    draft.put(range.from, words.sliced(before.size()), false);
    for (const auto& piece : step.pieces) {
        draft.gone.push_back(piece.range);
        if (&piece != &step.pieces.front()) draft.put(piece.range.from, piece.text, false);
    }
    const auto written = LineNeighbours(document, text, all).separate(EditedPassage(document, text, all), draft);
    return written ? stepOf(*written, text) : MarkdownStep::moving(range.to);
}

std::optional<MarkdownStep> roomFor(const MarkdownDocument& document, const QString& text, int caret, QStringView coming) {
    // Digits and signs may be the start of a mark, so only a letter counts as the first word.
    const auto isWord = [](QStringView words) {
        return std::ranges::any_of(words, [](QChar c) { return !QStringView(u" \t0123456789.)-+*_>#|`~=$[]!<:").contains(c); });
    };
    const int index = document.lineIndex(caret);
    const Range line = document.lines[size_t(index)].range;
    const QString before = text.sliced(line.from, line.length());
    if (isFirstRow(document, text, index) || !isWord(coming) || isWord(before) || coming.contains(u'\n')) return {};
    const Kind kind = document.lines[size_t(index)].kind;
    const bool isBlank = kind == Kind::blank;
    if (!isBlank && kind != Kind::paragraph) return {};
    const QString around = isBlank ? text : QString(text).remove(line.from, line.length());
    const Range place = isBlank ? Range{caret, caret} : Range{line.from, line.from};
    const QString words = isBlank ? u"x"_qs : before + u'x';
    const MarkdownStep step = apart(isBlank ? document : MarkdownDocument(around), around, MarkdownStep::replacing(place, words));
    if (step.pieces.empty() || step.pieces.front().text.size() <= words.size()) return {};
    const auto& [range, written] = step.pieces.front();
    const qsizetype at = written.indexOf(words), end = at + words.size();
    const QString above = written.first(at - (place.from - range.from)), below = written.sliced(end + range.to - place.to);
    MarkdownStep room;
    if (!above.isEmpty()) room.pieces.push_back({{line.from, line.from}, above});
    if (!below.isEmpty()) room.pieces.push_back({{line.to, line.to}, below});
    const int moved = caret + int(above.size());
    room.selection = {moved, moved};
    return room;
}

}  // namespace qorv::Deletion
