/*
 * Builds the scrolling list of a dialog, with a row for each item that holds its icon, title,
 * detail, line counts and buttons. A press travels upwards and gathers its address on the way: the
 * row supplies the index of the action, body() adds the index of the item, and `perform` gets
 * both. The only state kept here is whether the pointer is over a button.
 */
#include "ui/popups/DialogItems.h"

#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/controls/ChangeMark.h"
#include "ui/controls/FileIcon.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/ScrollBox.h"

namespace qorv {

using namespace view;

namespace {

struct ItemActionButton : Component {
    DialogRequest::ItemAction action;
    Action perform;
    State<bool> hovering = false;

    View body() {
        auto& c = chrome();
        // The destructive colour appears only under the pointer; at rest such a button looks like
        // its neighbours.
        QColor ink = !hovering ? c.textSecondary : action.destructive ? c.removed : c.textPrimary;
        QColor ground = hovering ? faded(c.textPrimary, 0.1) : QColor(Qt::transparent);
        View face = Symbol(action.symbol, pt(11.5), Medium).color(ink).frame({len(24), len(22)}).background(ground, 5);
        return PlainButton{.label = face, .name = action.help, .shape = 5, .action = perform}
            .onHover(hovering).toolTip(action.help);
    }
};

View lineCounts(const DialogRequest::Lines& lines) {
    auto count = [](const char* sign, int lines, const QColor& color) {
        // A count of zero is left out, so a file with twelve added lines and none removed shows
        // just "+12".
        return lines > 0 ? Text(QString::fromUtf8(sign) + QString::number(lines)).color(color) : nothing;
    };
    return HStack({.spacing = 4}, {count("+", lines.added, chrome().added), count("−", lines.removed, chrome().removed)})
        .font(pt(11), Medium, Design::Rounded).rigid();
}

View itemIcon(const DialogRequest::Item& item) {
    if (item.isHeader) return nothing;
    // A path goes before a symbol, so an item that has both shows the icon of its file.
    if (item.path) return FileIcon(*item.path, 12);
    return Symbol(item.symbol.value_or("doc"), pt(11.5)).color(chrome().textSecondary).frame({len(17), len(16)});
}

View itemRow(const DialogRequest::Item& item, const std::function<void(int)>& perform) {
    auto& c = chrome();
    QColor color = item.kind ? changeColor(*item.kind) : c.textPrimary;
    Views actions;
    for (int i = 0; i < item.actions.size(); i++) {
        // `i` is captured by value because the press comes after the loop has ended, when a
        // reference to it would dangle.
        actions.push_back(ItemActionButton{.action = item.actions[i], .perform = [perform, i] { perform(i); }});
    }
    const bool isHash = !item.path && item.detail.size() < 10;         // or as short: a part of it would say nothing
    return HStack({.spacing = 8}, {
        itemIcon(item),
        Text(item.title).font(pt(12.5), item.isHeader ? Semibold : Medium).color(color).lines(1).priority(1),
        Text(item.detail).font(pt(11.5)).color(c.textTertiary)
            .lines(1).elide(item.truncatesMiddle ? Qt::ElideMiddle : Qt::ElideLeft).rigid(isHash, false),
        Spacer(4),
        item.lines ? lineCounts(*item.lines) : nothing,
        item.kind ? ChangeMark(*item.kind).rigid() : nothing,
        Group(actions),
    }).padding({.left = 12, .right = item.actions.isEmpty() ? 12.0 : 6.0})
        .frame({.height = len(30)})
        .background(item.isHeader ? faded(c.textPrimary, 0.04) : QColor(Qt::transparent))
        .toolTip(item.path ? shownPath(*item.path) : item.detail);
}

View separator(double inset) { return Fill(chrome().hairline).frame({.height = 1}).padding({.left = inset}); }

}  // namespace

View DialogItems::body() {
    Views rows;
    for (int i = 0; i < items.size(); i++) {
        if (i > 0) rows.push_back(separator(items[i].isHeader ? 0 : 36));
        rows.push_back(itemRow(items[i], [this, i](int action) { perform(i, action); }));
    }
    if (hiddenCount > 0) {
        QString more = fill(say("…and %1 more", "…以及另外 %1 个"), hiddenCount);
        rows.push_back(separator(0));
        rows.push_back(Text(more).font(pt(11.5)).color(chrome().textTertiary)
                           .frame({.height = len(28)}).expandWidth(Align::Left).padding(12, 0));
    }
    constexpr int mostRows = 10;                   // and half of another, which shows that there are more
    // A row of 30 and its separator of 1 make the 31, so a change to either height has to be made
    // here too. From eleven items on, the list stops at 10.5 times that. The row for `hiddenCount`
    // is not counted: ten items and that row are still shown without a limit.
    double most = items.size() > mostRows ? len(31) * (mostRows + 0.5) : unbounded;
    return ScrollBox{.name = say("List", "列表"), .content = VStack({.spacing = 0}, rows), .most = most};
}

}  // namespace qorv
