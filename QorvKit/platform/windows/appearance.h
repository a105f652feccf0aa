// Light or dark, and the look of real widgets, menus and file panels.

#pragma once

#include "platform/tasks/observe.h"

#include <QColor>

namespace qorv {

enum class Appearance { Light, Dark, System };

void setAppearance(Appearance);                    // the user's setting; System at first
Appearance appearance();                           // Light or Dark: as set, else as the desktop says
Signal<>& appearanceChanged();

struct WidgetColors {
    QColor window, field, text, secondary, accent, onAccent, border;
};
void setWidgetColors(const WidgetColors&);         // from the theme

}  // namespace qorv
