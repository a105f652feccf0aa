/*
 * Floats a card about one blamed line beside the anchor, filled with the commit's summary, author,
 * date and short hash; body() measures the room, placed() finds width and position, and card()
 * builds the content.
 */
#include "ui/viewer/AnnotationCard.h"

#include "platform/text/dates.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"

namespace qorv {

using namespace view;

View AnnotationCard::body() {
    return SizeReader([this](QSizeF room) { return placed(room); });
}

View AnnotationCard::placed(QSizeF room) {
    const double usualHeight = len(96), width = std::min(std::max(room.width() - 24, 200.0), len(360));
    const QPointF anchor = hover.anchor;
    // Starts 4 right of the anchor, moves left to keep 8 free at the right edge, and stops at 8
    // from the left. With a room of 600, a width of 360 and an anchor at 400, min(232, 404) gives
    // 232.
    double x = std::min(std::max(room.width() - width - 8, 8.0), std::max(anchor.x() + 4, 8.0));
    double y = anchor.y() + lineHeight + 4;
    // The real height is not known here, so the usual one decides whether the card fits below the
    // line; otherwise it goes above, at least 4 from the top.
    if (room.height() < y + usualHeight) y = std::max(anchor.y() - usualHeight - 4, 4.0);
    return Floating(card().frame({.width = width})).clickThrough().offset(x, y).expand(Align::TopLeft);
}

View AnnotationCard::card() {
    auto& c = chrome();
    const auto& entry = hover.line;
    const QString hash = entry.hash.left(7);
    const QString age = relativeDateText(entry.date, QDateTime::currentDateTimeUtc(), usesChinese());
    View who = HStack({.spacing = 5}, {
        Text(entry.author).lines(1),
        Text("·"),
        Text(dateTime(entry.date)).lines(1).rigid(),
        age.isEmpty() ? nothing : Text('(' + age + ')').lines(1),
    }).font(pt(11)).color(c.textSecondary);
    View where = HStack({
        Text(hash).font(codeTextFont(10.5)).color(c.accent),
        Text(say("Click to show this commit", "点击查看这个提交")).font(pt(10.5)).color(c.textTertiary).lines(1),
    });
    return VStack({.spacing = 5, .align = Align::Left}, {
        Text(entry.summary.isEmpty() ? hash : entry.summary).font(pt(12.5), Semibold).color(c.textPrimary).lines(3),
        who,
        where,
    }).padding(11, 9).expandWidth(Align::Left).background(c.elevated, 9).border(c.hairline, 1, 9)
        .shadow({.color = QColor(0, 0, 0, 64), .blur = 10, .offset = {0, 3}});
}

}  // namespace qorv
