// The regions of a window and their stored lengths.
#pragma once

#include "platform/tasks/observe.h"
#include "settings/Settings.h"
#include "settings/WindowLayout.h"

namespace qorv {

// Holds the arrangement of a window: the preset, which regions are shown, and one raw length for
// each SizeKey. Callers that lay out or drag regions need size(), sizes() and setSize() and not
// the length fields themselves: for keys that grow with the text, a field holds the shown length
// divided by the current scale, so a new text size leaves the stored number alone.
struct RegionSettings {
    Observed<WindowLayout::Preset> layout = WindowLayout::Preset::standard;
    Observed<bool> sidebarVisible = true;
    Observed<bool> listVisible = true;
    Observed<bool> viewerVisible = true;
    Observed<bool> terminalVisible = false;
    Observed<double> sidebarWidth = defaultValue(WindowLayout::SizeKey::sidebarWidth);
    Observed<double> listWidth = defaultValue(WindowLayout::SizeKey::listWidth);
    Observed<double> listHeight = defaultValue(WindowLayout::SizeKey::listHeight);
    Observed<double> terminalHeight = defaultValue(WindowLayout::SizeKey::terminalHeight);
    Observed<double> terminalWidth = defaultValue(WindowLayout::SizeKey::terminalWidth);
    Observed<double> sidebarHeight = defaultValue(WindowLayout::SizeKey::sidebarHeight);
    Observed<double> columnWidth = defaultValue(WindowLayout::SizeKey::columnWidth);

    double size(WindowLayout::SizeKey) const;
    QMap<WindowLayout::SizeKey, double> sizes() const;
    void setSize(double length, WindowLayout::SizeKey);
};

}  // namespace qorv
