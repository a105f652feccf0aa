/*
 * Builds a list as high as its rows up to a limit. body() ties the scroller to the selection, adds
 * up the heights and hands row() to the list. A click only calls `onClick`; the selection is not
 * changed here.
 */
#include "ui/controls/PickList.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "view/access.h"
#include "view/currentrow.h"

namespace qorv {

using namespace view;

View PickList::body() {
    // Turns a negative selection into none, for the row and the Id alike.
    const auto place = [this] { return selected.get() < 0 ? std::nullopt : std::optional(selected.get()); };
    keepInSight(scroller, {.id = [place] { return place() ? Id(*place()) : Id(); }, .place = place, .of = of});
    // At interface size 13, three rows of 30 with margins of 6 make 102; twenty would make 612 and
    // are cut to 440.
    double height = 2 * margin;
    if (!heightOf) height += count * len(rowHeight);
    else for (int row = 0; row < count; row++) height += heightOf(row);
    return List({.count = count,
                 .height = len(rowHeight),
                 .id = id,
                 .row = [this](int index) { return row(index); },
                 .margin = {.top = margin, .bottom = margin},
                 .scroller = scroller,
                 .bars = Bars::Always,
                 .heightOf = heightOf})
        .list(say("Results", "结果")).atMost({.height = std::min(height, most)});
}

View PickList::row(int index) {
    const bool isSelected = selected.get() == index;
    const QColor shown = ground.isValid() ? ground : chrome().selection;
    // `heightOf` is taken as it is, whereas `rowHeight` is scaled by len().
    const View whole = content(index, isSelected).padding(12, 0)
        .frame({.height = heightOf ? heightOf(index) : len(rowHeight)}).expandWidth(Align::Left)
        .background(Fill(isSelected ? shown : QColor(Qt::transparent), 7).padding(6, 0))
        .onClick([this, index](Click click) { onClick(index, click); }).selected(isSelected);
    return isSelected ? servingField(whole) : whole;
}

}  // namespace qorv
