/*
 * Lays out the foot of a popup: key hints in a row under a hairline, with an optional tip.
 */
#include "ui/popups/Hint.h"

#include "themes/ChromeColors.h"
#include "ui/controls/KeyCaps.h"

namespace qorv {

using namespace view;

View Hint(const QString& keys, const QString& text) {
    return HStack({.spacing = 4}, {KeyCaps(keys, 10), Text(text).font(pt(11)).color(chrome().textTertiary).lines(1)}).rigid();
}

View hintsFoot(Views hints, const QString& tip) {
    // The spacer must stand between hints and tip: it takes the free width and pushes the tip
    // right.
    hints.push_back(Spacer());
    if (!tip.isEmpty()) hints.push_back(Text(tip).font(pt(11)).color(chrome().textTertiary).lines(1));
    return VStack({.spacing = 0}, {
        Fill(chrome().hairline).frame({.height = 1}),
        HStack({.spacing = 14}, std::move(hints)).padding(14, 0).frame({.height = len(30)}),
    });
}

}  // namespace qorv
