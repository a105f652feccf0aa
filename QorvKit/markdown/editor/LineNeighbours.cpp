/*
 * Works out how an edit can be written so that the lines around it stay what they are. A draft
 * gathers ranges to remove and words to add, all at positions of the old text, and turns them into
 * a single replacement that also tells where an old position has moved. That replacement is tried
 * on a passage of the document, and the lines parsed from it are compared with the old ones. Where
 * they differ, it is tried again with blank lines in between.
 */
#include "markdown/editor/LineNeighbours.h"

#include "markdown/editor/LineStarts.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;
using Prefix = MarkdownDocument::Prefix;

// An empty line between two of code is blank once one of them is no code.
Kind kindOf(const MarkdownDocument::Line& line) {
    return line.kind == Kind::code && line.contentStart >= line.range.to ? Kind::blank : line.kind;
}

// Both kinds go through kindOf, so an empty line of code that turns into a blank one still counts
// as the same.
bool isSameLine(const MarkdownDocument& before, int line, const MarkdownDocument& after, int now) {
    const auto &was = before.lines[size_t(line)], &is = after.lines[size_t(now)];
    return kindOf(was) == kindOf(is) && was.level == is.level && beginsItem(before, line) == beginsItem(after, now);
}

// Lists and quotes are added up, so a line that leaves one list and enters one quote is not
// deeper.
bool isDeeper(const MarkdownDocument& before, int line, const MarkdownDocument& after, int now) {
    const auto &was = before.lines[size_t(line)], &is = after.lines[size_t(now)];
    return was.kind != Kind::blank && is.listDepth + is.quoteDepth > was.listDepth + was.quoteDepth;
}

}  // namespace

// `places` holds one entry for each position from range.from to range.to, both included. Positions
// behind it shift by the difference in length: where "xy" replaces the range 1 to 2, the old 3
// becomes 4.
int WrittenEdit::placeOf(int old) const {
    if (old < range.from) return old;
    return old <= range.to ? places[size_t(old - range.from)] : old + int(text.size()) - range.length();
}

// Words before the caret go in front of all that is already there and push the caret on by their
// length; other words are appended and leave it where it is.
void EditDraft::put(int at, const QString& words, bool isBeforeCaret) {
    QString& there = coming[at];
    if (at != caret || !isBeforeCaret) return void(there += words);
    there.prepend(words);
    comingBeforeCaret += int(words.size());
}

// The ranges may lie in any order: from 1 to 5, {3, 5} and {0, 3} cover everything, as each step
// goes on from the end of the range found.
bool EditDraft::isGone(Range left) const {
    while (!left.isEmpty()) {
        const auto next = std::ranges::find_if(gone, [&](const Range& each) { return each.contains(left.from); });
        if (next == gone.end()) return false;
        left.from = next->to;
    }
    return true;
}

// The range grows from the caret over all that goes or comes. With "abcd", the caret at 2, "b"
// removed, "x" put before the caret and "y" behind it, the range 1 to 2 becomes "xy" and the caret
// stays at 2, between them.
WrittenEdit EditDraft::written(QStringView text) const {
    std::vector<Range> sorted = gone;
    std::ranges::sort(sorted, {}, &Range::from);
    // An empty range removes nothing, but would still stretch the replaced range to its position.
    std::erase_if(sorted, &Range::isEmpty);
    Range range{caret, caret};
    const auto include = [&](int from, int to) { range = {std::min(range.from, from), std::max(range.to, to)}; };
    for (const Range& each : sorted) include(each.from, each.to);
    for (const auto& [at, words] : coming) include(at, at);
    WrittenEdit result{.range = range};
    size_t next = 0;
    for (int at = range.from; at <= range.to; ++at) {
        const auto words = coming.find(at);
        if (at == caret) result.caret = range.from + int(result.text.size()) + comingBeforeCaret;
        if (words != coming.end()) result.text += words->second;
        // This has to follow the adding of words, so that an old position ends up behind whatever
        // is put there.
        result.places.push_back(range.from + int(result.text.size()));
        while (next < sorted.size() && sorted[next].to <= at) ++next;
        const bool goes = next < sorted.size() && sorted[next].contains(at);
        if (!goes && at < range.to) result.text += text[at];
    }
    return result;
}

bool isRunningText(Kind kind) {
    return kind == Kind::paragraph || kind == Kind::heading || kind == Kind::footnote || kind == Kind::blank;
}

// Only the last mark of the line counts: "> - a" begins an item, "- > a" does not.
bool beginsItem(const MarkdownDocument& document, int line) {
    const auto prefixes = document.prefixes(line);
    return !prefixes.empty() && prefixes.back().kind == Prefix::Kind::item;
}

// Lines of other kinds, such as code and a paragraph, may meet only if whole lines go or if
// nothing is left of one of the two.
bool canJoin(const MarkdownDocument& document, QStringView text, const Range& gone) {
    const int first = document.lineIndex(gone.from), last = document.lineIndex(gone.to);
    const auto &above = document.lines[size_t(first)], &below = document.lines[size_t(last)];
    const bool isWhole = gone.from == above.range.from && gone.to == below.range.from;
    const bool hasHead = gone.from > firstShown(document, text, first), hasTail = gone.to < below.range.to;
    return first == last || isWhole || (isRunningText(above.kind) && isRunningText(below.kind)) || !hasHead || !hasTail;
}

LineNeighbours::LineNeighbours(const MarkdownDocument& document, QStringView text, const Range& edited,
                               std::optional<int> keptLine)
    : document(document), text(text), edited(edited), keptLine(keptLine),
      first(document.lineIndex(edited.from)), last(document.lineIndex(edited.to)) {}

bool LineNeighbours::isWhole() const {
    return first != last && edited.from == document.lines[size_t(first)].range.from &&
           edited.to == document.lines[size_t(last)].range.from;
}

// When true, `last` is itself the first line below the edit that has to stay as it was.
bool LineNeighbours::lastIsKept() const { return isWhole() || (keptLine && edited.to < document.lines[size_t(last)].range.to); }

QString LineNeighbours::blankLike(int line) const { return withoutEndBlanks(furtherLine(document, text, line)); }

// Goes from no blank line to one below, one above and both, and takes the first that keeps the
// neighbours. Empty if none does.
std::optional<WrittenEdit> LineNeighbours::separate(const EditedPassage& passage, const EditDraft& draft) const {
    const int next = lastIsKept() ? last : last + 1;
    // `keptLine` is a position in the text, not the index of a line.
    const int gap = keptLine.value_or(document.lines[size_t(first)].range.from);
    for (const auto& [above, below] : {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
        if ((above && gap == 0) || (below && (next == last || next == int(document.lines.size())))) continue;
        EditDraft spaced = draft;
        if (above) spaced.put(gap, blankLike(isWhole() ? last : document.lineIndex(gap)) + u'\n', true);
        if (below) spaced.put(document.lines[size_t(last)].range.to, u'\n' + blankLike(next), false);
        const WrittenEdit written = spaced.written(text);
        if (areKept(passage, written)) return written;
        const std::vector<int> rules = newUnderlines(passage, written);
        if (rules.empty()) continue;
        // Each rule gets its own blank line above, on top of those already tried, and the whole is
        // checked once more.
        for (const int rule : rules) spaced.put(document.lines[size_t(rule)].range.from, blankLike(rule) + u'\n', true);
        const WrittenEdit ruled = spaced.written(text);
        if (areKept(passage, ruled)) return ruled;
    }
    return {};
}

// Below lines that went on from an item or a quote a rule was one; below a paragraph of their own it makes a heading of them.
std::vector<int> LineNeighbours::newUnderlines(const EditedPassage& passage, const WrittenEdit& written) const {
    std::vector<int> found;
    const auto tried = passage.with(written.range, written.text);
    for (int line = last + 1; line < passage.lines.to; ++line) {
        const int place = written.placeOf(document.lines[size_t(line)].range.to) + tried.offset;
        const Kind now = tried.document.lines[size_t(tried.document.lineIndex(place))].kind;
        if (now == Kind::setextUnderline && document.lines[size_t(line)].kind != now) found.push_back(line);
    }
    return found;
}

// The lines that may get deeper because the edit joins them with the line above. There are none if
// it stays within one line or takes away more than marks and blanks.
Range LineNeighbours::joinedLines() const {
    for (int line = first; line <= last; ++line) {
        const int from = std::max(edited.from, firstLetter(document, text, line));
        const int to = std::min(edited.to, document.lines[size_t(line)].range.to);
        if (from < to && !trimBlanks(text.sliced(from, to - from)).isEmpty()) return {};
    }
    const bool isBlank = document.lines[size_t(last)].kind == Kind::blank && last + 1 < int(document.lines.size());
    Range lines{last, last + 1 + isBlank};
    while (goesOnBelow(document, lines.to - 1)) ++lines.to;
    return first < last ? lines : Range();
}

bool LineNeighbours::areKept(const EditedPassage& passage, const WrittenEdit& written) const {
    const auto tried = passage.with(written.range, written.text);
    if (tried.endsOpen) return false;
    const auto& now = tried.document;
    const auto lineNow = [&](int place) { return now.lineIndex(place + tried.offset); };
    // No item or quote may swallow a line, but for the paragraph that the edit joins with one.
    const Range joined = written.text.contains(u'\n') ? Range() : joinedLines();
    const auto isKept = [&](int line, int index) {
        return index < int(now.lines.size()) && isSameLine(document, line, now, index) &&
               (joined.contains(line) || !isDeeper(document, line, now, index));
    };
    // Lines above the edit keep their order, so their index only needs the shift of the passage.
    for (int line = passage.lines.from; line < first; ++line)
        if (!isKept(line, line + tried.line)) return false;
    const int next = lastIsKept() ? last : last + 1;
    const int keptNow = keptLine ? lineNow(written.placeOf(*keptLine)) : -1;
    for (int line = next; line < passage.lines.to; ++line) {
        const int lineNew = lineNow(written.placeOf(document.lines[size_t(line)].range.to));
        // A last line that has ended up on the kept line is part of it now and is not compared on
        // its own.
        const bool joinsKept = line == last && lineNew == keptNow;
        if (!joinsKept && !isKept(line, lineNew)) return false;
    }
    if (keptLine && !isKept(document.lineIndex(*keptLine), keptNow)) return false;
    if (isWhole()) return true;

    // What is left of the lines that it touches goes on as one of them.
    const int start = document.lines[size_t(first)].range.from;
    // An edit behind the marks of an item must not cost it its mark; one that starts within them
    // may.
    const bool keepsItem = beginsItem(document, first) && edited.from >= document.prefixEnd(first);
    if (keepsItem && !beginsItem(now, lineNow(written.placeOf(start)))) return false;
    const auto isOneOfThem = [&](int place) {
        const Kind kind = now.lines[size_t(lineNow(place))].kind;
        const auto touched = std::span(document.lines).subspan(size_t(first), size_t(last - first) + 1);
        // Typing without a selection may turn the line into HTML; otherwise a new kind must be
        // running text or one that a touched line already had.
        const bool isTypedTag = edited.isEmpty() && kind == Kind::html;
        return isRunningText(kind) || isTypedTag ||
               std::ranges::any_of(touched, [kind](const auto& each) { return each.kind == kind; });
    };
    return isOneOfThem(written.caret) && isOneOfThem(written.placeOf(edited.to));
}

}  // namespace qorv
