// Finding text in both sides of what is shown.

#include "canvas/CodeScrollContainer.h"
#include "canvas/SelectedText.h"
#include "markdown/MarkdownFind.h"
#include "markdown/editor/MarkdownView.h"
#include "model/ViewerModel.h"
#include "platform/tasks/background.h"
#include "platform/tasks/parallel.h"
#include "platform/text/text.h"

#include <QStringMatcher>

#include <algorithm>
#include <iterator>

namespace qorv {

namespace {

// One after another, never overlapping.
QList<SearchMatch> occurrences(const QStringMatcher& matcher, const QStringList& lines, Side side) {
    constexpr qsizetype few = 10'000;              // lines for one thread
    const int length = int(matcher.pattern().size());
    // Each stretch fills a list of its own and only reads the matcher and the lines. Joining them
    // below relies on the parts coming back in line order.
    const auto parts = inStretches(lines.size(), few, [&](qsizetype from, qsizetype to) {
        QList<SearchMatch> found;
        for (qsizetype line = from; line < to; ++line) {
            const QString& text = lines[line];
            // The search goes on behind each hit: "aa" in "aaaa" is found at 0 and 2, not at 1.
            // The pattern must not be empty, or this would stay at one place forever; updateSearch
            // returns before that.
            for (qsizetype at = matcher.indexIn(text); at >= 0; at = matcher.indexIn(text, at + length)) {
                found.append({side, int(line), {int(at), int(at) + length}});
            }
        }
        return found;
    });
    QList<SearchMatch> found;
    for (const auto& part : parts) found += part;
    return found;
}

// What one steps through, from top to bottom. An unchanged line stands on both sides and counts once.
QList<SearchMatch> inOrder(const QList<SearchMatch>& left, const QList<SearchMatch>& right, const DiffDocument& document) {
    const auto place = [&](const SearchMatch& match) {
        // The half puts a left match before a right one on the same row: in row 7 they sort as 7
        // and 7.5, whatever their columns. Within one side the column decides.
        return std::pair(document.rowOfLine(match.line, match.side) + (match.side == Side::right ? 0.5 : 0), match.range.from);
    };
    const auto fromLine = [](auto next, const QList<SearchMatch>& matches, int line) {
        // Walks on from where the last search stopped instead of starting over, so both lists are
        // passed through only once. This needs hunks and matches in ascending line order.
        return std::find_if(next, matches.end(), [line](const SearchMatch& match) { return match.line >= line; });
    };
    QList<SearchMatch> matches;
    matches.reserve(right.size());
    auto before = left.begin(), now = right.begin();
    for (const Hunk& hunk : document.hunks) {
        const auto removed = fromLine(before, left, hunk.leftStart);
        before = fromLine(removed, left, hunk.leftEnd());
        // Left matches outside the hunks are skipped, since the right side has the same line.
        // Without a left match in this hunk there is nothing to merge, and its right matches are
        // copied later with the rest.
        if (removed == before) continue;
        const auto added = fromLine(now, right, hunk.rightStart);
        std::copy(now, added, std::back_inserter(matches));
        now = fromLine(added, right, hunk.rightEnd());
        // Everything on the right before the hunk is already copied, so only the two sides of the
        // hunk itself have to be interleaved.
        std::ranges::merge(removed, before, added, now, std::back_inserter(matches), {}, place, place);
    }
    std::copy(now, right.end(), std::back_inserter(matches));
    return matches;
}

// As a rendered text reads. A match may go on over the ends of lines, each of which counts as one character.
QList<SearchMatch> shownMatches(const QStringMatcher& matcher, const QStringList& lines) {
    QList<SearchMatch> found;
    int line = 0, start = 0;
    for (const Range& range : shownOccurrences(lines.join(u'\n'), matcher)) {
        for (; range.from > start + lines[line].size(); ++line) start += int(lines[line].size()) + 1;
        found.append({Side::right, line, {range.from - start, range.to - start}});
    }
    return found;
}

// Both in one order; what stands in both counts once.
QList<SearchMatch> united(const QList<SearchMatch>& written, const QList<SearchMatch>& shown) {
    const auto place = [](const SearchMatch& match) { return std::tuple(match.line, match.range.from, match.range.to); };
    QList<SearchMatch> all;
    // set_union needs both lists sorted by place. Hits that differ only in where they end are both
    // kept.
    std::ranges::set_union(written, shown, std::back_inserter(all), {}, place, place);
    return all;
}

// Decides what is searched: compared takes both sides, written only the right one, and rendered
// the right one both as written and as it reads.
enum class Reading { compared, written, rendered };

// Of a document whose lines may change meanwhile.
FoundMatches search(const DiffDocument& document, const QStringList& left, const QStringList& right, const QString& query,
                    Reading reading) {
    // A query in lower case matches either case, so "foo" finds "Foo"; a single capital makes the
    // search exact.
    const auto cases = query == lower(query) ? Qt::CaseInsensitive : Qt::CaseSensitive;
    const QStringMatcher matcher(query, cases);
    const auto [before, now, shown] =
        inParallel([&] { return reading == Reading::compared ? occurrences(matcher, left, Side::left) : QList<SearchMatch>(); },
                   [&] { return occurrences(matcher, right, Side::right); },
                   [&] { return reading == Reading::rendered ? shownMatches(matcher, right) : QList<SearchMatch>(); });
    const QList<SearchMatch> all = united(now, shown);
    // The same hits twice: once in the order for stepping, once with all of the left side before
    // all of the right.
    return {inOrder(before, all, document), before + all};
}

}  // namespace

void ViewerModel::showFindBar() {
    if (!*document || !document->isText()) return;
    // Without selected words the earlier query stays and is searched again.
    if (const auto words = container ? selectedWords(*container->canvas) : std::nullopt) findQuery.set(*words);
    findVisible.set(true);
    findFocusToken.set(FocusToken::next());
    updateSearch(true);
}

// Whoever searched goes on at what was found; whoever is in the text has a caret there already.
void ViewerModel::closeFindBar() {
    // Comes before showMatches below, which resets the current match that selectMatch reads.
    if (!isKeyboardInViewer()) selectMatch();
    searching.cancel();
    findVisible.set(false);
    showMatches({}, {}, -1);
    focusToRead();
}

void ViewerModel::updateSearch(bool reveal) {
    // A text that changes meanwhile is searched again, and still leads whoever has typed the words to the first of them.
    revealsFound = reveal || (revealsFound && searching.running());
    // Cancelled only after running() has been asked above. From here on no older search can
    // overwrite what is shown, not even when the query is empty.
    searching.cancel();
    if (!container || !*document || !document->isText() || findQuery->isEmpty()) return showMatches({}, {}, -1);

    // A text without a Markdown mode counts as source. The left side is searched only where both
    // versions are seen as source.
    const bool isCompared = !document->isPlainFile && markdownMode.peek().value_or(MarkdownMode::source) == MarkdownMode::source;
    const Reading reading = isCompared ? Reading::compared : showsSource() ? Reading::written : Reading::rendered;
    const int few = showsSource() ? 5000 : 1000;   // lines that are searched within a frame
    // Qt lists share their data until one is changed, so these copies are cheap and keep the
    // searched lines fixed while somebody types.
    const QStringList left = document->left->lines, right = document->right->lines;
    if (left.size() + right.size() <= few) return showFound(search(**document, left, right, *findQuery, reading), reveal);
    // The hits of the text before stay until then.
    searching.replace(weak_from_this(), [=, this, copy = **document, query = *findQuery]() -> Task<> {
        showFound(co_await background([&] { return search(copy, left, right, query, reading); }), revealsFound);
    });
}

void ViewerModel::showFound(const FoundMatches& found, bool reveal) {
    const auto& [matches, byLine] = found;
    const CodeCanvasView& canvas = *container->canvas;
    const auto isAbove = [&](int row) {
        return [&canvas, row](const SearchMatch& match) { return canvas.rowOfLine(match.line, match.side) < row; };
    };
    // From match to match, rows ascend. But in one column all removed lines of a change stand above the added ones.
    const int top = topRow(), hunk = canvas.isUnified() ? document->unifiedRows().value(top).hunk : -1;
    // A quick search leads to the first match that is not above the top row. Inside a change in
    // one column rows do not ascend, so it aims at the start of the hunk, and the next line walks
    // on from there.
    const auto first = std::ranges::partition_point(matches, isAbove(hunk < 0 ? top : canvas.hunkRows[hunk]));
    const auto next = std::find_if_not(first, matches.end(), isAbove(top));
    // With matches only above the top row, the first one becomes current. For rows 10, 30 and 55 a
    // top row of 40 gives index 2, and one of 60 gives index 0.
    const int around = matches.isEmpty() ? -1 : 0;
    showMatches(matches, byLine, next == matches.end() ? around : int(next - matches.begin()));
    if (reveal) revealMatch();
}

void ViewerModel::searchAgain() {
    // Repeats the search without scrolling to a match.
    if (findVisible) updateSearch(false);
}

void ViewerModel::showMatches(const QList<SearchMatch>& matches, const QList<SearchMatch>& byLine, int current) {
    findCount.set(int(matches.size()));
    // Counts from 1 for the reader, so -1, no current match, becomes 0.
    findIndex.set(current + 1);
    if (container) container->canvas->setSearchMatches(matches, byLine, current);
    mirrorMatches(false);
}

// The live view shows only the new text.
void ViewerModel::mirrorMatches(bool reveals) {
    if (!markdownView || !container) return;
    const CodeCanvasView& canvas = *container->canvas;
    QList<SearchMatch> shownThere;
    int current = -1;
    for (int i = 0; i < canvas.matches.size(); ++i) {
        if (canvas.matches[i].side != Side::right) continue;
        // The index is counted anew among the right matches: with left, right, left, right and 3
        // as the current one, it is 1 here. If the current match is on the left, it stays -1.
        if (i == canvas.currentMatch) current = int(shownThere.size());
        shownThere.append(canvas.matches[i]);
    }
    markdownView->text->showMatches(shownThere, current, reveals);
}

void ViewerModel::stepFindMatch(int delta) {
    if (!container || container->canvas->matches.isEmpty()) return;
    const int count = int(container->canvas->matches.size());
    // In C++ the remainder of a negative number is negative, so count is added before the second
    // one. From 0 back by 1 among 5 gives -1, then 4, the last match.
    const int next = ((container->canvas->currentMatch + delta) % count + count) % count;
    container->canvas->setCurrentMatch(next);
    findIndex.set(next + 1);
    revealMatch();
}

void ViewerModel::selectMatch() {
    if (!container || container->canvas->currentMatch < 0) return;
    CodeCanvasView& canvas = *container->canvas;
    const SearchMatch match = canvas.matches[canvas.currentMatch];
    const auto& lines = match.side == Side::left ? document->left->lines : document->right->lines;
    int endLine = match.line, end = match.range.to;            // in a rendered text it may lie lines below
    // Carries an end that lies past its line down to the line it falls in, with 1 taken off for
    // each break. In a line of 2 characters, 4 becomes 1 on the next line.
    for (; endLine + 1 < lines.size() && end > lines[endLine].size(); ++endLine) end -= int(lines[endLine].size()) + 1;
    const auto row = [&](int line) { return canvas.paneRowOfLine(line, match.side); };
    // Only the side-by-side view has a left pane; otherwise both sides are selected in the one on
    // the right.
    const Side pane = canvas.isSideBySide() ? match.side : Side::right;
    canvas.setSelection(TextSelection{pane, {row(match.line), match.range.from}, {row(endLine), end}});
}

void ViewerModel::revealMatch() {
    CodeCanvasView& canvas = *container->canvas;
    if (canvas.currentMatch < 0) return;
    const SearchMatch match = canvas.matches[canvas.currentMatch];
    // Unfolding comes before the row is asked for, since it can move rows.
    canvas.unfoldLine(match.line, match.side);
    if (showsSource()) canvas.revealColumns(match.side, match.line, match.range);
    const int row = canvas.rowOfLine(match.line, match.side);
    // A row that is already well in sight stays put, so stepping between near matches does not
    // move the text.
    if (!container->isRowVisible(row, 2, 4)) container->scrollToRow(row, true, 0.4);
    mirrorMatches(true);
    detachedFromFocus = true;
}

}  // namespace qorv
