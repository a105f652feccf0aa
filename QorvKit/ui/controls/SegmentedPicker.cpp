#include "ui/controls/SegmentedPicker.h"

#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View SegmentedPicker::body() {
    auto& c = chrome();
    Views segments;
    for (int i = 0; i < titles.size(); i++) {
        bool holds = i == selected;
        View face = Text(titles[i]).font(pt(size), holds ? Semibold : Regular).color(holds ? c.textPrimary : c.textSecondary).lines(1)
            .padding(9, 0).frame({.height = len(19)})
            .background(holds ? c.elevated : hovered == i ? c.hover : QColor(Qt::transparent), 5)
            .border(holds ? c.border : QColor(Qt::transparent), 1, 5);
        segments.push_back(PlainButton{.label = face, .shape = 5, .action = [this, i] { onPick(i); }}
            .onHover([this, i](bool on) { if (on || hovered == i) hovered = on ? i : -1; }).selected(holds));
    }
    return HStack({.spacing = 1}, segments).padding(1.5).background(c.chip, 6.5);
}

}  // namespace qorv
