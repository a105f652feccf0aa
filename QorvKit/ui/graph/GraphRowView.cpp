/*
 * Lays out one commit of the graph as a line of text cells and draws the lanes over it.
 * GraphRowColumns::of decides from the list's width which cells exist, and body builds just those
 * with a width above 0. The positions of the ref chips come back from the layout as marks, go into
 * the state and from there into the drawing and to onChips.
 */
#include "ui/graph/GraphRowView.h"

#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"
#include "ui/log/AuthorAvatar.h"
#include "ui/log/CommitSubject.h"
#include "ui/log/GraphLanes.h"
#include "ui/log/UnpushedMark.h"

namespace qorv {

using namespace view;

static constexpr double leftEdge = 8, rightEdge = 14, gap = 8, besideSubject = 16;

GraphRowColumns GraphRowColumns::of(double list, int lanes, bool hasAvatars) {
    GraphRowColumns columns;
    // What remains for lanes and subject. Each column that is granted below takes its width and
    // one gap from it, so the lanes must be computed last.
    double room = list - leftEdge - rightEdge - gap - besideSubject;
    const auto column = [&](double from, double width) {
        if (list < len(from)) return 0.0;
        room -= len(width) + gap;
        return len(width);
    };
    columns.date = column(360, 70);
    columns.author = column(520, hasAvatars ? 120 : 104);
    columns.hash = column(720, 58);
    // The lanes get 30% of the rest less their padding of 6, but the cap never falls below 2. If
    // len() keeps numbers as they are, a list of 500 has a date and no author or hash: room is 454
    // - 78 = 376, which leaves 106.8 for lanes.
    columns.lanes = std::min(std::max(lanes, 1), std::max(2, int((room * 0.3 - 6) / GraphLanes::laneWidth())));
    return columns;
}

View GraphRowView::body() {
    auto& c = chrome();
    const Commit& commit = row.commit;
    const QString age = relativeDateText(commit.date, QDateTime::currentDateTimeUtc(), usesChinese(), DateStyle::Short);
    View labels = commit.refs.isEmpty() ? nothing : RefLabels(RefLabel::labels(commit.refs), 8);
    View author = HStack({.spacing = 5}, {CommitAvatar(commit, avatars, onGitHub, 14), Text(commit.author).lines(1)})
        .frame({.width = columns.author}, Align::Left);
    View cells = HStack({.spacing = gap}, {
        Gap(GraphLanes::laneWidth() * columns.lanes + 6),
        HStack({.spacing = 6}, {
            LabelsAndSubject(labels, CommitSubject(commit), 8).expandWidth(Align::Left),
            unpushed ? UnpushedMark() : nothing,
        }).padding({.right = besideSubject}),
        columns.author > 0 ? author : nothing,
        columns.date > 0 ? Text(age).lines(1).frame({.width = columns.date}, Align::Right) : nothing,
        columns.hash > 0 ? Text(commit.hash.left(7)).font(codeTextFont(11)).frame({.width = columns.hash}, Align::Right)
                         : nothing,
    }).font(pt(11.5)).color(c.textTertiary).padding({.left = leftEdge, .right = rightEdge}).expand();
    GraphLanes drawing{.row = row, .inset = leftEdge, .lanes = columns.lanes, .menu = menu, .chips = chips, .fill = under};
    return cells.overlay(drawing).onMarks<QList<RefLabel>>([this](const RefChipFrames& frames) {
        chips = frames;
        onChips(frames);
    });
}

}  // namespace qorv
