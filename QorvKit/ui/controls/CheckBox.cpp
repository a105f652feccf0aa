#include "ui/controls/CheckBox.h"

#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

View CheckBox::body() {
    auto& c = chrome();
    View box = isOn ? Symbol("checkmark", len(10), Bold).color(c.onAccent).frame({len(14), len(14)}).background(c.accent, 4)
                    : Fill(c.chip, 4).border(c.textTertiary, 1, 4).frame({len(14), len(14)});
    View text = Text(title).font(pt(size)).color(color.isValid() ? color : c.textPrimary);
    View face = HStack({.spacing = 7}, {box, text}).padding(4, 0);
    // The ground and the ring have room beside the texts, which stand where they would stand without.
    return PlainButton{.label = face, .name = title, .shape = 4, .isOn = isOn, .action = action}.padding(-4, 0);
}

}  // namespace qorv
