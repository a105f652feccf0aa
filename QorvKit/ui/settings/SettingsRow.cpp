/*
 * Lays out the rows that the settings sections share: label at the left, control at the right,
 * help text beneath.
 */
#include "ui/settings/SettingsRow.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View settingsRow(const QString& label, View control, View below) {
    View row = HStack({
        Text(label).font(pt(13)).color(chrome().textSecondary),
        Spacer(),
        control.rigid(true, false),
    });
    // With below left at nothing, the row stands without help text.
    return VStack({.spacing = 6, .align = Align::Right}, {row, below});
}

View menuRow(const QString& label, const Menu& menu, View below) {
    // The label doubles as the picker's name, and the picker is held to a width of 240, so a long
    // title cannot push the label away.
    return settingsRow(label, MenuPicker{.name = label, .menu = menu}.limits({.maxWidth = len(240), .align = Align::Right}),
                       std::move(below));
}

View helpText(const QString& text) {
    return Text(text).font(pt(11.5)).color(chrome().textTertiary).textAlign(Align::Right);
}

View settingsRows(Views rows) { return VStack({.spacing = 16, .align = Align::Left}, std::move(rows)); }

}  // namespace qorv
