/*
 * Finds the innermost folder around the topmost visible row, shows its path and selects it on a
 * click.
 */
#include "ui/sidebar/TreePathBar.h"

#include "platform/files/paths.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View TreePathBar::body() {
    auto& c = chrome();
    // The scroll position can lag behind a shorter list: 40 with 12 rows becomes 11. An empty list
    // gives -1.
    const auto around = ancestorRows(std::min(int(rows.size()) - 1, top.get()), rows);
    const auto folder = around.isEmpty() ? std::nullopt : std::optional(around.last());
    const QString place = shownPath(folder ? folder->path : rootName);
    return HStack({.spacing = 5}, {
        Symbol(folder ? "folder" : "shippingbox", pt(9.5), Medium),
        Text(folder ? QString(place).replace('/', " › ") : place).font(pt(10.5), Medium).lines(1).elide(Qt::ElideLeft),
        Spacer(),
    }).color(c.textTertiary).padding(12, 0).frame({.height = len(20)})
        .overlay(Fill(faded(c.hairline, 0.7)).frame({.height = 1}), Align::Bottom)
        .toolTip(place).onClick([this, folder] {
            // At the root there is no row to select, so a click does nothing.
            if (folder) onSelect(*folder);
        });
}

}  // namespace qorv
