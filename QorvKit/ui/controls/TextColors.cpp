/*
 * Gives a Qt text widget the theme's colours and a transparent base.
 */
#include "ui/controls/TextColors.h"

#include "themes/ChromeColors.h"

#include <QWidget>

namespace qorv {

void colorText(QWidget& widget) {
    const ChromeColors& colors = chrome();
    QPalette palette = widget.palette();
    palette.setColor(QPalette::Base, Qt::transparent);
    palette.setColor(QPalette::Text, colors.textPrimary);
    palette.setColor(QPalette::PlaceholderText, colors.textTertiary);
    palette.setColor(QPalette::Highlight, colors.accent);
    palette.setColor(QPalette::HighlightedText, colors.onAccent);
    // Qt sends the widget a change event for a new palette, so one that is already right is left
    // alone.
    if (palette != widget.palette()) widget.setPalette(palette);
}

}  // namespace qorv
