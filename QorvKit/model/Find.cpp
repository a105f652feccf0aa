#include "model/Find.h"

#include "canvas/CodeScrollContainer.h"
#include "canvas/SelectedText.h"
#include "markdown/MarkdownFind.h"
#include "markdown/editor/MarkdownView.h"
#include "model/MarkdownPanes.h"
#include "model/ViewerModel.h"
#include "platform/tasks/background.h"
#include "platform/tasks/parallel.h"
#include "platform/text/text.h"

#include <QStringMatcher>

#include <algorithm>
#include <iterator>
#include <tuple>

namespace qorv {

struct FoundMatches {
    QList<SearchMatch> inOrder;                    // what one steps through
    QList<SearchMatch> byLine;                     // all of them, for painting
};

namespace {

// The matches of one side. They never overlap.
QList<SearchMatch> occurrences(const QStringMatcher& matcher, const QStringList& lines, Side side) {
    constexpr qsizetype few = 10'000;              // lines for one thread
    const int length = int(matcher.pattern().size());
    const auto parts = inStretches(lines.size(), few, [&](qsizetype from, qsizetype to) {
        QList<SearchMatch> found;
        for (qsizetype line = from; line < to; ++line) {
            const QString& text = lines[line];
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
        return std::pair(document.rowOfLine(match.line, match.side) + (match.side == Side::right ? 0.5 : 0), match.range.from);
    };
    const auto fromLine = [](auto next, const QList<SearchMatch>& matches, int line) {
        return std::find_if(next, matches.end(), [line](const SearchMatch& match) { return match.line >= line; });
    };
    QList<SearchMatch> matches;
    matches.reserve(right.size());
    auto before = left.begin(), now = right.begin();
    for (const Hunk& hunk : document.hunks) {
        const auto removed = fromLine(before, left, hunk.leftStart);
        before = fromLine(removed, left, hunk.leftEnd());
        if (removed == before) continue;
        const auto added = fromLine(now, right, hunk.rightStart);
        std::copy(now, added, std::back_inserter(matches));
        now = fromLine(added, right, hunk.rightEnd());
        std::ranges::merge(removed, before, added, now, std::back_inserter(matches), {}, place, place);
    }
    std::copy(now, right.end(), std::back_inserter(matches));
    return matches;
}

// Matches in a Markdown text as the reader sees it, without its marks.
QList<SearchMatch> shownMatches(const QStringMatcher& matcher, const QStringList& lines) {
    QList<SearchMatch> found;
    int line = 0, start = 0;
    for (const Range& range : shownOccurrences(lines.join(u'\n'), matcher)) {
        for (; range.from > start + lines[line].size(); ++line) start += int(lines[line].size()) + 1;
        found.append({Side::right, line, {range.from - start, range.to - start}});
    }
    return found;
}

// Joins matches of the source and of the text as it reads. What is in both counts once.
QList<SearchMatch> united(const QList<SearchMatch>& written, const QList<SearchMatch>& shown) {
    const auto place = [](const SearchMatch& match) { return std::tuple(match.line, match.range.from, match.range.to); };
    QList<SearchMatch> all;
    std::ranges::set_union(written, shown, std::back_inserter(all), {}, place, place);
    return all;
}

enum class Reading { compared, written, rendered };

// Runs on a worker: `left` and `right` are copies, since the lines of the document may change meanwhile.
FoundMatches search(const DiffDocument& document, const QStringList& left, const QStringList& right, const QString& query,
                    Reading reading) {
    const auto cases = query == lower(query) ? Qt::CaseInsensitive : Qt::CaseSensitive;
    const QStringMatcher matcher(query, cases);
    const auto [before, now, shown] =
        inParallel([&] { return reading == Reading::compared ? occurrences(matcher, left, Side::left) : QList<SearchMatch>(); },
                   [&] { return occurrences(matcher, right, Side::right); },
                   [&] { return reading == Reading::rendered ? shownMatches(matcher, right) : QList<SearchMatch>(); });
    const QList<SearchMatch> all = united(now, shown);
    return {inOrder(before, all, document), before + all};
}

}  // namespace

Find::Find(ViewerModel& viewer) : viewer(viewer) {}

void Find::show() {
    if (!*viewer.document || !viewer.document->isText()) return;
    const auto words = viewer.container ? selectedWords(*viewer.container->canvas) : std::nullopt;
    if (words) query.set(*words);
    if (words || isForTyping()) {
        const auto [line, column] = viewer.container->canvas->editorLocation();
        lookedAt = SearchMatch{Side::right, line, {column, column}};
        wordsLookedAt = words.value_or(QString());
    }
    isVisible.set(true);
    focusToken.set(FocusToken::next());
    update(true);
}

// If the search field has the keyboard, the match becomes the selection, where the user goes on. If the text has it, there is a
// caret already.
void Find::close() {
    if (!viewer.isKeyboardInViewer()) selectMatch();
    searching.cancel();
    isVisible.set(false);
    showMatches({}, {}, -1);
    viewer.awaitsOther() ? viewer.focusAsAsked() : viewer.focusToRead();       // what is typed now is for the text to come
}

void Find::update(bool reveal) {
    // If the text changes during a search, it is searched again. That must still scroll to the first match if the words have just
    // been typed.
    revealsFound = reveal || (revealsFound && searching.running());
    searching.cancel();
    const std::shared_ptr<DiffDocument> document = *viewer.document;
    if (!viewer.container || !document || !document->isText() || query->isEmpty()) return showMatches({}, {}, -1);

    const MarkdownPanes& markdown = *viewer.markdown;
    const bool isCompared = !document->isPlainFile && markdown.mode.peek().value_or(MarkdownMode::source) == MarkdownMode::source;
    const Reading reading = isCompared ? Reading::compared : markdown.showsSource() ? Reading::written : Reading::rendered;
    const int few = markdown.showsSource() ? 5000 : 1000;                // lines that are searched within a frame
    const QStringList left = document->left->lines, right = document->right->lines;
    if (left.size() + right.size() <= few) return showFound(search(*document, left, right, *query, reading), reveal);
    // Until then the old matches are shown.
    searching.replace(viewer.weak_from_this(), [=, this, copy = *document, words = *query]() -> Task<> {
        showFound(co_await background([&] { return search(copy, left, right, words, reading); }), revealsFound);
    });
}

void Find::showFound(const FoundMatches& found, bool reveal) {
    const auto& [matches, byLine] = found;
    const CodeCanvasView& canvas = *viewer.container->canvas;
    const auto place = [&canvas](const SearchMatch& match) {
        return std::tuple(canvas.rowOfLine(match.line, match.side), match.side == Side::right, match.range.from);
    };
    const auto from = start();
    const auto begin = from ? place(*from) : std::tuple(viewer.topRow(), false, 0);
    // Matches are in the order of their rows, with one exception: in a unified comparison all removed lines of a change stand
    // above its added ones.
    const int top = std::get<0>(begin), hunk = canvas.isUnified() ? viewer.document->unifiedRows().value(top).hunk : -1;
    const auto isAbove = [&, row = hunk < 0 ? top : canvas.hunkRows[hunk]](const SearchMatch& match) {
        return canvas.rowOfLine(match.line, match.side) < row;
    };
    // In a text that is being edited, typing goes on at the match: not in the old text, unless its user has stepped there.
    const auto isMeant = [&, edits = isForTyping()](const SearchMatch& match) {
        return !edits || match.side == Side::right || match == from;
    };
    const auto isNext = [&](const SearchMatch& match) { return place(match) >= begin && isMeant(match); };
    auto next = std::find_if(std::ranges::partition_point(matches, isAbove), matches.end(), isNext);
    if (next == matches.end()) next = std::ranges::find_if(matches, isMeant);
    const int first = matches.isEmpty() ? -1 : 0;
    showMatches(matches, byLine, next == matches.end() ? first : int(next - matches.begin()));
    if (reveal) revealMatch();
}

bool Find::isForTyping() const { return viewer.container && viewer.editor && !viewer.editor->isReading; }

// While more letters are typed, the search goes on from the match that it has led to. If it began at the top of the view each
// time, it would move up with every letter.
std::optional<SearchMatch> Find::start() const {
    const bool isSameSearch = query->startsWith(wordsLookedAt) || wordsLookedAt.startsWith(*query);
    return lookedAt && isSameSearch && isInSight(*lookedAt) ? lookedAt : std::nullopt;
}

void Find::searchAgain() {
    if (isVisible) update(false);
}

void Find::searchAnew() {
    lookedAt.reset();
    if (!isVisible.peek()) return;
    showMatches({}, {}, -1);
    update(false);
}

void Find::showMatches(const QList<SearchMatch>& matches, const QList<SearchMatch>& byLine, int current) {
    count.set(int(matches.size()));
    index.set(current + 1);
    if (viewer.container) viewer.container->canvas->setSearchMatches(matches, byLine, current);
    mirrorMatches(false);
}

// Shows the matches in the live view, too, which has only the new text.
void Find::mirrorMatches(bool reveals) {
    if (!viewer.markdown->view || !viewer.container) return;
    const CodeCanvasView& canvas = *viewer.container->canvas;
    QList<SearchMatch> shownThere;
    int current = -1;
    for (int i = 0; i < canvas.matches.size(); ++i) {
        if (canvas.matches[i].side != Side::right) continue;
        if (i == canvas.currentMatch) current = int(shownThere.size());
        shownThere.append(canvas.matches[i]);
    }
    viewer.markdown->view->text->showMatches(shownThere, current, reveals);
}

void Find::step(int delta) {
    if (!viewer.container || viewer.container->canvas->matches.isEmpty()) return;
    CodeCanvasView& canvas = *viewer.container->canvas;
    const int all = int(canvas.matches.size());
    // After an edit the next match is already the current one, but the view may not have scrolled to it yet.
    const SearchMatch& current = canvas.matches[canvas.currentMatch];
    const bool isAhead = delta > 0 && current != lookedAt && !isInSight(current);
    const int next = isAhead ? canvas.currentMatch : ((canvas.currentMatch + delta) % all + all) % all;
    canvas.setCurrentMatch(next);
    index.set(next + 1);
    revealMatch();
}

void Find::selectMatch() {
    if (!viewer.container || viewer.container->canvas->currentMatch < 0) return;
    CodeCanvasView& canvas = *viewer.container->canvas;
    const SearchMatch match = canvas.matches[canvas.currentMatch];
    const int row = canvas.paneRowOfLine(match.line, match.side);
    const Side pane = canvas.isSideBySide() ? match.side : Side::right;
    canvas.setSelection(TextSelection{pane, {row, match.range.from}, {row, match.range.to}});
}

bool Find::isInSight(const SearchMatch& match) const {
    return viewer.container->isRowVisible(viewer.container->canvas->rowOfLine(match.line, match.side), 0, 1);
}

void Find::revealMatch() {
    CodeCanvasView& canvas = *viewer.container->canvas;
    if (canvas.currentMatch < 0) return;
    const SearchMatch match = canvas.matches[canvas.currentMatch];
    lookedAt = match;
    wordsLookedAt = *query;
    canvas.unfoldLine(match.line, match.side);
    if (viewer.markdown->showsSource()) canvas.revealColumns(match.side, match.line, match.range);
    const int row = canvas.rowOfLine(match.line, match.side);
    if (!viewer.container->isRowVisible(row, 2, 4)) viewer.container->scrollToRow(row, true, 0.4);
    mirrorMatches(true);
    viewer.noteLookedElsewhere();
}

}  // namespace qorv
