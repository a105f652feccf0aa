/*
 * Lays out a text field between a filter symbol and a button that clears it, all bound to the
 * owner's `text`.
 */
#include "ui/controls/FilterField.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/TextField.h"

namespace qorv {

using namespace view;

View FilterField::body() {
    auto& c = chrome();
    QString clear = say("Clear", "清除");
    // Clearing writes an empty text through the binding, which also takes this button away, since
    // it is shown only beside a text.
    View clearButton = PlainButton{
        .label = Symbol("xmark.circle.fill", pt(11)).color(c.textTertiary),
        .name = clear,
        .shape = Shape::Capsule,
        .action = [this] { text.set({}); },
    }.toolTip(clear);
    return HStack({.spacing = 6}, {
        Symbol("line.3.horizontal.decrease", pt(11), Medium).color(c.textTertiary),
        TextField{.text = text, .placeholder = placeholder, .font = qorv::font(pt(12))},
        text.get().isEmpty() ? nothing : clearButton,
    }).padding(9, 0).frame({.height = len(26)}).background(c.chip, 7)
        .padding({.left = 8, .top = 8, .right = trailingPadding, .bottom = 2});
}

}  // namespace qorv
