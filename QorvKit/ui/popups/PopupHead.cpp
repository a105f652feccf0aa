/*
 * Draws a popup's title row with an optional hint and the Escape key, above a hairline.
 */
#include "ui/popups/PopupHead.h"

#include "themes/ChromeColors.h"
#include "ui/controls/KeyCaps.h"

namespace qorv {

using namespace view;

View PopupHead(const QString& title, const QString& hint) {
    auto& c = chrome();
    // The title is rigid and the hint is not, so in a narrow popup the hint gives way.
    View row = HStack({
        Text(title).font(pt(15), Semibold).color(c.textPrimary).lines(1).rigid(),
        hint.isEmpty() ? nothing : Text(hint).font(pt(11.5)).color(c.textTertiary).lines(1),
        Spacer(),
        KeyCaps("⎋", 11),
    });
    return VStack({.spacing = 0}, {
        row.padding(20, 0).frame({.height = len(48)}),
        Fill(c.hairline).frame({.height = 1}),
    });
}

}  // namespace qorv
