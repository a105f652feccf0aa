/*
 * Lays out one row of the log: the graph at the left if there is one, then labels and subject
 * above a line with author, age and hash. The colours follow what the row lies on, as the hollow
 * dots of the graph have to match it.
 */
#include "ui/log/CommitRowView.h"

#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"
#include "ui/log/AuthorAvatar.h"
#include "ui/log/CommitSubject.h"
#include "ui/log/GraphLanes.h"
#include "ui/log/RefLabels.h"
#include "ui/log/UnpushedMark.h"

namespace qorv {

using namespace view;

View CommitRowView::body() {
    View texts = VStack({.spacing = 3, .align = Align::Left}, {subject(), details()});
    return HStack({.spacing = 0}, {
        graph ? lines() : nothing,
        texts.expandWidth(Align::Left).padding({.left = graph ? 0.0 : 14.0, .right = 14}),
    });
}

View CommitRowView::lines() const {
    const QColor& panel = chrome().panel;
    // The dots are filled with the selection's colour mixed into the panel's, which is what is
    // seen around them on a selected row.
    GraphLanes drawing{.row = *graph, .lanes = lanes, .fill = under ? blended(*under, panel) : panel};
    // GraphLanes draws up to 6 beyond its lanes when it has no inset, so these 10 leave a gap of 4
    // before the texts.
    return View(drawing).frame({.width = GraphLanes::laneWidth() * lanes + 10}).expandHeight().padding({.left = 6});
}

View CommitRowView::subject() const {
    const View labels = commit.refs.isEmpty() ? nothing : RefLabels(RefLabel::labels(commit.refs), 5);
    return LabelsAndSubject(labels, CommitSubject(commit), 5);
}

View CommitRowView::details() const {
    const QString age = relativeDateText(commit.date, QDateTime::currentDateTimeUtc(), usesChinese(), DateStyle::Short);
    return HStack({.spacing = 6}, {
        CommitAvatar(commit, avatars, onGitHub, 14).padding({.right = -1}),
        Text(commit.author),
        Text("·").rigid(),
        Text(age).rigid(),
        Spacer(4),
        commit.parents.size() > 1 ? Symbol("arrow.triangle.merge", pt(9)) : nothing,
        unpushed ? UnpushedMark() : nothing,
        Text(commit.hash.left(7)).font(codeTextFont(10.5)).priority(1),
    }).font(pt(11)).color(chrome().textTertiary).lines(1);
}

}  // namespace qorv
