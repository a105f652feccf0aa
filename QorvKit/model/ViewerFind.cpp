// Finding text in both sides of what is shown.

#include "canvas/CodeScrollContainer.h"
#include "model/ViewerModel.h"
#include "platform/text.h"

#include <QStringMatcher>

#include <algorithm>

namespace qorv {

namespace {

using ByLine = QMap<int, QList<Range>>;

// One after another, never overlapping.
QList<Range> occurrences(const QStringMatcher& matcher, const QString& line) {
    QList<Range> found;
    const int length = int(matcher.pattern().size());
    for (qsizetype at = matcher.indexIn(line); at >= 0; at = matcher.indexIn(line, at + length)) {
        found.append({int(at), int(at) + length});
    }
    return found;
}

ByLine occurrencesByLine(const QStringMatcher& matcher, const QStringList& lines) {
    ByLine found;
    for (int line = 0; line < lines.size(); ++line) {
        const QList<Range> ranges = occurrences(matcher, lines[line]);
        if (!ranges.isEmpty()) found.insert(found.end(), line, ranges);
    }
    return found;
}

// What one steps through, from top to bottom. An unchanged line stands on both sides and counts once.
QList<SearchMatch> inOrder(const ByLine& left, const ByLine& right, const DiffDocument& document) {
    struct Placed {
        double row;
        SearchMatch match;
    };
    QList<Placed> placed;
    const auto add = [&](Side side, int line, const QList<Range>& ranges) {
        const double row = document.rowOfLine(line, side) + (side == Side::right ? 0.5 : 0);
        for (const Range& range : ranges) placed.append({row, {side, line, range}});
    };
    for (const Hunk& hunk : document.hunks) {
        for (auto at = left.lowerBound(hunk.leftStart); at != left.end() && at.key() < hunk.leftEnd(); ++at) {
            add(Side::left, at.key(), at.value());
        }
    }
    const auto firstOnRight = placed.size();
    for (const auto& [line, ranges] : right.asKeyValueRange()) add(Side::right, line, ranges);
    const auto place = [](const Placed& one) { return std::pair(one.row, one.match.range.from); };
    std::ranges::inplace_merge(placed, placed.begin() + firstOnRight, {}, place);

    QList<SearchMatch> matches;
    for (const Placed& one : placed) matches.append(one.match);
    return matches;
}

}  // namespace

void ViewerModel::showFindBar() {
    if (!*document || !document->isText()) return;
    if (container) {
        const QString selected = container->canvas->selectedText().value_or(QString());
        if (!selected.isEmpty() && !selected.contains(u'\n')) findQuery.set(selected);
    }
    findVisible.set(true);
    findFocusToken.set(findFocusToken + 1);
    updateSearch(true);
}

void ViewerModel::closeFindBar() {
    findVisible.set(false);
    showMatches({}, {{}, {}}, -1);
    focus();
}

void ViewerModel::updateSearch(bool reveal) {
    if (!container || !*document || !document->isText() || findQuery->isEmpty()) return showMatches({}, {{}, {}}, -1);

    const auto cases = *findQuery == lower(*findQuery) ? Qt::CaseInsensitive : Qt::CaseSensitive;
    const QStringMatcher matcher(*findQuery, cases);
    const ByLine left = document->isPlainFile ? ByLine() : occurrencesByLine(matcher, document->left->lines);
    const ByLine right = occurrencesByLine(matcher, document->right->lines);
    const QList<SearchMatch> matches = inOrder(left, right, **document);

    const int top = topRow();
    const auto next = std::ranges::find_if(matches, [&](const SearchMatch& match) {
        return container->canvas->rowOfLine(match.line, match.side) >= top;
    });
    const int first = matches.isEmpty() ? -1 : 0;
    showMatches(matches, {left, right}, next == matches.end() ? first : int(next - matches.begin()));
    if (reveal) revealMatch();
}

void ViewerModel::showMatches(const QList<SearchMatch>& matches, const QList<QMap<int, QList<Range>>>& byLine, int current) {
    findCount.set(int(matches.size()));
    findIndex.set(current + 1);
    if (container) container->canvas->setSearchMatches(matches, byLine, current);
}

void ViewerModel::stepFindMatch(int delta) {
    if (!container || container->canvas->matches.isEmpty()) return;
    const int count = int(container->canvas->matches.size());
    const int next = ((container->canvas->currentMatch + delta) % count + count) % count;
    container->canvas->setCurrentMatch(next);
    findIndex.set(next + 1);
    revealMatch();
}

void ViewerModel::revealMatch() {
    CodeCanvasView& canvas = *container->canvas;
    if (canvas.currentMatch < 0) return;
    const SearchMatch match = canvas.matches[canvas.currentMatch];
    canvas.revealLine(match.line, match.side);
    const int row = canvas.rowOfLine(match.line, match.side);
    if (!container->isRowVisible(row, 2, 4)) container->scrollToRow(row, true, 0.4);
    detachedFromFocus = true;
}

}  // namespace qorv
